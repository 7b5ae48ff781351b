#pragma once

#include "engine/core/vector.h"

class PhysicalObject;
struct RayHit;

enum class ContactAnswer {
    Pushed,
    GivesWay, // nothing was pushed: they already move apart, but one may have come over the other's point
    Waits,    // nothing was pushed: one of them goes no further
};

// Pushes an object off what one of its points has met, and the other way round when that can move. The hit's
// normal leads to where the point comes from, the arm from the object's position to the point. Last come the
// velocities of the point and of what it has met there.
ContactAnswer AnswerContact(PhysicalObject& object, const RayHit& hit, const N5mVector& arm,
                            const N5mVector& pointVelocity, const N5mVector& surfaceVelocity);
