/*
 * Gives ships orders, many of them as script text, lets them fly and checks where they end, how
 * fast, how low they came or what events were heard. FlyAt runs the game at the frame rate of the
 * test's parameter until its time is up or the callback returns false. Many callbacks watch the
 * task count, which falls to zero when the orders are done, and the checks after the flight tell
 * arrival from a timeout.
 */
#include "ai/wing_member.h"
#include "objects/physics/body_frame.h"
#include "tests/ai/space.h"

// What each task does, at three speeds of the machine.

namespace {

struct Flight {
    const char* name;
    const char* tasks;
    double seconds;            // at most
    const char* events;        // what scripts have heard then
    // The row "into the air" starts at a height of 6,300,000 and aims at 6,003,000, so its y here
    // is -297,000.
    TVector<double> end;       // where it must be, from where it began ...
    double tolerance;          // ... within so many metres
    float speed;               // at most
    double height = 7'000'000; // of the start
};

class Flights : public PilotsSpace, public testing::WithParamInterface<int> {};

const char* const Path = "'FlyPath', {'Points' => {vector(0,7000000,4000), vector(3000,7000000,8000), "
                         "vector(0,7001000,12000)}, 'Radius' => 100}";

// The orders name points in world coordinates, so a changed start height needs a changed end as
// well. A path of three points is heard as two FlyPathPoint and a final FlyPath. Empty events, as
// for "hover", mean that nothing may be reported.
const Flight Table[] = {
    {"near",
     "'Fly', {'Point' => vector(500,7000000,3000), 'Radius' => 100}",
     60,
     "Fly ",
     {500, 0, 3000},
     110,
     3},
    {"behind",
     "'Fly', {'Point' => vector(0,7000000,-3000), 'Radius' => 100}",
     70,
     "Fly ",
     {0, 0, -3000},
     110,
     3},
    {"exact", "'Fly', {'Point' => vector(0,7000000,2000)}", 90, "Fly ", {0, 0, 2000}, 25, 3},
    {"far",
     "'Fly', {'Point' => vector(0,7000000,200000), 'Radius' => 300}",
     200,
     "Fly ",
     {0, 0, 200000},
     320,
     3},
    {"path", Path, 200, "FlyPathPoint FlyPathPoint FlyPath ", {0, 1000, 12000}, 110, 3},
    {"strict path",
     "'FlyPath', {'Points' => {vector(0,7000000,-2000), vector(0,7000000,2000), vector(3000,7000000,2000)}, "
     "'Strict' => 1}",
     120,
     "FlyPathPoint FlyPathPoint FlyPath ",
     {3000, 0, 2000},
     25,
     3},
    {"stop", "'Stop', {}", 20, "Stop ", {}, 1, 1},
    {"round the planet",
     "'Fly', {'Point' => vector(0,-6300000,0), 'Radius' => 500}",
     6000,
     "Fly ",
     {0, -12600000, 0},
     510,
     3,
     6'300'000},
    {"into the air",
     "'Fly', {'Point' => vector(0,6003000,20000), 'Radius' => 500}",
     1500,
     "Fly ",
     {0, -297000, 20000},
     3000,
     130,
     6'300'000},
    {"out of the air",
     "'Fly', {'Point' => vector(0,6300000,20000), 'Radius' => 500}",
     1500,
     "Fly ",
     {0, 297000, 20000},
     510,
     3,
     6'003'000},
    {"low",
     "'Fly', {'Point' => vector(0,6001500,20000), 'Radius' => 500}",
     600,
     "Fly ",
     {0, 0, 20000},
     3000,
     130,
     6'001'500},
    {"landing",
     "'LandOnObject', {'Point' => vector(0,1,0.001)}",
     600,
     "ShipLanded LandOnObject ",
     {0, -3000, 6000},
     300,
     1,
     6'003'000},
    {"hover", "'AutoLanding', {}", 120, "", {0, -270, 0}, 20, 3, 6'000'300},
};

} // namespace

