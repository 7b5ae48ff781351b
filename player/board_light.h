#pragma once

#include "engine/render/scene_lights.h"

// While it lives, the instruments shine on what is around them: by night nothing there is black.
class BoardLight {
public:
    BoardLight();
    ~BoardLight();
    BoardLight(const BoardLight&) = delete;
    BoardLight& operator=(const BoardLight&) = delete;

private:
    const SceneLights before = CurrentSceneLights();
};
