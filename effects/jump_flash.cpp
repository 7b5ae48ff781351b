/*
 * Adds light over a ship in two layers: copies of its hull, swollen along their normals and
 * stretched along Z, then a glowing square that faces the camera. Draw turns seconds into a part
 * from 0 to 1 and picks by kind and part the Shapes that DrawShape hands to the shaders. HidesShip
 * and Draw share HideFrom, so the hull goes or comes just as the shapes change. Nothing is
 * remembered between frames.
 */
#include "effects/jump_flash.h"

#include "effects/screen_pass.h"
#include "engine/render/node.h"
#include "engine/render/shader_pair.h"
#include "engine/render/state_scope.h"

#include <algorithm>
#include <cmath>

// Times are parts of the whole flash, lengths are the ship's radius.

namespace {

// With a Duration of 4 this is 3.2 seconds.
constexpr float HideFrom = 0.8f;

// What lies beyond a place along the ship is moved away from there by a factor, then everything is blown up
// along its normals. c0: ship to screen; c4: node to ship; c8: push, place, factor before it, factor beyond
// it; c9: towards the eye, in the node's space.
constexpr char VertexText[] = "vs_2_0\n"
                              "dcl_position v0\n"
                              "dcl_normal v1\n"
                              "def c10, 1, 0, 0, 0\n"
                              "mad r0.xyz, v1, c8.x, v0\n"
                              "mov r0.w, c10.x\n"
                              "m4x4 r1, r0, c4\n"
                              "add r2.x, r1.z, -c8.y\n"
                              "min r2.y, r2.x, c10.y\n"
                              "max r2.z, r2.x, c10.y\n"
                              "mul r2.y, r2.y, c8.z\n"
                              "mad r2.x, r2.z, c8.w, r2.y\n"
                              "add r1.z, r2.x, c8.y\n"
                              "m4x4 oPos, r1, c0\n"
                              "dp3 r3.x, v1, c9\n"
                              "mad r3.x, -r3.x, r3.x, c10.x\n" // brightest at its edges
                              "mov oD0, r3.x\n";
constexpr char PixelText[] = "ps_1_1\n"
                             "mul r0, v0, c0\n";

float Square(float x) { return x * x; }

// m4x4 wants one register for each column, while the engine's matrices take row vectors; hence the
// transposing.
D3DMATRIX Columns(const N5mMatrix& matrix) {
    D3DMATRIX columns = DevExpandMatrix(matrix);
    D3DXMatrixTranspose(&columns, &columns);
    return columns;
}

} // namespace

// The defaults stretch nothing, so light and push alone give a swollen copy. The factor before is
// for what has a smaller Z than from, behind for what has a greater one, towards the bow.
struct JumpFlash::Shape {
    float light = 0;
    float push = 0;               // metres
    float from = 0;               // metres along the ship
    float before = 1, behind = 1; // how much longer it is on both sides of there
};

JumpFlash::JumpFlash(Kind kind)
    : kind(kind)
    , texture(LoadEffectTexture("Resources\\xpass.tga"))
    , vertexShader(MakeVertexShader(VertexText))
    , pixelShader(MakePixelShader(PixelText)) {}

// A departing ship is hidden after 3.2 seconds, an arriving one until then. Once the flash is over
// the answer is false for both.
bool JumpFlash::HidesShip(double seconds) const {
    const bool late = seconds > HideFrom * Duration;
    return !IsOver(seconds) && late == (kind == Departure);
}

