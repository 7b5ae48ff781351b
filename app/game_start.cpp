#include "app/game_start.h"

#include "app/game_app.h"
#include "app/loading_screen.h"
#include "app/net/game_session.h"
#include "app/place_saving.h"
#include "app/screen_shot_maker.h"
#include "app/unseen_surroundings.h"
#include "app/wide_screen.h"
#include "effects/environment_cube_map.h"
#include "effects/point_silhouettes.h"
#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/gui/script_console.h"
#include "engine/render/device.h"
#include "engine/script/print.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/end_game_screen.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "game/net/session.h"
#include "interiors/interior_menu.h"
#include "interiors/subtitles.h"
#include "mainmenu/loading_indicator.h"
#include "mainmenu/menu.h"
#include "mainmenu/save_list.h"
#include "mission/live_objects.h"
#include "mission/running_scenario.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "people/phone.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/system.h"
#include "player/ship_tarn.h"
#include "scriptapi/scenario_value.h"
#include "ships/ship_docking.h"
#include "universe/hyperjump_tunnel.h"
#include "windows/menu_kit.h"
#include "world/location_system.h"
#include "world/read_values.h"
#include "world/selection.h"
#include "world/ship_info.h"
#include "world/world.h"

#include <mutex>
#include <vector>

// From the menu into a running game: a new one, a saved one, or one of several players. Only the script that
// runs after the world's tells them apart. Each step finds what those before it have made, and meanwhile the
// loading screen draws from a thread of its own.

namespace {

StartListener startListener;

struct Start {
    GameApp& game;
    std::string failure{}; // why there will be no game
};

void ForgetLastGame(Start& start) {
    GameApp& game = start.game;
    if (game.endGameScreen)
        game.endGameScreen->Reset();
    if (game.wideScreen)
        game.wideScreen->HideAtOnce();
    if (game.subtitles)
        game.subtitles->Clear();
    SelectWorldObject(nullptr);
    game.requests.gate.clear();
    game.requests.afterFilm.clear();
    game.groundView.changed = false;
    game.light.skyTurn = 0;
    game.framesToSkip = 0;
    game.requests.showMissionTasks = false;
    game.systemIndex = game.locationIndex = -1;
    game.SetPause(false);
    if (N5sSystem::Get())
        N5sSystem::Get()->SetPaused(true); // until the first picture
}

// ---- What every game needs

void ShowLoadingScreen(Start& start) {
    start.game.loadingScreen->ShowProgress();
    KeepMemoryReady(384); // almost all that a game takes
}

void MakePictureTargets(Start& start) {
    GameApp& game = start.game;
    game.environmentMap = MakeEnvironmentCubeMap(256);
    game.screenShotMaker = std::make_unique<ScreenShotMaker>();
    game.pointSilhouettes = MakePointSiluettes();
}

// For the screen as it is now: the last game may have had another one.
void MakeFont(GameApp& game) {
    if (game.subtitles)
        game.subtitles->FitToScreen();
    const DeviceScope scope("Font");
    auto font = std::make_unique<N5fDropShadowFont>();
    LoadMenuFont(*font, "font");
    font->SetShadowColor(DevMakeColor(0, 0, 0, 255));
    font->SurroundWithShadow();
    game.font = std::move(font);
}

// The menu has asked for a session, or the settings always want one.
void ChooseSession(Start& start) {
    GameApp& game = start.game;
    int always = 0;
    IniGetInt(always, game.settingsPath, "Multiplayer", "Multiplayer");
    if (always && game.multiplayer.mode == MultiplayerState::NoSession) {
        constexpr int network = 1; // the provider's index
        game.multiplayer.mode = MultiplayerState::HostSession;
        game.multiplayer.serviceProvider = network;
        game.multiplayer.playerName = game.playerObjectName;
    }
    if (game.multiplayer.mode != MultiplayerState::NoSession && !game.multiplayer.session)
        game.MakeSession();
}

void MakeConsole(GameApp& game) {
    NetScriptConsole::Sender sender;
    if (game.multiplayer.session)
        sender = [&game](std::span<const BYTE> line) { game.multiplayer.session->SendUserData(line); };
    auto console = std::make_unique<NetScriptConsole>(*game.inputSystem, *game.font, *game.vm, sender);
    console->backgroundColour = 0x88888888;
    console->closeKey = 41; // the one that opens it
    console->playerName = game.multiplayer.playerName;
    SetPrintConsole(PrintMode::Console, console.get());
    game.console = std::move(console);
}

void PrepareControls(Start& start) {
    GameApp& game = start.game;
    game.actionBindings->Load();
    MakeFont(game);
    MakeConsole(game);
    game.physicsSolver = std::make_unique<ArcadeSolver>();
}

void OpenSession(Start& start) {
    GameApp& game = start.game;
    if (game.multiplayer.mode == MultiplayerState::NoSession)
        return;
    if (const std::string wrong = OpenGameSession(game); !wrong.empty())
        game.multiplayer.menuMessage = start.failure = Localise(wrong);
}

// ---- The world

// While a world is read its scripts may complain many times. The player reads all of it at once, and nothing
// when there is better to say.
class Complaints {
public:
    Complaints()
        : before(SetMessageBoxHook([this](const std::string& text, const std::string&, std::uint32_t) {
            constexpr std::size_t most = 8; // that a box has room for: the log has the others
            const std::lock_guard guard(lock);
            if (texts.size() < most && std::ranges::find(texts, text) == texts.end())
                texts.push_back(text);
            return int(IDOK);
        })) {}
    ~Complaints() {
        SetMessageBoxHook(before);
        if (const std::string all = TakeBehind(""); !all.empty())
            MessageBox(all, "Error", MB_ICONERROR);
    }
    Complaints(const Complaints&) = delete;
    Complaints& operator=(const Complaints&) = delete;

