#pragma once

#include "objects/flight/dynamic_ship.h"

// One sub-step of the arcade mode. Straight motion is a sum of speeds, turning comes from torques.
class DynamicShip::ArcadeStep {
public:
    ArcadeStep(DynamicShip& ship, float time);
    void Run();

private:
    // ---- Engines

    static constexpr float IgnitionSpeed = 1000; // of the orbital one
    void DriveAhead();
    bool IsThrottleMoved() const;
    void DriveOrbital(); // these two for the player, who flies with either engine
    float GetOrbitalLimit() const;
    bool IsOrbitalTooSlow(float speed) const;
    void StartOrbital();
    void DriveOrbitalBeside();
    void DrivePlanetary(float limit);
    void DriveVertically();
    float FindLift() const;
    void DriveSideways();
    float GetRoomBelow(float reach) const; // metres
    float GetDownLimit() const;
    void HandBackToPlanetary();
    void ShowBraking(Engine& engine) const;
    void StopBraking(Engine& engine) const;
    float Change(const Engine& engine) const { return engine.Change(time / massRatio); }

    // ---- Motion

    void TakeOver();
    void TakeThrottle();
    void Sprint();
    void Push();
    N5mVector GetEngineVelocity() const;
    float GetPlayerProximityBrake() const;
    void Steer();
    bool SteerAxis(Engine& positive, Engine& negative, float input) const;
    void Bank();
    void Turn();
    void Stall();
    void Fall();
    void FollowPull();
    void Slide();
    void DampTurning();
    bool SettlesOnGround() const;
    void StayLevel();
    void TellEngineStates();
    N5mVector ToUnbanked(const N5mVector& inWorld) const;

    DynamicShip& ship;
    const FlightEnvironment& space;
    const FlightSettings& settings;
    const float time;
    const float mass;
    const float massRatio; // a loaded ship's channels follow more slowly
    const bool rests;
    const bool isHeld;        // it leaves the ground upwards only
    const bool orbitalWorks;  // there is room for its engine
    const N5mQuaternion bank; // turns vectors of the ship without its bank into those of its body
    float lift = 1;           // what the engine for up gives, in parts
    bool movesVertically = false;
    bool turns = false;
};
