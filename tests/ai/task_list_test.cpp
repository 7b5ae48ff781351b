/*
 * Flies pilots through simulated time and checks what is left of their task lists when orders
 * finish, fail, are saved, or lose their target. A test adds ships with a written order, lets
 * FlyAt run a number of frames per second for some seconds, and then compares the running tasks
 * with GetTasks and the ended ones with TakeEvents. TakeEvents hands over what has gathered since
 * the last call, so a call without a check clears the past. Where the player is concerned, a Guest
 * flies, and speed, height and place count once his list is empty.
 */
#include "ai/wing.h"
#include "engine/script/table.h"
#include "objects/artificial_object.h"
#include "tests/ai/space.h"
#include "world/location.h"

#include <sstream>

// What becomes of a pilot's list of tasks.

namespace {

// Adds two measurements to the common space: the task list as text, and the lowest height of a
// ship under thrust.
class TaskList : public PilotsSpace {
protected:
    // Joins the type names in list order with a space after each, so an empty list gives "" and
    // expected texts must end with a space.
    std::string GetTasks(Ship& ship) {
        std::string names;
        for (int i = 0; i < ship.GetAI().GetTaskCount(); ++i)
            names += std::string(ship.GetAI().GetTask(i)->GetTypeName()) + " ";
        return names;
    }

    // The player pushes the throttle for a while. How high he was at least.
    float FlyOn(Ship& ship) {
        // The height at the start counts too, so a ship that is already too low fails even if it
        // climbs from there.
        float lowest = ship.altitude;
        ship.RequestEngine(FwdPlanetary, true);
        FlyAt(20, 15, [&] {
            lowest = std::min(lowest, ship.altitude);
            return true;
        });
        // The throttle is released and the ship stopped because callers use the same ship again
        // for their next case, which must not begin with this speed.
        ship.RequestEngine(FwdPlanetary, false);
        ship.Stop();
        return lowest;
    }
};

// Says that it is the player's ship, so a test can put the player under the autopilot. A fight is
// switched on by setting isHunted.
struct Guest : Ship {
    using Ship::Ship;
    bool IsPlayer() const override { return true; }
    bool IsHunted() const override { return isHunted; }

    bool isHunted = false;
};

// The middle part names no known task, so the composite has to get past it to reach Fly. Its point
// is far enough away that Fly still runs after three seconds, and near enough to be reached within
// the next forty.
const char* const Errands =
    "'Composite', {'Tasks' => {{'Type' => 'Stop'}, {'Type' => 'Nonsense'}, "
    "{'Type' => 'Fly', 'Table' => {'Point' => vector(0,7000000,1500), 'Radius' => 50}}}}";

} // namespace

TEST_F(TaskList, GoesOnWithTheNextThatWaits) {
    // AvoidCollision is named in no event below, and yet the queue must empty: such a task may not
    // hold back what waits.
    Ship& ship = AddPilot("clerk", At(0, 0, 0), "'Stop', {}, 'AvoidCollision', {}");
    dmShip& record = *ship.GetShipRecord();
    // The queue holds whole task lists, not single tasks. The first entry is made empty and then
    // filled, and the second is a copy of it, so two lists wait.
    record.AIQueue.Add({});
    record.AIQueue[0].Add({"TakeOff", {}});
    record.AIQueue.Add(record.AIQueue[0]);
    TakeEvents();
    FlyAt(60, 0.1);
    EXPECT_EQ(record.AIQueue.Count(), 0u);
    EXPECT_EQ(TakeEvents(), "Stop TakeOff TakeOff ") << "whoever is in space has taken off already";
}

TEST_F(TaskList, RunsPartsOneAfterTheOtherAlsoAfterASave) {
    Ship& ship = AddPilot("errand", At(0, 0, 0), Errands);
    dmShip& record = *ship.GetShipRecord();
    record.AIQueue.Add({});
    record.AIQueue[0].Add({"TakeOff", {}});
    TakeEvents();
    // The text must match exactly, so the unknown part may be reported just once in these 180
    // frames, not in each of them.
    testing::internal::CaptureStderr();
    FlyAt(60, 3);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "errand: there is no pilots' task called 'Nonsense'\n");
    EXPECT_EQ(TakeEvents(), "Stop ");
    EXPECT_EQ(GetTasks(ship), "Composite Fly ") << "what waits comes after all parts";
    // Saved in the middle of the composite, with Stop and the unknown part behind it and Fly under
    // way.
    ship.GetAI().SaveTasks();
    ship.GetAI().LoadTasks();
    EXPECT_EQ(GetTasks(ship), "Composite Fly ");
    FlyAt(60, 40);
    // There is no second Stop here, so the loaded composite went on with Fly instead of beginning
    // again. The part ends before its composite, and the waiting TakeOff comes last.
    EXPECT_EQ(TakeEvents(), "Fly CompositeTask TakeOff ");
    EXPECT_EQ(GetTasks(ship), "");
}

