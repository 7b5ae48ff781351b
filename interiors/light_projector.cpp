#include "interiors/light_projector.h"

#include "effects/kept_states.h"
#include "effects/screen_pass.h"
#include "engine/core/cross.h"
#include "engine/render/device.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene_lights.h"
#include "objects/shadow_picture.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr UINT Size = 512; // pixels of the picture, each way

std::string CasterShader(int bones) {
    return "vs_2_0\ndef c3, 0, 0, 0, 1\ndcl_position v0\n" + MoveByBones(bones) +
           "dp4 oPos.x, r5, c0\n"
           "dp4 oPos.y, r5, c1\n"
           "mov oPos.zw, c3\n"
           "dp4 oD0, r5, c2\n";
}

// For each caster where the picture is read, and how far away this is from his lamp.
std::string RoomShader(unsigned casters) {
    std::string text = "vs_1_1\ndcl_position v0\nm4x4 oPos, v0, c0\n";
    for (unsigned i = 0; i < casters; ++i) {
        const std::string first = std::to_string(4 + 4 * i), depth = std::to_string(6 + 4 * i);
        text += "m4x3 oT" + std::to_string(i) + ".xyz, v0, c" + first + "\n";
        text += "dp4 oD0." + std::string(1, "xyzw"[i]) + ", v0, c" + depth + "\n";
    }
    return text;
}

constexpr char CasterPixels[] = "ps_1_1\n"
                                "def c0, 0, 0, 0, 1\n"
                                "mov r0, v0.a\n";

// Black, and denser the more people stand before the lamp. Channels without a caster are white everywhere.
std::string RoomPixels(unsigned casters) {
    std::string text = "ps_1_4\ndef c0, 0, 0, 0, 0.4\n";
    for (unsigned i = 0; i < casters; ++i)
        text += "texld r" + std::to_string(i) + ", t" + std::to_string(i) + "\n";
    for (unsigned i = 1; i < casters; ++i) {
        const std::string channel(1, "rgba"[i]);
        text += "mov r0." + channel + ", r" + std::to_string(i) + "." + channel + "\n";
    }
    return text + "sub_x8_sat r0, v0, r0\n"
                  "add_x4_sat r0, r0_x2, r0_x2\n"
                  "dp4 r0.a, r0, c0.a\n"
                  "mov r0.rgb, c0\n";
}

// From the room into the ball as the lamp sees it: -1 to 1 across, 0 to 1 along the light.
N5mMatrix LookFromLamp(const LightProjector::Caster& caster) {
    N5mVector z, x, y;
    N5mVector::Normalize(z, caster.light);
    N5mVector::Normalize(x, Cross(std::abs(z.z) > 0.9f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1}, z));
    y = Cross(z, x);
    const float across = 1 / caster.radius, along = 0.5f / caster.radius;
    N5mMatrix frame{{x.x * across, y.x * across, z.x * along},
                    {x.y * across, y.y * across, z.y * along},
                    {x.z * across, y.z * across, z.z * along},
                    {}};
    const N5mVector& centre = caster.centre;
    frame.t = {-centre.DotWith(x) * across, -centre.DotWith(y) * across, 0.5f - centre.DotWith(z) * along};
    return frame;
}

// From there into texture coordinates. What lies hardly behind is not in the shadow: he would darken himself.
N5mMatrix ReadPicture(const N5mMatrix& frame) {
    constexpr float margin = 0.05f;
    const N5mMatrix toTexture{{0.5f, 0, 0}, {0, -0.5f, 0}, {0, 0, 1}, {0.5f, 0.5f, -margin}};
    return frame * toTexture;
}

// The corners of what his shadow may reach, in the room: from the side of the caster's ball that looks at the
// lamp to `reach` metres behind the ball.
std::array<N5mVector, 8> GetShadow(const N5mMatrix& frame, float reach) {
    N5mMatrix fromLamp;
    N5mMatrix::Inverse(fromLamp, frame);
    const float end = 1 + reach * N5mVector{frame.x.z, frame.y.z, frame.z.z}.Length();
    std::array<N5mVector, 8> corners;
    for (unsigned i = 0; i < corners.size(); ++i) {
        corners[i] = {i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? end : 0.0f};
        corners[i].TransformPointSelf(fromLamp);
    }
    return corners;
}

// Draws only what lies in a box round all shadows, which is as the first lamp sees them: most lamps of a room
// shine the same way. Until D3DRS_CLIPPLANEENABLE is 0 again.
void ClipToShadows(std::span<const N5mMatrix> frames, float reach, const D3DMATRIX& camera) {
    constexpr float far = std::numeric_limits<float>::max();
    std::array<float, 3> low{far, far, far}, high{-far, -far, -far};
    for (const N5mMatrix& frame : frames)
        for (N5mVector corner : GetShadow(frame, reach)) {
            corner.TransformPointSelf(frames[0]);
            const std::array<float, 3> place{corner.x, corner.y, corner.z};
            for (std::size_t axis = 0; axis < place.size(); ++axis) {
                low[axis] = std::min(low[axis], place[axis]);
                high[axis] = std::max(high[axis], place[axis]);
            }
        }
    D3DMATRIX toBox;
    D3DXMatrixInverse(&toBox, nullptr, &camera);
    const D3DMATRIX box = DevExpandMatrix(frames[0]);
    D3DXMatrixMultiply(&toBox, &toBox, &box);
    IDirect3DDevice9& device = *DevGetDevice();
    for (DWORD axis = 0; axis < low.size(); ++axis) {
        std::array<float, 4> above, below;
        for (std::size_t row = 0; row < above.size(); ++row) {
            const float place = toBox.m[row][axis], one = toBox.m[row][3];
            above[row] = place - low[axis] * one;
            below[row] = high[axis] * one - place;
        }
        device.SetClipPlane(2 * axis, above.data());
        device.SetClipPlane(2 * axis + 1, below.data());
    }
    device.SetRenderState(D3DRS_CLIPPLANEENABLE, (1u << 2 * low.size()) - 1);
}