void JumpFlash::Draw(double seconds, N5tNode& model) const {
    if (seconds < 0 || IsOver(seconds))
        return;
    const auto t = static_cast<float>(seconds / Duration);
    const float radius = model.radius;
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_ONE, D3DBLEND_ONE);
    states.Plain();
    // The place slides from 3.6 radii at 0.6 to -1.2 at 0.8. At first the hull lies before it and
    // is drawn out fourfold, its middle to 3.6 - 4 * 3.6 = -10.8 radii; at the end it lies beyond
    // and has its true length.
    if (kind == Arrival) {
        if (t > 0.6f && t < HideFrom)
            DrawShape({1, 0, (18 - 24 * t) * radius, 4, 1}, model);
        if (t >= HideFrom) {
            const float gone = (t - HideFrom) * 5;
            DrawShape({1 - gone, (gone + 0.1f) * 0.05f * radius}, model);
        }
    } else if (t > 0.5f) {
        // k runs from 0 to 1 over the second half. At 0.8 it is 0.6: the light has reached 1 and
        // the push 0.0216 radii, close to the 0.02 with which the next branch begins.
        const float k = (t - 0.5f) * 2;
        if (t < HideFrom) {
            DrawShape({k / 0.6f, k * k * 0.06f * radius}, model);
        } else {
            // The swollen copy fades as gone nears 1. The other keeps full light until gone is
            // 0.5, since DrawShape clamps it. Its place waits at 1.2 radii until 0.9, then runs
            // back to -1.2, and what lies beyond it shoots forward fourfold.
            const float gone = std::sqrt((k - 0.6f) * 2.5f);
            DrawShape({1 - gone, (0.02f + gone * 0.25f) * radius}, model);
            DrawShape({1.5f - gone, 0, (1.2f - 2.4f * std::max(10 * t - 9, 0.0f)) * radius, 1, 4}, model);
        }
    }
    DrawGlow(t, radius);
    DevSetTexture(nullptr, 0);
}

void JumpFlash::DrawShape(const Shape& shape, N5tNode& model) const {
    N5mMatrix ship, view, projection;
    // To be read before model.Draw: during it the callback finds the node's own matrix there.
    DevGetTransform(TransformWorld, ship);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    const N5mMatrix fromWorld = Inverse(ship);
    const N5mVector eye = Inverse(view).t;
    SetVertexMatrix(0, MakeClipMatrix(ship * view, projection));
    const float form[4] = {shape.push, shape.from, shape.before, shape.behind};
    const float light = std::clamp(shape.light, 0.0f, 1.0f),
                colour[4] = {light, light * 0.5f, light * 0.133f, light};
    const DrawCallback callback = [&](N5tNode& node, int code, int) {
        if (code != 2)
            return int(code == 0);
        N5mMatrix place;
        DevGetTransform(TransformWorld, place);
        const D3DMATRIX toShip = Columns(place * fromWorld);
        N5mVector towardsEye;
        eye.TransformPoint(towardsEye, Inverse(place));
        // One direction from the node's centre serves all its vertices. A normal at 60 degrees to
        // it gets 1 - 0.5 * 0.5 = 0.75 of the light, one that points at the eye gets none.
        towardsEye = Normalized(towardsEye - node.centre);
        const float look[4] = {towardsEye.x, towardsEye.y, towardsEye.z, 0};
        DevSetVertexShaderConstants(4, &toShip.m[0][0], 4);
        DevSetVertexShaderConstants(8, form, 1);
        DevSetVertexShaderConstants(9, look, 1);
        DevSetPixelShaderConstants(0, colour, 1);
        DevGetDevice()->SetVertexShader(vertexShader.Get());
        DevGetDevice()->SetPixelShader(pixelShader.Get());
        return 0;
    };
    model.Draw(DrawWithCallback | DrawUnculled, &callback);
    ShaderPair::Unbind();
}

// A ring that spreads from the middle to the edge of a round cloud.
void JumpFlash::DrawGlow(float part, float radius) const {
    if (!glow)
        return;
    N5mMatrix view;
    DevGetTransform(TransformView, view);
    // Full from 0.2 to 0.9, which is from 0.8 to 3.6 seconds.
    const float appears = std::min(part * 5, 1.0f), goes = std::min((1 - part) * 10, 1.0f);
    const WorldPlace place(ScalingMatrix(1.5f * radius) * FacingCamera(view));
    static const SharedMesh square{"JumpFlash", VertexPosition, 12, D3DPT_TRIANGLESTRIP, 2, 2, [] {
                                       return std::vector<float>{-1, -1, 0, -1, 1, 0, 1, -1, 0, 1, 1, 0};
                                   }};
    glow->SetTexture("pattern", texture);
    glow->SetVector("look", {5 - 4 * part, part, std::sin(part), std::cos(part)});
    // The fourth value stays 0 until 0.8; at 0.9 it is 0.5 squared, 0.25.
    glow->SetColor("colour", {appears * goes, 0.5f * appears * goes, 0.133f * appears * goes,
                              Square(std::clamp((part - 0.8f) * 5, 0.0f, 1.0f)) * goes});
    DrawWithEffect(glow.get(), GetSharedMesh(square));
}
