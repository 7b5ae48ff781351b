/*
 * Moves ships along the way into a station and checks whom it takes in, how it holds and releases
 * them, who comes next in the queue and what a saved game brings back. Place and FlyIn put ships
 * at the beacons, and the docking takes note of them in the solver.Step that follows. The tests
 * about waiting move game.clock.gameTime on by hand. One ship often serves several cases, so it is
 * sent 3000 metres away in between, which gives the way back.
 */
#include "objects/physics/body_frame.h"
#include "tests/stations/harbour.h"

#include <functional>

// The cases enclose the limits without naming them: 200 is slow enough and 260 is not, 0.4 of yaw
// or roll passes and 0.6 does not, a spin of 0.1 passes and 0.3 does not. Each refused case breaks
// one limit alone.
TEST_F(Harbour, TakesInWhoComesSlowlyAndStraight) {
    const struct {
        const char* what;
        float speed, yaw, roll, spin;
        bool docks;
    } cases[] = {
        {"as it should be", 60, 0, 0, 0, true}, {"somewhat askew", 200, 0.4f, 0.4f, 0.1f, true},
        {"too fast", 260, 0, 0, 0, false},      {"past the dock", 60, 0.6f, 0, 0, false},
        {"on its side", 60, 0, 0.6f, 0, false}, {"turning", 60, 0, 0, 0.3f, false},
    };
    Ship& ship = AddVisitor();
    for (const auto& [what, speed, yaw, roll, spin, docks] : cases) {
        SCOPED_TRACE(what);
        // Gate is 2, so this passes beacons 0 and 1 only and leaves the gate itself for the step
        // below.
        FlyIn(ship, Gate);
        EXPECT_EQ(station->GetDockingShip(), &ship);
        EXPECT_EQ(station->GetNextCheckPoint(), Gate);
        Place(ship, Beacons[Gate], speed, yaw, roll);
        ship.SetAngularVelocity({0, spin, 0});
        solver.Step(0.02f);
        EXPECT_EQ(ship.GetDocking().HoldsShip(), docks);
        if (!docks) {
            EXPECT_EQ(ship.GetDocking().GetCheckPoint(), 0) << "once more";
            EXPECT_FALSE(station->GetDockingShip()) << "somebody else may try";
        }
        // Held or not, the ship is freed and taken out beyond the first beacon, so that the next
        // case starts from check point 0.
        ship.GetDocking().LetGo();
        Place(ship, 3000);
        solver.Step(0.02f);
    }
}

// At any frame rate the ship comes to rest at the same place, and its pilot takes it out.
TEST_F(Harbour, HoldsShipsUntilTheyWantToLeave) {
    Ship& ship = AddVisitor();
    for (const float frame : {0.1f, 0.05f, 1 / 60.f, 0.005f}) {
        SCOPED_TRACE(frame);
        FlyIn(ship);
        ASSERT_TRUE(ship.GetDocking().HoldsShip());
        TakeEvents();
        TVector<double> before = ship.GetPosition();
        double fastest = 0;
        for (float time = 0; time < 9.2f; time += frame) {
            solver.Step(frame);
            // Metres per frame over seconds per frame: at 0.005 s even a jump of 2 metres would
            // count as 400.
            fastest = std::max(fastest, (ship.GetPosition() - before).Length() / frame);
            before = ship.GetPosition();
        }
        EXPECT_LT(fastest, 260) << "without a jump";
        EXPECT_TRUE(ship.GetDocking().IsDocked());
        EXPECT_TRUE(ship.IsGuestOf(*station)) << "its guns don't hurt him";
        EXPECT_EQ(TakeEvents("site"), "ShipLanded:Harbour ");
        const TVector<double> dock = station->ToLocation({0, 0, Beacons[4]});
        EXPECT_LT((ship.GetPosition() - dock).Length(), 0.01);
        solver.Step(frame);
        EXPECT_LT((ship.GetPosition() - dock).Length(), 0.01);
        ship.RequestEngine(FwdPlanetary, true);
        solver.Step(frame);
        EXPECT_EQ(TakeEvents("site"), "ShipTakeOff:Harbour ");
        // One frame of asking is enough; the way out goes on after the request is withdrawn.
        ship.RequestEngine(FwdPlanetary, false);
        for (float time = 0; time < 20 && ship.GetDocking().HoldsShip(); time += frame)
            solver.Step(frame);
        EXPECT_LT((ship.GetPosition() - station->ToLocation({0, 0, Beacons[Gate]})).Length(), 10);
        EXPECT_GT(ToWorld(ship.GetOrientation(), {0, 0, 1}).z, 0.9f) << "through the opening, ahead";
        // Released is not yet gone: the ship keeps the way until it is far off and a frame has
        // passed.
        EXPECT_EQ(station->GetDockingShip(), &ship) << "nobody meets it there";
        Place(ship, 3000);
        solver.Step(frame);
        EXPECT_FALSE(station->GetDockingShip());
        EXPECT_FALSE(ship.IsGuestOf(*station));
    }
}

