#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"

#include <memory>
#include <string>

// Where a picture is out of focus. Scripts set it before there is a screen effect, too.
struct DofParameters {
    float farAngle = 0, nearAngle = 0;
    float farWeight = 0, nearWeight = 0; // how much far and near things blur, 0 to 1
};

// How the distortion's directions and strengths move the picture: a matrix of two by two, and what happens to
// the light.
struct EmbmParameters {
    float bem00 = 1, bem01 = 0, bem10 = 0, bem11 = 1;
    float scale = 1, offset = 0;
    N5mMatrix transform = {}; // of the distortion's texture coordinates
};

// Works on the finished picture: blends it with the one before, distorts it, lets bright parts bloom.
class ScreenEffect {
public:
    virtual ~ScreenEffect() = default;

    static void SetDofParams(const DofParameters& parameters) { dof = parameters; }

    virtual void begin() = 0; // what is drawn from here on is captured
    // Puts what was captured over the picture before, as densely as the amount says (0 to 1).
    virtual void end(float amount, bool distorted) = 0;
    virtual void Recompose(float amount, bool distorted) = 0;        // the last result once more
    virtual void ClearCapture(DWORD colour) = 0;                     // of the distortion
    virtual void DrawToSceneTexture(IDirect3DTexture9* texture) = 0; // covers the distortion
    virtual void SetEmbmParams(const EmbmParameters& parameters) = 0;

    enum BlurFlag { DepthOfField = 1, Bloom = 2 };
    virtual void DrawBlur(int flags) = 0;
    float strength = 0; // of the bloom, 0 to 1
    int kernel = 6;     // how far it blurs

    virtual IDirect3DTexture9* GetSceneTexture() = 0; // the distortion

protected:
    static inline DofParameters dof;
};

// Null when there is none in this program.
std::unique_ptr<ScreenEffect> MakeScreenEffect(const std::string& settingsPath);
