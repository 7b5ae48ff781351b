#include "objects/game_scene.h"

#include "effects/screen_effect.h"
#include "universe/location.h"

GameScene::GameScene() = default;
GameScene::~GameScene() = default;
