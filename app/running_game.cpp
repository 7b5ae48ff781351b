#include "game/running_game.h"

#include "engine/gui/font.h"
#include "game/end_game_screen.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "interiors/interior_menu.h"
#include "interiors/subtitles.h"
#include "mission/scenario_music.h"
#include "people/phone.h"
#include "player/effects_around.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"

// Only here all that a running game holds is known.

RunningGame* RunningGame::Get() { return dynamic_cast<RunningGame*>(N5aApplication::Instance()); }

RunningGame::RunningGame() { EffectScene::Set(MakeEffectScene(*this)); }

// Tasks go first: they may still ask for the scene.
RunningGame::~RunningGame() {
    DeleteAllTasks();
    EffectScene::Set(nullptr);
}

DynamicShip* RunningGame::GetPlayer() const { return playerShip; }
SilhouetteMarker* RunningGame::GetMarker() const { return hud.get(); }