// From the world to the screen.
D3DMATRIX GetCamera() {
    N5mMatrix view, projection;
    int perspective = 0;
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
    D3DMATRIX camera = DevExpandMatrix(view);
    const D3DMATRIX last = DevExpandMatrix(projection, perspective);
    D3DXMatrixMultiply(&camera, &camera, &last);
    return camera;
}

void SetColumns(unsigned first, const D3DMATRIX& matrix, unsigned count) {
    D3DMATRIX columns;
    D3DXMatrixTranspose(&columns, &matrix);
    DevSetVertexShaderConstants(first, &columns.m[0][0], count);
}

N5mMatrix GetWorld() {
    N5mMatrix world;
    DevGetTransform(TransformWorld, world);
    return world;
}

} // namespace

LightProjector::LightProjector()
    : targets(AcquireRenderTargets(Size, Size, TextureA8R8G8B8, 0, 1))
    , casterPixels(MakePixelShader(CasterPixels)) {
    for (unsigned i = 0; i < Channels; ++i) {
        roomShaders[i] = MakeVertexShader(RoomShader(i + 1));
        roomPixels[i] = MakePixelShader(RoomPixels(i + 1));
    }
    for (int bones = 0; bones <= MostBones; ++bones)
        casterShaders[static_cast<std::size_t>(bones)] = MakeVertexShader(CasterShader(bones));
}

LightProjector::~LightProjector() { ReleaseRenderTargets(targets); }

void LightProjector::DrawCaster(const Caster& caster, const N5mMatrix& frame, DWORD channel) const {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_COLORWRITEENABLE, 1u << channel);
    const DrawCallback draw = [&](N5tNode& node, int code, int) {
        if (code != 2)
            return int(code == 0);
        SetColumns(0, DevExpandMatrix(GetWorld() * frame), 3);
        device.SetVertexShader(casterShaders[static_cast<std::size_t>(CountBones(node))].Get());
        device.SetPixelShader(casterPixels.Get());
        return 0;
    };
    const PixelScope pixels(ShadowPixelWidth(caster.radius, Size));
    DevPushWorldMatrix(caster.place, 0);
    caster.node.Draw(DrawWithCallback | DrawUnculled, &draw);
    DevPopWorldMatrix();
}

void LightProjector::Darken(std::span<const N5mMatrix> frames, float reach,
                            const std::function<void(const DrawCallback&)>& drawRoom) const {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_COLORWRITEENABLE, 0xF);
    device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    DevSetDepthTest(1);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 0);
    const auto count = static_cast<unsigned>(frames.size());
    SetPictureFilter(D3DTEXF_LINEAR, count);
    for (unsigned i = 0; i < count; ++i)
        DevSetTexture(targets->Shared(0), i);
    // Each pixel costs as many textures as there are casters.
    const D3DMATRIX camera = GetCamera();
    ClipToShadows(frames, reach, camera);
    drawRoom([&](N5tNode&, int code, int) {
        if (code != 2)
            return int(code == 0);
        const N5mMatrix world = GetWorld();
        D3DMATRIX toScreen = DevExpandMatrix(world);
        D3DXMatrixMultiply(&toScreen, &toScreen, &camera);
        SetColumns(0, toScreen, 4);
        for (unsigned i = 0; i < count; ++i)
            SetColumns(4 + 4 * i, DevExpandMatrix(world * ReadPicture(frames[i])), 4);
        device.SetVertexShader(roomShaders[count - 1].Get());
        device.SetPixelShader(roomPixels[count - 1].Get());
        return 0;
    });
}

void LightProjector::Render(std::span<const Caster> casters, float reach,
                            const std::function<void(const DrawCallback&)>& drawRoom) {
    for (; targets && !casters.empty(); casters = casters.subspan(std::min(casters.size(), Channels))) {
        const KeptStates kept;
        IDirect3DDevice9& device = *DevGetDevice();
        std::array<N5mMatrix, Channels> frames;
        const std::size_t count = std::min(casters.size(), Channels);
        device.SetRenderState(D3DRS_FOGENABLE, 0);
        device.SetRenderState(D3DRS_ALPHATESTENABLE, 0);
        device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
        {
            const RenderTargetScope scope(*targets->Shared(0));
            DevClear(ClearTarget, 0xFFFFFFFF);
            DevSetDepthTest(0);
            device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_MIN);
            device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
            device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
            DevSetRenderState(StateCull, D3DCULL_NONE);
            for (std::size_t i = 0; i < count; ++i) {
                frames[i] = LookFromLamp(casters[i]);
                DrawCaster(casters[i], frames[i], static_cast<DWORD>(i));
            }
        }
        Darken(std::span(frames).first(count), reach, drawRoom);
    }
}
