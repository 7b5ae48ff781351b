/*
 * Draws glowing layers around a mesh: a fire, a disguise and a pull field. Init takes the mesh
 * from the prototype's scene and keeps a pointer, so the prototype must outlive the effect. Render
 * checks the intensity and calls DrawWithGlow, which draws through RenderGlowSource and then hands
 * the object to Glow for the halo. The world transform is shared state: WorldPlace changes it, and
 * ToModel reads what is set at that moment.
 */
#include "effects/sheath.h"

#include "engine/application/application.h"
#include "engine/core/ini_cache.h"

#include <algorithm>
#include <cmath>

namespace {

// Two dots at the beginning stand for the folder of all models.
std::string ReadTexture(const std::string& file, const std::string& section, const std::string& key,
                        const char* usual) {
    std::string path;
    IniGetString(path, file, section, key);
    if (path.empty())
        path = usual;
    return path.starts_with("..") ? "Models" + path.substr(2) : path;
}

// Depth first: a node itself, then what is below it, then its next sibling. The mesh still belongs
// to its scene.
N5tObject* FindMesh(N5tNode* node) {
    for (; node; node = node->next) {
        if (auto* mesh = dynamic_cast<N5tObject*>(node))
            return mesh;
        if (N5tObject* below = FindMesh(node->firstChild))
            return below;
    }
    return nullptr;
}

// Y along the vector, the others across it.
N5mMatrix BasisAlong(const N5mVector& vector) {
    const N5mVector y = Normalized(vector);
    // The helper axis must not be parallel to y, or the cross product would vanish: for y = (1, 0,
    // 0) it is Z. The vector itself needs some length.
    const N5mVector beside = std::abs(y.x) < 0.9f ? N5mVector{1, 0, 0} : N5mVector{0, 0, 1};
    const N5mVector z = Normalized(Cross(y, beside));
    return {Cross(y, z), y, z, {}};
}

// From camera space to the model's, so the translation is where the eye is, in the model's units.
N5mMatrix ToModel() {
    N5mMatrix world, view;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    return Inverse(world * view);
}

// From inside one looks through it: 0 there, 1 from outside.
float SeenFromOutside(float radius) { return std::clamp(ToModel().t.Length() / radius - 1, 0.0f, 1.0f); }

} // namespace

Sheath::Prototype::Prototype(const std::string& file, const std::string& section, const std::string& prefix,
                             const std::string& folder)
    : texture1(ReadTexture(file, section, prefix + "Texture1", "..\\AtmoFire\\aurorav.tga"))
    , texture2(ReadTexture(file, section, prefix + "Texture2", "..\\AtmoFire\\flashes.tga"))
    , planeTexture(ReadTexture(file, section, prefix + "PlaneTexture", "..\\AtmoFire\\power_field.tga")) {
    const std::pair<const char*, float*> numbers[] = {
        {"RandScale", &randScale},         {"RandDisplacement", &randDisplacement},
        {"MaxIntensity", &maxIntensity},   {"MinIntensity", &minIntensity},
        {"Texture1Speed", &texture1Speed}, {"Texture2Speed", &texture2Speed},
        {"Texture2Scale", &texture2Scale}, {"Model2Scale", &model2Scale},
        {"Model2Opacity", &model2Opacity}, {"GlowOpacity", &glowOpacity}};
    for (const auto& [key, number] : numbers)
        IniGetFloat(*number, file, section, prefix + key);
    std::string model;
    if (IniGetString(model, file, section, prefix + "Model") && !model.empty())
        scene = std::make_unique<N5tScene>((folder + model).c_str(), 0);
}

// ---- Both kinds

Sheath::Sheath(const char* effect)
    : effect(LoadEffect(effect)) {}

Sheath::~Sheath() = default;

void Sheath::Init(const Prototype& newPrototype) {
    prototype = &newPrototype;
    alphaTexture = LoadFlameTexture(prototype->texture1.c_str());
    fireTexture = LoadFlameTexture(prototype->texture2.c_str());
    mesh = prototype->scene ? FindMesh(prototype->scene->firstRoot) : nullptr;
    // Kept above 0 because FromCamera and SeenFromOutside divide by it.
    radius = mesh ? std::max(mesh->radius, 0.01f) : 1;
}

