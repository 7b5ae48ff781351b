/*
 * Draws the clouds, shimmer and flashes of large explosions as flat squares that face the camera.
 * Clouds become Pieces, which DrawPieces sends to one effect in batches of equal textures, while
 * also reporting them to SmokeVeil. Single parts register in the shared list burning when they are
 * added and leave it when destroyed; the oldest of a group draws for the whole group. A
 * MegaExplosionLinedup instead draws its own layers, read beforehand by ReadLayers. The Render
 * methods for clouds must set the view before DrawPieces, which reads it back from the device.
 */
#include "effects/explosion_billboards.h"

#include "effects/effect_haze.h"
#include "effects/smoke_veil.h"
#include "engine/core/ini_cache.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <utility>

namespace {

constexpr float Turn = 2 * std::numbers::pi_v<float>;
constexpr float DefaultPeriod = 4; // seconds, of a layer that doesn't say its own

// Centred on the origin, so that turning and scaling keep the middle in place.
const MeshData& Quad() {
    return GetSharedMesh(
        {"ExplosionBillboard", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLESTRIP, 2, 1, [] {
             return std::vector<float>{-0.5f, -0.5f, 0, 0, 0, -0.5f, 0.5f, 0, 0, 1,
                                       0.5f,  -0.5f, 0, 1, 0, 0.5f,  0.5f, 0, 1, 1};
         }});
}

// Fast at first: ends at 1.585 times the size.
float Grown(float size, float progress) { return std::pow(10 * progress, 0.2f) * size; }

N5mMatrix Turned(float angle, float size) { return RotationZMatrix(angle) * ScalingMatrix(size); }

// The part of a picture's size that is seen below its middle.
constexpr float CloudBelow = 0.4f, FlashBelow = 0.12f;

// How large it looks: 1 is as wide as it is far away.
float SeenSize(const N5mVector& place, float size, const N5mMatrix& view) {
    // The lower bound avoids a division by zero when the camera is in the middle. A size of 50 at
    // a distance of 100 gives 0.5.
    N5mVector seen;
    return size / std::max(place.TransformPoint(seen, view).Length(), 0.01f);
}

// A camera within a cloud would see it as a sheet: it fades there. 0 to 1.
float Visible(float seenSize) { return std::clamp(4 / seenSize - 1, 0.0f, 1.0f); }

// Near by, a few clouds fill the picture: every second one gives way to the others.
float VisibleIfSpare(float seenSize) { return std::clamp(2.4f - 4 * seenSize, 0.0f, 1.0f); }

// ---- Pieces of fire and smoke

struct Piece {
    // The two textures together decide which pieces can share a draw.
    IDirect3DTexture9 *form, *colours;
    N5mVector middle; // in the space of the world matrix
    float size, angle;
    float progress, row; // on the colours
    float visible;

    auto GetTextures() const { return std::pair(form, colours); }
};

// One after the other; neighbours with the same textures at once.
void DrawPieces(N5xEffect* effect, const std::vector<Piece>& pieces) {
    if (!effect || pieces.empty())
        return;
    N5mMatrix world, view;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    // The effect gets middles in the eye's space, so the squares need no matrix to face the
    // camera.
    const N5mMatrix toEye = world * view;
    SetHaze(*effect);
    // The inner loop moves i on. It takes at least one piece, as the first one matches its own
    // textures, so the outer loop comes to an end.
    for (std::size_t i = 0; i < pieces.size();) {
        const auto textures = pieces[i].GetTextures();
        D3DXVECTOR4 places[MostSquares], looks[MostSquares];
        unsigned count = 0;
        for (; i < pieces.size() && count < MostSquares && pieces[i].GetTextures() == textures;
             ++i, ++count) {
            const Piece& piece = pieces[i];
            N5mVector middle;
            piece.middle.TransformPoint(middle, toEye);
            // Progress may be above 1, because a part's start on the colours is added to its age.
            const float burnt = std::min(piece.progress, 1.0f);
            // Thin when young and when burnt out: 0.1 gives 0.18, the middle 0.5, and 1 gives 0.
            SmokeVeil::AddPuff(middle, piece.size, 2 * burnt * (1 - burnt) * piece.visible); // half at most
            places[count] = {middle.x, middle.y, middle.z, piece.size};
            looks[count] = {piece.angle, burnt, piece.row, piece.visible};
        }
        effect->SetTexture("FormTexture", textures.first);
        effect->SetTexture("ColorTexture", textures.second);
        effect->SetVectorArray("Places", places, count);
        effect->SetVectorArray("Looks", looks, count);
        // Two triangles for each square that was filled in.
        DrawWithEffect(effect, GetNumberedSquares(), 2 * count);
    }
    DevApplyStagePreset(0);
}

// Not owned. OnAdded puts a part in and its destructor takes it out, so no pointer outlives its
// part.
std::vector<const MegaExplosionPart*> burning; // in the order in which they came

// Both holders give up a reference at their end, so the second needs one of its own.
EffectHolder Share(const EffectHolder& effect) {
    if (effect)
        effect->AddRef();
    return EffectHolder(effect.get());
}

} // namespace

