#pragma once

#include "engine/render/scene.h"
#include "player/radar_ball.h"

#include <optional>

// The ball of the radar in a picture of its own, over the scene.
class Radar {
public:
    Radar();

    // Its middle; parts of the screen's width and height.
    void Draw(const ShipTarn& ship, float x, float y, float width) const;

private:
    N5tScene scene;
    std::optional<RadarBall> ball; // none without a model
};
