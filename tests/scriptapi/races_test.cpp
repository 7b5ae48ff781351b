/*
 * Runs races over a course of three flags and compares the events a script hears, the news for the
 * player and the places. SetUp adds the course and Listen collects the events in the script's log,
 * in the order they come. The tests put the player's ship at the flags by script, while the other
 * ships fly by themselves as Pass lets time go by. Loops that wait for such a ship have an upper
 * limit, so a race that hangs fails the test instead of blocking it.
 */
#include "mission/mission.h"
#include "mission/races.h"
#include "objects/physics/body_frame.h"
#include "objects/track.h"
#include "tests/scriptapi/small_world.h"
#include "world/selection.h"

namespace {

class Races : public SmallWorld {
protected:
    void SetUp() override {
        SmallWorld::SetUp();
        // The course has to be there before Listen, which looks it up by name and keeps it in t.
        AddTrack();
        Listen();
    }
    void Listen() {
        // An event is written as its name, flag, '#' with the place, and ship, then a space:
        // "FlagPassed0 " or "ShipFinished#1A ". The player's own events carry no ship name, so
        // "Finished#2 " with its space can only be his.
        Run("log = ''; race = 0; on event(e: 'type' => 'Race') { log = log + e['event']; if (isset e.flag) "
            "log = log + e.flag;"
            "if (isset e.place) log = log + '#' + e.place; if (isset e.ship) log = log + e.ship.name;"
            "log = log + ' '; race = e.race; }"
            "t = scenario.findObject('Course'); me = scenario.playerShip;");
    }
    // "2 of 3", as the player reads it: his place, the next gate and the lap.
    std::string GetNews() const {
        const QualificationRace* const race = FindRaceOf(*mission, *game->playerShip);
        if (!race)
            return "";
        const RaceNews news = race->GetNews();
        const auto write = [](int part, int all) { return std::to_string(part) + "/" + std::to_string(all); };
        return write(news.place, news.racers) + " " + write(news.gate, news.gates) + " " +
               write(news.lap, news.laps);
    }
    // The player's ship goes from flag to flag.
    void FlyLap(int first = 0) {
        // The ship is set down at the flag's centre and stays for two frames of 0.05 seconds. A
        // first above 0 leaves out flags he has already passed.
        for (int flag = first; flag < 3; ++flag) {
            Run("me.position = t.track_points[" + std::to_string(flag) + "];");
            Pass(0.1);
        }
    }
};

// A wrong number in the world or in a saved game stopped the picture for ever.
TEST_F(Races, HaveAsManyRingsAsCanBeDrawn) {
    // SetUp has already added an ordinary course. A new game gets rid of it, so that "Course" can
    // only mean the one with INT_MAX rings.
    End();
    Begin();
    AddTrack(INT_MAX);
    const auto* const track =
        dynamic_cast<Track*>(FindObjectByDescription(*game->world->FindObject("Course")));
    ASSERT_TRUE(track);
    EXPECT_LT(track->GetCourse().flags[0].wayPoints, 1000);
}

TEST_F(Races, CountFlagsAndLaps) {
    Run("r = scenario.race('Training', t); r.start(me, 2);");
    ASSERT_NE(GetSelectedWorldPoint(), nullptr);
    Check({{"r.state", "InProgress"},
           {"r.count", "3"},
           {"r.lapTime", "-1"},
           {"scenario.race('rally', t)", "nil"}});
    // Whether another object or nothing is selected, the race has to select its point again within
    // two frames.
    for (dmLocationObject* chosen :
         {game->world->FindObject("Course"), static_cast<dmLocationObject*>(nullptr)}) {
        SelectWorldObject(chosen); // none, as when an enemy has died
        Pass(0.1);
        EXPECT_NE(GetSelectedWorldPoint(), nullptr) << "he still has to know where to fly";
    }
    EXPECT_EQ(GetNews(), "1/1 1/3 1/2");
    FlyLap();
    // The lap is complete at the last flag, so the news already shows the second lap and its first
    // gate.
    EXPECT_EQ(GetNews(), "1/1 1/3 2/2");
    FlyLap();
    Pass(0.1);
    // The last flag of the last lap is told as Finished and not as FlagPassed2. The place is 0 in
    // training, where nobody else takes part.
    Check({{"log", "Started FlagPassed0 FlagPassed1 FlagPassed2 FlagPassed0 FlagPassed1 Finished#0 "},
           {"r.state", "Finished"},
           {"r.lapTime > 0.5", "1"},
           {"race.state", "Finished"},
           {"1; r.state = 'NotStarted'", "invalid assignment"}});
    EXPECT_EQ(GetSelectedWorldPoint(), nullptr);
    EXPECT_EQ(GetNews(), "");
    // The race is stored in the task by the name of its track. The task has index 1 because
    // AvoidCollision comes before it.
    Run("scenario.findObject('Scout').ai.setTask('Racing', r, 0, 0, 300, 1);");
    EXPECT_EQ(
        dynamic_cast<dmShip&>(*game->world->FindObject("Scout")).AI[1].Parameters.Member("Track").GetString(),
        "Course");
    Run("r.resetFlags('blue');");
    // A colour such as 'blue' reads back as "other". Flag numbers end at 2 here, so 7 makes the
    // call fail.
    Check({{"r.getFlag(0)", "other"},
           {"r.getFlag(7)", "invalid function call: r.getFlag"},
           {"r.Count", NoMember}});
    // f keeps the method beyond the end of the race. After stop, calling it has to fail cleanly,
    // and the race that the event handler stored counts as false too.
    Run("f = r.start; r.stop();");
    Pass(0.1);
    Check({{"r.state", NoMember}, {"f(me)", "invalid function call: f"}, {"race and 1 or 0", "0"}});
}

// At right angles against the edge of the course.
TEST_F(Races, HoldWhoFliesOut) {
    Run("r = scenario.race('qualification', t); r.start(me, 1);");
    const auto& course =
        dynamic_cast<const Track&>(*FindObjectByDescription(*game->world->FindObject("Course")));
    ShipTarn& ship = *game->playerShip;
    game->physicsSolver->AddPhysicalObject(&ship);
    // Frame and speed together give the step: 12 metres for the first pair, 4 and 1.2 for the next
    // two, and 75 for the last.
    const std::pair<float, float> cases[] = {{0.05f, 240}, {1 / 60.0f, 240}, {0.005f, 240}, {0.05f, 1500}};
    for (const auto& [frame, speed] : cases) {
        // Taken halfway between the first two flags; the cross product with z gives a level
        // direction square to the course.
        const N5mVector way = course.GetCourse().GetDirection(0, 0.5),
                        out = WithLength(Cross(way, {0, 0, 1}), 1);
        ship.SetPosition(
            course.GetPosition() +
            Widen(ToWorld(course.GetOrientation(), course.GetCourse().GetPoint(0, 0.5).ToFloat())));
        // The third axis, the ship's nose, points out of the course. The second is chosen so that
        // the three are right-handed.
        ship.SetOrientation(
            N5mQuaternion().FromMatrix({{0, 0, 1}, Cross(out, {0, 0, 1}), out, {}}).NormalizeInPlace());
        // Five seconds in steps of the given length. At 240 he would get 1200 metres away if
        // nothing held him.
        for (int passed = 0; passed < 5 / frame; ++passed) {
            ShipEngine& engine = ship.GetEngine(FwdPlanetary);
            // Set before each frame, so that he keeps pushing outwards at full speed even after
            // the edge has slowed him.
            engine.baseMaximum = engine.maximum = engine.current = speed;
            // Half a frame as the time makes Pass do exactly one step.
            Pass(frame / 2, frame);
        }
        EXPECT_TRUE(course.GetCourse().IsInside(course.ToCourse(ship.GetPosition())))
            << frame << " " << speed;
    }
}

TEST_F(Races, GivePlacesToAll) {
    // b is added twice and must count once: the news below speaks of three racers, the player
    // among them.
    Run("a = scenario.createShip('Fighter', 'Terna', 'friend', 1, 0, vector(0, 0, 15000), 'A');"
        "b = scenario.createShip('Fighter', 'Terna', 'friend', 1, 0, vector(0, 0, 15000), 'B');"
        "r = scenario.race('competition', t); r.addShip(a); r.addShip(b); r.addShip(b);");
    Pass(0.2);
    Check({{"a.trackPosition > 1", "1"}, {"me.trackPosition", "-1"}});
    Run("r.start(me);");
    // The flag to fly to next is green and the one after it is still red.
    EXPECT_EQ(Get("r.getFlag(0) + r.getFlag(1)"), "greenred");
    EXPECT_EQ(GetNews(), "3/3 1/3 1/1") << "the others wait near the start";
    // Makes A faster than B, so that A finishes first, the player second and B third.
    Run("a.trackSpeed = 500;");
    for (int i = 0; i < 600 && Get("log").find("ShipFinished") == std::string::npos; ++i)
        Pass(0.1);
    EXPECT_GT(std::stod(Get("(a.position - t.track_points[2]).length")), 200)
        << "the player is through at the flag's edge, too";
    EXPECT_NE(Get("log").find("ShipStarted"), std::string::npos) << Get("log");
    FlyLap();
    for (int i = 0; i < 600 && Get("log").find("RaceLost") == std::string::npos; ++i)
        Pass(0.1);
    const std::string log = Get("log");
    EXPECT_NE(log.find("ShipFinished#1"), std::string::npos) << log;
    EXPECT_NE(log.find("Finished#2 "), std::string::npos) << log;
    EXPECT_NE(log.find("ShipFinished#3"), std::string::npos) << log;
    // Once more, with the same ships; and one of them dies.
    Run("log = ''; r.start(me); a.kill(); me.position = t.track_points[0];");
    Pass(0.1);
    // A is dead and no longer counts, which leaves two racers. The player has passed the first
    // flag and so leads.
    EXPECT_EQ(GetNews(), "1/2 2/3 1/1");
    // The player stays where he is, so B comes in first and the race is lost for him.
    for (int i = 0; i < 900 && Get("log").find("RaceLost") == std::string::npos; ++i)
        Pass(0.1);
    EXPECT_NE(Get("log").find("ShipFinished#1B RaceLost"), std::string::npos) << Get("log");
}

// A frame may be long enough for several to come through.
TEST_F(Races, AreWonByWhoWasAtTheFinishFirst) {
    Run("a = scenario.createShip('Fighter', 'Terna', 'friend', 1, 0, vector(0, 0, 15000), 'A');"
        "r = scenario.race('competition', t); r.addShip(a);");
    Pass(0.2);
    // The flag's radius is 300. At 299.999 the player is a millimetre inside when the frame ends
    // and A has come in before him; at 200 he is 100 metres inside and wins.
    const std::pair<const char*, const char*> cases[] = {{"299.999", "ShipFinished#1A Finished#2 "},
                                                         {"200", "Finished#1 ShipFinished#2A "}};
    for (const auto& [away, expected] : cases) {
        Run("log = ''; r.start(me); me.position = t.track_points[0];");
        Pass(0.1);
        Run("a.trackSpeed = 500; me.position = t.track_points[1];");
        Pass(0.1);
        // Far above the finish, so that he can't come through before A is near.
        Run("me.position = t.track_points[2] + vector(0, 0, 20000);");
        // ShipStarted is needed as well, since the distance alone says nothing about whether A is
        // on his way. 303 is 3 metres short of the edge.
        const auto isComing = [&] {
            return Get("log").find("ShipStarted") != std::string::npos &&
                   std::stod(Get("(a.position - t.track_points[2]).length")) < 303;
        };
        // One frame of 0.005 seconds a turn. At a speed of 500 that is 2.5 metres, less than the 3
        // metres of margin, so A is seen before he is through.
        for (int i = 0; i < 20000 && !isComing(); ++i)
            Pass(0.004, 0.005f);
        Run(std::string("log = ''; me.position = t.track_points[2] + vector(0, 0, ") + away + ");");
        // A single frame of 0.05 seconds, in which both the player and A reach the finish.
        Pass(0.04);
        EXPECT_NE(Get("log").find(expected), std::string::npos) << away << ": " << Get("log");
    }
}

TEST_F(Races, GoOnAfterALoadAndAReturn) {
    Run("a = scenario.createShip('Fighter', 'Terna', 'friend', 1, 0, vector(0, 0, 15000), 'A');"
        "var storable r = scenario.race('competition', t); var storable q = scenario.race('qualification', "
        "t);"
        "var storable gone = scenario.race('training', t); gone.stop(); r.addShip(a); r.start(me, 2);"
        "me.position = t.track_points[0];");
    // A has to be under way before the save, or his position on the track would prove little.
    for (int i = 0; i < 600 && Get("log").find("ShipStartedA") == std::string::npos; ++i)
        Pass(0.1);
    Pass(1);
    const double way = std::stod(Get("a.trackPosition"));
    const std::string first = Save();
    End();
    Begin(first);
    EXPECT_EQ(first, Save());
    // The load made a new script machine, and the handler, t and me are not storable, so they are
    // set up again.
    Listen();
    Pass(0.2);
    Check({{"r.state", "InProgress"}, {"q.state", "NotStarted"}, {"gone and 1 or 0", "0"}});
    EXPECT_NEAR(std::stod(Get("scenario.findObject('A').trackPosition")), way, 0.1) << "he has come so far";
    // He passed the first flag before the save, so he goes on from the second.
    FlyLap(1);
    // Kept to compare with after the return: the tasks go when he leaves and have to come back in
    // the same number.
    const std::size_t races = mission->tasks.GetCount();
    game->scenario->LeaveLocation();
    LeavePlace();
    Enter("Shards");
    Pass(0.2);
    EXPECT_EQ(Get("r.state"), "NotStarted"); // nobody is there
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
    game->scenario->LeaveLocation();
    LeavePlace();
    Enter("Terna");
    Pass(0.2);
    EXPECT_EQ(Get("r.state"), "InProgress");
    EXPECT_EQ(mission->tasks.GetCount(), races);
    // Enter has made a new ship for the player, and me still means the one that is gone.
    Run("me = scenario.playerShip;");
    FlyLap();
    // The log holds what happened on both sides of the journey: two flags before it, and the whole
    // second lap after it.
    EXPECT_EQ(Get("log"), "FlagPassed1 FlagPassed2 FlagPassed0 FlagPassed1 Finished#1 ");
    Check({{"r.lapTime > 1", "1"}});
    for (int i = 0; i < 900 && Get("log").find("RaceLost") == std::string::npos; ++i)
        Pass(0.1);
    EXPECT_NE(Get("log").find("ShipFinished#2A RaceLost"), std::string::npos) << Get("log");
    // Without its course the race has no flags, and its tasks have to end.
    Run("scenario.findObject('Course').delete();");
    Pass(0.5);
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
    EXPECT_EQ(Get("r.count"), "0");
}

TEST_F(Races, ShipsWearEmblems) {
    Run("e = me.emblems;");
    // The rows build on one another. An empty place has a name that reads "" but counts as false,
    // and its number can't be set until it has a name. Ensigns and stars don't mix: 'Ace' is
    // refused as an ensign, and in the sum stars('Guard') gives 0 and stars('Ace') 1, hence 10.
    // Setting the name to '' empties the place again.
    Check({
        {"e.ensigns[0].name", ""},
        {"e.ensigns[0] and 1 or 0", "0"},
        {"1; e.ensigns[0].number = 3", "invalid assignment"},
        {"1; e.ensigns[0].name = 'Nobody'", "invalid assignment"},
        {"1; e.ensigns[0].name = 'Ace'", "invalid assignment"}, // a star
        {"1; e.ensigns[0].name = 'Guard'; result = e.ensigns[0].name", "Guard"},
        {"1; e.stars[1].name = {'Ace', 'Ace'}; result = e.stars[1].name[1]", "Ace"},
        {"1; e.stars[1].number = 0.5; result = e.stars[1].number", "0.5"},
        {"1; e.ensigns[0].name = ''; result = e.ensigns[0].name", ""},
        {"e.all.stars('Guard') + 10 * e.all.stars('Ace')", "10"},
        {"e.all.ensigns['Home'].count", "1"},
        {"e.all.ensigns['Home'][0]", "Guard"},
        {"e.all.stars['Home'][0]", NoMember},
        {"e.all.ensigns['home']", NoMember},
        {"e.Stars", NoMember},
    });
}

} // namespace
