#include "ai/auto_landing.h"

#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/script/table.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr float HoverHeight = 30; // metres
constexpr float Thin = 0.001f;    // air in which nothing lands by itself
constexpr std::string_view ActionNames[] = {"", "Land", "Up", "Down"};

} // namespace

AutoLanding::~AutoLanding() {
    if (owner)
        GetShip().SetLandingMode(false);
}

// Undecided where nothing can be done: out of the air, or too high.
AutoLanding::Action AutoLanding::Decide() const {
    Ship& ship = GetShip();
    constexpr float slow = 100, high = 500;
    if (ship.GetEnvironment().airDensity < Thin)
        return Undecided;
    if (ship.HasCollidable())
        return Hover;
    if (ship.altitude < HoverHeight && ship.GetSpeed() < slow)
        return Land;
    return ship.altitude < high ? Descend : Undecided;
}

// Whoever hangs on a mast or a ledge sways, or slides along it, but comes no lower. He gets off it to the
// side, and to the other one if that was in vain.
void AutoLanding::Sink() {
    constexpr float patience = 3, enough = 1, fast = 5; // seconds, and metres per second
    constexpr double near = 1;                          // metres
    const Ship& ship = GetShip();
    const float time = ship.game.clock.frameTime;
    const double height = ship.GetPosition().Length();
    blockedFor += time;
    if (ship.HasCollidable() || ship.GetSpeed() > fast || std::abs(height - blockedAt) > near) {
        blockedAt = height;
        blockedFor = 0;
    }
    if (blockedFor > 2 * patience)
        blockedFor = 0; // it may be free by now
    else if (blockedFor > patience && leavesFor <= 0)
        leavesToLeft = !leavesToLeft;
    leavesFor = blockedFor >= patience ? enough : leavesFor - time;
    if (leavesFor > 0)
        for (const int channel : {+EngineUp, leavesToLeft ? +EngineLeft : +EngineRight})
            owner->SetEngineOn(channel, true);
    else
        owner->SetEngineOn(EngineDown, true);
}

bool AutoLanding::Step() {
    Ship& ship = GetShip();
    if (action == Undecided && (action = Decide()) == Undecided) {
        status = Completed;
        return false;
    }
    const TarnLocation* const place = ship.game.starSystem.get();
    if (!place || place->AtmosphereDensity(ship.GetPosition()).Length() < Thin) { // somebody has fetched it
        status = Completed;
        return false;
    }
    // Whoever flies himself up or down means it: both together would leave him hanging in between.
    if (action == Hover && ship.GetEngine(EngineDown).request)
        action = Land;
    else if (action == Land && ship.GetEngine(EngineUp).request)
        action = Hover;
    ship.holdLevelRequest = true;
    constexpr float braking = 2; // seconds, in which he would go on diving
    owner->helm.StayAbove(0, braking * ship.GetSpeed());
    for (const int channel : {RevOrbital, RevPlanetary})
        owner->SetEngineOn(channel, true);
    switch (action) {
    case Undecided:
        break;
    case Land:
        if (ship.HasCollidable())
            status = Completed; // its engines would press it off the ground again
        else
            Sink();
        break;
    case Hover: {
        constexpr float near = 2; // metres
        if (ship.altitude > HoverHeight + near)
            Sink();
        else if (ship.altitude < HoverHeight - near)
            owner->SetEngineOn(EngineUp, true);
        else
            owner->LiesReady();
        break;
    }
    case Descend: {
        constexpr float low = HoverHeight + 10, stands = 0.001f;
        ship.SetLandingMode(true); // there may be a roof on the way
        if (ship.HasCollidable())
            status = Completed;
        else if (ship.altitude >= low)
            Sink();
        else if (ship.GetEngine(FwdOrbital).GetThrustFraction() < stands &&
                 ship.GetEngine(FwdPlanetary).GetThrustFraction() < stands)
            action = ship.GetEngine(EngineDown).request ? Land : Hover;
        break;
    }
    }
    return false;
}

void AutoLanding::ToggleAction() { action = action == Land ? Hover : action == Hover ? Land : action; }

void AutoLanding::Describe(TaskRecord& record) {
    AIShipTask::Describe(record);
    N5String name = ActionNames[action];
    record.Rare("Action", name);
    const auto* const found = std::ranges::find(ActionNames, name.View());
    action = found == std::end(ActionNames) ? Undecided : static_cast<Action>(found - ActionNames);
}

std::unique_ptr<AIShipTask> MakeAutoLanding(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<AutoLanding>(priority, listener);
}
