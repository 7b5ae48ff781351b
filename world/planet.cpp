/*
 * Turns a planet by its speed times the frame's length, if the flag allows it.
 */
#include "world/location.h"
#include "world/physics_flags.h"

void dmPlanet::Update(double, float frameTime) {
    constexpr float fullTurn = 6.2831855f;
    if (!(GetGlobalPhysicsFlags() & TurnWithPlanets))
        return;
    float angle = AngleRotationAroundAxis + frameTime * SpeedRotationAroundAxis;
    // One turn is enough for small steps.
    if (angle > fullTurn)
        angle -= fullTurn;
    else if (angle < 0)
        angle += fullTurn;
    AngleRotationAroundAxis = angle;
}
