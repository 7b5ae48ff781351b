#pragma once

#include "engine/render/device_objects.h"
#include "engine/render/render_targets.h"
#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"

#include <memory>

// How much of the sun's disc is seen, measured on the graphics card and kept there. A mask as large as the
// picture holds what is left of the disc after each test against the depths; at the end its sum becomes one
// texel.
class SunVisibility : public DeviceObjects {
public:
    SunVisibility();

    // The matrix leads a square from -1 to 1 onto the disc's place on the screen.
    void Start(const D3DMATRIX& disc, IDirect3DTexture9* picture);
    void Test(); // against the depths that there are now
    // So many seconds after the last time: an eye gets used to the light. Smoke leaves a part of it, 0 to 1.
    void Measure(double seconds, float clear);

    IDirect3DTexture9* GetMeasured() const { return texels->Shared(1); }
    void DrawDazzle() const; // over the whole screen: white when the sun comes out, dark when it goes

    void ReleaseDeviceObjects() override;
    void RestoreDeviceObjects() override;

private:
    void ChooseMask();
    void Cover(const ShaderPair& shaders, UINT corner, DWORD depths) const;
    bool IsLightNew() const;

    struct ReleaseSet {
        void operator()(RenderTargetSet* set) const { ReleaseRenderTargets(set); }
    };
    using Targets = std::unique_ptr<RenderTargetSet, ReleaseSet>;

    Targets screenMask, otherMask;
    RenderTargetSet* mask = nullptr; // one of them: what is left of the disc
    Targets sample;                  // 16 x 16
    Targets texels;                  // own: what the eye is used to; shared: its next value, the measured one
    D3DMATRIX place{};
    double waited = 0; // seconds since the eye got used to more or less light
    double even = 0;   // seconds since that last made a difference
    ShaderPair black, first, shrink, sum, dim, adapt, dazzle;
    VertexBufferHolder square, points;
};
