#pragma once

#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"

class dmLocationObject;

// How things that scripts place stand in a location: turned towards or away from its centre.

// Into the record: off the ground, and off whatever it stood on. In the centre it keeps its direction.
void SetCentrePosition(dmLocationObject& record, const TVector<double>& point);

// For things that are there already. While nobody is with them, the ships that stand on them are only
// records, which go along.
void MoveCentre(dmLocationObject& record, const TVector<double>& point); // in the record only
void TurnTo(dmLocationObject& record, const N5mQuaternion& orientation); // also what lives

// X and Y lie on the sphere around the centre, Z points away from it. In the centre: the location's own axes.
N5mMatrix RadialFrame(const TVector<double>& point);

// Y points away from the centre, X and Z are level. In the centre all axes are 0.
N5mMatrix UprightFrame(const TVector<double>& point);

// With Y pointing away from the centre, as things stand on the ground.
N5mQuaternion StandingOrientation(const TVector<double>& point);

// A rotation that is given within that frame, as one of the location's.
N5mQuaternion TurnIntoFrame(const N5mQuaternion& rotation, const N5mMatrix& frame);