void Sheath::DrawSurface(N5xEffect& with) {
    const WorldPlace place(ComputeNodeWorldTransform(mesh->parent));
    mesh->BindStreams();
    with.ForEachPass([&] {
        if (mesh->mesh.indices)
            DevDrawIndexed(mesh->mesh.primitiveType, 0, mesh->mesh.vertexCount, 0, mesh->mesh.primitiveCount);
        else
            DevDrawPrimitive(mesh->mesh.primitiveType, 0, mesh->mesh.primitiveCount);
    });
    DevSetIndexBuffer(nullptr);
}

N5mMatrix Sheath::Tremble() const {
    const float scale = 1 + RandomFraction() * prototype->randScale;
    const N5mVector shift{RandomFraction(), RandomFraction(), RandomFraction()};
    return ScalingMatrix(scale) * TranslationMatrix(shift * prototype->randDisplacement);
}

// Leads from camera space to a frame where y runs along the direction and lengths count in radii;
// the texture matrices build on it. It is called after the trembling place is set and before
// DrawShell sets its own, so that the layers share one mapping.
N5mMatrix Sheath::FromCamera() const {
    return ToModel() * Inverse(BasisAlong(direction)) * ScalingMatrix(1 / radius);
}

void Sheath::DrawWithGlow() {
    DevSetDepthTest(1);
    RenderGlowSource();
    // At 1.5 radii from the middle SeenFromOutside gives 0.5, so a glowOpacity of 0.8 becomes 0.4.
    // From inside there is no halo.
    if (const float halo = prototype->glowOpacity * SeenFromOutside(radius); halo > 0)
        Glow::RenderGlowable(*this, halo);
    DevApplyStagePreset(0);
}

void Sheath::DrawShell(N5xEffect& with, float scale, float opacity) {
    const WorldPlace place(ScalingMatrix(scale));
    // Inside, 0.4 of the opacity is left; at 1.5 radii it is 0.7, and from 2 on all of it.
    with.SetFloat("Opacity", opacity * std::lerp(0.4f, 1.0f, SeenFromOutside(radius)));
    DrawSurface(with);
}

// ---- The fire

void AtmosphereFire::Render() {
    if (!HasSurface() || intensity < 0.1f)
        return;
    intensity = std::min(intensity, 1.0f);
    DrawWithGlow();
}

void AtmosphereFire::RenderGlowSource() {
    if (!effect)
        return;
    const WorldPlace place(Tremble());
    const N5mMatrix fromCamera = FromCamera();
    const double time = N5aGameTime();
    // Drops whole repeats while the number is still a double: a time of 1000.25 at speed 0.5 is
    // 500.125, which leaves 0.125. As a float, a long game time would make the motion jerky.
    const auto wrapped = [time](float speed) { return float(std::fmod(time * speed, 1)); };
    // Falls from maxIntensity to minIntensity as the intensity rises, which slides the alpha
    // texture along the direction.
    const float drawnBack = std::lerp(prototype->maxIntensity, prototype->minIntensity, intensity);
    effect->SetTexture("AlphaTexture", alphaTexture);
    effect->SetTexture("FireTexture", fireTexture);
    effect->SetMatrix("ATransform", fromCamera * TranslationMatrix({0, drawnBack, 0}) *
                                        ScalingMatrix(0.3f, 0.9f + 0.2f * RandomFraction(), 10) *
                                        TranslationMatrix({wrapped(prototype->texture1Speed), 0, 0}));
    // A texture of the usual scale covers the surface once.
    const float tiles = prototype->texture2Scale * 10;
    // The shift counts in repeats, so it is multiplied by the scale, as tiles is. The fire thus
    // moves by a tenth of its speed in radii per second, however fine the texture is.
    effect->SetMatrix(
        "FTransform",
        fromCamera * ScalingMatrix(tiles) *
            TranslationMatrix({0, -wrapped(prototype->texture2Speed * prototype->texture2Scale), 0}));
    DrawShell(*effect, prototype->model2Scale, prototype->model2Opacity);
    DrawShell(*effect, 1, 1);
}

// ---- The disguise

void DisguiseGlow::Render() {
    if (HasSurface() && intensity > 0)
        DrawWithGlow();
}

