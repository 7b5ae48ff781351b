/*
 * Draws the shock wave of an explosion as two half rings that grow, slide their texture and fade.
 * Render draws a half and notes it in a list shared by all rings. The RingGlow task, which the
 * first ring adds, then draws the noted ones again as the source of one halo and empties the list.
 * Draw works from the view that Render stored, so Render has to come first.
 */
#include "effects/explosion_ring.h"

#include "effects/effect_haze.h"
#include "engine/application/application.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int Steps = 80;     // of half a ring
constexpr float Delay = 0.1f; // of its life, before it is seen
constexpr float GlowIntensity = 0.6f;

const MeshData& HalfRing() {
    return GetSharedMesh(
        {"ExplosionRing", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLESTRIP, 2 * Steps, 1, [] {
             std::vector<float> vertices;
             // Both ends count: 81 pairs of an inner vertex at half the radius and an outer one at
             // the full radius. These 162 vertices make the strip's 160 triangles.
             for (int i = 0; i <= Steps; ++i) {
                 const float part = float(i) / Steps, angle = part * std::numbers::pi_v<float>;
                 const float x = std::cos(angle), y = std::sin(angle);
                 vertices.insert(vertices.end(), {x / 2, y / 2, 0, 0, part, x, y, 0, 1, part});
             }
             return vertices;
         }});
}

std::vector<ExplosionRing*> drawn; // since the last halo

struct DrawnRings final : Glowable {
    void RenderGlowSource() override {
        // Draw must not add to the list, which is being walked here.
        for (ExplosionRing* ring : drawn)
            ring->Draw();
    }
};

// Comes behind all rings of a pass.
class RingGlow final : public N5aTask {
public:
    // Higher priorities are drawn first, so 8 comes after 9 and 19.
    RingGlow()
        : N5aTask("RingGlow", ExplosionRing::Front - 1, ~0u) {}
    void Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) override { ExplosionRing::ShowGlow(); }
};

// The light outlasts the alpha: at half its life, with clear 1, alpha is 164 and light 209.
// Progress is capped at 1 because a negative value can't be converted to a DWORD.
DWORD Colour(float progress, float clear) {
    const float x = std::min(progress, 1.0f);
    const auto part = [clear](float value) { return DWORD((1 - value) * clear * 255); };
    const DWORD light = part(std::pow(x, 2.5f));
    return D3DCOLOR_ARGB(part(std::pow(x, 1.5f)), light, light, light);
}

} // namespace

ExplosionRing::ExplosionRing(const char* texture, const TVector<double>& position, float radius, Half half,
                             const N5mVector& axis, float lifetime)
    : ExplosionElement("ring", half, LocationMask, position, lifetime)
    , effect(LoadEffect("ExplosionRing"))
    , texture(LoadEffectTexture(texture))
    , radius(radius)
    , half(half)
    , axis(axis) {}

// The list holds plain pointers. A ring that goes between its Render and the halo would otherwise
// be drawn after its end.
ExplosionRing::~ExplosionRing() { std::erase(drawn, this); }

void ExplosionRing::OnAdded() {
    if (!manager->FindTask<RingGlow>())
        manager->AddTask(new RingGlow);
}

void ExplosionRing::Render(const N5mMatrix& newView, const N5mMatrix&, std::uint32_t) {
    if (!IsInHalf(newView))
        return;
    DevSetTransform(TransformView, newView);
    view = newView;
    // Past the delay the base of the power for the growth in Draw is positive.
    if (age <= Delay * lifetime || IsOver())
        return;
    Draw();
    drawn.push_back(this);
}

N5mVector ExplosionRing::GetWayToCamera() const {
    N5mMatrix back;
    return N5mMatrix::Inverse(back, view).t - GetPosition();
}

// What is seen of one that reaches so far. When it passes the eye it would be a sheet across the picture.
float ExplosionRing::GetPartBeside(float reach) const {
    constexpr float clearFrom = 0.3f; // of its reach
    const N5mVector toCamera = GetWayToCamera();
    const float above = toCamera.DotWith(axis), level = (toCamera - axis * above).Length();
    // Zero while the camera is level with the band between half the reach and the reach. With
    // reach 10, a camera in the ring's plane at 12 is 2 beside it, and 2 / 3 leaves about 0.67 of
    // the ring visible.
    const float beside = std::max({level - reach, reach / 2 - level, 0.0f});
    return std::min(std::hypot(beside, above) / (clearFrom * reach), 1.0f);
}

// Y points to the camera in front, away from it behind.
N5mMatrix ExplosionRing::GetOrientation() const {
    const N5mVector toCamera = GetWayToCamera();
    const N5mVector x = Normalized(Cross(half == Front ? -toCamera : toCamera, axis));
    // Crossing twice with the axis leaves the part of the way that lies in the ring's plane. The
    // halves get opposite Y and so meet along X.
    return {x, Normalized(Cross(x, axis)), axis, {}};
}

void ExplosionRing::Draw() {
    if (!effect)
        return;
    // The floor of 0.3 seconds matters only for lives under 3 seconds, whose delay ends sooner.
    const float slide = std::pow(std::max(age, 0.3f) / lifetime, 0.8f);
    // Growth starts from zero after the delay and slows down. At the end it is 0.9 to the power
    // 0.8, so about 0.92 of the radius is reached.
    const float grown = std::pow(age / lifetime - Delay, 0.8f);
    const WorldPlace place(ScalingMatrix(grown * radius) * GetOrientation() *
                           TranslationMatrix(GetPosition()));
    effect->SetTexture("tex0", texture);
    effect->SetMatrix("trans0", N5mMatrix{{1, 0, 0}, {0, 5, 0}, {-slide, 0, 1}, {}});
    effect->SetMatrix("trans1", N5mMatrix{{1, 0, 0}, {0, 1, 0}, {0, 0.02f * grown, 1}, {}});
    N5mVector seen;
    const float away = GetPosition().TransformPoint(seen, view).Length();
    effect->SetDword("color", Colour(age / lifetime, GetClearPart(away) * GetPartBeside(grown * radius)));
    DrawWithEffect(effect.get(), HalfRing());
    DevApplyStagePreset(0);
}

void ExplosionRing::ShowGlow() {
    DrawnRings rings;
    if (!drawn.empty())
        Glow::RenderGlowable(rings, GlowIntensity);
    // Otherwise the halo of the next pass would show this pass's rings again.
    drawn.clear();
}