TEST_F(TaskList, SavesPlacesOverTheSeaThatNobodyHasSeenYet) {
    // The second point gives nothing but a height. It is saved before a single frame has been
    // flown, and must come back as a table with its 'alt', not as a finished place.
    Ship& ship = AddPilot("writer", At(0, 0, 0), "'FlyPath', {'Points' => {vector(1,2,3), {'alt' => 70}}}");
    ship.GetAI().SaveTasks();
    const N5cHandle points = ship.GetShipRecord()->AI[0].Parameters.Member("Points");
    // An ASSERT, because the next line reads the member and would mean nothing without it.
    ASSERT_TRUE(points.ValueAt(1).HasMember("alt"));
    EXPECT_EQ(points.ValueAt(1).Member("alt").GetNumber(), 70);
}

// Every task, saved at once and loaded again, says the same as before.
TEST_F(TaskList, SavesWhatItWasTold) {
    AddPilot("other", At(0, 0, 5000));
    // One list with many kinds of task. Some come twice because their target can be written in two
    // ways: DiscreteAttack with one name or a table of names, LandOnObject with a name or an
    // asteroid's number.
    const char* const orders =
        "'Fly', {'Point' => {'lat' => 10, 'long' => 200, 'alt' => 50, 'ref' => 'landscape'}, 'Radius' => 7},"
        "'FlyPath', {'Points' => {vector(1,2,3), vector(4,5,6)}, 'Next' => 1, 'Strict' => 1, 'Height' => 9,"
        "            'SpeedLimit' => 80, 'Radius' => 3, 'Priority' => 4},"
        "'FlyToObject', {'Target' => 'other', 'Radius' => 8, 'Point' => vector(1,0,2)},"
        "'Follow', {'Target' => 'other', 'Displacement' => vector(3,2,1)},"
        "'FlyBy', {'Target' => 'other'}, 'Stop', {'Status' => 'Suspended'},"
        "'LandOnObject', {'Target' => 'other', 'Radius' => 8, 'Point' => vector(1,0,2), 'Normal' => "
        "vector(0,1,0)},"
        "'AutoLanding', {'Action' => 'Up'}, 'Bombing', {'Targets' => {'other', 'nobody'}},"
        "'LandOnPort', {'Target' => 'other'},"
        "'DiscreteAttack', {'Target' => 'other', 'Strategy' => 'TorpedoAttack'},"
        "'DiscreteAttack', {'Target' => {'other', 'writer'}, 'System' => 'Engines'},"
        "'Defend', {'Protected' => 'other', 'Displacement' => 4}, 'RocketAttack', {'Emmitor' => 'other'},"
        "'PassiveAttack', {'Target' => 'other', 'MissAngle' => 2},"
        "'Racing', {'Track' => 'other', 'Speed' => 70, 'Position' => 0.3, 'Looped' => 1},"
        "'Football', {'Field' => 'other', 'Ball' => 'round', 'Team' => 0, 'Role' => 0},"
        "'WingMember', {'Leader' => 'other', 'Place' => vector(7,0,1), 'Tag' => 5, 'InPlace' => 1},"
        "'Dock', {'Target' => 'other', 'Point' => 2, 'Waited' => 6},"
        "'LandOnObject', {'Asteroid' => 12, 'Point' => vector(1,0,2)}";
    Ship& ship = AddPilot("writer", At(0, 0, 0), orders);
    const dmShip& record = *ship.GetShipRecord();
    // Writes the tasks into the record and turns the record into text, a line for each task with
    // its type and then key=value. The table {'other', 'writer'} becomes "Target=other,writer,"
    // with a comma after each entry.
    const auto save = [&] {
        ship.GetAI().SaveTasks();
        // A vector is written by Describe, which gives "vector(7,0,1)" for a place in the wing.
        // Other values are taken as strings.
        const auto describe = [](const N5cHandle& value) {
            auto* const known = value.As<N5cVector>();
            return std::string(known ? known->Describe() : value.GetString());
        };
        std::string text;
        for (const dmShipTask& task : record.AI) {
            text += std::string(task.Type) + ":";
            for (std::uint32_t i = 0; i < task.Parameters.Count(); ++i) {
                const N5cHandle value = task.Parameters.ValueAt(i);
                text += " " + std::string(task.Parameters.KeyAt(i).GetString()) + "=" + describe(value);
                // The question for a table stands in the loop's condition, so plain values are not
                // walked through. Tables are opened one level deep.
                for (std::uint32_t j = 0; value.As<N5cTable>() && j < value.Count(); ++j)
                    text += describe(value.ValueAt(j)) + ",";
            }
            text += "\n";
        }
        return text;
    };
    const std::string first = save();
    // The words are split at white space, so none of them may contain a space. "landscape" stands
    // without a key because it comes from inside the table of a point, where values are written
    // alone.
    std::istringstream words(
        "Radius=7 landscape SpeedLimit=80 Next=1 Priority=4 Target=other Status=Suspended "
        "Action=Up Strategy=TorpedoAttack Target=other,writer, System=Engines Protected=other "
        "Displacement=4 Emmitor=other MissAngle=2 Track=other Speed=70 Position=0.3 Looped=1 "
        "Ball=round Role=0 Leader=other Place=vector(7,0,1) Tag=5 InPlace=1 Point=2 Waited=6 "
        "Asteroid=12");
    for (std::string told; words >> told;)
        EXPECT_NE(first.find(told), std::string::npos) << told << " is not in\n" << first;
    // Loads from the record that save has just written, and saves again. A parameter that a task
    // writes but doesn't read back, or reads differently, makes the two texts differ.
    ship.GetAI().LoadTasks();
    EXPECT_EQ(save(), first);
}

