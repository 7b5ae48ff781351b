/*
 * Adds up the forces and torques of one sub-step, from the simulatorForces that SimulatorControls
 * left for the frame and from the air. Fly must run before Turn, because the lift it finds decides
 * how well pitch and roll answer. A ship that has a collidable gets nothing from here.
 */
#include "objects/flight/simulator_step.h"

#include "objects/flight/ship_prototype.h"
#include "objects/physics/body_frame.h"

DynamicShip::SimulatorStep::SimulatorStep(DynamicShip& ship)
    : ship(ship)
    , space(ship.environment)
    , air(space.airResistance.Length()) {}

void DynamicShip::SimulatorStep::Run() {
    if (ship.HasCollidable())
        return;
    Push();
    ship.AddWorldForceAtPoint(GetPull() * ship.GetMass(), {});
    Fly();
    Turn();
    DampTurning();
}

// Whoever hangs in the air stays there, but for what he asks his engines for.
N5mVector DynamicShip::SimulatorStep::GetPull() const {
    if (!ship.hovers || ship.GetEngine(EngineDown).on)
        return space.gravity;
    const N5mVector nose = ToWorld(ship.GetOrientation(), {0, 0, 1}), velocity = ship.GetVelocity();
    const bool isPushed = ship.GetEngine(FwdPlanetary).current + ship.GetEngine(FwdOrbital).current > 0;
    // A hovering ship feels no gravity, and its drift is braked in proportion to its speed. While
    // a forward engine pushes, the motion along the nose is spared: of 30 m/s ahead and 4 sideways
    // only the 4 are braked.
    return nose * (isPushed ? std::max(velocity.DotWith(nose), 0.0f) : 0) - velocity;
}

void DynamicShip::SimulatorStep::Push() {
    const float* force = ship.simulatorForces;
    ship.AddBodyForceAtPoint(
        {force[EngineRight] - force[EngineLeft], force[EngineUp] - force[EngineDown],
         force[FwdPlanetary] + force[FwdOrbital] - force[RevPlanetary] - force[RevOrbital]},
        {});
}

// Drag pulls at the tail and lift at the wings.
void DynamicShip::SimulatorStep::Fly() {
    const Prototype* type = ship.GetShipPrototype();
    N5mVector wind, across, up;
    NormalizeFloatVector(wind, -ToBody(ship.GetOrientation(), ship.GetVelocity()));
    // Without motion there is no wind to take a direction from, and lift stays 0.
    if (!type || wind == N5mVector())
        return;
    const N5mVector pitching{ship.GetTorque().x, 0, 0};
    const N5mVector& size = ship.GetDimensions();
    const float area = std::abs(wind.x) * size.z * size.y + std::abs(wind.y) * size.z * size.x +
                       0.5f * std::abs(wind.z) * size.y * size.x;
    const float pressure = air * ship.GetSpeed() * ship.GetSpeed();
    const float angle = -std::asin(std::clamp(wind.y, -1.0f, 1.0f));
    const LiftDragData wing = FindLiftDrag(type->simulator.liftDrag, angle);
    lift = pressure * wing.lift;
    NormalizeFloatVector(across, Cross(wind, {0, 1, 0}));
    NormalizeFloatVector(up, Cross(across, wind));
    ship.AddBodyForceAtPoint(wind * (area * pressure * wing.drag), type->dragPoint);
    ship.AddBodyForceAtPoint(up * (lift * size.z * size.x), type->liftPoint);

    N5mVector torque = ship.GetTorque();
    // Drag and lift act away from the middle and so pitch the ship; the blend goes back towards
    // the torque noted before them. With 10 before, 30 after and a blend of 0.75 it is 7.5 + 7.5 =
    // 15.
    torque.x = (1 - ship.torqueBlend) * torque.x + ship.torqueBlend * pitching.x;
    ship.SetTorque(torque);
}

// Rudders need air that streams along them; without it the engines turn the ship.
void DynamicShip::SimulatorStep::Turn() {
    const float* force = ship.simulatorForces;
    // A lift of 5000 gives half the authority and 10000 all of it, with no upper limit. Yaw isn't
    // scaled, as AssistTurn needs no rudder for its bank.
    const float authority = ship.IsThinAirOrSlow() ? 1 : std::abs(lift) * 0.0001f;
    ship.AddTorque(N5mVector{authority * (force[PitchDown] - force[PitchUp]),
                             force[YawRight] - force[YawLeft],
                             authority * (force[RollLeft] - force[RollRight])} *
                   2);
}

void DynamicShip::SimulatorStep::DampTurning() {
    // The torque is opposed to the spin and grows with it; where air is 0 nothing is damped.
    ship.AddTorque(ship.GetAngularVelocity() * (-500 * air * ship.GetMass()));
}