    std::string TakeBehind(std::string all) {
        for (const std::string& text : std::exchange(texts, {}))
            all += (all.empty() ? "" : "\n\n") + text;
        return all;
    }

private:
    std::mutex lock;
    std::vector<std::string> texts;
    MessageBoxHook before;
};

void BeginMission(GameApp& game) {
    game.exchange = std::make_unique<ATS>();
    auto scenario = std::make_unique<RunningScenario>(game);
    Mission& mission = scenario->mission;
    RegisterScenario(*game.vm, mission);
    game.scenario = std::move(scenario);
    game.phone = std::make_unique<PlayerClient>(game, *mission.characters);
    game.exchange->AddClient(*game.phone);
}

void ReadWorld(Start& start) {
    GameApp& game = start.game;
    const std::string& script = game.requests.startScript;
    if (!script.empty() && FileExists(script))
        start.failure = FindObstacle(script, nullptr);
    if (!start.failure.empty())
        return;
    game.world = std::make_unique<dmWorld>(*game.vm);
    BeginMission(game);
    Complaints complaints;
    game.world->Load("World.n5c", script);
    if (const dmLocationObject* ship = game.world->FindObject(game.playerObjectName); !ship)
        start.failure = Localise("menu_game_without_ship");
    else if (!dynamic_cast<const dmShipInfo*>(ship->typeRecord)) // nobody could fly it
        start.failure = FillIn(Localise("menu_game_without_type"), std::string(ship->Model));
    if (!start.failure.empty()) // whoever writes a mission wants to know the line
        start.failure = complaints.TakeBehind(start.failure);
}

void MakeDisplay(Start& start) {
    GameApp& game = start.game;
    if (!game.hud)
        game.hud = MakeHud(game);
    game.hud->Reset();
    game.interiorMenu = std::make_unique<InteriorMenu>(game);
    game.hudMenu = MakeHudMenu(game);
}

void MakeTunnel(Start& start) {
    start.game.hyperjumpTunnel = MakeTubeEffect(start.game.settingsPath, start.game.screenEffect);
}

void MakePlace(Start& start) {
    SpreadPlayers(start.game);
    start.game.LoadStarFields();
    start.game.EnterLocation({});
    if (start.game.multiplayer.IsFurtherMonitor() && !WaitForFollowedShip(start.game))
        start.game.multiplayer.menuMessage = start.failure =
            Localise("menu_multiplayer_error_cannot_connect");
}

// The rest follows with the first picture.
void PrepareDriver(Start& start) { DrawListedUnseen(start.game); }

// ---- What a saved game was in the middle of

void ReturnToFilm(GameApp& game) {
    const N5cHandle film = FindMember(game.vm->GetGlobalTable(), "FilmName");
    if (!film)
        return;
    game.playerShip->SetViewMode(ShipTarn::CockpitView);
    game.vm->RunFile(film.GetString());
}

void ShowFirstPlace(Start& start) {
    GameApp& game = start.game;
    game.playerShip->LoadSelection();
    RestorePlace(game);
    game.vm->RunString("var blur = 1;");
    ReturnToFilm(game);
    game.requests.finishInteriorTransition = true; // in the next frame, which ends the loading screen
    game.EnterInteriorScene();
    game.playerShip->GetDocking().Load();
    game.playerShip->GetDocking().Step(0); // who was in a dock rests there from the first moment
}

// ---- The list. The loading bar counts the marked ones.

constexpr struct {
    const char* name;
    void (*run)(Start&);
    bool isMilestone = false;
} Steps[] = {
    // clang-format off
    {"forget the last game", ForgetLastGame},
    {"loading screen", ShowLoadingScreen},
    {"picture targets", MakePictureTargets},
    {"way to others", ChooseSession},
    {"controls", PrepareControls, true},
    {"session", OpenSession}, // says in the console whom it finds
    {"world and mission", ReadWorld, true},
    {"display", MakeDisplay, true},
    {"tunnel between stars", MakeTunnel},
    {"place and ship", MakePlace, true},
    {"code of the graphics driver", PrepareDriver},
    {"first picture", ShowFirstPlace},
    // clang-format on
};

void Take(Start& start) {
    for (const auto& step : Steps) {
        const double before = ClockSeconds();
        step.run(start);
        if (step.isMilestone)
            start.game.loadingIndicator->NextStep();
        if (startListener)
            startListener(step.name, ClockSeconds() - before);
        if (!start.failure.empty())
            return;
    }
}

} // namespace

void SetStartListener(StartListener listener) { startListener = std::move(listener); }

void GameApp::StartWorld() {
    ReturnToMainMenu(); // when the last game was still to end
    menu.reset();
    inputSystem->Acquire(); // the mouse may be out on the desktop
    SelectActiveGuiSystem();
    Start start{*this};
    Take(start);
    inGame = true;
    requests.refusedGame = start.failure.empty() ? "" : ReadWholeFile(requests.startScript).value_or("");
    if (start.failure.empty())
        return; // the loading screen stays until the place can be seen
    loadingScreen->Suspend();
    loadingIndicator->Release();
    const bool isToldByMenu = !multiplayer.menuMessage.empty();
    ReturnToMainMenu();
    if (!isToldByMenu)
        MessageBox(start.failure, "The Skyrnfall", MB_ICONWARNING);
}