TEST_F(TaskList, AnswersHitsAsOftenAsThePilotIsGood) {
    // Both goals are so far off that Fly lasts for the whole test, and whatever else appears in a
    // list is an answer to a hit.
    Ship& good = AddPilot("good", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,90000)}");
    Ship& bad = AddPilot("bad", At(9000, 0, 0), "'Fly', {'Point' => vector(9000,7000000,90000)}");
    good.GetAI().SetLevel(3);
    bad.GetAI().SetLevel(0);
    const auto hit = [&] {
        good.GetAI().OnHit();
        bad.GetAI().OnHit();
    };
    FlyAt(60, 0.1);
    // Two hits without a frame between them must give one AntiRocket, not two.
    hit();
    hit();
    EXPECT_EQ(GetTasks(good), "Fly AntiRocket ");
    EXPECT_EQ(GetTasks(bad), "Fly ");
    FlyAt(60, 3.5);
    EXPECT_EQ(GetTasks(good), "Fly ") << "it is over soon";
    // This hit comes 3.5 seconds after the answered one and gets no answer, while the one 8
    // seconds later does. A good pilot's pause must therefore be longer than 3.5 seconds and not
    // longer than 11.5.
    hit();
    EXPECT_EQ(GetTasks(good), "Fly ") << "not every time";
    FlyAt(60, 8);
    hit();
    EXPECT_EQ(GetTasks(good), "Fly AntiRocket ");
}

TEST_F(TaskList, JoinsAWingAndLeavesItForAnotherOrder) {
    Ship& leader = AddPilot("leader", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,9000)}");
    Ship& guest = AddPilot("guest", At(900, 0, 0));
    EXPECT_FALSE(guest.GetAI().JoinWingOf(leader)) << "there is none";
    Wing wing(game, 0);
    wing.Add(*leader.GetShipRecord());
    wing.SetFormation(Wing::Line);
    const auto fly = [&](double seconds) {
        // The wing is moved on by the test itself, once per frame and with the clock's frame time.
        FlyAt(60, seconds, [&] {
            wing.Update(game.clock.frameTime);
            return true;
        });
    };
    fly(1);
    // Nothing but the side is changed and then put back, so the refusal and the later consent
    // differ in this alone.
    guest.GetDescription()->Hostility = Enemy;
    EXPECT_FALSE(guest.GetAI().JoinWingOf(leader)) << "of the other side";
    guest.GetDescription()->Hostility = leader.GetDescription()->Hostility;
    EXPECT_TRUE(guest.GetAI().JoinWingOf(leader));
    fly(1);
    EXPECT_EQ(GetTasks(guest), "WingMember ");
    // An order of his own replaces WingMember and must also take him out of the wing's members,
    // while the leader keeps flying as before.
    EXPECT_TRUE(guest.GetAI().FlyToPoint(At(0, 0, -9000)));
    fly(1);
    EXPECT_EQ(GetTasks(guest), "Fly ");
    EXPECT_FALSE(wing.Has(*guest.GetShipRecord()));
    EXPECT_EQ(GetTasks(leader), "Fly ");
    EXPECT_TRUE(guest.GetAI().StartApproach(leader));
    EXPECT_EQ(GetTasks(guest), "Follow ") << "it flies on";
}

