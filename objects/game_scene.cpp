/*
 * Refreshes the scene's light from the star system, if there is one, and defines construction and
 * destruction where the owned types are complete.
 */
#include "objects/game_scene.h"

#include "effects/flares.h"
#include "effects/point_silhouettes.h"
#include "effects/screen_effect.h"
#include "engine/sound/sound_pool.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "objects/scenario.h"
#include "world/world.h"

GameScene::GameScene() = default;
GameScene::~GameScene() = default;

void GameScene::UpdateLight() {
    if (starSystem)
        light.ShineOn(*starSystem);
}
