/*
 * Flies ships of one side, and a few racers, through a simulated field and checks that wings
 * gather, keep their places, change leaders and break up. Most tests put ships into the field,
 * join their records into a wing, and then let time pass with Fight, whose condition is asked
 * again and again and ends it early once it is true. So a result below the time limit means that
 * the condition was met. Orders are script texts, and events are counted by name. Wings, ships and
 * records are all reached through the shared field, so a change made to a wing shows in its ships
 * only after time has passed.
 */
#include "ai/task_racing.h"
#include "ai/wing.h"
#include "ai/wing_member.h"
#include "mission/mission.h"
#include "objects/object_value.h"
#include "objects/physics/sphere_tests.h"
#include "objects/track.h"
#include "scriptapi/scenario_value.h"
#include "tests/ai/fights.h"
#include "world/track.h"

class Wings : public Fights {
protected:
    // The order of the ships matters: the first becomes the leader, and the others take places in
    // the order in which they were added. The wing belongs to the scenario's tasks, and callers
    // get only a reference, which they leave alone after Disband.
    Wing& Form(const std::vector<Ship*>& ships, Wing::Formation formation) {
        auto& wing = static_cast<Wing&>(field->scenarioTasks.Insert(std::make_unique<Wing>(field->game, 0)));
        for (Ship* ship : ships)
            wing.Add(*ship->GetShipRecord());
        // Adding only hands over records. Without this step the wing wouldn't know the ships
        // themselves when it gets its formation.
        field->Step(); // it finds its members
        wing.SetFormation(formation);
        return wing;
    }
    // Metres between a member and where it should be. The offset turns with the leader's nose, so
    // a member that lags behind in a turn counts as out of place even if its distance from the
    // leader is right. Places are counted from 0 without the leader.
    static double GetMiss(const Wing& wing, const Ship& leader, const Ship& member, int place) {
        const N5mVector wanted = ToWorld(leader.GetOrientation(), wing.GetOffset(place));
        return (member.GetPosition() - leader.GetPosition() - Widen(wanted)).Length();
    }
};

TEST_F(Wings, KeepTheirFormationAndFindANewLeader) {
    std::vector<Ship*> ships;
    // They begin scattered, each 300 m further aside and 500 m further back than the one before,
    // and every second one 100 m higher, so that all have to move to get into place.
    for (int i = 0; i < 5; ++i)
        ships.push_back(&field->Add("Ship Kestrel", N5String::Format("Ship %d", i).CharPtr(), Friend,
                                    field->At(300 * i, 100 * (i % 2), -500 * i)));
    Wing& wing = Form(ships, Wing::Vee);
    EXPECT_LT(field->Fight(120, [&] { return wing.IsGrouped(); }), 120);
    // Four for five ships: the leader doesn't join anybody.
    EXPECT_EQ(CountEvents("WingShipJoin"), 4);

    const char* const order =
        "'FlyPath', {'Points' => {vector(0, 10000000, 1000), vector(30000, 10000000, 90000)}}";
    // Only the leader is told where to go. The others must keep up by their places alone.
    Order(*ships[0], order);
    double worst = 0;
    field->Fight(40, [&] {
        // Ship 1 has place 0, ship 4 has place 3. The worst miss of the whole flight is kept, so
        // one short slip is enough to fail.
        for (int i = 1; i < 5; ++i)
            worst = std::max(worst, GetMiss(wing, *ships[0], *ships[static_cast<std::size_t>(i)], i - 1));
        return false;
    });
    // Formation is easily kept while standing still, so the leader must really have been flying.
    EXPECT_GT(ships[0]->GetSpeed(), 200);
    EXPECT_LT(worst, 30);

    ships[0]->Explode();
    // The wing notices the loss when time passes, not within Explode. The next ship in the order
    // then leads.
    field->Fight(0.1);
    EXPECT_EQ(CountEvents("WingLeaderDestroyed"), 1);
    EXPECT_EQ(wing.GetLeader(), ships[1]);
    const double passed = ships[1]->GetPosition().z;
    EXPECT_LT(field->Fight(20, [&] { return wing.IsGrouped(); }), 20) << "they follow him on his way";
    EXPECT_GT(ships[1]->GetPosition().z, passed) << "which goes on";
    // The first point was reported once, by the old leader. A second event would mean that the new
    // one had begun the path again instead of taking it over where it was.
    EXPECT_EQ(CountEvents("FlyPathPoint"), 1);
    field->Remove(*ships[0]);
    // Now only ship 1 is left. It has to stay leader of a wing without members until that is
    // disbanded.
    for (int i = 2; i < 5; ++i)
        ships[static_cast<std::size_t>(i)]->Explode();
    field->Fight(1);
    EXPECT_EQ(wing.GetLeader(), ships[1]);
    wing.Disband();
    field->Fight(1);
    EXPECT_EQ(Wing::FindOf(*ships[1]), nullptr);
}

