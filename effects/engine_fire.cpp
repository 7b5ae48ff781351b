/*
 * Draws nozzle flames, their glow and the shimmer of hot air by placing small shared meshes at the
 * nozzles of a model. InitFlames loads the pictures and calls Rebind, which turns a prototype's
 * fires into matrices and nodes; until then there is nothing to place. Ignite, SetIntensity and
 * Update only change numbers, from which Render and RenderDistortion choose what to draw.
 * Intensity 1 is the border: above it come flames and cones of hot air. Flames and plates pass
 * through Places, which gathers them into batches, so an effect's textures and numbers must be set
 * before the first place is added.
 */
#include "effects/engine_fire.h"

#include "engine/render/node.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The numbered meshes hold this many copies and Places has room for this many matrices, so an
// effect must take up to 3 * 8 = 24 vectors as "Places".
constexpr unsigned Batch = 8; // flames in one draw
// Three floats of position and two pairs of texture coordinates: 7 * 4 = 28 bytes, the vertex size
// that Star and Plate state.
constexpr DWORD NumberedFormat = VertexPosition | VertexTexture1 | VertexTexture2;

// Copies of a shape, each with its number: the effect places them.
std::vector<float> Numbered(const std::vector<float>& corners) {
    // Takes five floats a corner (x, y, z, u, v) and gives seven: the second texture coordinate
    // carries the number of the copy.
    std::vector<float> vertices;
    // Whole copies follow one another, because a batch that isn't full draws only the first
    // triangles of the mesh.
    for (unsigned copy = 0; copy < Batch; ++copy)
        for (std::size_t i = 0; i < corners.size(); i += 5) {
            vertices.insert(vertices.end(), corners.begin() + long(i), corners.begin() + long(i) + 5);
            vertices.insert(vertices.end(), {float(copy), 0});
        }
    return vertices;
}

// Four planes that cross in the flame's axis.
const MeshData& Star() {
    return GetSharedMesh(
        {"PhotonFire", NumberedFormat, 28, D3DPT_TRIANGLELIST, 8 * Batch, 2, [] {
             std::vector<float> corners;
             for (int plane = 0; plane < 4; ++plane) {
                 // A plane reaches to both sides of the axis, so half a turn is enough: 0, 45, 90
                 // and 135 degrees.
                 const float angle = float(plane) * std::numbers::pi_v<float> / 4;
                 // Halved, so that the flame is 1 wide and the dimensions in a fire's matrix are
                 // its full width.
                 const float x = std::cos(angle) / 2, y = std::sin(angle) / 2;
                 for (const auto& [side, along] : {std::pair{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}}) {
                     const float sign = side ? 1.0f : -1.0f;
                     corners.insert(corners.end(),
                                    {x * sign, y * sign, float(along), float(side), float(along)});
                 }
             }
             return Numbered(corners);
         }});
}

// A square of side 1 across the flame's axis, with its middle on it, so that scaling keeps it
// centred on the nozzle.
const MeshData& Plate() {
    return GetSharedMesh({"PhotonFirePlane", NumberedFormat, 28, D3DPT_TRIANGLELIST, 2 * Batch, 2, [] {
                              return Numbered({-0.5f, -0.5f, 0, 0, 0, -0.5f, 0.5f,  0, 0, 1,
                                               0.5f,  0.5f,  0, 1, 1, -0.5f, -0.5f, 0, 0, 0,
                                               0.5f,  0.5f,  0, 1, 1, 0.5f,  -0.5f, 0, 1, 0});
                          }});
}

// The hot air behind a nozzle. It bends less the further away it is.
const MeshData& Cone() {
    // Gives 2 * 4 * 30 = 240 triangles. These vertices have no copy number, so a cone takes a draw
    // of its own.
    constexpr int rings = 4, steps = 30;
    return GetSharedMesh(
        {"PhotonFireCone", VertexPosition | VertexNormal | VertexDiffuse | VertexTexture1, 36,
         D3DPT_TRIANGLELIST, 2 * rings * steps, 2, [] {
             std::vector<float> vertices;
             const auto add = [&](int ring, int step) {
                 // Step 30 lies where step 0 does but has the texture coordinate 1 instead of 0;
                 // otherwise the last strip would run backwards through the whole picture.
                 const float z = float(ring) / rings, part = float(step) / steps;
                 const float angle = part * 2 * std::numbers::pi_v<float>, x = std::cos(angle),
                             y = std::sin(angle);
                 // Falls from 255 at the nozzle to 0 at the far end; the first ring after the
                 // nozzle, z = 0.25, has 191.
                 const auto bend = DWORD((1 - z) * 255);
                 vertices.insert(vertices.end(), {(1 + z) * x, (1 + z) * y, z, x, y, 0,
                                                  PackColour(D3DCOLOR_ARGB(255, bend, bend, 255)), part, z});
             };
             for (int ring = 0; ring < rings; ++ring)
                 for (int step = 0; step < steps; ++step)
                     for (const auto& [r, s] : {std::pair{0, 0}, {1, 1}, {0, 1}, {1, 1}, {0, 0}, {1, 0}})
                         add(ring + r, step + s);
             return vertices;
         }});
}

