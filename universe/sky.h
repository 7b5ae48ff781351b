#pragma once

#include "engine/core/matrix.h"

#include <memory>
#include <string>

// What stands in the sky behind everything else. It turns with the camera and never comes nearer.

class DeepSpace {
public:
    virtual ~DeepSpace() = default;

    virtual void LoadTextures() = 0;
    virtual void ReleaseTextures() = 0;
    virtual void Render(const N5mMatrix& view, const N5mMatrix& projection, float brightness) = 0;
};

class Sun {
public:
    virtual ~Sun() = default;

    virtual void SetDirection(const N5mVector& towardsSun) = 0;
    virtual void EnableLight() = 0; // and DisableLight pair like brackets
    virtual void DisableLight() = 0;
    virtual void Render(const N5mMatrix& view, const N5mMatrix& projection) = 0;
    virtual void RenderGlare(float intensity) = 0;
};

// The stars, and all points of light with their glow.
class FlareManager {
public:
    virtual ~FlareManager() = default;

    virtual void SetCamera(const N5mMatrix& view, const N5mMatrix& projection) = 0; // before the objects
    virtual void Accumulate() = 0;                                                  // behind the opaque ones
    virtual void Render(const N5mMatrix& view, const N5mMatrix& projection, float brightness) = 0;

    virtual void ResetFlares() = 0;
    virtual void ShowAllGroups(bool visible) = 0;
};

// From two sections of the settings. Null when there is none in this program.
std::unique_ptr<FlareManager> MakeFlareManager(const std::string& settingsPath, const char* effects,
                                               const char* stars);
