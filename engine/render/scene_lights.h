#pragma once

#include "engine/core/vector.h"
#include "platform/graphics.h"

#include <optional>

// What lights the meshes whose materials are drawn by shaders: set by the game before it draws, kept until it
// is set again. Main thread only.

// Three directional lights, 0 to 2; a setter takes a larger index as 2. Directions are those in which the
// light travels, of any length.
void SetLightDirection(float x, float y, float z, unsigned index);
N5mVector& GetLightDirection(N5mVector& out, unsigned index);
void SetLightColor(float r, float g, float b, float a, unsigned index);
void SetLightEnabled(int value, unsigned index); // the light's colour is multiplied by it

void SetAmbientColor(float r, float g, float b, float a);
void SetAmbientFactor(
    float factor); // scales the alpha of fixed-function materials, too; for scenes that fade

void SetEnvironmentTexture(IDirect3DBaseTexture9* texture); // not owned

// How early meshes with levels of detail take a coarser one.
void SetProgressiveMeshDetailFactor(float factor);
void SetNLMeshDetailFactor(float factor);

// While it lives, what is drawn goes into a picture whose pixels are so many metres wide, as that of a
// shadow: meshes with ranges of detail take none that is finer.
class PixelScope {
public:
    explicit PixelScope(float width);
    ~PixelScope();
    PixelScope(const PixelScope&) = delete;
    PixelScope& operator=(const PixelScope&) = delete;

private:
    const float before;
};

// ---- Soft shadows of characters

// Two render targets of 512 x 512 that "SKINSHADOW" materials work with. Not owned.
void SetBlendPassTextures(IDirect3DTexture9* a, IDirect3DTexture9* b);
// The ball that shadows are cast in, from now on, whatever is drawn. Until then it is the drawn mesh's own.
void SetViewerPosition(const N5mVector& centre, float radius);

// Made after the device, and released round each reset.
void CreateBlendPass();
void ReleaseBlendPass();

// Blurs: draws the picture in q to and fro between two render targets, a little wider each time, and gives
// the one that holds the result. Render target 0 stays the last one written.
IDirect3DTexture9* DrawBlendPass(IDirect3DTexture9* p, IDirect3DTexture9* q, unsigned width, unsigned height,
                                 unsigned count);

// ---- For materials and meshes

struct ShadowFocus {
    N5mVector centre;
    float radius;
};

struct SceneLights {
    N5mVector towards[3]; // unit vectors to the lights
    D3DCOLORVALUE colours[3] = {{1, 1, 1, 1}, {}, {}};
    int on[3] = {1, 0, 0};
    D3DCOLORVALUE ambient{};
    float ambientFactor = 1;
    IDirect3DBaseTexture9* environment = nullptr;
    float progressiveMeshDetail = 0.0025f;
    float rangedMeshDetail = 0.0025f;
    float pixelWidth = 0; // metres; 0 on the screen
    IDirect3DTexture9* shadowTextures[2] = {};
    std::optional<ShadowFocus> shadowFocus;
};
const SceneLights& CurrentSceneLights();
