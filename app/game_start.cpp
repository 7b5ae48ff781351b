#include "app/end_game_screen.h"
#include "app/first_flight.h"
#include "app/game_app.h"
#include "app/input/action_bindings.h"
#include "app/input/input_system.h"
#include "app/loading_screen.h"
#include "app/screen_shot_maker.h"
#include "app/wide_screen.h"
#include "effects/environment_cube_map.h"
#include "effects/point_silhouettes.h"
#include "engine/core/string_table.h"
#include "engine/gui/script_console.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "hudmenus/hud.h"
#include "hudmenus/window_helpers.h"
#include "interiors/interior.h"
#include "interiors/subtitles.h"
#include "mainmenu/loading_indicator.h"
#include "mainmenu/menu.h"
#include "mission/scenario.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "universe/location.h"
#include "universe/sky.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/selection.h"
#include "world/world.h"

// From the menu into a running game: a new one, a saved one, or one of several players. Only the script that
// runs after the world's tells them apart.

namespace {

constexpr char WorldScript[] = "World.n5c";

void ForgetLastGame(GameApp& game) {
    if (game.endGameScreen)
        game.endGameScreen->Reset();
    if (game.wideScreen)
        game.wideScreen->HideAtOnce();
    if (game.subtitles)
        game.subtitles->Clear();
    SelectWorldObject(nullptr);
    game.pendingGate.clear();
    game.geoViewChanged = false;
    game.gameClock = 0;
    game.systemIndex = game.locationIndex = -1;
    game.SetPause(false);
}

// The picture behind the bar lives as long as the load.
class Loading {
public:
    explicit Loading(GameApp& game)
        : game(game)
        , picture(LoadTextureFile("Resources\\start_splash_00.tga")) {
        if (game.loadingIndicator)
            game.loadingIndicator->Setup(picture);
        NextStep();
    }
    ~Loading() {
        if (game.loadingScreen)
            game.loadingScreen->Suspend();
        if (game.loadingIndicator)
            game.loadingIndicator->Release();
        DevReleaseTexture(picture);
    }
    Loading(const Loading&) = delete;
    Loading& operator=(const Loading&) = delete;

    void NextStep() {
        if (game.loadingIndicator)
            game.loadingIndicator->NextStep();
        if (game.loadingScreen)
            game.loadingScreen->Resume(LoadingScreen::Progress);
    }

private:
    GameApp& game;
    IDirect3DTexture9* picture;
};

// Sounds wait for the first picture of the game.
void MakeHelpers(GameApp& game) {
    game.environmentMap = MakeEnvironmentCubeMap(256);
    game.screenShotMaker = std::make_unique<ScreenShotMaker>();
    game.requests.environmentMap = true;
    game.pointSilhouettes = MakePointSiluettes();
    game.physicsSolver = std::make_unique<ArcadeSolver>();
    if (N5sSystem::Get())
        N5sSystem::Get()->SetPaused(true);
    game.actionBindings->Load();
}

// For the screen as it is now: the last game may have had another one.
void MakeFont(GameApp& game) {
    const DeviceScope scope("Font");
    auto font = std::make_unique<N5fDropShadowFont>();
    font->Load({IsLargeScreen() ? "Fonts\\font_1080.fnt" : "Fonts\\font.fnt", "rb"});
    font->SetShadowColor(DevMakeColor(0, 0, 0, 255));
    game.font = std::move(font);
}

void MakeConsole(GameApp& game) {
    auto console = std::make_unique<NetScriptConsole>(*game.inputSystem, *game.font, *game.vm);
    console->backgroundColour = 0x88888888;
    console->closeKey = 41; // the one that opens it
    SetPrintConsole(PrintMode::Console, console.get());
    game.console = std::move(console);
}

void MakeWorld(GameApp& game) {
    game.world = std::make_unique<dmWorld>(*game.vm);
    game.scenario = MakeFirstFlight(game);
    game.world->Load(WorldScript, game.startScript);
}

void MakeSky(GameApp& game) {
    const dmLocationObject* player = game.world->FindObject(game.playerObjectName);
    const dmLocationSystem* system = player && player->location ? player->location->system : nullptr;
    const auto choose = [&](const N5String dmLocationSystem::*file, const char* usual) {
        return system && !(system->*file).IsEmpty() ? std::string(system->*file) : std::string(usual);
    };
    game.deepSpace = MakeDeepSpace(choose(&dmLocationSystem::StarsINIFile, DefaultDeepSpace));
    game.sun = MakeSun(choose(&dmLocationSystem::SunINIFile, DefaultSun));
    game.LoadStarFields();
}

void MakeHudOnce(GameApp& game) {
    if (!game.hud)
        game.hud = MakeHud(game);
    game.hud->Reset();
}

void ShowFirstPlace(GameApp& game) {
    game.requests.finishInteriorTransition = true;
    game.UpdateSunFlare();
    if (game.sun)
        game.sun->SetDirection(-game.sunDirection);
    game.EnterInteriorScene();
    if (game.inputSystem)
        game.inputSystem->ReadEvents(); // what was pressed while nobody listened
    game.playerShip->CenterCursor();
}

} // namespace

void GameApp::StartWorld() {
    ForgetLastGame(*this);
    menu.reset();
    SelectActiveGuiSystem();
    MakeFont(*this);
    Loading loading(*this);
    MakeHelpers(*this);
    MakeConsole(*this);
    loading.NextStep();

    MakeWorld(*this);
    loading.NextStep();
    if (!world->FindObject(playerObjectName)) {
        inGame = true;
        ReturnToMainMenu();
        menu = MakeMenu(*this, MenuMain, Localise("menu_game_without_ship"));
        SelectActiveGuiSystem();
        return;
    }
    MakeHudOnce(*this);
    MakeSky(*this);
    loading.NextStep();

    EnterLocation();
    loading.NextStep();
    playerShip->LoadSelection();
    ShowFirstPlace(*this);
    loading.NextStep();
    inGame = true;
}