namespace {

// Writes down what it is told as words in one string, so that a single comparison shows which
// messages came, how often and in which order.
struct PlayersShip : Ship {
    using Ship::Ship;
    bool IsPlayer() const override { return true; }
    void OnWayTaken(const Exterior& /*station*/) override { heard += "taken "; }
    void OnDockingRefused(DockingFault fault) override {
        heard += fault == DockingFault::LeftOut       ? "left out "
                 : fault == DockingFault::TiltedLeft  ? "tilted left "
                 : fault == DockingFault::TiltedRight ? "tilted right "
                                                      : "refused ";
    }
    std::string heard;
};

} // namespace

// Else he would wait for the dock to take over, and hit the hull.
TEST_F(Harbour, TellsThePlayerAtTheGateThatHeIsNotLetIn) {
    PlayersShip& ship = AddShip<PlayersShip>(AddRecord(AddType("own", "")));
    Ship& other = AddVisitor("Other");
    // Each try starts from afar with nothing heard, then keeps the ship for three frames at each
    // light. One "left out " for three frames at the gate thus also shows that the message is not
    // repeated.
    const auto pass = [&](std::initializer_list<int> lights, float yaw = 0, float roll = 0) {
        ship.heard.clear();
        Place(ship, 3000);
        solver.Step(0.02f);
        for (const int light : lights)
            for (int frame = 0; frame < 3; ++frame) {
                Place(ship, Beacons[light], 60, yaw, roll);
                solver.Step(0.02f);
            }
        return ship.heard;
    };
    EXPECT_EQ(pass({Gate}), "left out ");
    EXPECT_EQ(pass({0, Gate}), "left out ");
    // A yaw of 3 on top of the half turn in Place points the nose out again. The velocity is still
    // set inwards, so it is the nose that tells who is leaving.
    EXPECT_EQ(pass({Gate}, 3), "") << "on his way out";
    EXPECT_EQ(pass({0, 1, Gate}, 0, 0.6f), "tilted left ") << "with the right wing up";
    EXPECT_GT(ToWorld(ship.GetOrientation(), {1, 0, 0}).y, 0);
    EXPECT_EQ(pass({0, 1, Gate}, 0, -0.6f), "tilted right ");
    station->GiveWay(other);
    EXPECT_EQ(pass({0, 1, Gate}), "taken taken ");
}

TEST_F(Harbour, LetsThePlayerOutAtItsExitAlsoWithoutAFilm) {
    Ship& ship = AddShip<PlayersShip>(AddRecord(AddType("own", "")));
    FlyIn(ship);
    for (float time = 0; time < 9.2f; time += 0.1f)
        solver.Step(0.1f);
    EXPECT_TRUE(ship.GetDocking().IsDocked());
    // With false as the first argument the ship is out at once, without a frame in between, at the
    // PositionExit written into harbour.ini.
    ship.GetDocking().TakeOff(false, true);
    EXPECT_FALSE(ship.GetDocking().HoldsShip());
    EXPECT_LT((ship.GetPosition() - station->ToLocation({0, -100, 300})).Length(), 0.01);
}