TEST_P(Flights, ArriveWhereTheyAreSent) {
    for (const Flight& flight : Table) {
        const TVector<double> start = At(0, 0, 0, flight.height);
        Ship& ship = AddPilot(flight.name, start, flight.tasks);
        TakeEvents();
        FlyAt(GetParam(), flight.seconds, [&] { return ship.GetAI().GetTaskCount() > 0; });
        EXPECT_EQ(TakeEvents(), flight.events) << flight.name;
        const double miss = (ship.GetPosition() - start - flight.end).Length();
        EXPECT_LT(miss, flight.tolerance) << flight.name;
        EXPECT_LT(ship.GetSpeed(), flight.speed) << flight.name;
        // The rows share one game, so this ship must not be in the way of the next, which starts
        // above the same spot.
        game.DeleteAllTasks();
    }
}

// They begin each side exactly beside its end.
TEST_P(Flights, FlyRoundAllCornersOfASquare) {
    const TVector<double> corners[] = {At(0, 0, 3000), At(3000, 0, 3000), At(3000, 0, 0), At(0, 0, 0)};
    const std::string square = "vector(0,7000000,3000), vector(3000,7000000,3000), vector(3000,7000000,0), "
                               "vector(0,7000000,0)";
    Ship& ship = AddPilot("pilot", corners[3], "'FlyPath', {'Points' => {" + square + "," + square + "}}");
    TakeEvents();
    std::size_t passed = 0;
    FlyAt(GetParam(), 120, [&] {
        // Any event counts as one corner passed, and the index wraps: the fifth event finds passed
        // at 4 and is compared with corners[0] again.
        if (!TakeEvents().empty()) {
            EXPECT_LT((ship.GetPosition() - corners[passed++ % 4]).Length(), 200) << passed;
        }
        return ship.GetAI().GetTaskCount() > 0;
    });
    // Two rounds of four corners. Two events within one frame would count as one, so the corners
    // must be reached in different frames.
    EXPECT_EQ(passed, 8u);
}

TEST_P(Flights, GoOnAsFastAsTheyWereSaved) {
    Ship& ship = AddPilot("fast", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,4500), 'Radius' => 100}");
    dmShip& record = *ship.GetShipRecord();
    FlyAt(GetParam(), 8);
    const float speed = ship.GetSpeed();
    EXPECT_GT(speed, 1.2f * ship.GetEngine(FwdPlanetary).maximum) << "with its afterburner";
    ship.SaveState(record);
    game.DeleteAllTasks();
    Ship& loaded = AddShip(record);
    // About one frame at 20 a second and ten at 200: enough for the loaded ship to move, too short
    // to gain such a speed from rest.
    FlyAt(GetParam(), 0.05);
    EXPECT_NEAR(loaded.GetSpeed(), speed, speed / 10);
}

TEST_P(Flights, CrashIntoTheGround) {
    Ship& ship = AddPilot("wreck", At(0, 0, 0, Ground + 3000), "'Crash', {}");
    // Stops with the explosion, so the altitude checked below is that of the same moment and shows
    // that it happened near the ground.
    FlyAt(GetParam(), 60, [&] { return !ship.IsExploded(); });
    EXPECT_TRUE(ship.IsExploded());
    EXPECT_LT(ship.altitude, 50);
}

// Side by side, and one above the other.
TEST_P(Flights, LeadOutOfACrowd) {
    std::vector<Ship*> ships;
    for (const double place : {0, 25, 50, 75})
        ships.push_back(&AddPilot(std::to_string(place).c_str(), At(place, place / 3, 0), "'BreakUp', {}"));
    for (Ship* ship : ships)
        ship->GetEngine(FwdPlanetary).current = 100;
    const auto isBusy = [&] {
        return std::ranges::any_of(ships, [](Ship* ship) { return ship->GetAI().GetTaskCount() > 0; });
    };
    FlyAt(GetParam(), 60, isBusy);
    EXPECT_FALSE(isBusy());
}

