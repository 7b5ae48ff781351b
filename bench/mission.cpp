#include "mission/mission.h"
#include "app/game_app.h"
#include "engine/script/vm.h"
#include "scriptapi/scenario_value.h"

#include <chrono>
#include <cstdio>

// What a frame costs with a thousand timeouts that wait and two hundred objects that are watched.

int main() {
    GameApp game;
    Mission mission(game);
    RegisterScenario(*game.vm, mission);
    game.vm->RunString("for (var i = 0; i < 1000; i = i + 1) scenario.createTimeout('x = 1;', 1000 + i, true);"
                       "for (var i = 0; i < 200; i = i + 1) scenario.watchObject('Somebody', 500, 'Near');");
    constexpr int frames = 2000;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < frames; ++i)
        mission.Update(0.016f);
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("%zu tasks: %.3f ms a frame\n", mission.tasks.GetCount(), time.count() / frames);
}