// ---- Parts

MegaExplosionPart::MegaExplosionPart(const char* formTexture, const char* colourTexture,
                                     const TVector<double>& position, float size, float start,
                                     std::uint32_t priority, float lifetime)
    : ExplosionElement("ExplosionPart", priority, LocationMask, position, lifetime)
    , effect(LoadEffect("ExplosionPart"))
    , formTexture(LoadEffectTexture(formTexture))
    , colourTexture(LoadEffectTexture(colourTexture))
    , size(size)
    , start(start)
    , colourRow(RandomFraction())
    , angle(RandomFraction() * Turn) {}

// For further parts of an explosion: takes the effect and colours from the first and loads only
// the form. Equal colour textures also let their pieces share draws.
MegaExplosionPart::MegaExplosionPart(const char* formTexture, const TVector<double>& position, float size,
                                     float start, std::uint32_t priority, float lifetime,
                                     const MegaExplosionPart& first)
    : ExplosionElement("ExplosionPart", priority, LocationMask, position, lifetime)
    , effect(Share(first.effect))
    , formTexture(LoadEffectTexture(formTexture))
    , colourTexture(first.colourTexture)
    , size(size)
    , start(start)
    , colourRow(RandomFraction())
    , angle(RandomFraction() * Turn) {}

MegaExplosionPart::~MegaExplosionPart() { std::erase(burning, this); }

void MegaExplosionPart::OnAdded() { burning.push_back(this); }

// Parts that agree in these three are drawn in the same passes, so one of them can stand in for
// the others.
bool MegaExplosionPart::IsDrawnWith(const MegaExplosionPart& other) const {
    return manager == other.manager && priority == other.priority && renderMask == other.renderMask;
}

// The oldest one draws all that belong to the same passes: in a battle there are hundreds.
void MegaExplosionPart::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    const auto isWithMe = [this](const MegaExplosionPart* part) { return part->IsDrawnWith(*this); };
    const auto oldest = std::ranges::find_if(burning, isWithMe);
    // There is no test of IsInHalf before this: even if the oldest part is out of sight, it must
    // go on to draw the others.
    if (oldest != burning.end() && *oldest != this)
        return;
    std::vector<Piece> pieces;
    const auto add = [&](const MegaExplosionPart& part) {
        // The age sets the size, while start shifts only the colours, so a part can begin partly
        // burnt without beginning large.
        const float progress = part.age / part.lifetime, grown = Grown(part.size, progress);
        // The cloud is lifted with its growth, so that its visible lower part doesn't sink into
        // the ground.
        const N5mVector middle = part.GetPositionOverGround(CloudBelow * grown);
        const float seenSize = SeenSize(middle, grown, view);
        // The random angle also serves as a coin: parts below half a turn are the spare ones. At a
        // seen size of 0.5 a spare part has 0.4 left and another is full; at 3 the spare one is
        // gone and the other has a third.
        const float visible = part.angle < Turn / 2 ? VisibleIfSpare(seenSize) : Visible(seenSize);
        if (visible > 0 && part.IsInHalf(view))
            pieces.push_back({part.formTexture, part.colourTexture, middle, grown, part.angle,
                              progress + part.start, part.colourRow, visible});
    };
    // A part that isn't in the list still draws itself. The loop below then has nothing to go
    // through, so it isn't drawn twice.
    if (oldest == burning.end())
        add(*this);
    for (auto part = oldest; part != burning.end(); ++part)
        if (isWithMe(*part))
            add(**part);
    // Brings equal textures together, as DrawPieces joins only neighbours. Being stable, it keeps
    // the order of age among them.
    std::ranges::stable_sort(pieces, std::less(), &Piece::GetTextures);
    DevSetTransform(TransformView, view);
    DrawPieces(effect.get(), pieces);
}

// ---- What bends the picture

MegaExplosionEmbmPart::MegaExplosionEmbmPart(const char* texture, const TVector<double>& position, float size,
                                             std::uint32_t priority, float lifetime)
    : ExplosionElement("ExplosionEmbmPart", priority, DistortionMask, position, lifetime)
    , effect(LoadEffect("ExplosionEmbmPart"))
    , texture(LoadEffectTexture(texture))
    , size(size)
    , angle(RandomFraction() * Turn) {}