// He has passed his target, and the ground is close.
TEST_P(Flights, TurnBackToATargetOnTheGround) {
    Ship& target = AddPilot("Target", At(0, 0, 0, Ground + 100));
    Ship& pilot = AddPilot("Pilot", At(0, 0, 3000, Ground + 400), "'DiscreteAttack', {'Target' => 'Target'}");
    pilot.GetEngine(FwdPlanetary).current = 200;
    const auto looksAway = [&] {
        const N5mVector way = (target.GetPosition() - pilot.GetPosition()).ToFloat();
        // The dot product of the nose with the unit vector to the target is a cosine, so less than
        // 0.93 means more than about 21 degrees off. At the start the target lies 3000 behind and
        // 300 below, which gives -0.995 for a nose along z.
        return ToWorld(pilot.GetOrientation(), {0, 0, 1}).DotWith(WithLength(way, 1)) < 0.93f;
    };
    FlyAt(GetParam(), 6, looksAway);
    EXPECT_FALSE(looksAway());
    EXPECT_GT(pilot.altitude, 200);
}

// Whatever they are told, and whoever shoots at them meanwhile. Some points lie in a hill.
TEST_P(Flights, NeverEndInTheHills) {
    RaiseHills(300);
    const auto pick = [](std::size_t count) { return static_cast<std::size_t>(RandomNumber()) % count; };
    const auto point = [] {
        const auto aside = [] { return std::to_string(12000 * RandomFraction() - 6000); };
        return "vector(" + aside() + "," + std::to_string(Ground + 400 + 2000 * RandomFraction()) + "," +
               aside() + ")";
    };
    std::vector<Ship*> ships;
    for (int i = 0; i < 12; ++i)
        ships.push_back(&AddPilot(std::to_string(i).c_str(), At(400 * i, 0, 300 * (i % 5), Ground + 1000)));
    double time = 0;
    FlyAt(GetParam(), 200, [&] {
        time += 1.0 / GetParam();
        for (Ship* ship : ships) {
            // The odds shrink with the frame rate, so a ship is hit once in 20 seconds on average
            // whatever the frame length: one chance in 400 per frame at 20 frames a second, one in
            // 4000 at 200.
            if (pick(static_cast<std::size_t>(20 * GetParam())) == 0)
                ship->GetAI().OnHit();
            // New orders come once in 40 seconds on average, or at once when at most one task is
            // left, as then only the AvoidCollision added below remains. A ship without tasks gets
            // its first orders this way.
            if (pick(static_cast<std::size_t>(40 * GetParam())) != 0 && ship->GetAI().GetTaskCount() > 1)
                continue;
            const std::string target = "{'Target' => '" + std::to_string(pick(ships.size())) + "'}";
            const std::string tasks[] = {"'Fly', {'Point' => " + point() + ", 'Radius' => 100}",
                                         "'FlyPath', {'Height' => 200, 'Points' => {" + point() + "," +
                                             point() + "}}",
                                         "'LandOnObject', {'Point' => " + point() + "}",
                                         "'DiscreteAttack', " + target,
                                         "'Follow', " + target,
                                         "'AutoLanding', {}",
                                         "'BreakUp', {}"};
            Order(*ship, tasks[pick(std::size(tasks))] + ", 'AvoidCollision', {}");
        }
        return std::ranges::none_of(ships, &Ship::IsExploded);
    });
    // The flight ends early with the first explosion, so the time flown tells whether everybody
    // survived; one second is left for rounding.
    EXPECT_GE(time, 199);
}

