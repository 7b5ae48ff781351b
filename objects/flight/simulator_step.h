#pragma once

#include "objects/flight/dynamic_ship.h"

// One sub-step of the simulator mode: what the engines and the air do to the ship.
class DynamicShip::SimulatorStep {
public:
    explicit SimulatorStep(DynamicShip& ship);
    void Run();

private:
    N5mVector GetPull() const; // metres per second, per second
    void Push();
    void Fly();
    void Turn();
    void DampTurning();

    DynamicShip& ship;
    const FlightEnvironment& space;
    const float air;
    float lift = 0; // newtons per square metre
};