// However he gets out of his wing. Whoever leads one flies himself, and goes on.
TEST_F(TaskList, LeavesThePlayerAtRestWhenHisWingFliesOn) {
    Ship& leader = AddPilot("leader", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,900000)}");
    Guest& guest = AddPilot<Guest>("guest", At(300, 0, 0));
    dmShip& record = *guest.GetShipRecord();
    // Four ways out: he is removed, made leader, the wing is disbanded, or he gets an empty order.
    // Each takes the wing as an argument because every pass makes a new one.
    const std::function<void(Wing&)> ends[] = {
        [&](Wing& wing) { wing.Remove(record); }, [&](Wing& wing) { wing.SetLeader(record); },
        [&](Wing& wing) { wing.Disband(); }, [&](Wing&) { Order(guest, ""); }};
    for (const auto& end : ends) {
        // The difference gives the number of the case. It works because the loop takes a
        // reference; a copy would not lie in the array.
        SCOPED_TRACE(&end - ends);
        // The ships are shared by all four cases, so places and the leader's order are set again
        // before each.
        leader.SetPosition(At(0, 0, 0));
        guest.SetPosition(At(300, 0, 0));
        Order(leader, "'Fly', {'Point' => vector(0,7000000,900000)}");
        Wing wing(game, 0);
        wing.Add(*leader.GetShipRecord());
        wing.Add(record);
        wing.SetFormation(Wing::Line);
        const auto fly = [&](double seconds) {
            FlyAt(20, seconds, [&] {
                // The same flight goes on for 40 seconds after the wing may have been disbanded,
                // so a finished wing is left alone.
                if (!wing.IsFinished())
                    wing.Update(game.clock.frameTime);
                return true;
            });
        };
        fly(15);
        // Shows that he really flew along. Without it, a ship that never moved would pass the
        // check for rest below.
        EXPECT_GT(guest.GetSpeed(), 200);
        end(wing);
        fly(40);
        EXPECT_EQ(GetTasks(guest), "");
        EXPECT_LT(guest.GetSpeed(), 0.1f);
    }
    // The opposite case: he leads alone and has flown by his own throttle. The engine is off
    // before Disband, so a speed over 100 five seconds later means that nothing has braked him.
    Wing wing(game, 0);
    wing.Add(record);
    wing.SetFormation(Wing::Line);
    wing.Update(0.1f);
    guest.RequestEngine(FwdPlanetary, true);
    FlyAt(20, 5);
    guest.RequestEngine(FwdPlanetary, false);
    wing.Disband();
    FlyAt(20, 5);
    EXPECT_GT(guest.GetSpeed(), 100);
}

// When he has come to rest.
TEST_F(TaskList, TellsOnceThatThePlayerIsFreeOfHisWing) {
    Ship& leader = AddPilot("leader", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,900000)}");
    Guest& guest = AddPilot<Guest>("guest", At(300, 0, 0));
    Wing wing(game, 0);
    wing.Add(*leader.GetShipRecord());
    wing.Add(*guest.GetShipRecord());
    wing.SetFormation(Wing::Line);
    // Moves the wing first and then asks whether he still has tasks, so FlyAt ends in the frame in
    // which his list is empty.
    const auto goesOn = [&] {
        wing.Update(game.clock.frameTime);
        return guest.GetAI().GetTaskCount() > 0;
    };
    wing.Update(0.05f);
    FlyAt(20, 15, goesOn);
    EXPECT_GT(guest.GetSpeed(), 200);
    // Drops the events of the flight so far. What is compared below comes from the time after the
    // formation was given up.
    TakeEvents();
    wing.SetFormation(Wing::None);
    FlyAt(20, 40, goesOn);
    EXPECT_EQ(TakeEvents(), "WingShipInactive ");
}