// One who was slow when he began to dodge dived on at full throttle.
TEST_P(Flights, EndDodgesBeforeTheGround) {
    Ship& ship = AddPilot("pilot", At(0, 0, 0, Ground + 240), "'Fly', {'Point' => vector(0,6000240,20000)}");
    ship.altitude = 240;
    FlyAt(GetParam(), 0.1);
    ship.GetAI().OnHit();
    EXPECT_EQ(ship.GetAI().GetTaskCount(), 2);
    // 0.8 radians are about 46 degrees nose down, so a speed of 200 loses some 143 metres a second
    // and would use up the 240 metres in under two seconds.
    ship.SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, 0.8f));
    ship.GetEngine(FwdPlanetary).current = 200;
    float lowest = ship.altitude;
    FlyAt(GetParam(), 6, [&] {
        lowest = std::min(lowest, ship.altitude);
        return true;
    });
    EXPECT_GT(lowest, 100);
}

// They flew into the ground there, or circled above the first one for ever. It lies right below them.
TEST_P(Flights, PassPointsInsideHillsAboveThem) {
    RaiseHills(1000);
    std::string points;
    // The points wind outwards, 9000 metres further and 0.3 radians on at each step: the first is
    // at x and z of 0, the second at about 2660 and 8598. Each ends with a comma because one more
    // point, high above the start, is appended to them.
    for (int i = 0; i < 8; ++i)
        points += N5String::Format("vector(%.0f,6000300,%.0f),", 9000 * i * std::sin(0.3 * i),
                                   9000 * i * std::cos(0.3 * i))
                      .CharPtr();
    for (const char* way : {"'Strict' => 0", "'Strict' => 1"}) {
        Ship& ship = AddPilot(way, At(0, 0, 0, Ground + 3000));
        Order(ship,
              "'FlyPath', {'Points' => {" + points + "vector(0,6009000,0)}, 'Radius' => 300," + way + "}");
        float lowest = ship.altitude = 3000;
        FlyAt(GetParam(), 900, [&] {
            lowest = std::min(lowest, ship.altitude);
            return ship.GetAI().GetTaskCount() > 0;
        });
        EXPECT_GT(lowest, 25) << way;
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0) << way;
        game.DeleteAllTasks();
    }
}

// One of them is right below: they dived into the ground there.
TEST_P(Flights, PassPointsOnTheGroundLow) {
    for (const double height : {0, 60}) {
        Ship& ship = AddPilot(("pilot" + std::to_string(height)).c_str(), At(0, 0, 0, Ground + 3000));
        const std::string y = std::to_string(Ground + height);
        Order(ship, "'FlyPath', {'Points' => {vector(0," + y + ",0), vector(0," + y + ",9000)}}");
        float lowest = ship.altitude = 3000;
        FlyAt(GetParam(), 300, [&] {
            lowest = std::min(lowest, ship.altitude);
            return ship.GetAI().GetTaskCount() > 0;
        });
        EXPECT_GT(lowest, 5) << height;
        // Without this bound a ship that passed high above both points would do as well.
        EXPECT_LT(lowest, 100) << height;
        EXPECT_LT(ship.altitude, 100) << height;
        EXPECT_EQ(ship.GetAI().GetTaskCount(), 0) << height;
        game.DeleteAllTasks();
    }
}

