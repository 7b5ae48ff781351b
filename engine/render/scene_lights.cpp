/*
 * Keeps one set of light and detail settings for the whole program. Setters write into it, and
 * drawing code such as the soft shadow passes reads it through a const reference, so it sees the
 * values of the moment and not a copy.
 */
#include "engine/render/scene_lights.h"

#include <algorithm>
#include <utility>

namespace {

SceneLights lights;

unsigned AnyLight(unsigned index) { return std::min(index, 2u); }

} // namespace

const SceneLights& CurrentSceneLights() { return lights; }

void SetLightDirection(float x, float y, float z, unsigned index) {
    // Stored pointing to the light and at unit length: light that travels along (0, -2, 0) is kept
    // as (0, 1, 0).
    NormalizeFloatVector(lights.towards[AnyLight(index)], {-x, -y, -z});
}

N5mVector& GetLightDirection(N5mVector& out, unsigned index) { return out = -lights.towards[index]; }

void SetLightColor(float r, float g, float b, float a, unsigned index) {
    lights.colours[AnyLight(index)] = {r, g, b, a};
}

void SetLightEnabled(int value, unsigned index) { lights.on[AnyLight(index)] = value; }

void SetAmbientColor(float r, float g, float b, float a) { lights.ambient = {r, g, b, a}; }

void SetAmbientFactor(float factor) { lights.ambientFactor = factor; }

void SetEnvironmentTexture(IDirect3DBaseTexture9* texture) { lights.environment = texture; }

void SetProgressiveMeshDetailFactor(float factor) { lights.progressiveMeshDetail = factor; }

void SetNLMeshDetailFactor(float factor) { lights.rangedMeshDetail = factor; }

// Scopes can nest, as each puts back the width it found; they have to end in the reverse order of
// their making.
PixelScope::PixelScope(float width)
    : before(std::exchange(lights.pixelWidth, width)) {}
PixelScope::~PixelScope() { lights.pixelWidth = before; }

// If either is null, soft shadow passes 0 and 1 are refused and pass 2 draws without shadows.
void SetBlendPassTextures(IDirect3DTexture9* a, IDirect3DTexture9* b) {
    lights.shadowTextures[0] = a;
    lights.shadowTextures[1] = b;
}

void SetViewerPosition(const N5mVector& centre, float radius) {
    lights.shadowFocus = ShadowFocus{centre, radius};
}