// Draws a shape at many places at once.
class Places {
public:
    // The mesh is kept by reference and must consist of Batch equal copies. The effect has to stay
    // valid until the destructor has run, since that may still draw.
    Places(N5xEffect* effect, const MeshData& mesh)
        : effect(effect)
        , mesh(mesh) {}
    // Draws what is left over: of ten flames, Add has drawn eight and two remain for here.
    ~Places() { Flush(); }
    Places(const Places&) = delete;
    Places& operator=(const Places&) = delete;

    void Add(const N5mMatrix& place) {
        // The matrix is turned on its side, and the fourth column, 0, 0, 0, 1 for such places, is
        // left out. A mere shift by 5 along X gives {1, 0, 0, 5} here, whose dot product with (x,
        // y, z, 1) is x + 5.
        columns[3 * count] = {place.x.x, place.y.x, place.z.x, place.t.x};
        columns[3 * count + 1] = {place.x.y, place.y.y, place.z.y, place.t.y};
        columns[3 * count + 2] = {place.x.z, place.y.z, place.z.z, place.t.z};
        if (++count == Batch)
            Flush();
    }

private:
    void Flush() {
        if (effect && count > 0) {
            effect->SetVectorArray("Places", columns, 3 * count);
            // Only the copies that have a place: for two flames of the star that is 64 / 8 * 2 =
            // 16 triangles.
            DrawWithEffect(effect, mesh, mesh.primitiveCount / Batch * count);
        }
        // Also without an effect, or else further calls of Add would write past the end of
        // columns.
        count = 0;
    }

    N5xEffect* const effect;
    const MeshData& mesh;
    D3DXVECTOR4 columns[3 * Batch];
    unsigned count = 0;
};

void Set(N5xEffect* effect, const char* name, float value) {
    if (effect)
        effect->SetFloat(name, value);
}
void Set(N5xEffect* effect, const char* name, IDirect3DTexture9* texture) {
    if (effect)
        effect->SetTexture(name, texture);
}

// Maps a flame of length 1 along Z into its node. The direction's length has no influence here,
// though it has where plates and lights are moved along it.
N5mMatrix FlameMatrix(const N5mVector& offset, const N5mVector& direction, const N5mVector& dimensions) {
    const N5mVector z = Normalized(direction);
    // Any axis will do that isn't nearly parallel to the flame; with a parallel one the cross
    // product would vanish and leave nothing to normalize. The direction (0, 0, 1) takes Y, which
    // makes x (-1, 0, 0) and the second axis (0, 1, 0).
    const N5mVector beside = std::abs(z.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0};
    const N5mVector x = Normalized(Cross(z, beside));
    return {x * dimensions.x, Cross(x, z) * dimensions.y, z * dimensions.z, offset};
}

} // namespace

// ---- Making

BaseFire::BaseFire(const char* flameEffect, float scrollSpeed)
    : flameEffect(LoadEffect(flameEffect))
    , plateEffect(LoadEffect("PhotonFirePlane"))
    , plateEmbmEffect(LoadEffect("PhotonFirePlaneEmbm"))
    , coneEmbmEffect(LoadEffect("PhotonFireEmbm"))
    , scrollSpeed(scrollSpeed) {}

// Replaces the default flash sizes too. The fires come last, through Rebind, which can later be
// called alone because it touches neither pictures nor timers.
void BaseFire::InitFlames(const Prototype& prototype, const FlamePictures& pictures, bool distorts,
                          N5tNode* model) {
    distortion = distorts;
    colourTexture = LoadEffectTexture(pictures.colour.c_str());
    colourTexture2 = LoadEffectTexture(pictures.colour2.c_str());
    alphaTexture = LoadEffectTexture(pictures.alpha.c_str());
    plateTexture = LoadEffectTexture(prototype.planeTexture.c_str());
    embmTexture = LoadEffectTexture(prototype.embmTexture.c_str());
    explFlashTexture = LoadEffectTexture(prototype.explFlashTexture.c_str());
    explEmbmTexture = LoadEffectTexture(prototype.explEmbmTexture.c_str());
    plateEmbmTexture = LoadEffectTexture(prototype.planeEmbmTexture.c_str());
    explFlashSize = prototype.explFlashSize;
    explFlashEmbmSize = prototype.explFlashEmbmSize;
    Rebind(prototype, model);
}

