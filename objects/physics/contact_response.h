#pragma once

#include "engine/core/vector.h"

class PhysicalObject;
struct RayHit;

enum class ContactAnswer {
    Pushed,
    GivesWay, // nothing was pushed: what was met already moves away, but may have come over the point
    Waits,    // nothing was pushed: the object stays where it is
};

// Pushes an object off what one of its points has met, and the other way round when that can move. The arm
// leads from the object's position to the point, the velocity is that of the point.
ContactAnswer AnswerContact(PhysicalObject& object, const RayHit& hit, const N5mVector& arm,
                            const N5mVector& pointVelocity);
