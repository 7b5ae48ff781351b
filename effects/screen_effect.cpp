#include "effects/screen_effect.h"

#include "effects/depth_pass.h"
#include "effects/drawing.h"
#include "effects/kept_states.h"
#include "effects/screen_pass.h"
#include "engine/core/ini_cache.h"
#include "engine/core/text.h"
#include "engine/render/device_objects.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/render_targets.h"
#include "platform/draws.h"
#include "platform/system.h"

#include <algorithm>
#include <utility>

using graphics::Held;

namespace {

// The blurred picture is that much smaller: a full one would take most of a frame's time.
constexpr UINT SmallReduction = 8;

// Textures to draw into that follow the size of the picture. Those of the size before are kept: saved games
// have small pictures, and making large ones takes longer than a frame has time.
class PictureTargets {
public:
    PictureTargets(UINT own, UINT shared, UINT reduction = 1)
        : ownCount(own)
        , sharedCount(shared)
        , reduction(reduction) {}
    ~PictureTargets() {
        ReleaseRenderTargets(set);
        ReleaseRenderTargets(other);
    }
    PictureTargets(const PictureTargets&) = delete;
    PictureTargets& operator=(const PictureTargets&) = delete;

    // True when they hold nothing of the last picture.
    bool Fit(PictureSize picture) {
        const UINT width = std::max(picture.width / reduction, 1u),
                   height = std::max(picture.height / reduction, 1u);
        const auto fits = [&] { return set && set->entry->width == width && set->entry->height == height; };
        if (fits())
            return false;
        std::swap(set, other);
        if (fits())
            return true;
        ReleaseRenderTargets(set);
        const DeviceScope scope("ScreenEffect");
        set = AcquireRenderTargets(width, height, TextureA8R8G8B8, ownCount, sharedCount);
        return true;
    }

    explicit operator bool() const { return set != nullptr; }
    IDirect3DTexture9& Own(UINT index) const { return *set->Own(index); }
    IDirect3DTexture9& Shared(UINT index) const { return *set->Shared(index); }
    void ExchangeOwn(UINT one, UINT other) const { std::swap(set->own[one], set->own[other]); }

private:
    const UINT ownCount, sharedCount, reduction;
    RenderTargetSet *set = nullptr, *other = nullptr;
};

void Stretch(IDirect3DTexture9& from, IDirect3DSurface9& to) {
    IDirect3DSurface9* surface = nullptr;
    from.GetSurfaceLevel(0, &surface);
    DevGetDevice()->StretchRect(surface, nullptr, &to, nullptr, D3DTEXF_POINT);
    surface->Release();
}

void Stretch(IDirect3DSurface9& from, IDirect3DTexture9& to) {
    IDirect3DSurface9* surface = nullptr;
    to.GetSurfaceLevel(0, &surface);
    DevGetDevice()->StretchRect(&from, nullptr, surface, nullptr, D3DTEXF_LINEAR);
    surface->Release();
}

Held<IDirect3DSurface9> CurrentTarget() {
    IDirect3DSurface9* target = nullptr;
    DevGetDevice()->GetRenderTarget(0, &target);
    return Held<IDirect3DSurface9>::Adopt(target);
}

// What was straightened must not be pulled into what bends: that costs another look at the distortion.
std::string BentPicture(bool aroundStraight) {
    const std::string plain = "mad r3, r2.x, c1, t0\n"
                              "mad r3, r2.y, c2, r3\n",
                      around = "mul r3, r2.x, c1\n"
                               "mad r3, r2.y, c2, r3\n"
                               "add r4, t1, r3\n"
                               "texld r4, r4, s2\n"
                               "add r4.x, r4.x, r4.y\n"
                               "mul_sat r4.x, r4.x, c5.x\n"
                               "mad r3, r3, r4.x, t0\n";
    return std::string("ps_2_0\n") + (aroundStraight ? "def c5, 8, 0, 0, 0\n" : "") +
           "def c4, 1, 1, 1, 1\n"
           "texld r2, t1, s2\n" +
           (aroundStraight ? around : plain) +
           "texld r0, r3, s0\n"
           "texld r1, r3, s1\n"
           "mad_sat r2, r2.z, c3.x, c3.y\n"
           "mul r0, r0, r2\n"
           "mul r2, r2, r2\n" // the blurred light is squared
           "mul r1, r1, r2\n"
           "lrp r0, r1, c4, r0\n"
           "mov oC0, r0\n";
}

class PictureEffect final : public ScreenEffect, public DeviceObjects {
public:
    explicit PictureEffect(const std::string& settings) {
        int percent = 0;
        IniGetInt(percent, settings, "SCREENEFFECT", "EFFECTSTRENGTH");
        IniGetInt(kernel, settings, "SCREENEFFECT", "BLURKERNEL");
        strength = float(std::min(unsigned(percent), 100u)) / 100; // -1 is as much as there is
        kernel = std::clamp(kernel, 0, 6);
    }