// The nodes are plain pointers into the model, so this must be called again before drawing if that
// model goes away. Without a model, or for a fire without a group, the node stays null.
void BaseFire::Rebind(const Prototype& prototype, N5tNode* model) {
    fires.clear();
    for (const Prototype::Fire& fire : prototype.fires)
        fires.push_back({fire.offset, fire.direction, fire.dimensions,
                         FlameMatrix(fire.offset, fire.direction, fire.dimensions),
                         model && !fire.group.IsEmpty() ? model->FindByName(fire.group.CharPtr()) : nullptr});
}

N5mMatrix BaseFire::Fire::NodePlace() const { return ComputeNodeWorldTransform(node); }

// ---- Burning

void BaseFire::SetIntensity(float value) { intensity = std::clamp(value, 0.0f, 2.0f); }

// Only starts the timers. Render draws nothing at intensity 0, so the owner must also set an
// intensity for the flash and the first flame to be seen.
bool BaseFire::Ignite() {
    if (enabled) {
        flashTimer = 0.4f;
        glowTimer = 1;
    }
    return enabled;
}

// The timers stop just below zero, where the drawing methods take them as run out.
void BaseFire::Update(float frameTime) {
    if (flashTimer >= 0)
        flashTimer -= frameTime;
    // At double speed: the 1 from Ignite lasts half a second.
    if (glowTimer >= 0)
        glowTimer -= 2 * frameTime;
    time += frameTime;
    scroll += scrollSpeed * frameTime;
    // Keeps the fraction only, 1.05 becoming 0.05, so the picture goes on without a jump and the
    // number doesn't lose precision with time.
    scroll -= std::floor(scroll);
}

// ---- Drawing

void BaseFire::Render(FlameLights* lights) {
    if (intensity <= 0)
        return;
    // A nozzle that has just been lit shows flames even below 1: at intensity 0.5, a quarter of a
    // second after Ignite, the strength is max(0.5, -0.5) = 0.5.
    if (intensity >= 1 || glowTimer > 0)
        RenderFlames(std::max(glowTimer, intensity - 1));
    RenderGlow();
    RenderFlash();
    // Below 1 the lights would take a fractional power of a negative number, which is no number.
    if (lights && intensity >= 1)
        LightSurroundings(*lights);
}

void BaseFire::RenderFlames(float strength) {
    N5xEffect* effect = flameEffect.get();
    if (!effect || fires.empty())
        return;
    effect->SetTexture("ColorTexture", colourTexture);
    effect->SetTexture("ColorTexture2", colourTexture2);
    effect->SetTexture("AlphaTexture", alphaTexture);
    effect->SetFloat("Intensity", strength);
    effect->SetFloat("Time", scroll);
    // Made after the effect's values are set: it draws at the eighth flame and again when it goes
    // out of scope.
    Places places(effect, Star());
    for (const Fire& fire : fires) {
        // With a flicker of 0.1 and a random fraction of 0.5 the length is 0.95; with no flicker
        // it is exactly 1. Scaled before the fire's matrix, only the length along the flame
        // changes.
        const float length = 1 - flicker + flicker * RandomFraction();
        places.Add(ScalingMatrix(1, 1, length) * fire.matrix * fire.NodePlace());
    }
}

// The size counts in widths of the nozzle, as the fire's matrix already holds its dimensions. The
// plate stands half the direction vector away from the nozzle, so here the vector's length
// matters.
void BaseFire::DrawPlates(N5xEffect* effect, float size) {
    Places places(effect, Plate());
    for (const Fire& fire : fires)
        places.Add(ScalingMatrix(size, size, 1) * fire.matrix * TranslationMatrix(fire.direction * 0.5f) *
                   fire.NodePlace());
}

// Sets picture and intensity each time, since RenderFlash uses the same effect with others. Above
// 1 the glow grows no further; the flames take over.
void BaseFire::RenderGlow() {
    Set(plateEffect.get(), "PlaneTexture", plateTexture);
    Set(plateEffect.get(), "Intensity", std::min(intensity, 1.0f));
    DrawPlates(plateEffect.get(), 2);
}

void BaseFire::RenderFlash() {
    // The picture of the flash lives only in the first half of the timer: 0.4 gives full
    // intensity, 0.3 gives (0.3 - 0.2) * 5 = 0.5, and at 0.2 it is gone.
    if (flashTimer < 0.2f)
        return;
    Set(plateEffect.get(), "PlaneTexture", explFlashTexture);
    Set(plateEffect.get(), "Intensity", (flashTimer - 0.2f) * 5);
    DrawPlates(plateEffect.get(), explFlashSize);
}

void BaseFire::LightSurroundings(FlameLights& lights) const {
    for (const Fire& fire : fires) {
        // The same point as the middle of the plate. The power makes the light rise quickly: at
        // intensity 1.5 its strength is already about 0.81.
        N5mVector place = fire.offset + fire.direction * 0.5f;
        lights.AddFlameLight(place.TransformPointSelf(fire.NodePlace()), std::pow(intensity - 1, 0.3f));
    }
}

