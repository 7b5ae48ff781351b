#pragma once

#include "objects/flight/dynamic_ship.h"

// A ship whose computer works out, in the simulator mode, how hard each engine must pull to do what the pilot
// asks for.
class ComputerizedShip : public DynamicShip {
public:
    using DynamicShip::DynamicShip;

    bool UpdateControls(float time) override;

private:
    class SimulatorControls;
};
