#pragma once

#include "engine/core/matrix.h"

#include <string>

// What glares in the sky and on hulls. The sky makes it (universe/sky.h).

class Sun {
public:
    virtual ~Sun() = default;

    virtual void Reload(const std::string& path) = 0; // the look of another system's sun
    virtual void SetDirection(const N5mVector& towardsSun) = 0;
    virtual void EnableLight() = 0; // and DisableLight pair like brackets
    virtual void DisableLight() = 0;

    // In this order. What is drawn in between, each with depths of its own, covers the sun for the glare.
    virtual void Render(const N5mMatrix& view, const N5mMatrix& projection) = 0;
    virtual void UpdateOcclusion() = 0; // before the depths are cleared
    virtual void RenderGlare(float intensity) = 0;
};

// The stars, and all points of light with their glow.
class FlareManager {
public:
    virtual ~FlareManager() = default;

    const unsigned number = ++count; // no two have the same: lights go with theirs

    // Before the objects. Where no sky is seen there are no stars.
    virtual void SetCamera(const N5mMatrix& view, const N5mMatrix& projection, bool seesSky = true) = 0;
    // Behind the opaque ones, whose depths were made by this projection, and before these are forgotten.
    virtual void Accumulate(const N5mMatrix& projection) = 0;
    // Behind the last ones, whose depths were made by this projection. Render does it when nobody has; but
    // software renderers wait for the picture here, and an effect on all of it waits anyway.
    virtual void Finish(const N5mMatrix& projection) = 0;
    virtual void Render(const N5mMatrix& view, const N5mMatrix& projection, float brightness) = 0;

    // Its stars alone, for a picture beside the frame's: over what that leaves of the sky, by its own depths.
    virtual void RenderStars(const N5mMatrix& view, const N5mMatrix& projection, float brightness) = 0;

    // ---- Points of light

    struct LightPoint {
        N5mVector position;
        float size = 1; // below 10; multiplies the effect's own
        int effect = 0; // which of those that the settings describe
    };

    // Flashes of this frame. Gives its number; 0, too, when there are too many.
    virtual unsigned AddFlare(const LightPoint& point) = 0;
    virtual void ResetFlares() = 0;

    // The lamps of an object. They come and go softly when something hides them. The object places
    // and shows its group in every frame.
    class LightGroup;
    struct LightHandle {
        LightGroup* group;
        unsigned index;
    };
    virtual LightGroup* CreateLightGroup(unsigned capacity, bool visible) = 0;
    virtual void DestroyLightGroup(LightGroup* group) = 0; // with its handles
    virtual LightHandle* AddLight(LightGroup* group, const LightPoint& point, bool enabled) = 0;
    virtual void SetLight(LightHandle* light, const LightPoint& point) = 0;
    virtual bool EnableLight(LightHandle* light, bool on) = 0; // both give what it was before
    virtual int ShowGroup(LightGroup* group, bool visible) = 0;
    // The matrix leads from the group's points into the eye.
    virtual void SetGroupMatrix(LightGroup* group, const N5mMatrix& matrix, const N5mMatrix& projection) = 0;
    virtual void ShowAllGroups(bool visible) = 0;

private:
    static inline unsigned count = 0;
};