void MegaExplosionEmbmPart::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    // Held at 1, since a larger value would make the opacity below negative.
    const float progress = std::min(age / lifetime, 1.0f);
    // First turned and sized in its own plane, then faced to the camera, and moved last; in
    // another order the place would be turned as well.
    const WorldPlace place(Turned(angle, Grown(size, progress)) * FacingCamera(view) *
                           TranslationMatrix(GetPosition()));
    if (effect) {
        // The bending dies away much faster than the opacity: after a tenth of the lifetime the
        // strength is 93 of 255 and the opacity 229.
        const auto strength = DWORD(255 * std::exp(-10 * progress));
        effect->SetTexture("Texture", texture);
        effect->SetDword("Opacity", D3DCOLOR_ARGB(DWORD((1 - progress) * 255), strength, strength, strength));
    }
    DrawWithEffect(effect.get(), Quad());
    DevApplyStagePreset(0);
}

// ---- Flashes

MegaExplosionFlash::MegaExplosionFlash(const char* texture, const TVector<double>& position, float size,
                                       float duration)
    : ExplosionElement("ExplosionFlash", 8, LocationMask, position, duration)
    , effect(LoadEffect("Flash"))
    , texture(LoadEffectTexture(texture))
    , size(size) {}

void MegaExplosionFlash::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    if (!IsInHalf(view))
        return;
    // A flash keeps its size and is lifted only by the small part that is seen below its middle.
    const WorldPlace place(ScalingMatrix(size) * FacingCamera(view) *
                           TranslationMatrix(GetPositionOverGround(FlashBelow * size)));
    DevSetTransform(TransformView, view);
    if (effect) {
        effect->SetTexture("tex0", texture);
        // Only the alpha byte is used: 127 at half the lifetime. The lower bound matters because a
        // negative number can't be converted to a DWORD.
        effect->SetDword("color", DWORD(255 * std::max(0.0f, 1 - age / lifetime)) << 24);
    }
    DrawWithEffect(effect.get(), Quad());
    DevApplyStagePreset(0);
}

// ---- Layers

MegaExplosionLinedup::MegaExplosionLinedup(const std::vector<Layer>& descriptions,
                                           const TVector<double>& position, std::uint32_t priority)
    : ExplosionElement("MegaExplosionLinedup", priority, LocationMask, position, 0)
    , effect(LoadEffect("ExplosionPart")) {
    for (const Layer& layer : descriptions) {
        layers.push_back({LoadEffectTexture(layer.formTexture.c_str()),
                          LoadEffectTexture(layer.colourTexture.c_str()), layer.rotation, layer.size,
                          layer.colourRow, layer.period});
        // The element was created with a lifetime of 0 and lasts as long as its slowest layer.
        lifetime = std::max(lifetime, layer.period);
    }
}

// Layers are numbered from 0, and the first number without a form texture ends the list. The scale
// applies to sizes only.
std::vector<MegaExplosionLinedup::Layer> MegaExplosionLinedup::ReadLayers(const std::string& file,
                                                                          const std::string& section,
                                                                          const std::string& prefix,
                                                                          float scale) {
    std::vector<Layer> layers;
    for (;;) {
        const std::string number = std::to_string(layers.size());
        // The parameter holds the default and receives the value. Random defaults are drawn at
        // each reading, so layers that leave them out look different every time.
        const auto readNumber = [&](const char* key, float missing) {
            IniGetFloat(missing, file, section, prefix + key + number);
            return missing;
        };
        Layer layer{};
        if (!IniGetString(layer.formTexture, file, section, prefix + "texture" + number) ||
            layer.formTexture.empty())
            return layers;
        IniGetString(layer.colourTexture, file, section, prefix + "Colortexture" + number);
        // The file has degrees, the layer radians: 90 becomes about 1.57.
        layer.rotation = readNumber("Rotation", RandomFraction() * 360) * Turn / 360;
        layer.size = readNumber("Size", RandomFraction()) * scale;
        layer.colourRow = readNumber("EffectIndex", RandomFraction());
        layer.period = readNumber("Period", DefaultPeriod);
        layers.push_back(std::move(layer));
    }
}

void MegaExplosionLinedup::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    if (!IsInHalf(view))
        return;
    std::vector<Piece> pieces;
    for (const LoadedLayer& layer : layers) {
        // Skips layers that have burnt out while slower ones go on. It also keeps a period of 0
        // away from the division below.
        if (layer.period <= age)
            continue;
        // Each layer runs by its own period: at an age of 2 seconds, a period of 4 gives 0.5 and
        // about 1.38 times the size.
        const float progress = age / layer.period, grown = Grown(layer.size, progress);
        const N5mVector middle = GetPositionOverGround(CloudBelow * grown);
        pieces.push_back({layer.formTexture, layer.colourTexture, middle, grown, layer.rotation, progress,
                          layer.colourRow, Visible(SeenSize(middle, grown, view))});
    }
    DevSetTransform(TransformView, view);
    // Not sorted, unlike the single parts: the layers lie over one another in the order of their
    // description.
    DrawPieces(effect.get(), pieces);
}