    void begin() override;
    void end(float amount, bool distorted, bool blooms) override;
    void Recompose(float amount, bool distorted) override;
    void ClearCapture(DWORD colour) override;
    void Straighten(float depth) override;
    void DrawToSceneTexture(IDirect3DTexture9* texture) override;
    void SetEmbmParams(const EmbmParameters& parameters) override { bending = parameters; }
    const DrawCallback* BeginDepthPass(float focus, float range) override;
    void EndDepthPass() override { depthPass.End(); }
    void DrawBlur(int flags) override;
    IDirect3DTexture9* GetPicture() override { return Prepare() ? &pictures.Own(Result) : nullptr; }
    IDirect3DTexture9* GetNextPicture() override { return Prepare() ? &pictures.Own(Capture) : nullptr; }
    IDirect3DTexture9* GetSceneTexture() override;

    void ReleaseDeviceObjects() override { isBent = true; } // nothing is known of the next distortion
    void RestoreDeviceObjects() override {}

private:
    enum Own { Capture, Result, Distortion, OwnCount };

    bool Prepare();
    void TellFailure();
    void StopCapture();
    void Lay(IDirect3DTexture9& picture, float amount, bool distorted);
    bool KeepsPicture() const { return !isBent && bending.scale == 1 && bending.offset == 0; }
    IDirect3DTexture9* Blur(IDirect3DTexture9* picture, float gain, bool isSquared);
    void ShowWithBloom(bool bends);
    void DrawOver(IDirect3DTexture9& blurred, IDirect3DPixelShader9* shader);
    void DrawBent(IDirect3DTexture9& blurred);
    void Overlay(IDirect3DTexture9& blurred, IDirect3DPixelShader9* shader, bool adds);

