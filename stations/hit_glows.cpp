/*
 * Keeps a small set of glowing spots on a force field and draws each as a lit dome with a patch of
 * light on it. Add starts a spot or renews those near it, Update lets them fade, and Render draws
 * what is left. The first count entries of the array are alive, in no particular order.
 */
#include "stations/hit_glows.h"

#include "weaponry/light_quads.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Half a ball of radius 1 over the XY plane.
const MeshData& Dome() {
    // Each of the 120 cells has two triangles, which makes 240 triangles, or 720 vertices of six
    // floats.
    constexpr int rings = 6, steps = 20;
    return GetSharedMesh(
        {"CruiserPullEffect", VertexPosition | VertexNormal, 24, D3DPT_TRIANGLELIST, 2 * rings * steps, 1,
         [] {
             constexpr float right = std::numbers::pi_v<float> / 2;
             std::vector<float> vertices;
             const auto add = [&](int ring, int step) {
                 // Ring 0 is the top and ring 6 the rim, where z is 0; 20 steps make a full turn.
                 const float down = right * float(ring) / rings, round = 4 * right * float(step) / steps;
                 const float x = std::sin(down) * std::cos(round), y = std::sin(down) * std::sin(round),
                             z = std::cos(down);
                 // On a ball of radius 1 around the origin, the normal equals the place.
                 vertices.insert(vertices.end(), {x, y, z, x, y, z});
             };
             for (int ring = 0; ring < rings; ++ring)
                 for (int step = 0; step < steps; ++step)
                     for (const auto& [r, s] : {std::pair{0, 0}, {1, 0}, {0, 1}, {0, 1}, {1, 0}, {1, 1}})
                         add(ring + r, step + s);
             return vertices;
         }});
}

// The piece of the field that lights up.
class FieldPiece final : public PullEffect {
public:
    FieldPiece() {
        drawPlane = false; // all lightning is drawn at once
        direction = {0, 0, -1};
    }

private:
    bool HasSurface() const override { return true; }
    void DrawSurface(N5xEffect& with) override { DrawWithEffect(&with, Dome()); }
};

} // namespace

void HitGlows::Load(const std::string& settings) {
    type = std::make_unique<Sheath::Prototype>(settings, "CruiserPullEffect", "", "");
    field = std::make_unique<FieldPiece>();
    field->Init(*type);
}

void HitGlows::Add(const N5mVector& place, const N5mVector& normal) {
    constexpr float near = 50; // metres
    const Glow fresh{place, normal.LengthSquared() > 0 ? normal : place, 1};
    bool known = false;
    // There is no early end: every spot within 50 metres is set to the new one, even if that makes
    // two alike.
    for (int i = 0; i < count; ++i)
        if (Glow& glow = glows[static_cast<std::size_t>(i)]; (glow.place - place).Length() < near) {
            glow = fresh;
            known = true;
        }
    if (known)
        return;
    // When all 40 are in use the first is replaced, which needn't be the oldest, as Update moves
    // spots about.
    glows[count < Most ? static_cast<std::size_t>(count++) : 0] = fresh;
}

void HitGlows::Update(float time) {
    constexpr float loss = 0.4f; // per second
    for (int i = 0; i < count;) {
        Glow& glow = glows[static_cast<std::size_t>(i)];
        // From full strength a spot lasts 2.5 seconds.
        glow.strength -= loss * time;
        if (glow.strength > 0)
            ++i;
        else
            glow = glows[static_cast<std::size_t>(--count)];
    }
}

void HitGlows::Render(float size) {
    if (count == 0)
        return;
    for (int i = 0; field && i < count; ++i) {
        const auto& [place, normal, strength] = glows[static_cast<std::size_t>(i)];
        N5mMatrix frame = FrameOn(normal);
        frame.t = place;
        // The dome is as wide as the given size and a fifth of it high, standing on the plane
        // across the normal.
        const WorldPlace placed(ScalingMatrix(size / 2, size / 2, size / 5) * frame);
        field->intensity = strength;
        field->Render();
    }
    LightQuads light;
    for (int i = 0; i < count; ++i) {
        const Glow& glow = glows[static_cast<std::size_t>(i)];
        // The patch grows from 0.8 to 1.4 times the size while it fades.
        light.AddSpot(glow.place, size * (1.4f - 0.6f * glow.strength), glow.strength);
    }
    light.Draw(LoadEffectTexture("Models\\AtmoFire\\power_field.tga"));
}