// There a thrust is no speed.
TEST_F(Harbour, LetsThePlayerGlideOutByTheSimulatorsRules) {
    SetGlobalPhysicsMode(PhysicsMode::Simulator);
    Ship& ship = AddShip<PlayersShip>(AddRecord(AddType("own", "")));
    FlyIn(ship);
    Fly(9.2);
    ASSERT_TRUE(ship.GetDocking().IsDocked());
    ship.GetDocking().TakeOff(true, true);
    Fly(4);
    EXPECT_FALSE(ship.GetDocking().HoldsShip());
    EXPECT_NEAR(ship.GetSpeed(), 40, 1);

    ship.OnAutopilotEngaged();
    // The autopilot leaves an engine at full thrust behind. Here that would go on accelerating the
    // ship, so after the release its speed may grow by 1 at most.
    ship.GetEngine(FwdPlanetary).current = ship.GetEngine(FwdPlanetary).maximum;
    Fly(1);
    ship.OnAutopilotReleased();
    const float before = ship.GetSpeed();
    Fly(5);
    EXPECT_LE(ship.GetSpeed(), before + 1) << "nobody asked for more";
    SetGlobalPhysicsMode(PhysicsMode::Arcade);
}

TEST_F(Harbour, LetsOneShipInAtATime) {
    Ship &first = AddVisitor("First"), &second = AddVisitor("Second");
    Place(second, 1300);
    FlyIn(first, 2);
    for (const float beacon : Beacons) {
        Place(second, beacon);
        // Back to 1100 each time, between beacons 0 and 1, so that First keeps the way without
        // getting on. Second meanwhile visits all five beacons in order, which would let it dock
        // if the way were free.
        Place(first, 1100);
        solver.Step(0.02f);
    }
    EXPECT_FALSE(second.GetDocking().HoldsShip());
    EXPECT_EQ(station->GetDockingShip(), &first);
    game.RemoveTask(&first);
    EXPECT_FALSE(station->GetDockingShip());
    EXPECT_EQ(station->GetNextCheckPoint(), Exterior::NoCheckPoint);
    FlyIn(second);
    EXPECT_TRUE(second.GetDocking().HoldsShip());
}

TEST_F(Harbour, GivesTheWayToWhoHasWaitedLongest) {
    Ship &holder = AddVisitor("Holder"), &late = AddVisitor("Late"), &early = AddVisitor("Early"),
         &gone = AddVisitor("Gone"), &fickle = AddVisitor("Fickle");
    // The answer is 0 for the ship that has the way, else its place in the queue, counted from 1.
    // Whoever gives the longer waiting time stands further ahead.
    const auto ask = [&](Ship& ship, float waited) { return station->AskForWay(ship, waited); };
    const auto wait = [&](double seconds) { game.clock.gameTime += seconds; };
    ask(holder, 0);
    EXPECT_EQ(ask(holder, 0), 0);
    ask(fickle, 90);
    wait(1.5);
    ask(gone, 80);
    ask(late, 10);
    // Fickle with 90 and Gone with 80 are before Early with 20, and Late with 10 is behind it:
    // place 3.
    EXPECT_EQ(ask(early, 20), 3) << "behind those who may still want in";
    wait(1);
    // Fickle asked 2.5 seconds ago and counts no more, though after 1.5 it still did. Gone and
    // Early are ahead.
    EXPECT_EQ(ask(late, 11), 3);
    game.RemoveTask(&gone);
    EXPECT_EQ(ask(early, 21), 1) << "one is lost, one has asked no more";
    EXPECT_EQ(station->GetDockingShip(), &holder);
    station->LeaveWay(holder);
    EXPECT_EQ(ask(late, 12), 2);
    EXPECT_EQ(ask(early, 22), 0);
    EXPECT_EQ(station->GetDockingShip(), &early);

    // The queue is lost with the station, but the ships bring along how long they have waited, so
    // Early is ahead again once it has asked.
    game.RemoveTask(std::exchange(station, nullptr));
    OpenStation(); // as in a saved game
    EXPECT_EQ(ask(late, 12), 1) << "not at once";
    ask(early, 22);
    EXPECT_EQ(ask(late, 13), 2);
    EXPECT_EQ(ask(early, 23), 0);
}

