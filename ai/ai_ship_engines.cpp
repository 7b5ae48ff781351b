/*
 * Passes engine orders on to the ship, with the throttle pairs in between. Turning off always
 * passes; a reverse engine that is turned on tells its pair to brake, and a forward one has to ask
 * whether it may accelerate.
 */
#include "ai/ai_ship.h"
#include "ships/ship.h"

#include <algorithm>

// How a pilot's tasks use the throttles.

bool AIShip::MayTurnOn(int channel) {
    // Channels after RevOrbital belong to neither pair.
    if (channel > RevOrbital)
        return true;
    ThrottlePair& pair = GetThrottle(IsOrbitalEngineChannel(channel));
    if (channel == FwdPlanetary || channel == FwdOrbital)
        return pair.MayAccelerate();
    pair.Brake();
    return true;
}

void AIShip::RequestEngine(int channel, bool on) {
    const bool hurries = !ship.IsPlayer() &&
                         std::ranges::any_of(tasks, [](const auto& task) { return task->MustReactAtOnce(); });
    // A task in a hurry skips the throttle altogether.
    if (!on || hurries || MayTurnOn(channel))
        ship.RequestEngine(channel, on);
}

void AIShip::SetEngineOn(int channel, bool on) {
    if (!on || MayTurnOn(channel))
        ship.SetEngineOn(channel, on);
}

void AIShip::Decelerate(bool orbital) {
    GetThrottle(orbital).Brake();
    ship.Decelerate();
}

void AIShip::Decelerate() {
    planetaryThrottle.Brake();
    // Brakes the other pair, and calls the ship's Decelerate() just once.
    Decelerate(true);
}
