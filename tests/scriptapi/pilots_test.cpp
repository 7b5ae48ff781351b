/*
 * Gives orders to pilots from scripts and checks the task lists that come of them. An order
 * becomes tasks in the ship's record, in AI or AIQueue, which the first test reads as text through
 * Describe. The second test follows an order to the live pilot of a ship it has created.
 */
#include "ai/ai_ship.h"
#include "ships/ship.h"
#include "tests/scriptapi/small_world.h"

namespace {

class Orders : public SmallWorld {
protected:
    // "AvoidCollision Fly{Point Radius}"
    std::string Describe(const TArray<dmShipTask>& tasks) {
        std::string text;
        for (const dmShipTask& task : tasks) {
            text += (text.empty() ? "" : " ") + std::string(task.Type);
            // The brace opens before the first key and closes after the last, so a task without
            // parameters is written as its bare type, as in "Stop".
            for (std::uint32_t i = 0; i < task.Parameters.Count(); ++i)
                text += (i ? " " : "{") + std::string(task.Parameters.KeyAt(i).GetString()) +
                        (i + 1 == task.Parameters.Count() ? "}" : "");
        }
        return text;
    }
    dmShip& Hermit() { return dynamic_cast<dmShip&>(*game->world->FindObject("Hermit")); }
};

TEST_F(Orders, BecomeTasksWithWhatTheyNeed) {
    Run("s = scenario.findObject('Hermit'); o = scenario.findObject('Scout'); g = "
        "scenario.findObject('Gate');");
    // What an order leaves out is filled in: FlyPath has a Radius though none is given, and an
    // attack without a target gets MultipleTargets. A text argument is sorted by its value: 'fuel'
    // becomes a System, 'wild' a Strategy.
    constexpr struct {
        const char* order;
        const char* tasks;
    } cases[] = {
        {"'Attack'", "DiscreteAttack{MultipleTargets}"},
        {"'DiscreteAttack', o", "DiscreteAttack{Target}"},
        {"'Attack', {o, g}, 'fuel'", "DiscreteAttack{Target System}"},
        {"'Attack', 'wild'", "DiscreteAttack{MultipleTargets Strategy}"},
        {"'Fly', vector(1, 2, 3), 50", "Fly{Point Radius}"},
        {"'FlyPath', {vector(1, 2, 3)}", "FlyPath{Points Radius}"},
        {"'Follow', o, vector(1, 0, 0)", "Follow{Target Displacement}"},
        {"'LandOnObject', g, vector(0, 0, 0), vector(0, 1, 0)", "LandOnObject{Target Point Normal}"},
        {"'Composite', {'Fly', vector(0, 0, 0)}, {'TakeOff'}", "Composite{Tasks Current}"},
        {"'Stop'", "Stop"},
    };
    for (const auto& [order, tasks] : cases) {
        Run(std::string("s.ai.setTask(") + order + ");");
        // setTask replaces the list, so nothing of the row before is left over here.
        EXPECT_EQ(Describe(Hermit().AI), std::string("AvoidCollision ") + tasks);
    }
    // Crash goes without AvoidCollision. addTask appends to the current list, while enqueueTask
    // starts a list of its own in AIQueue.
    Run("s.ai.setTask('Crash'); s.ai.addTask('TempShip'); s.ai.enqueueTask('Dock', g);");
    EXPECT_EQ(Describe(Hermit().AI), "Crash TempShip");
    EXPECT_EQ(Describe(Hermit().AIQueue[0]), "AvoidCollision Dock{Target}");
    // Type names are case-sensitive. Rows with "result =" run the order as a statement first and
    // then read the count it leaves.
    Check({
        {"s.ai.count", "2"},
        {"s.ai.setTask('crash')", "constructing Task: undefined task type 'crash'"},
        {"s.ai.setTask('Attack', scenario.findObject('Nobody'))",
         "invalid parameter #2 type for Attack (an object that exists expected)"},
        {"s.ai.setTask('Attack', {}); result = s.ai.count", "2"}, // whoever the script has found
        {"s.ai.setTask('Follow', g)", "invalid parameter #2 type for Follow (a ship that exists expected)"},
        {"s.ai.clear(); result = s.ai.count", "0"},
    });
}

TEST_F(Orders, ReachThePilotWhoFlies) {
    Run("s = scenario.createShip('Fighter', 'Terna', '', 1, 0, vector(0, 9000, 0));"
        "s.ai.setTask('Fly', vector(0, 99000, 0));");
    // Frames go by before the pilot's tasks are read, whereas the clear below has to reach him at
    // once.
    Pass(0.3);
    AIShip& pilot = mission->objects.GetShips().back()->GetAI();
    // ASSERT, because GetTask(1) is used next and needs the second task to be there.
    ASSERT_EQ(pilot.GetTaskCount(), 2);
    EXPECT_STREQ(pilot.GetTask(1)->GetTypeName(), "Fly");
    Check({{"s.ai.order", "Fly"}});
    Run("s.ai.clear();");
    EXPECT_EQ(pilot.GetTaskCount(), 0);
}

} // namespace
