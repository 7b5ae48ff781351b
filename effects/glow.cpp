/*
 * Adds a soft halo around whatever a Glowable draws. RenderGlowable has the source drawn into a
 * small target, blurs it between two such targets and adds the result to the target that was set
 * before. All Glow objects share the targets and shaders, which are made at the first drawing and
 * dropped with the last Glow.
 */
#include "effects/glow.h"

#include "effects/drawing.h"
#include "effects/kept_states.h"
#include "effects/screen_pass.h"
#include "engine/render/render_targets.h"

#include <algorithm>

namespace {

constexpr int Passes = 6;
constexpr UINT Reduction = 4; // the halo is that much coarser than the picture

} // namespace

// The targets follow the size of the picture, which changes while there are effects.
struct Glow::Shared {
    ~Shared() { ReleaseRenderTargets(targets); }

    RenderTargetSet* Targets(PictureSize picture) {
        // A picture of 1920 by 1080 gets targets of 480 by 270. The lower limit of 1 keeps a tiny
        // picture from asking for an empty target.
        const UINT width = std::max(picture.width / Reduction, 1u),
                   height = std::max(picture.height / Reduction, 1u);
        if (!targets || targets->entry->width != width || targets->entry->height != height) {
            ReleaseRenderTargets(targets);
            targets = AcquireRenderTargets(width, height, TextureA8R8G8B8, 0, 2);
        }
        return targets;
    }

    const ScreenQuad quad;
    const DiagonalBlur blur;
    const graphics::Held<IDirect3DVertexShader9> addVertices = MakeVertexShader("vs_1_1\n"
                                                                                "dcl_position v0\n"
                                                                                "dcl_texcoord v1\n"
                                                                                "mov oPos, v0\n"
                                                                                "add oT0.xy, v1, c0\n");
    // Constants of ps_1_1 are limited to the range from -1 to 1, so an intensity above 1 adds no
    // more light.
    const graphics::Held<IDirect3DPixelShader9> addPixels = MakePixelShader("ps_1_1\n"
                                                                            "tex t0\n"
                                                                            "mul r0, t0, c0\n");

private:
    RenderTargetSet* targets = nullptr;
};

std::unique_ptr<Glow::Shared> Glow::shared;
std::atomic<int> Glow::users = 0;

Glow::Glow() { ++users; }

Glow::~Glow() {
    if (--users == 0)
        shared.reset();
}

void Glow::RenderGlowable(Glowable& glowable, float intensity) {
    if (!shared)
        shared = std::make_unique<Shared>();
    const PictureSize picture = GetPictureSize();
    const RenderTargetSet* targets = shared->Targets(picture);
    // Leaves before any state is changed, so without targets the picture merely lacks its halo.
    if (!targets || !targets->Shared(0) || !targets->Shared(1))
        return;
    const KeptStates kept;
    IDirect3DDevice9& device = *DevGetDevice();
    IDirect3DSurface9* target = nullptr;
    // This takes a reference to the surface, which the Release below gives back once the target is
    // set again.
    device.GetRenderTarget(0, &target);

    DrawInto(*targets->Shared(0));
    // Black adds nothing later, so only what the source draws will glow.
    DevClear(ClearTarget, 0);
    DevSetDepthTest(0);
    glowable.RenderGlowSource();

    // The source may have left other states behind, so they are set here again. Blending has to be
    // off for the blur passes to replace what their target held.
    device.SetRenderState(D3DRS_FOGENABLE, 0);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    DevSetDepthTest(0);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    IDirect3DTexture9* blurred =
        shared->blur.Apply(shared->quad, *targets->Shared(0), *targets->Shared(1), Passes);

    device.SetRenderTarget(0, target);
    target->Release();
    DevSetTexture(blurred, 0);
    SetPictureFilter(D3DTEXF_LINEAR, 1);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    // Direct3D 9 has pixel centres at whole coordinates, so the texture is shifted by half a pixel
    // of the picture.
    const float middle[4] = {0.5f / float(picture.width), 0.5f / float(picture.height)};
    // The alpha of 0 leaves the target's own alpha as it was, since the blend only adds.
    const float light[4] = {intensity, intensity, intensity, 0};
    DevSetVertexShaderConstants(0, middle, 1);
    DevSetPixelShaderConstants(0, light, 1);
    shared->quad.Draw(shared->addVertices.Get(), shared->addPixels.Get());
}
