#include "universe/sun_visibility.h"

#include "effects/drawing.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/state_scope.h"
#include "engine/render/textured_vertex.h"
#include "platform/draws.h"

#include <algorithm>
#include <utility>

namespace {

constexpr UINT SampleSize = 16;
constexpr UINT LargerSquare = 4; // its first corner

// oT1 is the place on the screen as a texture coordinate; c4 holds half a pixel more than the middle.
constexpr char OnDisc[] = "vs_1_1\n"
                          "dcl_position v0\n"
                          "dcl_texcoord v1\n"
                          "def c5, 0.5, -0.5, 0, 0\n"
                          "m4x4 r0, v0, c0\n"
                          "mov oPos, r0\n"
                          "mov oT0, v1\n"
                          "mul r1, r0, c5\n"
                          "mad r1.xy, r0.w, c4, r1\n"
                          "mov r1.w, r0.w\n"
                          "mov oT1, r1\n";
// The same places of the screen, but drawn over all of the target.
constexpr char FromDisc[] = "vs_1_1\n"
                            "dcl_position v0\n"
                            "dcl_texcoord v1\n"
                            "def c5, 0.5, -0.5, 0, 0\n"
                            "m4x4 r0, v0, c0\n"
                            "mov oPos, v0\n"
                            "mul r1, r0, c5\n"
                            "mad r1.xy, r0.w, c4, r1\n"
                            "mov r1.w, r0.w\n"
                            "mov oT1, r1\n";
constexpr char Flat[] = "vs_1_1\n"
                        "dcl_position v0\n"
                        "dcl_texcoord v1\n"
                        "mov oPos, v0\n"
                        "mov oT0, v1\n";

constexpr char Black[] = "ps_2_0\n"
                         "def c0, 0, 0, 0, 0\n"
                         "mov oC0, c0\n";
constexpr char PictureAlpha[] = "ps_2_0\n"
                                "texld r0, t0, s0\n"
                                "mov r0, r0.w\n"
                                "mov oC0, r0\n";
// What lies beside the screen isn't seen.
constexpr char MaskOnScreen[] = "ps_2_0\n"
                                "def c0, 1, 0, 0, 0\n"
                                "rcp r1.w, t1.w\n"
                                "mul r1.xy, t1, r1.w\n"
                                "sub r2.xy, c0.x, r1\n"
                                "min r1.xy, r1, r2\n"
                                "min r1.x, r1.x, r1.y\n"
                                "texldp r0, t1, s0\n"
                                "cmp r0, r1.x, r0, c0.y\n"
                                "mov oC0, r0\n";
constexpr char OneOf255[] = "ps_2_0\n"
                            "def c0, 0.00392157, 0.00392157, 0.00392157, 0.00392157\n"
                            "texld r0, t0, s0\n"
                            "mul r0, r0, c0\n"
                            "mov oC0, r0\n";
constexpr char Constant[] = "ps_2_0\n"
                            "mov r0, c0\n"
                            "mov oC0, r0\n";
constexpr char Towards[] = "ps_2_0\n"
                           "texld r0, t0, s0\n"
                           "texld r1, t0, s1\n"
                           "lrp r0, c0.w, r0, r1\n"
                           "mov oC0, r0\n";
// White for a rise, black for a fall, each by its square. The white is a light round the sun, whose place is
// c1 (a texture coordinate, and the width of the screen by its height): far from it little is left.
constexpr char Difference[] = "ps_2_0\n"
                              "def c0, 0.5, 0.5, 1, 0\n"
                              "def c2, 0, 8, 0, 0\n"
                              "texld r0, c0, s0\n"
                              "texld r1, c0, s1\n"
                              "sub r2, r0, r1\n"
                              "sub r3, t0, c1\n"
                              "mul r3.x, r3.x, c1.z\n"
                              "mul r3.x, r3.x, r3.x\n"
                              "mad r3.x, r3.y, r3.y, r3.x\n"
                              "mad r3.x, r3.x, c2.y, c0.z\n"
                              "rcp r3.x, r3.x\n"
                              "cmp r3.x, -r2.z, c0.z, r3.x\n"
                              "cmp r0, -r2.z, c0.w, c0.z\n"
                              "mul r1.w, r2.z, r2.z\n"
                              "mul r0.w, r1.w, r3.x\n"
                              "mov oC0, r0\n";

// Pictures from files have their bottom row first.
std::vector<TexturedVertex> MakeSquare() {
    std::vector<TexturedVertex> corners;
    // The second one is a little larger: it wipes what the first one left of the frame before.
    for (const float edge : {1.0f, 1.1f})
        for (const auto& [x, y] : {std::pair{1, -1}, {1, 1}, {-1, -1}, {-1, 1}})
            corners.push_back({{static_cast<float>(x) * edge, static_cast<float>(y) * edge, 0},
                               x > 0 ? 1.0f : 0.0f,
                               y > 0 ? 1.0f : 0.0f});
    return corners;
}

// In the middle of the target, one for each texel of the sample.
std::vector<TexturedVertex> MakePoints() {
    std::vector<TexturedVertex> points;
    for (UINT i = 0; i < SampleSize * SampleSize; ++i)
        points.push_back({{},
                          (static_cast<float>(i % SampleSize) + 0.5f) / SampleSize,
                          (static_cast<float>(i / SampleSize) + 0.5f) / SampleSize});
    return points;
}

RenderTargetSet* Acquire(UINT width, UINT height, DWORD format, UINT own, UINT shared) {
    return AcquireRenderTargets(width, height, format, own, shared);
}

void ClearTo(IDirect3DTexture9& texture) {
    const RenderTargetScope scope(texture);
    DevClear(ClearTarget, 0);
}

} // namespace