TEST_F(Harbour, LetsNobodyOutThroughWhoeverIsBeforeIt) {
    Ship &guest = AddVisitor("Guest"), &other = AddVisitor("Other");
    FlyIn(guest);
    // Other is put back in every frame at 600, between the dock at 150 and the gate at 700, where
    // the guest has to pass. The result is the closest they came to each other.
    const auto wait = [&](float seconds) {
        double closest = 1e9;
        for (float time = 0; time < seconds; time += 0.1f) {
            Place(other, 600, 0);
            solver.Step(0.1f);
            closest = std::min(closest, (guest.GetPosition() - other.GetPosition()).Length());
        }
        return closest;
    };
    wait(12);
    ASSERT_TRUE(guest.GetDocking().IsDocked());
    guest.RequestEngine(FwdPlanetary, true);
    EXPECT_GT(wait(30), 50);
    EXPECT_TRUE(guest.GetDocking().HoldsShip());
    wait(30);
    EXPECT_FALSE(guest.GetDocking().HoldsShip()) << "a wreck doesn't close the dock";
}

TEST_F(Harbour, TakesTheWayFromWhoStaysInIt) {
    Ship &idle = AddVisitor("Idle"), &other = AddVisitor("Other");
    Place(other, 3000);
    const auto wait = [&](float seconds, bool asks) {
        for (float time = 0; time < seconds; time += 0.5f) {
            // Both clocks advance by the same half second. Asking that often also keeps Other in
            // the queue, which drops a ship that has been silent for 2.5 seconds.
            game.clock.gameTime += 0.5f;
            if (asks)
                station->AskForWay(other, time);
            solver.Step(0.5f);
        }
    };
    FlyIn(idle, 1);
    Place(idle, Beacons[0], 0);
    // Alone for 200 seconds and then asked for during 50, Idle keeps the way; after 20 more it has
    // lost it.
    wait(200, false);
    EXPECT_EQ(station->GetDockingShip(), &idle) << "nobody else wants in";
    wait(50, true);
    EXPECT_EQ(station->GetDockingShip(), &idle);
    wait(20, true);
    EXPECT_EQ(station->GetDockingShip(), &other);
    EXPECT_EQ(idle.GetDocking().GetCheckPoint(), 0) << "once more";
}

// Whatever happens to the ship or the station, nobody is held afterwards.
TEST_F(Harbour, GivesShipsBack) {
    const struct {
        const char* what;
        std::function<void(Ship&)> happens;
    } cases[] = {
        {"the station breaks up", [this](Ship&) { station->ScheduleRemoval(); }},
        {"the station vanishes", [this](Ship&) { game.RemoveTask(std::exchange(station, nullptr)); }},
        {"the ship breaks up", [](Ship& ship) { ship.Explode(); }},
        {"the ship is repaired",
         [](Ship& ship) {
             ship.Explode();
             ship.Repair();
         }},
    };
    // Just after the gate, some seconds later, and at 12 seconds, when the ship lies in the dock,
    // as 9.2 are enough for that.
    for (const float moment : {0.1f, 6.0f, 12.0f})
        for (const auto& [what, happens] : cases) {
            SCOPED_TRACE(what + std::string(" after ") + std::to_string(moment));
            // It is null after the case in which the station vanishes. Every case gets a new one.
            if (station)
                game.RemoveTask(station);
            OpenStation();
            Ship& ship = AddVisitor();
            FlyIn(ship);
            for (float time = 0; time < moment; time += 0.1f)
                solver.Step(0.1f);
            ASSERT_TRUE(ship.GetDocking().HoldsShip());
            happens(ship);
            solver.Step(0.02f);
            EXPECT_FALSE(ship.GetDocking().HoldsShip());
            game.RemoveTask(&ship);
        }
}

