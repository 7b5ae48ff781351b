/*
 * Makes a list of autopilot flights from the loaded world, picks those whose names match a regular
 * expression, and lets one Passenger fly them in turn within a single run of the game. Each flight
 * prints a line and has to come back without a fault. The settings are written before the game
 * starts, and the list is made after the first world is there, because it is read from that world.
 */
#include "tests/support/settings.h"
#include "tests/walk/passenger.h"
#include "world/location_system.h"

#include <regex>
#include <vector>

namespace {

// Wherever a player may want to go, from everywhere.
std::vector<Flight> ListFlights(unsigned round) {
    std::vector<Flight> flights;
    // Each goal gives 3 starts * 3 rates * 2 orders = 18 flights. The seed comes from the round
    // and the place in the list: the second flight of round 1 has 1001. It is set before the list
    // is thinned out below, so the thinning doesn't change it.
    const auto add = [&](const dmLocationSystem& system, const dmLocation& place, const std::string& goal) {
        for (const char* const start : {"orbit", "50 km", "5 km"})
            for (const int rate : {10, 60, 200})
                for (const int order : {Action::AutopilotFlyInto, Action::AutopilotFlyToObject})
                    flights.push_back({system.Name.CharPtr(), place.Name.CharPtr(), goal, start, rate, order,
                                       round * 1000 + static_cast<unsigned>(flights.size())});
    };
    for (const dmLocationSystem& system : Game().world->systems)
        for (const dmLocation& place : system.locations) {
            const auto* const planet = dynamic_cast<const dmPlanet*>(&place);
            // An empty goal stands for the ground itself.
            if (planet && (planet->Type == dmPlanet::Earth || planet->Type == dmPlanet::Small))
                add(system, place, "");
            for (std::uint32_t i = 0; i < place.GetObjectCount(); ++i)
                if (const dmLocationObject& goal = *place.GetObject(i);
                    goal.ShowInHud && goal.Hostility != Enemy && goal.Name != "PlayerShip")
                    add(system, place, goal.Name.CharPtr());
        }
    // Whoever is high up and has chosen nothing wants nothing.
    std::erase_if(flights, [](const Flight& flight) {
        // Of the 18 flights to the ground 6 are left: two starts, three rates and one order.
        return flight.goal.empty() && (flight.start == "orbit" || flight.order != Action::AutopilotFlyInto);
    });
    return flights;
}

} // namespace

// TARN_FLIGHTS takes others, by a regular expression: "." flies everywhere, which lasts for hours.
TEST(Flights, EndWellWhereverTheyLead) {
    const std::regex wanted(GetTestSetting(
        "TARN_FLIGHTS",
        "(Greenhouse, orbit, 10|Winter Gate, 5 km, 60|Old Mine, 50 km, 60|"
        "Free Port, 5 km, 60|Outer Shards Gate, orbit, 10) fps, key 3|Wreck, 5 km, 60 fps, key 2"));
    const unsigned rounds = GetTestSetting("TARN_ROUNDS", 1u);
    const Boxes boxes;
    LayOutGame();
    const std::string settings = "game/Settings.ini", profile = "game/Profiles/Pilot/Settings.ini";
    WriteProfileString(settings, "SETTINGS", "PlanetPlaneRTSize", "128"); // hardly anybody looks
    WriteProfileString(profile, "Graphics", "SupportDetail", "-512");
    for (const auto& [side, pixels] : {std::pair{"ScreenWidth", "320"}, {"ScreenHeight", "240"}})
        WriteProfileString(profile, "Video", side, pixels);
    const auto fly = [&](Player& player) {
        Passenger passenger(player);
        passenger.BeginIn({"Alba", "Terna"});
        for (unsigned round = 0; round < rounds; ++round)
            for (const Flight& flight : ListFlights(round)) {
                // The search isn't anchored, so a pattern may begin with the goal and leave out
                // the place before it and the seed at the end.
                if (!std::regex_search(flight.GetName(), wanted))
                    continue;
                const Arrival arrival = passenger.Fly(flight);
                std::printf("%s | %s | %.0f s | %.0f m | %s\n", flight.GetName().c_str(),
                            arrival.fault.empty() ? "good" : arrival.fault.c_str(), arrival.seconds,
                            arrival.away, arrival.state.c_str());
                // The line is out even if the game ends abruptly in a later flight.
                std::fflush(stdout);
                EXPECT_EQ(arrival.fault, "") << flight.GetName();
            }
    };
    EXPECT_EQ(PlayTarn(fly, {.again = true}), 0);
    EXPECT_EQ(boxes.said, "");
}
