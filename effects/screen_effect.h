#pragma once

#include "platform/graphics.h"

#include <memory>
#include <string>

// Where a picture is out of focus. Scripts set it before there is a screen effect, too.
struct DofParameters {
    float farAngle = 0, nearAngle = 0;
    float farWeight = 0, nearWeight = 0; // how much far and near things blur, 0 to 1
};

// Works on the finished picture: blends it with the one before, distorts it, lets bright parts bloom.
class ScreenEffect {
public:
    virtual ~ScreenEffect() = default;

    static void SetDofParams(const DofParameters& parameters) { dof = parameters; }

    virtual void begin() = 0; // what is drawn from here on is captured
    // Puts what was captured over the picture before, as densely as the amount says (0 to 1).
    virtual void end(float amount, bool distorted) = 0;
    virtual void ClearCapture(DWORD colour) = 0; // of the distortion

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
