#pragma once

#include "tests/anything/scenes.h"
#include "tests/support/settings.h"

#include <iostream>

// Plays one scene after the other, each in a fresh folder and with small pictures. There is one round unless
// somebody has more time: TARN_ROUNDS=60 plays sixty, TARN_SEED=7 begins with round 7.
template <class Play>
void PlayRounds(const Play& play, int usualFirst = 0) {
    const int first = GetTestSetting("TARN_SEED", usualFirst), rounds = GetTestSetting("TARN_ROUNDS", 1);
    for (int round = first; round < first + rounds; ++round) {
        const Scene& scene = Scenes[std::size_t(round) % std::size(Scenes)];
        const std::string name = "TARN_SEED=" + std::to_string(round) + ", " + scene.name;
        SCOPED_TRACE(name);
        std::cout << name << std::endl; // a crash would say nothing
        LayOutGame();
        for (const auto& [side, pixels] : {std::pair{"ScreenWidth", "640"}, {"ScreenHeight", "480"}})
            WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", side, pixels);
        play(round, scene);
    }
}
