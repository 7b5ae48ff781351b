#pragma once

#include "effects/emblems.h"

class GameScene;

// What is painted in one place of a hull: a picture, or several side by side.
struct EmblemPictures {
    std::vector<std::string> files, bumps;
    std::vector<float> widths;
};
// On the main thread.
void WearEmblem(GameScene& game, Emblems& emblems, Emblems::Row row, int place, float part,
                const EmblemPictures& pictures);
