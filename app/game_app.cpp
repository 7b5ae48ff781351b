/*
 * Builds the game object, opens the first menu and takes everything down again in a fixed order.
 * The constructor without arguments makes what needs no window; the one with a window runs it
 * first, then adds settings, input and screens. DeleteGame removes what belongs to a single game.
 * The destructor and ReturnToMainMenu share it, so whatever must outlast a game stays out of it.
 */
#include "app/game_app.h"

#include "app/loading_screen.h"
#include "app/screen_shot_maker.h"
#include "app/wide_screen.h"
#include "effects/environment_cube_map.h"
#include "effects/point_silhouettes.h"
#include "effects/screen_effect.h"
#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/gui/console.h"
#include "engine/gui/font.h"
#include "engine/render/effect.h"
#include "engine/render/model_cache.h"
#include "engine/render/scene_lights.h"
#include "engine/render/texture_loading.h"
#include "engine/script/native.h"
#include "engine/script/print.h"
#include "engine/script/stdlib.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_buffer.h"
#include "engine/sound/sound_pool.h"
#include "engine/sound/sound_system.h"
#include "game/end_game_screen.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "game/input/mouse_settings.h"
#include "game/net/session.h"
#include "interiors/interior_menu.h"
#include "interiors/subtitles.h"
#include "mainmenu/loading_indicator.h"
#include "mainmenu/menu.h"
#include "mission/scenario_music.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "platform/files.h"
#include "platform/system.h"
#include "player/on_board_computer.h"
#include "universe/hyperjump_tunnel.h"
#include "universe/sky.h"
#include "world/world.h"

namespace {

constexpr char Settings[] = "./tarn.ini";

// No ship waits for the disk when it first appears: a question, whatever the answer, keeps the file.
void ReadDescriptions() {
    std::string nothing;
    for (const FoundFile& folder : FindFiles("Models/*")) {
        const std::string path = "Models/" + folder.name + "/"; // as the world's types name them
        for (const FoundFile& file : FindFiles(path + "*.ini"))
            IniFindValue(path + file.name, "", "", nothing);
    }
}

// dofParams(farAngle, nearAngle, far, near)
N5cHandle ScriptDofParams(N5cList& arguments) {
    if (arguments.Length() != 4)
        throw N5cException("invalid parameter count for dofParams");
    const auto number = [&](std::uint32_t index) {
        return static_cast<float>(N5cHandle(arguments.At(index), true).GetNumber());
    };
    // The script names the angles first, and each distance is divided by its own angle:
    // dofParams(2, 4, 100, 20) hands over {50, 5, 100, 20}.
    ScreenEffect::SetDofParams({number(2) / number(0), number(3) / number(1), number(2), number(3)});
    return {};
}

// The graphics card's memory decides whether textures stay compressed.
void ChooseTextureOptions() {
    const std::uint32_t plain = TextureFileLevels | TextureQualityFull;
    // The shift divides by 1048576 before the comparison: 134217728 gives 128, which is below 200
    // and adds TextureKeepDXT, while 268435456 gives 256 and doesn't.
    SetThreadTextureOptions(DevGetVideoMemory() >> 20 < 200 ? plain | TextureKeepDXT : plain);
}

} // namespace

// The cast gives null both when there is no application and when the one there is of another type.
GameApp* GameApp::Get() { return dynamic_cast<GameApp*>(N5aApplication::Instance()); }

GameApp::GameApp() {
    settingsPath = Settings;
    RegisterScriptLibraries();
    actionBindings = std::make_unique<ActionBindings>();
    actionBindings->SetActionCallback(OnAction, this);
    soundPool = std::make_unique<SoundBuffersPoolManager>();
}

