#pragma once

#include "effects/effect_haze.h"
#include "engine/core/matrix.h"
#include "engine/render/node.h"
#include "engine/render/render_target_scope.h"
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
//
// Whatever bends the picture is drawn into the distortion, in a DistortionScope: red moves along, green
// across, both at most an eighth of the picture; blue is the light, 255 leaves it. Where nothing bends it is
// NoDistortion.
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
    enum BlurFlag { DepthOfField = 1, Bloom = 2 };

    // Puts what was captured over the picture before, as densely as the amount says (0 to 1). With bloom it
    // costs less than when DrawBlur adds it.
    virtual void end(float amount, bool distorted, bool blooms = false) = 0;
    virtual void Recompose(float amount, bool distorted) = 0; // the last result once more
    static constexpr DWORD NoDistortion = 0x00FF0000;         // of the engine's colours: red in the low byte
    virtual void ClearCapture(DWORD colour) = 0;              // of the distortion
    virtual void
    Straighten(float depth) = 0; // whatever is nearer isn't bent any more. 0 to 1, as it was drawn
    virtual void DrawToSceneTexture(IDirect3DTexture9* texture) = 0; // covers the distortion
    virtual void SetEmbmParams(const EmbmParameters& parameters) = 0;

    // Around drawing all meshes once more with the callback that it gives: finds how far each is out of
    // focus. The focus is as far away and as deep as is said, in metres. DrawBlur with DepthOfField comes
    // after.
    virtual const DrawCallback* BeginDepthPass(float focus, float range) = 0;
    virtual void EndDepthPass() = 0;

    virtual void DrawBlur(int flags) = 0;
    float strength = 0; // of the bloom, 0 to 1
    int kernel = 6;     // how far it blurs

    // Null when the card can't make its textures.
    virtual IDirect3DTexture9* GetPicture() = 0;      // the last result; with bloom, it isn't bent yet
    virtual IDirect3DTexture9* GetNextPicture() = 0;  // which begin() captures: till then it is of no use
    virtual IDirect3DTexture9* GetSceneTexture() = 0; // the distortion

protected:
    friend class DistortionScope;

    bool isBent = true; // the distortion may hold more than NoDistortion
    static inline DofParameters dof;
};

// Draws what bends the picture, until it ends. No haze lies before it.
class DistortionScope {
public:
    explicit DistortionScope(ScreenEffect& effect)
        : effect(effect)
        , target(*effect.GetSceneTexture())
        , primitives(DevGetPrimitiveCount())
        , haze(effectHaze) {
        effectHaze.density = 0;
    }
    ~DistortionScope() {
        if (DevGetPrimitiveCount() != primitives)
            effect.isBent = true;
        effectHaze = haze;
    }
    DistortionScope(const DistortionScope&) = delete;
    DistortionScope& operator=(const DistortionScope&) = delete;

private:
    ScreenEffect& effect;
    const RenderTargetScope target;
    const DWORD primitives; // that were drawn before
    const EffectHaze haze;
};

// Null when there is none in this program.
std::unique_ptr<ScreenEffect> MakeScreenEffect(const std::string& settingsPath);
