#pragma once

#include "effects/effect_scene.h"

class RunningGame;

// The game as effects know it.
std::unique_ptr<EffectScene> MakeEffectScene(RunningGame& game);
