/*
 * Builds a world with 200 named objects, lets scripts give a mission its work, and times the
 * mission's updates after each script. The scripts reach the mission through the scenario that is
 * registered with the script engine, so that comes before any of them runs. All three use the same
 * mission and nothing is cleared in between, so a later figure also holds what is left of the
 * earlier work.
 */
#include "mission/mission.h"
#include "app/game_app.h"
#include "engine/script/vm.h"
#include "objects/location.h"
#include "scriptapi/scenario_value.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/world.h"

#include <chrono>
#include <cstdio>

// What a frame costs with a thousand timeouts that wait, two hundred objects that are watched and are not
// there yet, and two hundred that move along splines.

namespace {

// A location without size that serves as the star system. It keeps only a reference to its
// description, which must outlive it.
struct Place : TarnLocation {
    explicit Place(dmLocation& description)
        : description(description) {}
    dmLocation* GetDescription() const override { return &description; }
    float Radius() const override { return 0; }
    float SurfaceDistance(const TVector<double>& position, Collidable**) override {
        // With a radius of 0 the surface is the origin itself: position (0, 3, 4) is 5 away.
        return static_cast<float>(position.Length());
    }
    dmLocation& description;
};

double Measure(Mission& mission) {
    // At 0.016 a step, 2000 updates move the mission's time on by 32.
    constexpr int frames = 2000;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < frames; ++i)
        mission.Update(0.016f);
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    return time.count() / frames;
}

} // namespace

int main() {
    GameApp game;
    game.world = std::make_unique<dmWorld>(*game.vm);
    dmLocationSystem& system = game.world->systems.Add(std::make_unique<dmLocationSystem>(game.world.get()));
    dmLocation& field = system.locations.Add(std::make_unique<dmAsteroid>());
    field.world = game.world.get();
    for (int i = 0; i < 200; ++i) {
        auto thing = std::make_unique<dmLocationObject>();
        // The scripts put together the same names, from Thing 0 to Thing 199, to find these
        // objects.
        thing->Name = N5String::Format("Thing %d", i);
        field.AddObject(std::move(thing));
    }
    Mission mission(game);
    RegisterScenario(*game.vm, mission);
    game.starSystem = std::make_unique<Place>(field);
    constexpr const char* scripts[] = {
        "for (var i = 0; i < 1000; i = i + 1) scenario.createTimeout('x = 1;', 1000 + i, true);",
        "for (var i = 0; i < 200; i = i + 1) scenario.watchObject('Thing ' + i, 500, 'Near');",
        "way = spline('cardinal', 'vector', 1, {0, vector(0, 0, 0)}, {9, vector(0, 0, 500)}, {18, vector(0, "
        "50, 0)},"
        "             {30, vector(0, 0, 0)});"
        "for (var i = 0; i < 200; i = i + 1) scenario.findObject('Thing ' + i).move(vector(9000, i, 0), "
        "way);",
    };
    for (const char* script : scripts) {
        game.vm->RunString(script);
        std::printf("%zu tasks: %.3f ms a frame\n", mission.tasks.GetCount(), Measure(mission));
    }
}
