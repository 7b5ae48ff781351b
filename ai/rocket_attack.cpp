/*
 * Picks the best target among the live rockets of one emitter and leaves the fight to
 * DiscreteAttack. Step resolves the emitter in each frame, and while he exists the attack goes on,
 * whether or not there is a rocket to shoot at. SelectTarget works on the object found that way
 * and keeps no choice of its own between calls.
 */
#include "ai/rocket_attack.h"

#include "ai/target_choice.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "stations/cruiser.h"
#include "stations/port.h"
#include "weaponry/rockets.h"
#include "world/location.h"
#include "world/ship.h"

#include <limits>

void RocketAttack::Describe(TaskRecord& record) {
    DiscreteAttack::Describe(record);
    record("Emmitor", emitter);
}

std::string RocketAttack::GetDebugText() const {
    return "/RocketAttack" + (GetTarget() ? DiscreteAttack::GetDebugText() : std::string("\n"));
}

// Null for what isn't loaded, and for whatever is neither ship, cruiser nor port. The weapons
// still belong to the object.
static Weapons* FindWeapons(LiveObject& object) {
    if (!object.IsLoaded())
        return nullptr;
    if (auto* ship = dynamic_cast<Ship*>(&object))
        return &ship->GetWeapons();
    if (auto* cruiser = dynamic_cast<Cruiser*>(&object))
        return &cruiser->GetWeapons();
    auto* port = dynamic_cast<Port*>(&object);
    return port ? &port->weapons : nullptr;
}

LiveObject* RocketAttack::SelectTarget(bool& decided) {
    LiveObject* const from = emitter.GetObject();
    const Weapons* const weapons = from ? FindWeapons(*from) : nullptr;
    // True even if he has no weapons or no live rocket: then the answer is that there is no
    // target.
    decided = from != nullptr;
    constexpr double farthest = 90000; // metres
    const TargetChoice choice(GetShip());
    LiveObject* best = nullptr;
    float lowest = std::numeric_limits<float>::max();
    for (int i = 0; weapons && i < weapons->Count(); ++i) {
        const auto* launcher = dynamic_cast<const RocketLauncher*>(&(*weapons)[i]);
        for (int rocket = 0; launcher && rocket < launcher->GetLiveRocketCount(); ++rocket) {
            LiveObject* const seen = launcher->GetRocket(rocket);
            if (!seen || (seen->GetPosition() - GetShip().GetPosition()).Length() >= farthest)
                continue;
            const float score = choice.GetScore(seen->GetPosition());
            // The lowest score wins; of two equal ones the first found stays.
            if (score >= lowest)
                continue;
            lowest = score;
            best = seen;
        }
    }
    return best;
}

bool RocketAttack::Step() {
    LetGunnersFight();
    emitter.Resolve();
    if (emitter.GetObject())
        return DiscreteAttack::Step();
    // While he is not yet alive the task just waits. Otherwise he is gone, and the event is posted
    // here, since PostCompletionEvent is empty.
    if (emitter.GetState() != ObjectRefEx::NotYetAlive) {
        GetShip().game.vm->PostEvent(MakeShipEvent("RocketAttack", GetShip()));
        status = Completed;
    }
    return false;
}

std::unique_ptr<AIShipTask> MakeRocketAttack(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<RocketAttack>(priority, listener);
}
