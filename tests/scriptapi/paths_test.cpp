/*
 * Runs spline and movement scripts in a small world and compares the results as text. Run starts a
 * path or a move, Pass lets frames go by, and Check or Get reads positions and counters back from
 * the script. Steps inside a test build on one another, since positions, event counts and running
 * moves stay in the same game. The last test takes such state through Save, End and Begin.
 */
#include "mission/placement.h"
#include "objects/physics/body_frame.h"
#include "tests/scriptapi/small_world.h"

#include <fstream>

namespace {

class Paths : public SmallWorld {};

TEST_F(Paths, AreSplines) {
    Run("l = spline('linear', 'number', 0, {0, 0}, {10, 100}); p = spline('linear', 'number', 1, {0, 0}, "
        "{10, 100});"
        "c = spline('cardinal', 'number', 0, {0, 0}, {1, 1}, {2, 0});"
        "b = spline('bezier', 'vector', 0, {0, vector(0, 0, 0), vector(100, 0, 0)}, {1, vector(300, 0, 0), "
        "vector(100, 0, 0)});"
        "e = spline('cardinal', 'vector', 1); late = spline('linear', 'number', 0, {5, 50}); late.add(1, "
        "10);");
    // Outside its knots a plain spline keeps its end value and has derivative 0, while a periodic
    // one wraps: 12.5 and -7.5 both become 2.5, which gives 25. In late the knot at 1 is added
    // after the one at 5 and still comes first, so at 3 the value is 10 + 40 * 2 / 4 = 30. A
    // spline without knots has period 0 and yields a zero vector.
    Check({
        {"l(2.5)", "25"},
        {"l(-1)", "0"},
        {"l.get(20)", "100"},
        {"l.derivative(2.5)", "10"},
        {"l.derivative(20)", "0"},
        {"p(12.5)", "25"},
        {"p(-7.5)", "25"},
        {"p(10)", "0"},
        {"p.period", "10"},
        {"c(0.5)", "0.5625"},
        {"b(0.5)", "150 0 0"},
        {"b.derivative(0.25)", "100 0 0"},
        {"e.period + e.isPeriodic", "1"},
        {"e(3)", "0 0 0"},
        {"late(3)", "30"},
        {"l.length", NoMember},
        {"1; l.period = 5", "invalid assignment"},
        {"spline('linear')", "Invalid spline data type"},
        {"spline('spiral', 'number')", "Invalid spline type"},
        {"b.add(2, 5, 6)", "spline: a vector is expected in each knot"},
    });
}

// As fast as the orbital drive is, he is before it in one frame and far behind it in the next.
TEST_F(Paths, LeadThroughGatesAtAnySpeed) {
    // He starts 600 metres before the gate and does 8000 * 0.05 = 400 metres a frame, so he is 200
    // before it after one frame and 200 behind it after the next.
    LiveObject& gate = *FindObjectByDescription(*game->world->FindObject("Gate"));
    ShipTarn& ship = *game->playerShip;
    game->physicsSolver->AddPhysicalObject(&ship);
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    Pass(0.05);
    ship.SetPosition(gate.GetPosition() - Widen(ToWorld(gate.GetOrientation(), {0, 600, 0})));
    ship.SetVelocity(ToWorld(gate.GetOrientation(), {0, 8000, 0}));
    Pass(0.05);
    EXPECT_EQ(game->requests.gate, "");
    Pass(0.05);
    EXPECT_EQ(game->requests.gate, "Gate");
    // The mode is global and outlives this game, so it is put back for the tests that follow.
    SetGlobalPhysicsMode(PhysicsMode::Arcade);
}

TEST_F(Paths, LeadObjectsAndTellWhenTheyEnd) {
    // The path way ends after 2 seconds, but round has a period of 2 and starts over, with an
    // event at the end of a lap. So there are two events by 2.1 seconds, one from each object, and
    // a third from Far Gate by 4.1.
    Run("ends = 0; latest = 0; on event(e: 'type' => 'ObjectMove') { ends = ends + 1; latest = "
        "e['object'].name; }"
        "h = scenario.findObject('Harbour'); far = scenario.findObject('Far Gate');"
        "way = spline('linear', 'vector', 0, {0, vector(0, 0, 0)}, {2, vector(0, 100, 0)});"
        "round = spline('linear', 'vector', 1, {0, vector(0, 0, 0)}, {1, vector(0, 50, 0)}, {2, vector(0, 0, "
        "0)});"
        "h.move(vector(0, 0, 20000), way); far.move(vector(0, 5000, 0), round);");
    Pass(1);
    // The 50 metres along the path's y come out along z for Harbour and along y for Far Gate, so
    // the path is not simply added in world axes.
    Check({{"h.position", "0 0 20050"}, {"far.position", "0 5050 0"}, {"ends", "0"}});
    Pass(1.1);
    Check({{"h.position", "0 0 20100"}, {"ends", "2"}});
    Pass(2);
    Check({{"ends", "3"}, {"latest", "Far Gate"}});
    // A stopped move sends no event: the fourth one is Harbour's, when its moveto is over.
    Run("far.stop(); h.moveto(vector(20000, 0, 0), 2);");
    Pass(2.2);
    Check({{"ends", "4"}, {"latest", "Harbour"}, {"h.position.x > 19900", "1"}});
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
    // Whatever moves may die on its way.
    Run("h.moveto(vector(0, 0, 9000), 5); far.move(vector(0, 5000, 0), round); h.delete(); far.delete();");
    Pass(1);
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
    EXPECT_EQ(Get("h.move(vector(0, 0, 0), way)"), NoMember);
}

// The player is elsewhere, or they would be alive and go along by themselves.
TEST_F(Paths, AreThoseOfShipsThatStandOnWhateverIsMoved) {
    const dmLocationObject& below = *game->world->FindObject("Far Gate");
    auto& guest = dynamic_cast<dmShip&>(*game->world->FindObject("Hermit"));
    const TVector<double> deck{30, -200, 10};
    SetCentrePosition(guest, below.CentrePosition() + deck);
    guest.StandsOn = below.Name;
    // Both are taken in the axes of what he stands on. They stay the same when it turns, which an
    // offset in world axes would not, so one comparison serves for shifts and turns alike.
    const N5mVector place = ToBody(below.Orientation, deck.ToFloat()),
                    nose = ToBody(below.Orientation, ToWorld(guest.Orientation, {0, 0, 1}));
    for (const char* way :
         {"position = vector(0, 5000, 0)", "setOrbitPosition(vector(7000, 100, -3000))",
          "orientation = scenario.playerShip.orientation", "moveto(vector(0, 0, 9000), 1)"}) {
        Run(std::string("scenario.findObject('Far Gate').") + way + ";");
        Pass(1.2);
        const TVector<double> apart = guest.CentrePosition() - below.CentrePosition();
        EXPECT_LT((ToBody(below.Orientation, apart.ToFloat()) - place).Length(), 0.1f) << way;
        const N5mVector ahead = ToBody(below.Orientation, ToWorld(guest.Orientation, {0, 0, 1}));
        EXPECT_LT((ahead - nose).Length(), 0.001f) << way;
    }
    guest.StandsOn = {};
    // StandsOn is empty now, and so is the name of the thing. Were the two taken for a match, its
    // jump from y = 7000 to z = 7000 would carry him along for about 9900 metres.
    const TVector<double> alone = guest.CentrePosition();
    Run("thing = scenario.createObject('thing.n5t', '', vector(0, 7000, 0), vector(0, 0, 0), false, 0, 0 - 1, "
        "'" +
        std::string(below.location->Name.View()) + "'); thing.position = vector(0, 0, 7000);");
    EXPECT_LT((guest.CentrePosition() - alone).Length(), 1) << "nobody stands on what has no name";
}

TEST_F(Paths, ComeBackFromASavedGame) {
    Run("var storable s = spline('cardinal', 'vector', 1, {0, vector(0, 0, 1)}, {0, vector(0, 0, 2)}, {3, "
        "vector(1, "
        "0, 0)});"
        "var storable n = spline('linear', 'number', 0, {0, 1}, {2, 5}); var storable e = spline('linear', "
        "'number', "
        "1);"
        "var h = scenario.findObject('Hermit'); h.moveto(vector(100, 0, -50), 2.5);"
        "scenario.findObject('Scout').moveto(vector(0, 9000, 0), 9); scenario.findObject('Scout').kill();"
        "scenario.findObject('Far Gate').moveto(vector(0, 0, 50000), 0.5);");
    // One of Hermit's 2.5 seconds goes by, so the save holds a moveto with the 1.5 that are left.
    // Far Gate's half second is over by then, and what has to come back is its place.
    Pass(1);
    const std::string first = Save();
    EXPECT_NE(first.find("n = spline('linear','number',0,{0,1},{2,5});\n"), first.npos);
    EXPECT_NE(first.find("scenario.findObject(\"Hermit\").moveto(vector(100,0,-50), 1.5);\n"), first.npos);
    End();
    Begin(first);
    // No frame has passed since the load, so the two texts can be equal to the letter.
    EXPECT_EQ(first, Save());
    Check({{"s(0).z", "1"},
           {"e.isPeriodic", "1"},
           {"scenario.findObject('Far Gate').position.z > 40000", "1"}});
    // The remaining 1.5 seconds fit in here. A move still counted afterwards would be one that the
    // load had doubled or that Scout's death had left behind.
    Pass(1.6);
    EXPECT_EQ(mission->tasks.GetCount(), 0u);
}

} // namespace
