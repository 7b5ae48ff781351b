#pragma once

#include "engine/core/matrix.h"
#include "engine/core/vector.h"

// Where the picture is taken from. The matrices are relative to the player's ship, the origins add what they
// lack.
struct SceneCamera {
    N5mMatrix matrix, frameMatrix, cockpitMatrix, projectionSource;
    N5mMatrix hostMatrix, hostProjectionSource, monitorMatrix; // of a further monitor
    N5mMatrix eyeTransform;                                    // from the star system into the eye
    TVector<double> origin, systemOrigin;                      // metres, kilometres
    TVector<double> worldPosition, systemPosition;             // metres, kilometres
    double fieldOfView = 0;                                    // radians

    void PlaceEye(); // works out where the eye is in the world and in the star system

    bool cut = false;     // the next picture starts anew instead of gliding on from the last
    float pauseAngle = 0; // radians by which the player turns the head in a pause
    N5mVector pauseEye;   // beside the ship
    void TurnHead();      // in a pause
    N5mVector GetEyeBesideShip() const;
};
