/*
 * Adds the simulator's engine control after the base update, for loaded ships in simulator mode
 * only.
 */
#include "objects/flight/computerized_ship.h"

#include "objects/flight/simulator_controls.h"

bool ComputerizedShip::UpdateControls(float time) {
    const bool needsFineSteps = DynamicShip::UpdateControls(time);
    if (IsLoaded() && GetPhysicsMode() == PhysicsMode::Simulator)
        SimulatorControls(*this, time).Run();
    return needsFineSteps;
}
