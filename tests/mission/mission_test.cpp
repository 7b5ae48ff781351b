/*
 * Runs small scripts against a Mission that is registered with the script machine as scenario,
 * lets time pass, and reads the outcome back from global variables. The machine belongs to the
 * game and not to the mission, so its globals live on when Begin puts a new mission in place or a
 * test destroys the old one. The tests of saving and of values that outlive their mission rest on
 * this.
 */
#include "app/game_app.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "mission/mission.h"
#include "platform/files.h"
#include "scriptapi/scenario_value.h"

#include <gtest/gtest.h>

#include <fstream>
#include <memory>
#include <sstream>
#include <string>

namespace {

class Missions : public testing::Test {
protected:
    void SetUp() override { Begin(); }

    // The script side must be registered again for each new mission, or scenario would still mean
    // the one before.
    void Begin() {
        mission = std::make_unique<Mission>(game);
        RegisterScenario(*game.vm, *mission);
    }
    void Run(const std::string& text) { game.vm->RunString(text); }
    // A quarter is exact in binary, so the sum doesn't drift: 1.25 seconds are five steps. A time
    // that is no multiple of it is rounded up.
    void Pass(double seconds) {
        for (double time = 0; time < seconds; time += 0.25) {
            mission->Update(0.25f);
            game.vm->Update();
        }
    }
    // The answer passes through the global result and comes back as text, so numbers are compared
    // as strings too.
    std::string Get(const std::string& expression) {
        Run("result = " + expression + ";");
        return game.vm->GetGlobalTable().Member("result").GetString().CharPtr();
    }
    std::string Save() const {
        Storage storage;
        mission->WriteSave(storage);
        return storage.Text();
    }

    // The mission is declared after the game and so is destroyed before it, while the game it was
    // made with still exists.
    GameApp game;
    std::unique_ptr<Mission> mission;
};

TEST_F(Missions, TimeoutsFireOnceOrInEachInterval) {
    Run("log = '';"
        "scenario.setTimeout('log = log + \"once \";', 2);"
        "again = scenario.createTimeout('log = log + \"again \";', 1, true);"
        "scenario.createTimeout('log = log + \"cleared \";', 1).clear();"
        "scenario.setTimeout('@Late', 2); on event(e: 'type' => 'Timeout') { log = log + e.name + ' '; }");
    Pass(1);
    EXPECT_EQ(Get("log"), ""); // later than due, not when due
    Pass(1.25);
    // The repeating one fired at 1.25, the first step later than 1. Its next second runs from
    // there and is up at 2.25, which is now and not yet past, so it appears once.
    EXPECT_EQ(Get("log"), "again once Late ");
    Pass(0.5);
    EXPECT_EQ(Get("log"), "again once Late again ");
    Run("again.clear();");
    Pass(3);
    EXPECT_EQ(Get("log"), "again once Late again ");
    EXPECT_EQ(Get("again.seed"), "-1");
}

TEST_F(Missions, AMistakeInATimeoutEndsOnlyThatTimeout) {
    Run("log = ''; scenario.setTimeout('log = log + \"fine\";', 1);"
        "scenario.setTimeout('this is no script', 1); scenario.setTimeout('x = 1 / 0;', 1);"
        "scenario.createTimeout('nor is this', 1, true);");
    Pass(3);
    // The broken one that repeats must be gone as well, and not fail again at each interval.
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
    EXPECT_EQ(Get("log"), "fine");
}

TEST_F(Missions, TimersCountAndEndWithTheirValue) {
    Run("t = scenario.timer(1);");
    Pass(2);
    EXPECT_EQ(Get("t.time"), "3");
    EXPECT_EQ(Get("t > 2"), "1");
    EXPECT_EQ(Get("t - 1"), "2");
    EXPECT_EQ(mission->tasks.GetCount(), 1u);
    // Once both are overwritten no script value refers to the timer, and the next step has to drop
    // its task.
    Run("t = 0; result = 0;");
    Pass(0.25);
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
}

TEST_F(Missions, ComeBackFromASavedGameAsTheyWere) {
    Run("scenario.mission.title = 'Mission 4 (\"Quotes\")';"
        "scenario.mission.tasks.add('One', true, true, true); scenario.mission.tasks.add('Two', 0, 0, 1);"
        "scenario.mission.tasks[1].state = 'failed';"
        "scenario.setTimeout('a = 1;', 8); scenario.setTimeout('b = \"2\";', 9);"
        "var storable held = scenario.createTimeout('@Again', 3, true);"
        "scenario.setTimeout('x = 1;', 1);");
    Pass(1.25); // the last one has just fired
    const std::string first = Save();
    EXPECT_EQ(first.find("x = 1;"), first.npos);
    // With the old value gone, the interval read below can only come from the saved text.
    game.vm->GetGlobalTable().Member("held").Set(0);
    Begin();
    Run(first);
    // Saving again must give the same text, quotes and remaining times included.
    EXPECT_EQ(Save(), first);
    EXPECT_EQ(Get("scenario.mission.tasks[1].state"), "failed");
    EXPECT_EQ(Get("held.interval"), "3");
}

TEST_F(Missions, ValuesOutliveTheirMission) {
    // Keeps one value of each kind, even a method taken off its object. After the mission is
    // destroyed their use has to throw, except that a timeout still tells that it is over.
    Run("s = scenario; m = scenario.mission; k = m.tasks[0]; t = scenario.timer(0);"
        "o = scenario.createTimeout('', 1); f = scenario.setTimeout;");
    mission.reset();
    for (const char* use : {"s.playerShip", "m.title", "k.state", "t.time", "t + 1", "f('', 1)"})
        EXPECT_THROW(Run(std::string("x = ") + use + ";"), N5cException) << use;
    EXPECT_EQ(Get("o.seed"), "-1");
}

TEST_F(Missions, AreToldAsTheirPageSays) {
    std::ifstream page(SOURCE_FOLDER "/docs/missions.md");
    std::stringstream text;
    text << page.rdbuf();
    const std::string all = text.str();
    // The 7 is the length of the mark that opens the example, line end included.
    const std::size_t begin = all.find("```n5c\n") + 7;
    // The nameless stream is closed at the end of this statement, so the file is complete before
    // the mission starts from it.
    std::ofstream("example.n5c") << all.substr(begin, all.find("```", begin) - begin);
    Run("StartupMission = 'example.n5c';");
    mission->Start();
    Pass(4);
    EXPECT_EQ(Get("scenario.mission.tasks[0].state"), "active");
    Pass(2);
    EXPECT_EQ(Get("scenario.mission.tasks[0].state"), "done");
}

} // namespace