// Straight up, and with the nose half way there already.
TEST_P(Flights, RiseFromAnyPlaceOfAPlanet) {
    for (int i = 0; i < 30; ++i) {
        // The fixed z of 0.2 keeps up from being zero or parallel to the y axis, where the cross
        // product for side would have no direction. Cross(side, up) is a level unit vector, so
        // adding it to up gives a nose 45 degrees above the horizon.
        const N5mVector up = WithLength({RandomFraction() - 0.5f, RandomFraction() - 0.5f, 0.2f}, 1),
                        side = WithLength(Cross(up, {0, 1, 0}), 1),
                        nose = WithLength(up + Cross(side, up), 1);
        Ship& ship = AddPilot(std::to_string(i).c_str(), Widen(up) * (Ground + 300));
        ship.SetOrientation(N5mQuaternion()
                                .FromMatrix({Cross(Cross(nose, side), nose), Cross(nose, side), nose, {}})
                                .NormalizeInPlace());
        ship.GetEngine(FwdPlanetary).current = 240;
        EXPECT_TRUE(ship.GetAI().FlyToPoint(Widen(up) * (Ground + 300'000)));
        FlyAt(GetParam(), 5);
        EXPECT_GT(ship.altitude, 500) << i;
        game.DeleteAllTasks();
    }
}

TEST_P(Flights, LeadOutOfOnePlace) {
    std::vector<Ship*> ships;
    // With no distance between them, their positions give no direction in which to part.
    for (const char* name : {"a", "b", "c"})
        ships.push_back(&AddPilot(name, At(0, 0, 0), "'BreakUp', {}"));
    const auto isBusy = [&] {
        return std::ranges::any_of(ships, [](Ship* ship) { return ship->GetAI().GetTaskCount() > 0; });
    };
    FlyAt(GetParam(), 60, isBusy);
    EXPECT_FALSE(isBusy());
}

TEST_P(Flights, LandSoftlyOnRoofs) {
    // An endless floor 240 metres above Ground that is hit only from above, by a segment that
    // starts at or over it and ends below.
    struct Roof : Collidable {
        bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                         CollisionKinds kinds) override {
            constexpr double height = 6'000'240;
            if (!(kinds & CollidesAsObject) || start.y < height || end.y >= height)
                return false;
            hit.collidable = this;
            // A segment from 6,000,250 down to 6,000,230 is hit at 10 / 20, half its length. The
            // divisor can't be zero, as the start is not below the height and the end is.
            hit.point = start + (end - start) * ((start.y - height) / (start.y - end.y));
            hit.normal = {0, 1, 0};
            hit.surfaceVelocity = {};
            return true;
        }
    } roof;
    solver.AddCollidable(&roof);
    Ship& ship = AddPilot("lander", At(0, 0, 0, 6'000'450), "'AutoLanding', {}");
    float speed = 0;
    FlyAt(GetParam(), 60, [&] {
        // Keeps the last speed before the touch, since once the ship stands on something its speed
        // no longer tells how hard it came down.
        speed = ship.HasCollidable() ? speed : ship.GetSpeed();
        return !ship.HasCollidable();
    });
    EXPECT_EQ(ship.GetCollidable(), &roof);
    EXPECT_LT(speed, 20);
    // The ship goes first, as it still refers to the roof it stands on; then the solver must
    // forget the roof before this local object dies.
    game.DeleteAllTasks();
    solver.RemoveCollidable(&roof);
}

// It holds them as they slide along it, so slowly that they would never reach its end.
TEST_P(Flights, GetOffALedgeWhenLanding) {
    Ship& ship = AddPilot("lander", At(0, 0, 0, Ground + 200), "'AutoLanding', {'Action' => 'Land'}");
    constexpr float slide = 1; // metres per second
    bool leaves = false;
    TVector<double> place = ship.GetPosition();
    // Plays the ledge: each frame it moves the ship one step along x, 0.05 metres at 20 frames a
    // second, overrides its velocity and sets its EngineDown to zero, so that the pilot can't
    // sink. It returns false once the pilot pushes to the right.
    const auto hold = [&] {
        place.x += slide / GetParam();
        ship.SetPosition(place);
        ship.SetVelocity({slide, 0, 0});
        ship.GetEngine(EngineDown).current = 0;
        leaves = ship.GetEngine(EngineRight).current > 0;
        return !leaves;
    };
    FlyAt(GetParam(), 2, hold);
    EXPECT_EQ(ship.GetEngine(EngineUp).current, 0) << "it would never come to rest";
    FlyAt(GetParam(), 3, hold);
    EXPECT_TRUE(leaves);
    bool sinks = false;
    FlyAt(GetParam(), 8, [&] {
        // Read before hold, which sets this engine back to zero.
        sinks = ship.GetEngine(EngineDown).current > 0;
        hold();
        return !sinks;
    });
    EXPECT_TRUE(sinks) << "it may be free by now";
}

// From behind another ship, seen by it, and back on its way.
TEST_P(Flights, ReflexesTurnTheShipAndGiveItBack) {
    const char* const ahead = "'Fly', {'Point' => vector(0,7000000,90000)}";
    Ship& dodger = AddPilot("dodger", At(0, 0, 0), ahead);
    Ship& turner = AddPilot("turner", At(9000, 0, 0), ahead);
    FlyAt(GetParam(), 4);
    dodger.GetAI().AddTask("AntiRocket");
    turner.GetAI().AddTask("AntiTail");
    const double height = dodger.GetPosition().y;
    // turned is the z part of the nose: 1 while it points along the way ahead, -1 when it looks
    // straight back.
    float fastest = 0, turned = 1;
    FlyAt(GetParam(), 3.2, [&] {
        fastest = std::max(fastest, std::abs(dodger.GetAngularVelocity().z));
        turned = std::min(turned, ToWorld(turner.GetOrientation(), {0, 0, 1}).z);
        return true;
    });
    EXPECT_GT(fastest, 4);
    EXPECT_LT(fastest, 8) << "nobody would see it";
    EXPECT_GT(height - dodger.GetPosition().y, 15);
    EXPECT_GT(ToWorld(dodger.GetOrientation(), {0, 1, 0}).y, 0.9f) << "upright again";
    EXPECT_LT(turned, -0.9f);
    for (const Ship* ship : {&dodger, &turner}) {
        EXPECT_EQ(const_cast<Ship*>(ship)->GetAI().GetTaskCount(), 1);
        EXPECT_TRUE(ship->GetEngine(RollLeft).working);
    }
}

// The leader passes close by. Whoever only flew beside him would end on the ground.
TEST_P(Flights, WingsCatchUpPastAMoon) {
    constexpr double radius = 100'000;
    auto moon = std::make_unique<Moon>(radius, 1);
    moon->description = &place;
    game.starSystem = std::move(moon);
    // The leader passes 5000 above the surface, but the member starts at an x of 50,000: a course
    // parallel to the leader's would pass the centre at half the radius, deep inside the moon.
    AddPilot("Leader", {radius + 5000, 0, -300'000}, "'FlyPath', {'Points' => {vector(105000,0,9000000)}}");
    Ship& member = AddPilot("Member", {radius / 2, 0, -350'000},
                            "'WingMember', {'Leader' => 'Leader', 'Place' => vector(-45,0,0), 'Tag' => 1}");
    // Taken before the flight and read in each frame, so WingMember must stay the member's first
    // task throughout.
    const auto& task = static_cast<const WingMember&>(*member.GetAI().GetTask(0));
    double lowest = 1e9;
    FlyAt(GetParam(), 600, [&] {
        lowest = std::min(lowest, member.GetPosition().Length());
        return !task.IsInPlace();
    });
    EXPECT_GT(lowest, radius);
    EXPECT_TRUE(task.IsInPlace());
}

// It leaves a tenth of its speed.
TEST_P(Flights, WithABrokenEngineDontTakeMinutes) {
    Ship& ship =
        AddPilot("pilot", At(0, 0, 0), "'Fly', {'Point' => vector(0,7000000,15000), 'Radius' => 100}");
    ship.GetShipRecord()->RelaxedNoFuel = true;
    ship.SetSystemDamaged(PlanetaryEngines, true);
    // To come within 100 metres of a point 15,000 away in 90 seconds takes an average of about 166
    // metres a second. The distance is checked afterwards, as a timeout ends the flight too.
    FlyAt(GetParam(), 90, [&] { return ship.GetAI().GetTaskCount() > 0; });
    EXPECT_LT((ship.GetPosition() - At(0, 0, 15000)).Length(), 110);
}

INSTANTIATE_TEST_SUITE_P(Frames, Flights, testing::Values(20, 60, 200));