    const EffectHolder copyEffect{LoadEffect("ScreenEffectCopy")}, bendEffect{LoadEffect("ScreenEffectEmbm")};
    const ScreenQuad quad;
    const RoundBlur blur;
    // The first coordinate is that of the sharp picture, the second that of the blurred one.
    const Held<IDirect3DVertexShader9> overlayVertices = MakeVertexShader("vs_1_1\n"
                                                                          "dcl_position v0\n"
                                                                          "dcl_texcoord v1\n"
                                                                          "mov oPos, v0\n"
                                                                          "add oT0.xy, v1, c0\n"
                                                                          "add oT1.xy, v1, c0\n");
    const Held<IDirect3DPixelShader9> focusPixels = MakePixelShader("ps_1_1\n"
                                                                    "tex t0\n"
                                                                    "tex t1\n"
                                                                    "mov r0.rgb, t1\n"
                                                                    "+ mov r0.a, t0.a\n");
    // Squared, unless it is already: bright parts bloom, the others keep their darkness.
    const Held<IDirect3DPixelShader9> bloomPixels = MakePixelShader("ps_1_1\n"
                                                                    "tex t1\n"
                                                                    "mad r0, t1, c0.a, c0\n"
                                                                    "mul r0, r0, t1\n");
    // The sharp picture with the same bloom as those two lay over it.
    const Held<IDirect3DPixelShader9> shownPixels = MakePixelShader("ps_2_0\n"
                                                                    "def c1, 1, 1, 1, 1\n"
                                                                    "texld r0, t0, s0\n"
                                                                    "texld r1, t1, s1\n"
                                                                    "lrp r0, r1, c1, r0\n"
                                                                    "mov oC0, r0\n");
    // The same, bent as ScreenEffectEmbm does it.
    const Held<IDirect3DVertexShader9> bentVertices = MakeVertexShader("vs_1_1\n"
                                                                       "dcl_position v0\n"
                                                                       "dcl_texcoord v1\n"
                                                                       "mov oPos, v0\n"
                                                                       "add r0, v1, c0\n"
                                                                       "mov oT0.xy, r0\n"
                                                                       "mad r1, r0.x, c1, c3\n"
                                                                       "mad r1, r0.y, c2, r1\n"
                                                                       "mov oT1.xy, r1\n");
    const Held<IDirect3DPixelShader9> bentPixels = MakePixelShader(BentPicture(false)),
                                      bentAroundPixels = MakePixelShader(BentPicture(true));
    // No distortion, at a depth.
    const Held<IDirect3DVertexShader9> straightVertices = MakeVertexShader("vs_1_1\n"
                                                                           "dcl_position v0\n"
                                                                           "add oPos, v0, c0\n");
    const Held<IDirect3DPixelShader9> straightPixels = MakePixelShader("ps_1_1\n"
                                                                       "def c0, 0, 0, 1, 0\n"
                                                                       "mov r0, c0\n");
    DepthPass depthPass;
    PictureTargets pictures{OwnCount, 0}, small{0, 2, SmallReduction}, copied{0, 1, SmallReduction / 2};
    Held<IDirect3DSurface9> target; // while a capture is open
    EmbmParameters bending;
    bool isStraightened = false; // somewhere, since the distortion was cleared
    bool hasTold = false;
};

// ---- One picture over the other

bool PictureEffect::Prepare() {
    if (pictures.Fit(GetPictureSize()) && pictures) {
        const RenderTargetScope scope(pictures.Own(Result));
        DevClear(ClearTarget, 0);
        isBent = true;
        ClearCapture(NoDistortion);
    }
    if (!pictures)
        TellFailure();
    return bool(pictures);
}

void PictureEffect::begin() {
    StopCapture();
    if (!Prepare())
        return;
    target = CurrentTarget();
    DrawInto(pictures.Own(Capture));
}

void PictureEffect::TellFailure() {
    if (std::exchange(hasTold, true))
        return; // once
    const N5String text = N5String::Format("Error ScreenEffect::begin = %x", E_FAIL);
    MessageBox(std::string(text), std::string(text));
}

void PictureEffect::StopCapture() {
    if (target)
        DevGetDevice()->SetRenderTarget(0, target.Get());
    target = {};
}

void PictureEffect::end(float amount, bool distorted, bool blooms) {
    if (!target)
        return;
    StopCapture();
    const bool bends = distorted && !KeepsPicture();
    if (amount >= 1 && (!bends || blooms)) {
        pictures.ExchangeOwn(Capture, Result);
    } else {
        const KeptStates kept;
        const RenderTargetScope scope(pictures.Own(Result));
        Lay(pictures.Own(Capture), amount, distorted);
    }
    if (blooms)
        ShowWithBloom(bends && amount >= 1);
    else
        Stretch(pictures.Own(Result), *CurrentTarget());
    DevApplyStagePreset(0);
    DevSetDepthTest(1);
}

void PictureEffect::Recompose(float amount, bool distorted) {
    StopCapture();
    if (!Prepare())
        return;
    {
        const KeptStates kept;
        Lay(pictures.Own(Result), amount, distorted);
    }
    DevApplyStagePreset(0);
    DevSetDepthTest(1);
}

void PictureEffect::Lay(IDirect3DTexture9& picture, float amount, bool distorted) {
    N5xEffect* effect = distorted ? bendEffect.get() : copyEffect.get();
    if (!effect)
        return;
    const PictureSize size = GetPictureSize();
    effect->SetTexture("screen", &picture);
    effect->SetVector("HalfTexel", {0.5f / float(size.width), 0.5f / float(size.height), 0, 0});
    effect->SetFloat("Opacity", std::clamp(amount, 0.0f, 1.0f));
    effect->SetInt("Blends", amount < 1);
    if (distorted) {
        effect->SetTexture("embm", &pictures.Own(Distortion));
        effect->SetVector("Bending", {bending.bem00, bending.bem01, bending.bem10, bending.bem11});
        effect->SetVector("Light", {bending.scale, bending.offset, 0, 0});
        effect->SetMatrix("embmTransform", bending.transform);
    }
    effect->ForEachPass([&] { quad.Draw(); });
}

// ---- What bends the picture

void PictureEffect::ClearCapture(DWORD colour) {
    if (!pictures || (colour == NoDistortion && !isBent))
        return;
    const RenderTargetScope scope(pictures.Own(Distortion));
    DevClear(ClearTarget, colour);
    isBent = colour != NoDistortion;
    isStraightened = false;
}

void PictureEffect::Straighten(float depth) {
    if (!pictures || !isBent)
        return;
    const KeptStates kept;
    const RenderTargetScope scope(pictures.Own(Distortion));
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_ZENABLE, 1);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 0);
    device.SetRenderState(D3DRS_ZFUNC, D3DCMP_GREATER);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    device.SetRenderState(D3DRS_FOGENABLE, 0);
    const float place[4] = {0, 0, std::clamp(depth, 0.0f, 1.0f), 0};
    DevSetVertexShaderConstants(0, place, 1);
    quad.Draw(straightVertices.Get(), straightPixels.Get());
    isStraightened = true;
}

