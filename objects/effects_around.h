#pragma once

#include "effects/effect_scene.h"

class GameScene;

// The game as effects know it.
std::unique_ptr<EffectScene> MakeEffectScene(GameScene& game);
