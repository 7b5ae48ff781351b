/*
 * Brakes a ship and lets it sink until it touches something. HoldStill puts out every engine
 * channel, the downward one too, so it goes before Sink in a frame.
 */
#include "ai/touch_down.h"

#include "ai/ai_ship.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

TaskTouchDown::~TaskTouchDown() {
    if (!owner)
        return;
    GetShip().holdLevelRequest = false;
    GetShip().SetLandingMode(false);
}

void TaskTouchDown::HoldStill() {
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        GetShip().SetEngineOn(channel, false);
    owner->Decelerate();
    SetAfterburnerWanted(false);
}

bool TaskTouchDown::Sink(bool isThrough) {
    Ship& ship = GetShip();
    constexpr float fastest = -10; // metres per second
    // Y is upwards in the ship's frame: once it falls at 10 metres per second, no more thrust is
    // asked for.
    if (ToBody(ship.GetOrientation(), ship.GetVelocity()).y > fastest) {
        ship.SetLandingMode(true);
        owner->RequestEngine(EngineDown, true);
    }
    if (!isThrough && !ship.HasCollidable())
        return false;
    StopSinking();
    status = Completed;
    Post("LandOnObject");
    return true;
}

void TaskTouchDown::StopSinking() {
    owner->RequestEngine(EngineDown, false);
    GetShip().SetLandingMode(false);
}
