/*
 * Draws the surroundings face by face into a flat target with its own depth buffer and copies them
 * into a cube texture. BeginFace and ContinueFace redirect the device and remember its old
 * targets, and EndFace puts them back and marks the face as not yet copied. The copy is made by
 * Finish, which BeginFace calls when the face changes. A saved target means that a face is open,
 * and until EndFace further calls to begin or continue only return a view.
 */
#include "effects/environment_cube_map.h"

#include "effects/screen_pass.h"
#include "engine/render/device.h"
#include "engine/render/render_targets.h"
#include "engine/render/scene_lights.h"
#include "platform/graphics/held.h"

#include <numbers>
#include <utility>

using graphics::Held;

namespace {

N5mMatrix FaceView(int face) {
    constexpr double right = std::numbers::pi / 2;
    N5mMatrix view;
    switch (face) {
    case 0:
        return view.RotationY(-right);
    case 1:
        return view.RotationY(right);
    case 2:
        return view.RotationX(right);
    case 3:
        return view.RotationX(-right);
    case 5:
        return view.RotationY(2 * right);
    // Face 4, +Z, needs no turn.
    default:
        return view;
    }
}

// Faces are drawn beside the map and copied into it: objects read it in each frame, and software renderers
// would wait each time, because it was drawn to lately. They also wait before they copy what they still draw.
class CubeMap final : public EnvironmentCubeMap {
public:
    explicit CubeMap(UINT edge)
        : targets(AcquireCubeRenderTargets(edge, TextureA8R8G8B8, 1, 0))
        , drawn(AcquireRenderTargets(edge, edge, TextureA8R8G8B8, 1, 0)) {
        // Its own: the picture's may be smaller than a face.
        IDirect3DSurface9* made = nullptr;
        DevGetDevice()->CreateDepthStencilSurface(edge, edge, D3DFMT_D24S8, D3DMULTISAMPLE_NONE, 0, 0, &made,
                                                  nullptr);
        depth = Held<IDirect3DSurface9>::Adopt(made);
    }
    ~CubeMap() override {
        // The order matters: the device must let go of the targets before they are released.
        SetEnvironmentTexture(nullptr); // which may be ours
        EndFace();
        ReleaseCubeRenderTargets(targets);
        ReleaseRenderTargets(drawn);
    }

    N5mMatrix BeginFace(int face) override {
        if (!targets || !drawn || savedTarget)
            return FaceView(face);
        // Must come before current changes, because Finish copies into the face that current
        // names. For the same face the copy is left out, as its picture is about to be cleared.
        if (face != current) // else it begins again
            Finish();
        current = face;
        ContinueFace();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        return FaceView(face);
    }

    // Unlike BeginFace it clears nothing, so earlier colours and depths stay and new objects are
    // hidden correctly behind old ones.
    N5mMatrix ContinueFace() override {
        if (!targets || !drawn || savedTarget)
            return FaceView(current);
        IDirect3DDevice9& device = *DevGetDevice();
        IDirect3DSurface9 *colours = nullptr, *depths = nullptr;
        // Both calls add a reference, which Adopt takes over.
        device.GetRenderTarget(0, &colours);
        device.GetDepthStencilSurface(&depths);
        savedTarget = Held<IDirect3DSurface9>::Adopt(colours);
        savedDepth = Held<IDirect3DSurface9>::Adopt(depths);
        DrawInto(*drawn->Own(0));
        device.SetDepthStencilSurface(depth.Get());
        return FaceView(current);
    }

    void EndFace() override {
        if (!savedTarget)
            return;
        // Direct3D also sets the viewport to the whole target here; a caller that had a smaller
        // one must set it again.
        DevGetDevice()->SetRenderTarget(0, savedTarget.Get());
        DevGetDevice()->SetDepthStencilSurface(savedDepth.Get());
        savedTarget = {};
        savedDepth = {};
        isCopied = false;
    }

    void Finish() override {
        // Starts out true, so the first BeginFace copies nothing. It becomes false only in EndFace
        // after a face was really open, which is why both targets exist below.
        if (std::exchange(isCopied, true))
            return;
        IDirect3DSurface9 *from = nullptr, *to = nullptr;
        drawn->Own(0)->GetSurfaceLevel(0, &from);
        targets->Own(0)->GetCubeMapSurface(D3DCUBEMAP_FACES(current), 0, &to);
        DevGetDevice()->StretchRect(from, nullptr, to, nullptr, D3DTEXF_POINT);
        // Getting a surface added a reference, which would otherwise keep the texture alive.
        from->Release();
        to->Release();
    }

    IDirect3DCubeTexture9* GetTexture() const override { return targets ? targets->Own(0) : nullptr; }

private:
    CubeRenderTargetSet* const targets;
    RenderTargetSet* const drawn;
    int current = 0; // the face
    bool isCopied = true;
    Held<IDirect3DSurface9> depth, savedTarget, savedDepth;
};

} // namespace

std::unique_ptr<EnvironmentCubeMap> MakeEnvironmentCubeMap(UINT edge) {
    return std::make_unique<CubeMap>(edge);
}
