#include "objects/physics/body_frame.h"
#include "tests/ai/space.h"

// What each task does, at three speeds of the machine.

namespace {

struct Flight {
    const char* name;
    const char* tasks;
    double seconds;            // at most
    const char* events;        // what scripts have heard then
    TVector<double> end;       // where it must be, from where it began ...
    double tolerance;          // ... within so many metres; below 0 anywhere
    float speed;               // at most
    double height = 7'000'000; // of the start
};

class Flights : public PilotsSpace, public testing::WithParamInterface<int> {};

const char* const Path = "'FlyPath', {'Points' => {vector(0,7000000,4000), vector(3000,7000000,8000), "
                         "vector(0,7001000,12000)}, 'Radius' => 100}";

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
    {"exact", "'Fly', {'Point' => vector(0,7000000,2000)}", 90, "Fly ", {0, 0, 2000}, 45, 3},
    {"far",
     "'Fly', {'Point' => vector(0,7000000,200000), 'Radius' => 300}",
     200,
     "Fly ",
     {0, 0, 200000},
     320,
     3},
    {"path", Path, 200, "FlyPathPoint FlyPathPoint FlyPath ", {0, 1000, 12000}, 110, 3},
    {"stop", "'Stop', {}", 20, "Stop ", {}, -1, 1},
};

} // namespace

TEST_P(Flights, ArriveWhereTheyAreSent) {
    for (const Flight& flight : Table) {
        const TVector<double> start = At(0, 0, 0, flight.height);
        Ship& ship = AddPilot(flight.name, start, flight.tasks);
        TakeEvents();
        FlyAt(GetParam(), flight.seconds);
        EXPECT_EQ(TakeEvents(), flight.events) << flight.name;
        const double miss = (ship.GetPosition() - start - flight.end).Length();
        if (flight.tolerance >= 0)
            EXPECT_LT(miss, flight.tolerance) << flight.name;
        EXPECT_LT(ship.GetSpeed(), flight.speed) << flight.name;
        game.DeleteAllTasks();
    }
}

INSTANTIATE_TEST_SUITE_P(Frames, Flights, testing::Values(20, 60, 200));
