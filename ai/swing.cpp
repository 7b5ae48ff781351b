/*
 * Turns a ship by adding spin about the axis square to its nose and the wanted direction, with a
 * strength that grows by a power of the angle left.
 */
#include "ai/swing.h"

#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

#include <algorithm>
#include <cmath>

void SwingToward(Ship& ship, const N5mVector& direction, float strength) {
    const N5mVector nose = ToWorld(ship.GetOrientation(), {0, 0, 1}), axis = Cross(nose, direction);
    ship.preciseTurning = true;
    // Straight ahead or straight behind, there is no axis to turn about.
    if (axis.LengthSquared() == 0)
        return;
    const float angle = std::acos(std::clamp(0.999f * nose.DotWith(direction), -1.0f, 1.0f));
    const float turn = std::pow(angle * ship.game.clock.frameTime, 1.7f) * strength;
    const N5mVector change = ToBody(ship.GetOrientation(), WithLength(axis, turn));
    ship.AddAngularVelocity(change);
    ship.SetManeuverThrust(change);
}