// A broken autopilot was given the leader's tasks again and again, and held the ship each time.
TEST_F(TaskList, LetsThePlayerFlyBesideALeaderWhomHisAutopilotCantFollow) {
    Ship& leader = AddPilot("leader", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,900000)}");
    Guest& guest = AddPilot<Guest>("guest", At(300, 0, 0));
    guest.SetSystemDamaged(AutopilotSystem, true);
    Wing wing(game, 0);
    wing.Add(*leader.GetShipRecord());
    wing.Add(*guest.GetShipRecord());
    // The throttle stays pushed to the end. If the wing's updates held the ship, it would not get
    // over 100 in these ten seconds.
    guest.RequestEngine(FwdPlanetary, true);
    const auto goesOn = [&] {
        wing.Update(game.clock.frameTime);
        return true;
    };
    FlyAt(20, 10, goesOn);
    EXPECT_GT(guest.GetSpeed(), 100);
    guest.SetSystemDamaged(AutopilotSystem, false);
    FlyAt(20, 1, goesOn);
    // No formation is set here, so after the repair he gets the leader's own task and not
    // WingMember.
    EXPECT_EQ(GetTasks(guest), "Fly ");
}

// Nothing of it is loaded where he stops.
TEST_F(TaskList, EndsBesideWhatIsSeenOnlyFromNearBy) {
    // The place owns the record from here on. Name and load distance are set before the pebble is
    // made from it, and the order finds the pebble by that name.
    dmLocationObject& record = *place.AddObject(std::make_unique<dmLandscapeObject>());
    record.Name = "Pebble";
    record.LoadDistance = 0.2f;
    ArtificialObject pebble(game);
    pebble.InitFromDescription(&record);
    pebble.SetPosition(At(0, 0, 3000));
    Ship& ship = AddPilot("ship", At(0, 0, 0), "'FlyToObject', {'Target' => 'Pebble', 'Hover' => 1}");
    // The 100 seconds are a limit. The flight ends as soon as the list is empty, so the distance
    // below is the one at which the task let go.
    FlyAt(20, 100, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(GetTasks(ship), "");
    EXPECT_LT((ship.GetPosition() - pebble.GetPosition()).Length(), 400);
}

// He may read, or be away: his ship hangs there, in air, in thin air and in space.
TEST_F(TaskList, LeavesThePlayerWhereHeWantedToBe) {
    Guest& guest = AddPilot<Guest>("guest", At(0, 0, 0));
    // Five heights with three frame rates each give 15 flights of the same ship, which is put back
    // and straightened before each.
    for (const double height : {100, 4000, 45'000, 70'000, 900'000})
        for (const int frames : {20, 60, 200}) {
            SCOPED_TRACE(std::to_string(height) + " " + std::to_string(frames));
            const TVector<double> there = At(0, 0, 4000, Ground + height);
            guest.SetPosition(At(0, 0, 0, Ground + height));
            guest.SetOrientation({});
            EXPECT_TRUE(guest.GetAI().FlyToPoint(there));
            FlyAt(frames, 90, [&] { return guest.GetAI().GetTaskCount() > 0; });
            EXPECT_EQ(GetTasks(guest), "");
            EXPECT_TRUE(guest.GetShipRecord()->AI.IsEmpty()) << "his next ship would go on";
            // Taken at the moment the task ends, so speed that is left over counts as drift. Five
            // in the 300 seconds that follow is less than 0.02 per second.
            const TVector<double> here = guest.GetPosition();
            EXPECT_LT((here - there).Length(), 400);
            FlyAt(20, 300);
            EXPECT_LT((guest.GetPosition() - here).Length(), 5);
        }
}

// He has come down steeply, also to a point on the ground itself or in it. Now he only pushes the throttle.
TEST_F(TaskList, LeavesThePlayerAFreeWayOverTheGround) {
    Guest& guest = AddPilot<Guest>("guest", At(0, 0, 0));
    // With back at 0 the goal lies straight below him, with 3000 he comes down at a slant. The
    // height of -1000 puts the goal into the ground.
    for (const double hills : {0, 300})
        for (const double height : {-1000, 0, 100, 1000, 3000})
            for (const double back : {0, 3000}) {
                SCOPED_TRACE(std::to_string(hills) + " " + std::to_string(height) + " " +
                             std::to_string(back));
                // Called for 0 as well, since the hills of an earlier pass would otherwise remain.
                RaiseHills(hills);
                guest.SetPosition(At(0, 0, -back, Ground + 9000));
                guest.SetOrientation({});
                EXPECT_TRUE(guest.GetAI().FlyToPoint(At(0, hills, 0, Ground + height)));
                FlyAt(20, 45, [&] { return guest.GetAI().GetTaskCount() > 0; });
                EXPECT_EQ(GetTasks(guest), "");
                // FlyOn counts the height at which he was handed the ship, so he may neither be
                // left below 20 nor sink below it during 15 seconds of thrust. It also stops him
                // for the next pass.
                EXPECT_GT(FlyOn(guest), 20);
            }
}

// The next one shoots already.
TEST_F(TaskList, GivesThePlayerTheStickAtOnceInAFight) {
    Ship& other = AddPilot("other", At(0, 0, 50'000));
    Guest& guest = AddPilot<Guest>("guest", At(0, 0, 0), "'Follow', {'Target' => 'other'}");
    guest.isHunted = true;
    FlyAt(20, 10);
    dmLocationObject* const record = other.GetDescription();
    game.RemoveTask(&other);
    place.RemoveObject(record);
    // Four frames are enough for the goal's loss to be noticed, and far too few to brake. He must
    // have the ship back with his speed still over 200.
    FlyAt(20, 0.2);
    EXPECT_EQ(GetTasks(guest), "");
    EXPECT_GT(guest.GetSpeed(), 200);

    guest.SetPosition(At(0, 0, 0, Ground + 9000)); // but not in a dive at the ground
    // Still hunted, he dives from 9000 to 1000 over the ground. After the task has ended he
    // touches nothing for 20 seconds, and must not have sunk to 500.
    EXPECT_TRUE(guest.GetAI().FlyToPoint(At(0, 0, 0, Ground + 1000)));
    FlyAt(20, 60, [&] { return guest.GetAI().GetTaskCount() > 0; });
    EXPECT_EQ(GetTasks(guest), "");
    FlyAt(20, 20);
    EXPECT_GT(guest.altitude, 500);
}

// Or when the autopilot breaks.
TEST_F(TaskList, LeavesThePlayerAtRestWhenHisGoalIsGone) {
    // The record is fetched before the ship is taken out of the game, as the ship is not touched
    // after that.
    const auto remove = [&](Ship& ship) {
        dmLocationObject* const record = ship.GetDescription();
        game.RemoveTask(&ship);
        place.RemoveObject(record);
    };
    for (const char* const order : {"Follow", "FlyToObject", "LandOnObject"})
        for (const bool breaks : {false, true}) {
            SCOPED_TRACE(std::string(order) + (breaks ? " breaks" : ""));
            // Both ships are made anew in each pass and removed at its end, so the names in the
            // orders fit one ship at a time.
            Ship& other = AddPilot("other", At(0, 0, 50'000));
            Ship& guest = AddPilot<Guest>("guest", At(0, 0, 0));
            Order(guest, "'" + std::string(order) + "', {'Target' => 'other'}");
            FlyAt(20, 10);
            EXPECT_GT(guest.GetSpeed(), 200);
            if (breaks)
                guest.SetSystemDamaged(AutopilotSystem, true);
            else
                remove(other);
            FlyAt(20, 0.1);
            // He has up to 60 seconds to brake, but his list may not be empty before he is at
            // rest: the speed is read right after it empties.
            FlyAt(20, 60, [&] { return guest.GetAI().GetTaskCount() > 0; });
            EXPECT_EQ(GetTasks(guest), "");
            EXPECT_LT(guest.GetSpeed(), 0.2f);
            remove(guest);
            // In the other case the goal has been removed already, and must not be removed twice.
            if (breaks)
                remove(other);
        }
}

// He comes from below, too, and low over the ground.
TEST_F(TaskList, StopsThePlayerBesideWhomHeWantedToSee) {
    for (const double height : {100, 5000})
        for (const double lower : {-500, 0, 300, 1000}) {
            // He starts that much lower than the other, but at least 20 over the ground: 100 -
            // 1000 becomes 20, while 100 + 500 puts him at 600, above the other.
            const double own = std::max(height - lower, 20.0);
            // The others stay in the game to the end and the guests don't, so each of the others
            // needs a name of its own.
            const std::string name = "other" + std::to_string(height) + std::to_string(lower);
            const Ship& other = AddPilot(name.c_str(), At(0, 0, 5000, Ground + height));
            Ship& guest = AddPilot<Guest>("guest", At(0, 0, 0, Ground + own));
            EXPECT_TRUE(guest.GetAI().StartApproach(other));
            double nearest = 1e9;
            FlyAt(60, 60, [&] {
                nearest = std::min(nearest, (guest.GetPosition() - other.GetPosition()).Length());
                // Doesn't stop when the task ends, so drifting into the other afterwards would
                // count too.
                return true;
            });
            EXPECT_EQ(GetTasks(guest), "");
            EXPECT_GT(nearest, 50) << height << " " << own;
            game.RemoveTask(&guest);
        }
}

// He follows it with his eye behind the tail, which must not get into the ground. Up a steep slope, too.
TEST_F(TaskList, TakesThePlayerOffWithoutHittingHisEye) {
    Ship& guest = AddPilot<Guest>("guest", At(0, 0, 0, Ground + 4));
    for (const float slope : {0.0f, 0.5f, 0.8f})
        for (const float ahead : {1.0f, -1.0f}) // up it, and down
            for (const int frames : {10, 60, 200}) {
                SCOPED_TRACE(std::to_string(ahead * slope) + " " + std::to_string(frames));
                const double hills = 700 * static_cast<double>(slope);
                RaiseHills(hills);
                // The two stand at right angles for either sign of ahead. With a slope of 0.5 they
                // point along (-0.5, 1, 0) and (1, 0.5, 0), so the ship lies flat on the hillside,
                // nose up or down it.
                const N5mVector up = WithLength({-slope, 1, 0}, 1),
                                nose = WithLength({ahead, ahead * slope, 0}, 1);
                guest.SetPosition(At(0, hills, 0, Ground + 4));
                guest.SetOrientation(N5mQuaternion().FromMatrix({Cross(up, nose), up, nose, {}}));
                guest.Stop();
                EXPECT_TRUE(guest.GetAI().FlyToPoint(At(0, 300'000, 0, Ground)));
                // The ship has just been moved, and altitude follows in flight. The lowest height
                // must not begin with the value of the last pass.
                FlyAt(frames, 0.1);
                float lowest = guest.altitude;
                FlyAt(frames, 30, [&] {
                    const N5mVector eye = ToWorld(guest.GetOrientation(), {0, 0, -45}); // metres
                    lowest = std::min(
                        lowest, game.starSystem->SurfaceDistance(guest.GetPosition() + Widen(eye), nullptr));
                    return guest.altitude < 300;
                });
                // The allowance grows with the slope: on the flat the eye must stay out of the
                // ground, at 0.5 it may dip 10 into it.
                EXPECT_GE(lowest, -20 * slope) << "on its way up the ship lies level";
                EXPECT_GT(guest.altitude, 300);
            }
}

TEST_F(TaskList, ThePlayerMovesAHoveringShipUpAndDown) {
    Guest& guest = AddPilot<Guest>("guest", At(0, 0, 0, Ground + 100), "'AutoLanding', {'Action' => 'Up'}");
    // Holds a key for some seconds, releases it, and returns the height he has then.
    const auto fly = [&](int key, double seconds) {
        guest.RequestEngine(key, true);
        FlyAt(20, seconds);
        guest.RequestEngine(key, false);
        return guest.altitude;
    };
    EXPECT_NEAR(fly(EngineDown, 12), 0, 5);
    EXPECT_EQ(GetTasks(guest), "") << "it has landed";
    guest.GetAI().StartAutoLanding();
    FlyAt(20, 10);
    EXPECT_NEAR(guest.altitude, 30, 3);
    // Called again while the ship hovers at 30, and broken off after a second by a push upwards,
    // which must bring it back to 30 and not beyond.
    guest.GetAI().StartAutoLanding();
    FlyAt(20, 1);
    EXPECT_NEAR(fly(EngineUp, 10), 30, 3) << "instead of hanging between the two";
    fly(YawRight, 4);
    FlyAt(20, 5);
    // With 0.2 as the limit, the nose points at most about 11.5 degrees upwards.
    EXPECT_LT(ToWorld(guest.GetOrientation(), {0, 0, 1}).y, 0.2f) << "he only turned it";
}

// Where he has turned it, with a hill before it.
TEST_F(TaskList, ThePlayerFliesOnFromAHoveringShip) {
    RaiseHills(300);
    Guest& guest = AddPilot<Guest>("guest", At(0, 0, 0));
    for (const double place : {0, 500, 1000, 1500}) {
        SCOPED_TRACE(place);
        guest.SetPosition(At(place, 0, 0, Ground + 800));
        // Measures the surface from 800 up and moves the ship by the difference, so it starts 60
        // over the hill wherever it stands: 650 measured gives 60 - 650 = -590.
        const double height =
            static_cast<double>(game.starSystem->SurfaceDistance(guest.GetPosition(), nullptr));
        guest.SetPosition(At(place, 60 - height, 0, Ground + 800));
        guest.SetOrientation({});
        FlyAt(20, 0.1); // it knows its height from then on
        EXPECT_TRUE(guest.GetAI().StartAutoLanding());
        FlyAt(20, 30);
        const N5mVector nose = ToWorld(guest.GetOrientation(), {0, 0, 1});
        guest.RequestEngine(YawRight, true);
        FlyAt(20, 2);
        guest.RequestEngine(YawRight, false);
        // Under 0.3 the nose has turned by more than about 72 degrees, so he flies off in a
        // clearly different direction.
        EXPECT_LT(nose.DotWith(ToWorld(guest.GetOrientation(), {0, 0, 1})), 0.3f);
        FlyAt(20, 10);
        EXPECT_NEAR(guest.altitude, 30, 3);
        guest.GetAI().EndAutoLanding();
        // He starts from hovering at about 30, which leaves him some 10 to lose on his way over
        // the hill.
        EXPECT_GT(FlyOn(guest), 20);
    }
}

// Orders, hits, broken autopilots, saves and ends at any moment.
TEST_F(TaskList, BearsWhateverHappens) {
    // Some orders lack their target or their points, some name a pilot who may be gone, and pilot1
    // can be told to follow himself.
    const char* const orders[] = {
        "'Fly', {'Point' => vector(900,7000000,900)}, 'AvoidCollision', {}",
        "'Follow', {'Target' => 'pilot1', 'Displacement' => vector(50,0,-90)}",
        "'FlyToObject', {'Target' => 'pilot2'}, 'TempShip', {}",
        "'FlyBy', {'Target' => 'pilot3'}",
        "'LandOnObject', {'Target' => 'pilot4', 'Normal' => vector(0,1,0)}",
        "'LandOnObject', {'Point' => vector(0,1,0)}, 'WatchTarget', {}",
        "'BreakUp', {}, 'AntiTail', {}",
        "'Crash', {}",
        "'Leave', {}, 'AntiRocket', {}",
        "'Dock', {'Target' => 'pilot1'}, 'LandOnPort', {'Target' => 'pilot2'}",
        "'FlyIntoGate', {'Target' => 'pilot2'}, 'Bombing', {'Targets' => {'pilot5'}}",
        "'FlyPath', {}, 'AutoLanding', {}, 'Nonsense', {}, 'Stop', {}",
        Errands};
    // Weak references, since ships can vanish during a flight. An empty slot gets a new pilot of
    // the same name, so the orders' targets come back.
    std::vector<WeakReference<LiveObject>> pilots(8);
    int ended = 0;
    for (int round = 0; round < 3000; ++round) {
        const auto any = [](std::size_t count) { return static_cast<std::size_t>(RandomNumber()) % count; };
        const std::size_t i = any(pilots.size());
        auto* const ship = static_cast<Ship*>(pilots[i].Get());
        if (!ship) {
            pilots[i] =
                &AddPilot(("pilot" + std::to_string(i)).c_str(), At(300.0 * static_cast<double>(i), 0, 0));
            continue;
        }
        // Five numbers have a case of their own and the other three fall to default, so new orders
        // come most often.
        switch (any(8)) {
        case 0:
            ship->GetAI().OnHit();
            break;
        case 1:
            ship->SetSystemDamaged(AutopilotSystem, any(2) == 0);
            break;
        case 2:
            ship->GetAI().SaveTasks();
            ship->GetAI().LoadTasks();
            break;
        case 3:
            ship->GetShipRecord()->AIQueue.Add(ship->GetShipRecord()->AI);
            break;
        case 4:
            // A removal has a chance of 1 in 32 per round, roughly 90 in 3000 rounds. The check
            // for more than 20 at the end makes sure that this case has really been tried.
            if (any(4) == 0) {
                dmLocationObject* const record = ship->GetDescription();
                game.RemoveTask(ship);
                place.RemoveObject(record);
                ++ended;
            }
            break;
        default:
            Order(*ship, orders[any(std::size(orders))]);
        }
        FlyAt(20, 0.3);
        // Looks at all ships, not just the one that was disturbed, as others may follow it. A
        // length is not finite as soon as one component isn't, and the round tells where it began.
        for (const DynamicShip* one : AllCollection<DynamicShip>::Array)
            ASSERT_TRUE(std::isfinite(one->GetPosition().Length()) &&
                        std::isfinite(one->GetAngularVelocity().Length()))
                << round;
    }
    EXPECT_GT(ended, 20);
}
