#include "objects/game_scene.h"

#include "effects/screen_effect.h"
#include "objects/effects_around.h"
#include "universe/location.h"

GameScene::GameScene() { EffectScene::Set(MakeEffectScene(*this)); }
// Tasks go first: they may still ask for the scene.
GameScene::~GameScene() {
    DeleteAllTasks();
    EffectScene::Set(nullptr);
}
