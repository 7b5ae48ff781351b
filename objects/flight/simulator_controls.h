#pragma once

#include "objects/flight/computerized_ship.h"

// The simulator mode's work of one frame, before the solver's sub-steps.
class ComputerizedShip::SimulatorControls {
public:
    SimulatorControls(ComputerizedShip& ship, float time);
    void Run();

private:
    void Throttle(int ahead, int back);
    void DriveAhead();
    void DriveBack();
    void DriveVertically();
    void DriveSideways();
    void PassForcesOn();
    bool Drive(int channel, float limit); // true once it pulls
    void Turn();
    void TurnAxis(const N5mVector& axis, int positive, int negative, float input);
    void AssistTurn();
    float GetWantedYaw() const; // to the left
    void BankIntoTurn(float yaw);
    void RollOut();
    void HoldLevel();
    void SlideOff();
    void TellEngineStates();
    void BlendTorque();

    ComputerizedShip& ship;
    const FlightEnvironment& space;
    const float time;
    const bool rests;
    const bool thinAir;
    const bool touches; // an asteroid, which turns it onto its feet
    bool movesVertically = false;
};
