/*
 * Turns the name of a task into a new task object by walking a list of names and maker functions.
 * The list is built at its first use, and callers can add entries at its end while the program
 * runs.
 */
#include "ai/task_makers.h"

#include <vector>

namespace {

std::vector<AIShipTaskKind>& Kinds() {
    static std::vector<AIShipTaskKind> kinds = {
        {"AvoidCollision", MakeAvoidCollision},
        {"Fly", MakeFly},
        {"FlyPath", MakeFlyPath},
        {"FlyToObject", MakeFlyToObject},
        {"FlyBy", MakeFlyBy},
        {"Leave", MakeLeave},
        {"TempShip", MakeTempShip},
        {"Composite", MakeComposite},
        {"Dock", MakeDock},
        {"Crash", MakeCrash},
        {"TakeOff", MakeTakeOff},
        {"BreakUp", MakeBreakUp},
        {"Follow", MakeFollow},
        {"Stop", MakeStop},
        {"FlyIntoGate", MakeFlyIntoGate},
        {"AutoLanding", MakeAutoLanding},
        {"Bombing", MakeBombing},
        {"LandOnObject", MakeLandOnObject},
        {"LandOnPort", MakeLandOnPort},
        {"AntiRocket", MakeAntiRocket},
        {"AntiTail", MakeAntiTail},
        {"WatchTarget", MakeWatchTarget},
        {"Football", MakeFootball},
        {"DiscreteAttack", MakeDiscreteAttack},
        {"Defend", MakeDefend},
        {"RocketAttack", MakeRocketAttack},
        {"PassiveAttack", MakePassiveAttack},
        {"WingMember", MakeWingMember},
        {"Racing", MakeRacing},
    };
    return kinds;
}

} // namespace

// The search stops at the first match, so a name that is already listed keeps its earlier maker.
// Only the pointer to the name is stored: its text has to live as long as the list.
void RegisterAIShipTask(const AIShipTaskKind& kind) { Kinds().push_back(kind); }

std::unique_ptr<AIShipTask> CreateAIShipTask(std::string_view name, std::uint32_t priority,
                                             AIShipTaskEvents* listener) {
    for (const AIShipTaskKind& kind : Kinds())
        if (name == kind.name)
            return kind.create(priority, listener);
    return nullptr;
}