// He would avoid his own wing in a loaded game.
TEST_F(Wings, KnowTheirLeaderAfterLoading) {
    const Ship& leader = field->Add("Ship Kestrel", "Leader", Friend, field->At(0, 0, 0));
    // There is no Wing here, just the order as a saved game would hold it. The tag has to become
    // the physical group of both ships, though the leader himself has no order at all.
    const Ship& member = field->Add("Ship Kestrel", "Member", Friend, field->At(100, 0, 0),
                                    "'WingMember', {'Leader' => 'Leader', 'Tag' => 2}");
    field->Fight(0.5);
    EXPECT_EQ(member.GetPhysicalGroup(), 2);
    EXPECT_EQ(leader.GetPhysicalGroup(), 2);
}

TEST_F(Wings, CatchUpWithALeaderAtPhotonDrive) {
    Ship& leader = field->Add("Ship Kestrel", "Leader", Friend, field->At(0, 0, 0),
                              "'FlyPath', {'Points' => {vector(0, 10000000, 9000000)}}");
    Ship& member = field->Add("Ship Kestrel", "Member", Friend, field->At(300, 0, -5000));
    Wing& wing = Form({&leader, &member}, Wing::Vee);
    EXPECT_LT(field->Fight(200, [&] { return wing.IsGrouped(); }), 200);
    // Had the leader been slow, catching up would prove little.
    EXPECT_GT(leader.GetSpeed(), 1000);
}

