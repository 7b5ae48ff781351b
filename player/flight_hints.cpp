#include "player/flight_hints.h"

#include "ai/ai_ship.h"
#include "ai/auto_landing.h"
#include "game/input/action_bindings.h"
#include "game/running_game.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "ships/ship_docking.h"
#include "world/location_object.h"
#include "world/selection.h"

#include <algorithm>
#include <array>
#include <utility>

void FlightHints::Update(float time) {
    WatchFall(time);
    WatchStall();
    WatchBrakes(time);
    WatchLanding(time);
    WatchDescent();
}

bool FlightHints::HitsGroundSoon() const {
    constexpr float soon = 20; // seconds
    return !ship.hovers && ship.warnings.GetSinkingSpeed() * soon >= ship.altitude;
}

// Whom the autopilot has let go above the ground, until he has flown a while by himself.
void FlightHints::WatchFall(float time) {
    const bool isFlown = ship.GetAI().GetTaskCount() > 0;
    const bool steers = ship.warnings.GetStick() != N5mVector() ||
                        std::ranges::any_of(std::array{FwdPlanetary, FwdOrbital, EngineUp, EngineDown},
                                            [&](int channel) { return ship.GetEngine(channel).request; });
    if (isFlown)
        ownFlight = 0;
    else if (ship.HasCollidable() || ship.GetDocking().HoldsShip())
        ownFlight = Used;
    else if (steers)
        ownFlight += time;
    if (isFlown || ownFlight >= Used || !ship.HasWeight() || !HitsGroundSoon() || ship.app.IsCutScene())
        return;
    ownFlight = Used;
    ship.ShowWayOut("pager_falling", Action::Engine_Fwd);
}

// Only thrust ends the fall of a ship that has none. Whoever brakes instead falls until he hits the ground.
void FlightHints::WatchStall() {
    constexpr float fast = 30; // metres per second: nobody lands like that
    if (ship.GetStallAmount() == 0)
        toldOfStall = false;
    else if (!toldOfStall && ship.GetAI().GetTaskCount() == 0 && ship.GetEngine(RevPlanetary).request &&
             ship.warnings.GetSinkingSpeed() > fast && HitsGroundSoon() && !ship.app.IsCutScene()) {
        toldOfStall = true;
        ship.ShowWayOut("pager_stalled", Action::Engine_Fwd);
    }
}

// The key that stops the ship otherwise doesn't end the orbital drive. Whoever has ended it knows that.
// The autopilot ends it itself, a moment after it has let go of the ship.
void FlightHints::WatchBrakes(float time) {
    constexpr float moment = 0.2f; // seconds
    if (ship.GetAI().GetTaskCount() > 0)
        return;
    knowsBrakes |= (toldOfBrakes || ship.warnings.RunsOrbitalDrive()) && ship.GetEngine(RevOrbital).request;
    const bool isInVain = ship.GetPhysicsMode() == PhysicsMode::Arcade && !knowsBrakes &&
                          ship.GetEngine(RevPlanetary).request &&
                          ship.GetEngine(FwdOrbital).current <= DynamicShip::SlowestOrbitalSpeed;
    brakedInVain = isInVain && ship.warnings.RunsOrbitalDrive() ? brakedInVain + time : 0;
    if (!ship.warnings.RunsOrbitalDrive())
        toldOfBrakes = false;
    else if (brakedInVain > moment && !std::exchange(toldOfBrakes, true))
        ship.ShowOnPager("pager_orbital_brake", [this] { return ship.warnings.RunsOrbitalDrive(); });
}

// The automatic landing hovers until it is asked again. Along a wall or over a mast it hardly comes down.
void FlightHints::WatchLanding(float time) {
    const AutoLanding* const landing = ship.GetAI().FindAutoLanding();
    const bool hovers = landing && landing->GetAction() == AutoLanding::Hover;
    if (!std::exchange(hovered, hovers) && hovers)
        ship.ShowWayOut("pager_hovering", Action::AutoLanding);

    constexpr float slow = 3, patience = 5; // metres per second, and seconds
    const bool isInVain = landing && !hovers && !ship.HasCollidable() && ship.GetSpeed() < slow;
    const float before = std::exchange(landsInVain, isInVain ? landsInVain + time : 0);
    if (before < patience && landsInVain >= patience)
        ship.ShowOnPager("pager_landing_blocked", [this] { return landsInVain > 0; });
}

// The denser the air, the slower the orbital drive: down to the ground he would need minutes.
void FlightHints::WatchDescent() {
    constexpr float sinking = 200; // metres per second
    const dmLocationObject* const target = GetSelectedWorldObject();
    if (!ship.GetAI().HasLandBelow())
        toldOfDescent = false;
    else if (!toldOfDescent && ship.GetAI().GetTaskCount() == 0 && ship.warnings.RunsOrbitalDrive() &&
             ship.warnings.GetSinkingSpeed() > sinking && !ship.app.IsCutScene() &&
             !(target && IsHighAbove(ship.app, target->CentrePosition()))) {
        toldOfDescent = true;
        ship.ShowOnPager("pager_slow_descent", [this] {
            return ship.warnings.RunsOrbitalDrive() && ship.GetAI().GetTaskCount() == 0;
        });
    }
}