SunVisibility::SunVisibility()
    : black(OnDisc, Black, TexturedLayout)
    , first(OnDisc, PictureAlpha, TexturedLayout)
    , shrink(FromDisc, MaskOnScreen, TexturedLayout)
    , sum(Flat, OneOf255, TexturedLayout)
    , dim(Flat, Constant, TexturedLayout)
    , adapt(Flat, Towards, TexturedLayout)
    , dazzle(Flat, Difference, TexturedLayout)
    , square(MakeVertexBuffer(MakeSquare()))
    , points(MakeVertexBuffer(MakePoints())) {
    SunVisibility::RestoreDeviceObjects();
}

void SunVisibility::ReleaseDeviceObjects() {
    mask = nullptr;
    screenMask.reset();
    otherMask.reset();
    sample.reset();
    texels.reset();
}

void SunVisibility::RestoreDeviceObjects() {
    const DeviceScope scope("Sun");
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    screenMask.reset(Acquire(width, height, TextureR5G6B5, 1, 0));
    mask = screenMask.get();
    sample.reset(Acquire(SampleSize, SampleSize, TextureA8R8G8B8, 0, 1));
    texels.reset(Acquire(1, 1, TextureA8R8G8B8, 1, 2));
    ClearTo(*texels->Own(0));
    ClearTo(*texels->Shared(1));
}

// A saved game's picture is smaller than the screen, and only a corner of the depths is its own.
void SunVisibility::ChooseMask() {
    const PictureSize size = GetPictureSize();
    const auto fits = [&](const Targets& one) {
        return one && one->entry->width == size.width && one->entry->height == size.height;
    };
    if (!fits(screenMask) && !fits(otherMask))
        otherMask.reset(Acquire(size.width, size.height, TextureR5G6B5, 1, 0));
    mask = fits(otherMask) ? otherMask.get() : screenMask.get();
}

// Draws a square over the disc's place, where the depths let it through.
void SunVisibility::Cover(const ShaderPair& shaders, UINT corner, DWORD depths) const {
    const auto& entry = *mask->entry;
    const float middle[4] = {0.5f + 0.5f / static_cast<float>(entry.width),
                             0.5f + 0.5f / static_cast<float>(entry.height), 0, 0};
    SetVertexMatrix(0, place);
    DevSetVertexShaderConstants(4, middle, 1);
    StateScope states;
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Plain();
    states.Filter(0, D3DTEXF_POINT, D3DTEXF_NONE);
    states.SetDepth(StateScope::DepthTested);
    states.Render(D3DRS_ZFUNC, depths);
    DevGetDevice()->SetStreamSource(0, square.get(), 0, sizeof(TexturedVertex));
    shaders.Bind();
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, corner, 2);
    ShaderPair::Unbind();
}

void SunVisibility::Start(const D3DMATRIX& disc, IDirect3DTexture9* picture) {
    place = disc;
    ChooseMask();
    const RenderTargetScope scope(*mask->Own(0));
    Cover(black, LargerSquare, D3DCMP_ALWAYS);
    DevSetTexture(picture, 0);
    Cover(first, 0, D3DCMP_LESSEQUAL);
    DevSetTexture(nullptr, 0);
}