void PictureEffect::DrawToSceneTexture(IDirect3DTexture9* texture) {
    if (!texture || !Prepare())
        return;
    const KeptStates kept;
    const RenderTargetScope scope(pictures.Own(Distortion));
    Lay(*texture, 1, false);
    isBent = true;
}

IDirect3DTexture9* PictureEffect::GetSceneTexture() {
    return Prepare() ? &pictures.Own(Distortion) : nullptr;
}

// ---- Focus and bloom

const DrawCallback* PictureEffect::BeginDepthPass(float focus, float range) {
    Prepare();
    return depthPass.Begin(pictures.Own(Result), dof, focus, range);
}

// Smaller, as long as nothing else blurs. Of no picture it blurs what is drawn to. Null without room for it.
IDirect3DTexture9* PictureEffect::Blur(IDirect3DTexture9* picture, float gain, bool isSquared) {
    small.Fit(GetPictureSize());
    if (!small)
        return nullptr;
    if (!picture) {
        copied.Fit(GetPictureSize());
        if (!copied)
            return nullptr;
        picture = &copied.Shared(0);
        Stretch(*CurrentTarget(), *picture);
    }
    DevSetDepthTest(0);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    DevGetDevice()->SetRenderState(D3DRS_FOGENABLE, 0);
    DevGetDevice()->SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    // Each texel is as wide as several of the full picture.
    blur.Apply(quad, *picture, small.Shared(0), small.Shared(1), {(2 * kernel + 2) / 3, gain, isSquared});
    return &small.Shared(0);
}

void PictureEffect::ShowWithBloom(bool bends) {
    const KeptStates kept;
    const Held<IDirect3DSurface9> screen = CurrentTarget();
    IDirect3DTexture9* const blurred = Blur(&pictures.Own(Result), strength, true);
    DevGetDevice()->SetRenderTarget(0, screen.Get());
    if (!blurred)
        return Stretch(pictures.Own(Result), *screen);
    if (!bends && DrawLit(*DevGetDevice(), &pictures.Own(Result), *blurred))
        return;
    DevClear(ClearTarget, 0); // nothing of the last picture is needed
    if (bends)
        DrawBent(*blurred);
    else
        DrawOver(*blurred, shownPixels.Get());
}