// Who comes along beside him meets what he passes by.
TEST_F(Wings, FlyRoundWhatIsInTheirWay) {
    // A ball that only moving spheres can hit; single rays pass through it.
    struct Rock : Collidable {
        bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
            return false;
        }
        bool TestSphere(const Sweep& sweep, SweepHit& hit) override {
            N5mVector normal;
            // A sphere that moves meets the rock when its centre comes within both radii, so it is
            // tested as a line against a larger ball: a ship with a radius of 20 m is stopped 2520
            // m from the centre. The hit still tells the rock's own radius, not the sum.
            if (!IntersectSegmentSphere(centre, radius + sweep.radius, sweep.start, sweep.end, hit.point,
                                        normal))
                return false;
            hit.centre = centre;
            hit.radius = radius;
            return true;
        }
        // The leader flies along x = 0 and passes 2000 m beside the surface. The member starts at
        // x = 5000, just 500 m aside of the centre, so straight ahead it would fly into the rock.
        TVector<double> centre = Battlefield::At(4500, 0, 100'000);
        float radius = 2500;
    } rock;
    field->solver.AddCollidable(&rock);
    Ship& leader = field->Add("Ship Kestrel", "Leader", Friend, field->At(0, 0, 0),
                              "'FlyPath', {'Points' => {vector(0, 10000000, 9000000)}}");
    Ship& member = field->Add("Ship Kestrel", "Member", Friend, field->At(5000, 0, -40'000));
    Wing& wing = Form({&leader, &member}, Wing::Vee);
    double nearest = 1e9;
    EXPECT_LT(field->Fight(600,
                           [&] {
                               nearest = std::min(nearest, (member.GetPosition() - rock.centre).Length());
                               return wing.IsGrouped();
                           }),
              600);
    EXPECT_GT(nearest, rock.radius);
    // It starts about 140 km away, so this shows that it did come past the rock, and didn't just
    // join the wing far from it.
    EXPECT_LT(nearest, 50'000);
}

// A leader who waits for somebody far away flies again when he leads no more.
TEST_F(Wings, LetTheirLeaderGo) {
    std::vector<Ship*> ships;
    // The third ship is 90 km ahead, too far to arrive during the test, so whoever leads has to
    // wait.
    for (int i = 0; i < 3; ++i)
        ships.push_back(&field->Add("Ship Kestrel", N5String::Format("Ship %d", i).CharPtr(), Friend,
                                    field->At(100 * i, 0, i == 2 ? 90000 : 0)));
    Wing& wing = Form(ships, Wing::Line);
    // Being free takes both: the ship moves by its own order, and it no longer shares a physical
    // group with the wing.
    const auto fliesAway = [&](Ship& ship) {
        Order(ship, "'Fly', {'Point' => vector(0, 10000000, -90000)}");
        field->Fight(5);
        return ship.GetSpeed() > 100 && ship.GetPhysicalGroup() == PhysicalObject::NoGroup;
    };
    field->Fight(8);
    // This is how a waiting leader is held in place. It must be undone when he leaves, or he could
    // never fly away.
    EXPECT_FALSE(ships[0]->IsPhysicsEnabled());
    wing.Remove(*ships[0]->GetShipRecord());
    EXPECT_TRUE(fliesAway(*ships[0]));
    field->Fight(8);
    EXPECT_FALSE(ships[1]->IsPhysicsEnabled());
    // The far one goes first, so that the last leader is left alone before he is removed too.
    // Leaving a wing must not be reported as the loss of its leader.
    wing.Remove(*ships[2]->GetShipRecord());
    wing.Remove(*ships[1]->GetShipRecord());
    field->Fight(0.5);
    EXPECT_EQ(CountEvents("WingLeaderDestroyed"), 0);
    wing.Disband();
    EXPECT_TRUE(fliesAway(*ships[1]));
}

// Side by side at full speed, as a patrol is when it meets somebody.
TEST_F(Wings, BreakUpWithoutAJump) {
    Ship& leader = field->Add("Ship Kestrel", "Leader", Friend, field->At(0, 0, 0));
    Ship& member = field->Add("Ship Kestrel", "Member", Friend, field->At(60, 0, -60));
    Wing& wing = Form({&leader, &member}, Wing::Vee);
    EXPECT_LT(field->Fight(60, [&] { return wing.IsGrouped(); }), 60);
    Order(leader, "'FlyPath', {'Points' => {vector(0, 10000000, 90000)}, 'SpeedLimit' => 200}");
    field->Fight(8);
    wing.Disband();
    // Only the way between the two counts, so the speed they share cancels out, and a jump of
    // either one shows.
    const auto getWay = [&] { return (member.GetPosition() - leader.GetPosition()).ToFloat(); };
    N5mVector before = getWay();
    float longest = 0; // metres in a frame
    field->Fight(5, [&] {
        longest = std::max(longest, (getWay() - before).Length());
        before = getWay();
        return false;
    });
    // They must really have parted: a pair that stayed together wouldn't jump either.
    EXPECT_GT(before.Length(), 100);
    EXPECT_LT(longest, 4);
}

// They are in another location when their wing changes, and come back to what has become of it.
TEST_F(Wings, ChangeAlsoForWhoIsElsewhere) {
    const struct {
        const char* name;
        void (*change)(Wing& wing, const dmShip& leader);
        bool isFormed; // afterwards
    } cases[] = {
        {"disbanded", [](Wing& wing, const dmShip&) { wing.Disband(); }, false},
        {"without a formation", [](Wing& wing, const dmShip&) { wing.SetFormation(Wing::None); }, false},
        {"with another leader", [](Wing& wing, const dmShip& leader) { wing.Remove(leader); }, true},
    };
    for (const auto& [name, change, isFormed] : cases) {
        SCOPED_TRACE(name);
        std::vector<Ship*> ships;
        for (int i = 0; i < 3; ++i)
            ships.push_back(&field->Add("Ship Kestrel", N5String::Format("%s %d", name, i).CharPtr(), Friend,
                                        field->At(100 * i, 0, 0)));
        Wing& wing = Form(ships, Wing::Line);
        EXPECT_LT(field->Fight(60, [&] { return wing.IsGrouped(); }), 60);
        // Each ship leaves with its tasks saved in its record, followed by a queued order to stop.
        // That order is the probe: it is reached only if the saved place in the wing no longer
        // holds the ship. The old pointers aren't used again until Enter replaces them.
        for (Ship*& ship : ships) {
            dmShip& record = *ship->GetShipRecord();
            ship->GetAI().SaveTasks();
            field->game.RemoveTask(ship);
            record.AIQueue.Add({});
            record.AIQueue[0].Add({"Stop", {}});
        }
        change(wing, *wing.GetRecord(0));
        // Counted anew for each case, so that stops from the case before don't matter.
        const int stops = CountEvents("Stop");
        for (int i = 0; i < 3; ++i)
            ships[static_cast<std::size_t>(i)] = &field->Enter(
                static_cast<dmShip&>(*field->place.FindObject(N5String::Format("%s %d", name, i))),
                field->At(100 * i, 0, 0));
        // The wing is asked only where it still exists as a formation; after Disband the condition
        // looks at the events alone.
        field->Fight(60, [&] { return isFormed ? wing.IsGrouped() : CountEvents("Stop") == stops + 3; });
        EXPECT_EQ(CountEvents("Stop") == stops + 3, !isFormed) << "they go on with what they were told";
        const auto* const task = dynamic_cast<const WingMember*>(ships[2]->GetAI().GetTask(0));
        // The record of ship 0 was taken out, so ship 2 has to follow ship 1 now, although its
        // saved order named the old leader. In the other cases it must have no such task.
        EXPECT_EQ(task ? task->GetLeaderRecord() : nullptr, isFormed ? ships[1]->GetDescription() : nullptr);
        for (Ship* ship : ships)
            field->Remove(*ship);
        field->Step();
    }
}

TEST_F(Wings, HavePlacesForAll) {
    Wing wing(field->game, 7);
    // Places count even when nobody fills them.
    for (int i = 0; i < 5; ++i)
        wing.Append(nullptr);
    const struct {
        const char* formation;
        int member;
        N5mVector place;
    } cases[] = {
        {"line", 2, {-90, 0, 0}},
        {"Wall", 0, {0, 90, 0}},
        {"wall", 3, {180, 0, 0}},
        {"chaotic", 10, {0, 0, 1350}},
        {"revwing", 1, {31.82f, 0, 31.82f}},
        {"none", 1, {}},
    };
    for (const auto& [formation, member, place] : cases) {
        wing.SetFormation(Wing::FindFormation(formation));
        EXPECT_LT((wing.GetOffset(member) - place).Length(), 0.01f) << formation;
    }
    Wing free(field->game, 0);
    // With 0 a wing chooses its own number. It gets 1 although 7 is in use, so it doesn't simply
    // count on from the highest.
    EXPECT_EQ(free.id, 1u);
}

TEST_F(Wings, ARaceIsFlownToItsEnd) {
    auto made = std::make_unique<dmTrack>();
    made->Name = "Track";
    made->Altitude = 10'000'000;
    constexpr float places[][3] = {{0, 0, 0}, {4000, 500, 3000}, {0, 0, 8000}, {-4000, -500, 3000}};
    for (const auto& [x, y, z] : places)
        made->Flags.Add({{x, y, z}, 1000, 3, 0.5f, "red", 0.1f});
    auto* const track = new Track(field->game);
    field->game.AddTask(track);
    track->InitFromDescription(field->place.AddObject(std::move(made)));
    track->SetPosition(field->At(0, 0, 0));

    std::vector<Ship*> racers;
    for (int i = 0; i < 3; ++i)
        racers.push_back(&field->Add("Ship Kestrel", N5String::Format("Racer %d", i).CharPtr(), Neutral,
                                     field->At(0, 0, 0), "'Racing', {'Track' => 'Track', 'Speed' => 400}"));
    field->Fight(3);
    for (Ship* racer : racers) { // as from a saved game: nobody leaps ahead or aside
        const TVector<double> before = racer->GetPosition();
        racer->GetAI().SaveTasks();
        // The pace differs from the ordered speed of 400, so a speed near 100 afterwards can only
        // come from the saved value.
        racer->GetShipRecord()->AI[0].Parameters.Member("Pace").Set(100); // he had waited for somebody
        racer->GetAI().LoadTasks();
        field->Step();
        EXPECT_LT((racer->GetPosition() - before).Length(), 30);
        EXPECT_NEAR(racer->GetSpeed(), 100, 10);
    }
    double last = 0, nearest = 1000;
    const double time = field->Fight(200, [&] {
        // This has to come first: when the race is over there is no task left to be read as
        // TaskRacing.
        if (racers[0]->GetAI().GetTaskCount() == 0)
            return true;
        const auto& task = static_cast<const TaskRacing&>(*racers[0]->GetAI().GetTask(0));
        EXPECT_GE(task.GetTrackPosition(), last);
        last = task.GetTrackPosition();
        // All racers enter at the same spot, so their distance means something only once the first
        // is on his way.
        if (last > 0)
            nearest = std::min(nearest, GetDistance(*racers[0], *racers[1]));
        return false;
    });
    EXPECT_LT(time, 200);
    EXPECT_GT(time, 30);
    EXPECT_GT(last, 1.9);
    EXPECT_GT(nearest, 50);
    EXPECT_TRUE(track->GetCourse().IsInside({0, 0, 100}));
    EXPECT_FALSE(track->GetCourse().IsInside({0, 9000, 100}));
    double along = 0;
    for (int i = 1; i < 60; ++i) { // from flag to flag, through all rings
        const RaceCourse& course = track->GetCourse();
        // Each leg is cut into 20 parts: i = 45 is a quarter of the way from flag 2 to the next.
        // The last, i = 59, is 2.95 of 4 legs, or about 0.74 of the course.
        const double now =
            course.GetPosition(course.GetPoint(static_cast<std::size_t>(i / 20), i % 20 / 20.0));
        EXPECT_GE(now, along) << i;
        along = now;
    }
    EXPECT_NEAR(along, 0.75, 0.05);
}

TEST_F(Wings, AreFormedByScripts) {
    Mission mission(field->game);
    N5cVM& vm = *field->game.vm;
    RegisterScenario(vm, mission);
    for (const char* name : {"One", "Two", "Three"})
        vm.GetGlobalTable().Member(name).Set(
            MakeObjectValue(field->Add("Ship Kestrel", name, Friend, field->At(0, 0, 0)).GetDescription()));
    // The places go from {One, Two} to {One, Two, Three}, then {One, free, Three}, and the new
    // leader changes places with the old one: {Three, free, One}.
    vm.RunString(
        "w = scenario.wing({One, Two}); w.regroup('claw'); w.add(Three); w.remove(Two); w.leader = Three;");
    const struct {
        const char* expression;
        const char* value;
    } cases[] = {
        {"w.leader.name", "Three"},
        {"w.has(Two)", "0"},
        {"w.has(One)", "1"},
        {"w.ships[2].name", "One"},
        {"isset w.ships[1].name", "0"},
        {"w.grouped", "0"},
        {"scenario.findwing(1).leader.name", "Three"},
    };
    for (const auto& [expression, value] : cases) {
        vm.RunString(std::string("result = ") + expression + ";");
        EXPECT_EQ(vm.GetGlobalTable().Member("result").GetString(), value) << expression;
    }
    const auto save = [&] {
        Storage storage;
        Wing::Find(1)->Store(storage);
        return storage.Text();
    };
    const std::string saved = save();
    EXPECT_EQ(saved, "{\nvar w = scenario.wing({scenario.findObject(\"Three\"), 0, "
                     "scenario.findObject(\"One\")},1,true);w.regroup('claw');\n}\n");
    // The wing has to go before another can be made with the same number. The script's own
    // variable must notice that, too.
    vm.RunString("w.delete(); gone = not w;");
    EXPECT_EQ(vm.GetGlobalTable().Member("gone").GetNumber(), 1);
    vm.RunString("w = scenario.wing({Three, 0, One}, 1, true); w.regroup('claw');");
    EXPECT_EQ(save(), saved) << "free places stay free";
}