// The mask isn't read for it: software renderers would wait for all that has been drawn until now.
void SunVisibility::Test() {
    const RenderTargetScope scope(*mask->Own(0));
    Cover(black, LargerSquare, D3DCMP_GREATER);
}

// By the last pictures. Real graphics cards don't tell.
bool SunVisibility::IsLightNew() const {
    const auto seen = LookAtFirstPixel(*GetMeasured()), usual = LookAtFirstPixel(*texels->Own(0));
    if (!seen || !usual)
        return true;
    const int change = static_cast<int>(*seen & 255) - static_cast<int>(*usual & 255);
    return change * change * 2 >= 255; // half a step of a colour, see Difference
}

void SunVisibility::Measure(double seconds, float clear) {
    even = IsLightNew() ? 0 : even + std::max(seconds, 0.0);
    Test();
    IDirect3DDevice9& device = *DevGetDevice();
    StateScope states;
    states.SetDepth(StateScope::DepthOff);
    states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Plain();
    states.Clamp(0);
    for (const DWORD sampler : {0, 1})
        states.Filter(sampler, D3DTEXF_POINT, D3DTEXF_NONE);
    {
        const RenderTargetScope scope(*sample->Shared(0));
        DevSetTexture(mask->Own(0), 0);
        shrink.Bind();
        device.SetStreamSource(0, square.get(), 0, sizeof(TexturedVertex));
        DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
        DevSetTexture(nullptr, 0);
    }
    device.SetStreamSource(0, points.get(), 0, sizeof(TexturedVertex));
    {
        const RenderTargetScope scope(*texels->Shared(1));
        DevClear(ClearTarget, 0);
        states.Blend(D3DBLEND_ONE, D3DBLEND_ONE);
        DevSetTexture(sample->Shared(0), 0);
        sum.Bind();
        DevDrawPrimitive(D3DPT_POINTLIST, 0, SampleSize * SampleSize);
        DevSetTexture(nullptr, 0);
        if (clear < 1) {
            const float part[4] = {clear, clear, clear, clear};
            states.Blend(D3DBLEND_ZERO, D3DBLEND_SRCCOLOR);
            dim.Bind();
            DevSetPixelShaderConstants(0, part, 1);
            DevDrawPrimitive(D3DPT_POINTLIST, 0, 1);
        }
    }
    waited += std::max(seconds, 0.0);
    constexpr double least = 0.03; // a texel has so few steps that shorter ones would lead nowhere
    if (waited >= least) {
        const RenderTargetScope scope(*texels->Shared(0));
        states.Render(D3DRS_ALPHABLENDENABLE, 0);
        const float part[4] = {0, 0, 0, static_cast<float>(std::min(1.4 * std::exchange(waited, 0), 1.0))};
        DevSetTexture(texels->Shared(1), 0);
        DevSetTexture(texels->Own(0), 1);
        adapt.Bind();
        DevSetPixelShaderConstants(0, part, 1);
        DevDrawPrimitive(D3DPT_POINTLIST, 0, 1);
        DevSetTexture(nullptr, 0);
        DevSetTexture(nullptr, 1);
        std::swap(texels->own[0], texels->entry->shared[0]);
    }
    ShaderPair::Unbind();
}

void SunVisibility::DrawDazzle() const {
    // A software renderer would go through the whole picture and change none of it. One look may meet a texel
    // that is just being drawn, but not those of so long.
    constexpr double steady = 0.2;
    if (even > steady)
        return;
    StateScope states;
    states.SetDepth(StateScope::DepthOff);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Plain();
    for (const DWORD sampler : {0, 1})
        states.Filter(sampler, D3DTEXF_POINT, D3DTEXF_NONE);
    DevSetTexture(GetMeasured(), 0);
    DevSetTexture(texels->Own(0), 1);
    dazzle.Bind();
    const auto& screen = *screenMask->entry;
    const float sun[4] = {0.5f + 0.5f * place._41 / place._44, 0.5f + 0.5f * place._42 / place._44,
                          static_cast<float>(screen.width) / static_cast<float>(screen.height), 0};
    DevSetPixelShaderConstants(1, sun, 1);
    DevGetDevice()->SetStreamSource(0, square.get(), 0, sizeof(TexturedVertex));
    DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
    DevSetTexture(nullptr, 1);
}
