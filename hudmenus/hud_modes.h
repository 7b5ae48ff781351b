#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

// How much is shown of each side, from everything to nothing. The texts are for developers.
enum HudMode : int { DebugTexts = 0, Distances = 1, Names = 2, Frames = 3, Nothing = 4 };

class HudModes {
public:
    void Reset() { chosen.fill(Distances); }
    // To the next one of each, or the one before. Others may not see the texts for developers.
    void Change(int step, bool isDeveloper) {
        constexpr int count = Nothing + 1;
        for (int& mode : chosen) {
            mode = (mode + step + count) % count;
            if (mode == DebugTexts && !isDeveloper)
                mode = step > 0 ? Distances : Nothing;
        }
    }
    int Get(int side) const { // as dmLocationObject::Hostility
        const int mode = chosen[static_cast<std::size_t>(side)];
        return framesOnly ? std::max(mode, +Frames) : mode;
    }
    // The player's own instruments are named as long as he hasn't chosen to read less.
    bool NamesInstruments() const { return chosen.front() <= Distances; }

    bool framesOnly = false; // or less, as chosen

private:
    std::array<int, 3> chosen{Distances, Distances, Distances};
};