void DisguiseGlow::RenderGlowSource() {
    if (!effect)
        return;
    constexpr float open = 1.7f, closed = -1, drift = 0.05f;
    const N5mMatrix fromCamera = FromCamera();
    const auto moved = static_cast<float>(std::fmod(N5aGameTime() * drift, 1));
    effect->SetTexture("AlphaTexture", alphaTexture);
    effect->SetTexture("FireTexture", fireTexture);
    effect->SetFloat("Green", 1);
    // At an intensity of 0.5 the alpha texture is shifted by 0.35, halfway from open to closed.
    // The drift takes 20 seconds for one repeat.
    effect->SetMatrix("ATransform",
                      fromCamera * TranslationMatrix({moved, std::lerp(open, closed, intensity), 0}));
    effect->SetMatrix("FTransform", fromCamera * ScalingMatrix(0.5f) * TranslationMatrix({0, moved, 0}));
    DrawShell(*effect, 1, 1);
    DrawShell(*effect, prototype->model2Scale, prototype->model2Opacity);
}

// ---- The field

PullEffect::PullEffect()
    : Sheath("PullEffect")
    , planeEffect(LoadEffect("PullEffectPlane")) {}

void PullEffect::Init(const Prototype& newPrototype) {
    Sheath::Init(newPrototype);
    planeTexture = LoadFlameTexture(newPrototype.planeTexture.c_str());
    radii = {10, 10, 10};
}

void PullEffect::Render() {
    if (!HasSurface() || intensity < 0.1f)
        return;
    // BasisAlong and DrawPlane normalise the direction, which a vector of no length doesn't allow.
    if (direction.Length() < 0.01f)
        direction = {0, 0, 1};
    DrawWithGlow();
}

void PullEffect::RenderGlowSource() {
    if (effect) {
        // Ends with this block, so the plane doesn't shake along.
        const WorldPlace place(Tremble());
        const N5mMatrix fromCamera = FromCamera();
        const float drawnBack = std::lerp(prototype->maxIntensity, prototype->minIntensity, intensity);
        effect->SetTexture("AlphaTexture", alphaTexture);
        effect->SetTexture("FireTexture", fireTexture);
        effect->SetFloat("Cold", 1);
        effect->SetMatrix("ATransform", fromCamera * TranslationMatrix({0, drawnBack, 0}));
        // Lightning: another piece of the picture in each frame, and in the outermost layer.
        const auto strike = [&] {
            // Turns about the picture's middle: one radius from the axis becomes 0.25, and after
            // the shift the piece lies between 0.25 and 0.75.
            effect->SetMatrix("FTransform", fromCamera * ScalingMatrix(0.25f, 0.25f, 1) *
                                                RotationZMatrix(RandomFraction() * 4) *
                                                TranslationMatrix({0.5f, 0.5f, 0}));
        };
        strike();
        DrawShell(*effect, prototype->model2Scale, prototype->model2Opacity);
        DrawShell(*effect, 1, 1);
        strike();
        DrawShell(*effect, prototype->model2Scale, prototype->model2Opacity);
    }
    if (drawPlane)
        DrawPlane();
}

// Where the stream meets the field's ellipsoid, on its surface.
void PullEffect::DrawPlane() {
    // The place n * d is on the ellipsoid when d * d * n.DotWith(bent) is 1. With radii of 10, 10
    // and 20 and n along Z, bent.z is 1/400 and the distance 20. The surface's normal there is
    // along bent, not n, so the plate lies flat even where the radii differ. No radius may be 0.
    const N5mVector n = Normalized(-direction),
                    bent{n.x / (radii.x * radii.x), n.y / (radii.y * radii.y), n.z / (radii.z * radii.z)};
    const float distance = 1 / std::sqrt(n.DotWith(bent)),
                size = (0.8f + 0.2f * RandomFraction()) * intensity * 50;
    const N5mMatrix basis = BasisAlong(bent);
    const N5mMatrix upright{basis.x, basis.z, basis.y, n * distance}; // the plate lies in X and Y
    static const SharedMesh plate{
        "PullEffectPlane", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLESTRIP, 2, 1, [] {
            return std::vector<float>{-0.5f, -0.5f, 0, 0, 0, -0.5f, 0.5f, 0, 0, 1,
                                      0.5f,  -0.5f, 0, 1, 0, 0.5f,  0.5f, 0, 1, 1};
        }};
    if (!planeEffect)
        return;
    // Scaled first, so that the distance from the middle isn't scaled too.
    const WorldPlace place(ScalingMatrix(size) * upright);
    planeEffect->SetTexture("tex0", planeTexture);
    planeEffect->SetFloat("Turn", RandomFraction() * 4);
    DrawWithEffect(planeEffect.get(), GetSharedMesh(plate));
}