// Who was still leaving it would wait at the next one for ever.
TEST_F(Harbour, IsForgottenWhenItGoes) {
    Ship& ship = AddVisitor();
    FlyIn(ship);
    const auto wait = [&](const std::function<bool()>& end) {
        for (int frame = 0; frame < 400 && !end(); ++frame)
            solver.Step(0.1f);
        EXPECT_TRUE(end());
    };
    wait([&] { return ship.GetDocking().IsDocked(); });
    ship.RequestEngine(FwdPlanetary, true);
    wait([&] { return ship.GetDocking().IsLeaving(); });
    // The ship is on its way out here, a state that GivesShipsBack does not reach, since nobody
    // there asks to leave.
    game.RemoveTask(std::exchange(station, nullptr));
    solver.Step(0.1f);
    EXPECT_FALSE(ship.GetDocking().IsLeaving());
}

TEST_F(Harbour, GoesOnAfterASavedGame) {
    const struct {
        int beacons;
        float wait; // seconds
        bool holds;
        bool movesFirst = false; // it was loaded since its last frame
    } moments[] = {{1, 0, false}, {2, 0, false}, {3, 4, true}, {3, 20, true}, {3, 20, true, true}};
    for (const auto& [beacons, wait, holds, movesFirst] : moments) {
        SCOPED_TRACE(beacons);
        Ship& ship = AddVisitor();
        // The record outlives the ship: the first one is saved into it, and the second is made
        // from it.
        dmShip& saved = *ship.GetShipRecord();
        FlyIn(ship, beacons);
        for (float time = 0; time < wait; time += 0.1f)
            solver.Step(0.1f);
        const int checkPoint = ship.GetDocking().GetCheckPoint();
        const TVector<double> left = ship.GetPosition();
        ship.SaveState(saved);
        EXPECT_EQ(saved.DockingObjectName, "Harbour");
        game.RemoveTask(&ship);

        Ship& again = AddShip(saved);
        // This writes over the very record the ship was made from. If it did not know of its
        // docking yet, the check point would be lost here.
        again.SaveState(saved); // before anything has moved
        // In the other cases Update comes before the first step. Here the step comes first, and
        // must not lose the docking either.
        if (movesFirst)
            solver.Step(0.02f);
        again.Update();
        EXPECT_EQ(again.GetDocking().GetCheckPoint(), checkPoint);
        solver.Step(0.02f);
        EXPECT_EQ(again.GetDocking().HoldsShip(), holds);
        if (wait > 9) {
            EXPECT_TRUE(again.GetDocking().IsDocked());
            EXPECT_LT((again.GetPosition() - left).Length(), 0.1);
            EXPECT_EQ(again.GetGearPosition(), 0) << "it would hang over the floor";
        }
        game.RemoveTask(&again);
    }
}

TEST_F(Harbour, BearsAnythingFromASavedGame) {
    // Gate is 2, so -7 ends outside, while 4, 5 and a million end in the dock, although the last
    // real check point is 4. The ship starts 900 metres away each time and has 12 seconds.
    for (const int checkPoint : {-7, 4, 5, 1'000'000}) {
        Ship& ship = AddVisitor();
        ship.GetShipRecord()->DockingObjectName = "Harbour";
        ship.GetShipRecord()->DockingCheckPoint = checkPoint;
        Place(ship, 900);
        ship.Update();
        for (int i = 0; i < 120; ++i)
            solver.Step(0.1f);
        EXPECT_EQ(ship.GetDocking().IsDocked(), checkPoint > Gate);
        game.RemoveTask(&ship);
    }
}

TEST_F(Harbour, KeepsOutEnemiesAndThoseWhoComeWhileItIsClosed) {
    // The same flight three times: as an enemy, with the entrances closed, and with neither. The
    // last shows that nothing else kept the ship out before.
    Ship& ship = AddVisitor();
    ship.GetDescription()->Hostility = Enemy;
    FlyIn(ship);
    EXPECT_FALSE(ship.GetDocking().HoldsShip());
    ship.GetDescription()->Hostility = Neutral;
    Exterior::EnableAllEnters(world, false);
    FlyIn(ship);
    EXPECT_FALSE(ship.GetDocking().HoldsShip());
    Exterior::EnableAllEnters(world, true);
    FlyIn(ship);
    EXPECT_TRUE(ship.GetDocking().HoldsShip());
}