// ---- The air

void BaseFire::RenderDistortion() {
    // Cones and plates exclude each other, with the plates up to and including 1. The flash below
    // asks neither for distortion nor for intensity, only for its timer and picture.
    if (distortion && intensity > 1)
        RenderCones();
    else if (distortion && intensity > 0)
        RenderHotPlates();
    if (flashTimer >= 0 && explEmbmTexture)
        RenderFlashDistortion();
}

void BaseFire::RenderCones() {
    Set(coneEmbmEffect.get(), "Texture", embmTexture);
    Set(coneEmbmEffect.get(), "Time", scroll);
    Set(coneEmbmEffect.get(), "Intensity", intensity - 1);
    for (const Fire& fire : fires) {
        // The cone's radius goes from 1 to 2, so half of it begins as wide as the nozzle and ends
        // twice as wide, at 2.5 times the flame's length.
        const WorldPlace place(ScalingMatrix(0.5f, 0.5f, 2.5f) * fire.matrix * fire.NodePlace());
        DrawWithEffect(coneEmbmEffect.get(), Cone());
    }
}

void BaseFire::RenderHotPlates() {
    if (!plateEmbmEffect)
        return;
    // About the middle of the picture. Texture transforms move by their third row.
    const float c = std::cos(time), s = std::sin(time);
    // The third row brings the middle back: (0.5, 0.5) stays where it is at any angle. After a
    // quarter turn, c = 0 and s = 1, the corner (0, 0) arrives at (0, 1).
    const N5mMatrix turn{{c, -s, 0}, {s, c, 0}, {0.5f - 0.5f * (c + s), 0.5f - 0.5f * (c - s), 1}, {}};
    plateEmbmEffect->SetTexture("PlaneTexture", plateEmbmTexture);
    plateEmbmEffect->SetFloat("Intensity", intensity);
    plateEmbmEffect->SetMatrix("TexRot", turn);
    DrawPlates(plateEmbmEffect.get(), 0.7f);
}

void BaseFire::RenderFlashDistortion() {
    if (!plateEmbmEffect)
        return;
    plateEmbmEffect->SetTexture("PlaneTexture", explEmbmTexture);
    plateEmbmEffect->SetFloat("Intensity", flashTimer * 0.25f);
    // The effect is shared with RenderHotPlates, whose turn would otherwise still be set.
    plateEmbmEffect->SetMatrix("TexRot", N5mMatrix());
    // Grows while it fades: from 0.72 of the full size at 0.4 seconds left to the whole of it at
    // 0.
    DrawPlates(plateEmbmEffect.get(), ((1 - flashTimer) * 0.7f + 0.3f) * explFlashEmbmSize);
}

// ---- The kinds

PhotonFire::PhotonFire()
    : BaseFire("PhotonFire", 0.1f) {}

// Leaves flicker at 0, so these flames keep their full length.
void PhotonFire::Init(const Prototype& prototype, bool distorts, N5tNode* model) {
    InitFlames(prototype, {prototype.texture, "", prototype.alphaTexture}, distorts, model);
}

PlanetaryFire::PlanetaryFire()
    : BaseFire("PlanetaryFire", 0.25f) {}

void PlanetaryFire::Init(const Prototype& prototype, bool distorts, N5tNode* model) {
    InitFlames(prototype, {prototype.texture, prototype.fireTexture, prototype.alphaTexture}, distorts,
               model);
    flicker = prototype.rndScale;
}

Booster::Booster()
    : BaseFire("Booster", 0.25f) {}

void Booster::Init(const Prototype& prototype, bool distorts, N5tNode* model) {
    InitFlames(prototype,
               {prototype.boosterTexture, prototype.boosterFireTexture, prototype.boosterAlphaTexture},
               distorts, model);
    flicker = prototype.rndScale;
}

// Sets only the goal; Update moves the drawn intensity there. GetIntensity gives the goal as well.
void Booster::SetIntensity(float value) { targetIntensity = std::clamp(value, 0.0f, 1.0f); }

void Booster::Update(float frameTime) {
    BaseFire::Update(frameTime);
    // At most 1 per second: from 0 to 0.3 takes three frames of 0.1 seconds. The frame time must
    // not be negative, as clamp needs its lower bound below its upper one.
    intensity += std::clamp(targetIntensity - intensity, -frameTime, frameTime);
}

// Flames alone, without glow, flash or lights. With the goal at 0 they vanish at once, while
// Update still lowers the intensity, so a booster switched on again soon continues from what is
// left.
void Booster::Render(FlameLights*) {
    if (intensity > 0 && targetIntensity > 0)
        RenderFlames(intensity);
}
