#pragma once

#include "objects/shadow_picture.h"

class LiveObject;

// Throws the shadow of one object onto another: the first is drawn as the light sees it into a small picture,
// which then darkens the second.
class ObjectShadow {
public:
    ObjectShadow(); // on any thread; everything else on the main thread

    // The receiver's world matrix lies on the device layer's stack. The light is a direction in the location.
    void Draw(LiveObject& caster, LiveObject& receiver, const N5mVector& light, float strength);

private:
    ShadowPicture picture;
    const EffectHolder receiving; // may be missing
};

// How strongly a light throws shadows onto an object whose upper side looks along an axis, and the direction
// in which it then seems to come: low light is bent upwards a little. Both directions in the object's own
// space.
struct ShadowLight {
    N5mVector direction;
    float factor = 0;
};
ShadowLight BendShadowLight(const N5mVector& light, const N5mVector& up);