void PictureEffect::DrawBent(IDirect3DTexture9& blurred) {
    const PictureSize size = GetPictureSize();
    const N5mMatrix& t = bending.transform;
    const float places[4][4] = {{0.5f / float(size.width), 0.5f / float(size.height)},
                                {t.x.x, t.x.y},
                                {t.y.x, t.y.y},
                                {t.z.x, t.z.y}};
    constexpr float farthest = 0.125f; // of the picture
    const float mixing[3][4] = {{bending.bem00 * farthest, bending.bem01 * farthest},
                                {bending.bem10 * farthest, bending.bem11 * farthest},
                                {bending.scale, bending.offset}};
    DevSetVertexShaderConstants(0, places[0], 4);
    DevSetPixelShaderConstants(1, mixing[0], 3);
    SetPictureFilter(D3DTEXF_POINT, 3);
    SetPictureFilter(D3DTEXF_LINEAR, 2);
    for (const DWORD stage : {0, 1}) // beyond its edge there would be nothing but stripes
        for (const D3DSAMPLERSTATETYPE direction : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV})
            DevGetDevice()->SetSamplerState(stage, direction, D3DTADDRESS_MIRROR);
    DevSetTexture(&pictures.Own(Result), 0);
    DevSetTexture(&blurred, 1);
    DevSetTexture(&pictures.Own(Distortion), 2);
    quad.Draw(bentVertices.Get(), (isStraightened ? bentAroundPixels : bentPixels).Get());
}

void PictureEffect::DrawBlur(int flags) {
    if (!(flags & (DepthOfField | Bloom)) || !Prepare())
        return;
    const KeptStates kept;
    const Held<IDirect3DSurface9> picture = CurrentTarget();
    const bool focuses = flags & DepthOfField && kernel > 0;
    IDirect3DTexture9* const blurred = focuses ? Blur(nullptr, 1, false) : Blur(nullptr, strength, true);
    if (!blurred)
        return;
    DevGetDevice()->SetRenderTarget(0, picture.Get());
    if (focuses)
        Overlay(*blurred, focusPixels.Get(), false);
    if (!(flags & Bloom) || (!focuses && DrawLit(*DevGetDevice(), nullptr, *blurred)))
        return;
    const float light = focuses ? 0 : 1, mixing[4] = {light, light, light, focuses ? strength : 0};
    DevSetPixelShaderConstants(0, mixing, 1);
    Overlay(*blurred, bloomPixels.Get(), true);
}

void PictureEffect::Overlay(IDirect3DTexture9& blurred, IDirect3DPixelShader9* shader, bool adds) {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    // What is bright already takes less light, so that a bright sky keeps its clouds.
    device.SetRenderState(D3DRS_SRCBLEND, adds ? D3DBLEND_INVDESTCOLOR : D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, adds ? D3DBLEND_ONE : D3DBLEND_INVSRCALPHA);
    DrawOver(blurred, shader);
}

// The last result and the blurred picture, as the shader mixes them.
void PictureEffect::DrawOver(IDirect3DTexture9& blurred, IDirect3DPixelShader9* shader) {
    const PictureSize size = GetPictureSize();
    const float half[4] = {0.5f / float(size.width), 0.5f / float(size.height)};
    DevSetVertexShaderConstants(0, half, 1);
    SetPictureFilter(D3DTEXF_LINEAR, 2);
    SetPictureFilter(D3DTEXF_POINT, 1);
    DevSetTexture(&pictures.Own(Result), 0);
    DevSetTexture(&blurred, 1);
    quad.Draw(overlayVertices.Get(), shader);
}

} // namespace

std::unique_ptr<ScreenEffect> MakeScreenEffect(const std::string& settingsPath) {
    return std::make_unique<PictureEffect>(settingsPath);
}