// Since the other constructor has finished by then, an exception that leaves this body runs the
// destructor, which must therefore cope with members that are still null.
GameApp::GameApp(Window& mainWindow)
    : GameApp() {
    window = &mainWindow;
    loadingIndicator = std::make_unique<LoadingIndicator>(settingsPath);
    loadingIndicator->StartTiming();

    music = std::make_unique<ScenarioMusic>(settingsPath, "Music", true);
    ReadDescriptions();

    SetEffectFolder("FX\\N5DI\\");
    ChooseTextureOptions();
    SetProgressiveMeshDetailFactor(1.5f);
    CreateBlendPass();
    endGameScreen = std::make_unique<EndGameScreenTask>(*this);
    wideScreen = std::make_unique<WideScreen>();
    subtitles = std::make_unique<Subtitles>(*soundPool);

    ReadSettings();
    LoadProfileSettings();

    inputSystem = std::make_unique<N5InputSystem>(mainWindow);
    inputSystem->SetMouseSensitivity(mouseSettings.sensitivity);
    inputSystem->SetEventCallback({OnInputEvent, this});
    // A borrowed pointer: the destructor takes it back before the input system goes.
    actionBindings->SetInputSystem(inputSystem.get());

    loadingScreen = std::make_unique<LoadingScreen>(*this);
    // Handing over the picture is the next tick's work, but an open message box holds that tick
    // up.
    SetMessageBoxListener([this] { HandOverSavePicture(); });
    OpenFirstMenu();
    loadingIndicator->StopTiming();
}

// Asks who plays, unless the last player's profile says that it needs no asking.
void GameApp::OpenFirstMenu() {
    int ignoreProfiles = 0;
    IniGetInt(ignoreProfiles, profile.GetSettingsPath(), "Settings", "IgnoreProfileMenu");
    menu = MakeMenu(*this, ignoreProfiles ? MenuMain : MenuProfiles);
    SelectActiveGuiSystem();
}

// What stands on others goes first: objects use all that there is in a game, and whatever is drawn uses the
// device.
GameApp::~GameApp() {
    requests.quit = true;
    loadingScreen.reset();

    playerShip = nullptr;
    innerObject = nullptr;
    WaitForModels(); // nothing goes while it is being loaded
    DeleteAllTasks();
    multiplayer.session.reset();
    multiplayer.manager.reset();
    DeleteGame();

    // Not before DeleteGame, which may still wait for saves and show a box; not left in place
    // either, as the listener holds this object's address.
    SetMessageBoxListener({}); // all is saved
    menu.reset();
    SelectActiveGuiSystem();
    hud.reset();
    font.reset();
    subtitles.reset();
    wideScreen.reset();
    endGameScreen.reset();
    loadingIndicator.reset();

    if (DevGetDevice()) {
        ReleaseAllEffects();
        DevRestoreGamma();
        ReleaseBlendPass();
    }
    actionBindings->SetInputSystem(nullptr);
    inputSystem.reset();
    music.reset();
}

// A start that failed half way ends here too, through ReturnToMainMenu, so many of these members
// may still be null. The HUD and the font stay for the next game.
void GameApp::DeleteGame() {
    if (!WaitForSaves()) // the pager goes with the game
        MessageBox(Localise("pager_not_saved"), "The Skyrnfall", MB_ICONWARNING);
    hudMenu.reset();
    world.reset();
    // Printing was given the console's bare address, so it is turned away before the console is
    // destroyed.
    if (console)
        SetPrintConsole(PrintMode::Nowhere); // scripts go on printing
    console.reset();
    pointSilhouettes.reset();
    scenario.reset();
    onBoardComputer.reset();
    screenEffect.reset();
    deepSpace.reset();
    sun.reset();
    flares.reset();
    phone.reset();
    exchange.reset();
    hyperjumpTunnel.reset();
    starSystem.reset();
    interiorMenu.reset();
    physicsSolver.reset();
    environmentMap.reset();
    screenShotMaker.reset();
    refusal.reset();
    // Comes last, after the world, the scenario and the star system, whose objects may still use
    // cached models.
    ModelCache::Destroy();
}

// Runs again after each game, because ReturnToMainMenu clears the virtual machine and the next
// game's scripts need these functions.
void GameApp::RegisterScriptLibraries() {
    RegisterStdlib(*vm);
    RegisterVectorsLibrary(*vm);
    RegisterLocalstr(*vm);
    RegisterNative("dofParams", ScriptDofParams);
}
