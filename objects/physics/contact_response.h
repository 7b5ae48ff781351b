#pragma once

#include "engine/core/vector.h"

class PhysicalObject;
struct RayHit;

// Pushes an object off what one of its points has met, and the other way round when that can move. The arm
// leads from the object's position to the point, the velocity is that of the point. False: nothing was
// pushed, the object waits where it is.
bool AnswerContact(PhysicalObject& object, const RayHit& hit, const N5mVector& arm,
                   const N5mVector& pointVelocity);
