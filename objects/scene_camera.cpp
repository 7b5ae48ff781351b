/*
 * Finds the eye by inverting the view matrix, and turns the view about it in a pause. Offsets are
 * floats near the ship; the large origins are added in doubles.
 */
#include "objects/scene_camera.h"

#include <utility>

N5mVector SceneCamera::GetEyeBesideShip() const {
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, matrix).t;
}

void SceneCamera::PlaceEye() {
    N5mVector eye = GetEyeBesideShip();
    eye.TransformPointSelf(frameMatrix);
    const TVector<double> offset{eye.x, eye.y, eye.z};
    worldPosition = offset + origin;
    systemPosition = offset * 0.001 + systemOrigin;
    N5mMatrix::Inverse(eyeTransform, frameMatrix);
    eyeTransform.MultiplySelf(matrix);
}

void SceneCamera::TurnHead() {
    if (std::exchange(cut, false)) {
        // Kept from the cut on, so that later turns go round the same point.
        pauseEye = GetEyeBesideShip();
        pauseAngle = 0;
    }
    N5mMatrix turn;
    turn.RotationAxisAt(pauseEye.x, pauseEye.y, pauseEye.z, 0, 1, 0, pauseAngle);
    matrix = turn * matrix;
}
