/*
 * Opens, serves and ends a multiplayer session. MakeSession must come first, since OpenGameSession
 * uses the session and its manager unchecked. A host opens his session and then joins it through a
 * client like everybody else; the type that the session announces decides whether the players
 * share a world or a further monitor follows the host's ship. What arrives goes as tasks to the
 * manager. ServeGameSession sends and receives during the game, while WaitForHost polls during
 * loading.
 */
#include "app/net/game_session.h"

#include "app/game_app.h"
#include "app/net/net_manager.h"
#include "app/net/view_state.h"
#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/script/print.h"
#include "engine/script/vm.h"
#include "game/net/session.h"
#include "mission/live_objects.h"
#include "objects/scenario.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/threads.h"
#include "world/location_system.h"
#include "world/player_ship_script.h"
#include "world/world.h"

#include <algorithm>
#include <functional>
#include <numbers>

namespace {

// Copies of the game know each other by it.
constexpr GUID Application = {0x5AD3F1C8, 0x4E0B9A27, 0xB1764D93, 0x0C6E82F5};

constexpr double SearchTime = 7, AnswerTime = 10; // seconds
constexpr double LoadingTime = 60;                // of a host who has only just begun himself
constexpr char CannotConnect[] = "menu_multiplayer_error_cannot_connect";

// MakeSession puts a TarnNetManager there, which makes the cast right. The manager must exist.
TarnNetManager& Manager(const GameApp& game) {
    return static_cast<TarnNetManager&>(*game.multiplayer.manager);
}

bool IsForTheHostToSay(std::span<const BYTE> data) {
    // The first four bytes tell the kind. Shorter data counts as kind 0 and is not read beyond its
    // end.
    const DWORD kind = data.size() >= 4 ? NumberAt(data, 0) : 0;
    return kind == N5nSession::PeerLeft || kind == ViewStateMessage || kind == WorldTime::Kind;
}

// The callback keeps a reference to the manager, which must therefore outlive the session.
// Messages that are the host's to send are dropped when they come from another player, and other
// events are ignored.
N5nTransportCallback QueueFor(TarnNetManager& manager) {
    return [&manager](N5nEvent event, const N5nEventData& data) {
        if (event == N5nEvent::SessionEnded)
            manager.Add({N5nTask::SessionEnd, std::span<const BYTE>()});
        else if (event == N5nEvent::Received && (data.fromHost || !IsForTheHostToSay(data.data)))
            manager.Add({N5nTask::UserData, data.data});
    };
}

// Whoever stands still meanwhile, on a busy machine, gets more time.
bool WaitUntil(const std::function<bool()>& condition, double seconds) {
    constexpr double longestPause = 0.02; // seconds
    for (double waited = 0; waited < seconds;) {
        const double asked = ClockSeconds();
        if (condition())
            return true;
        const double answered = ClockSeconds();
        SleepMilliseconds(5);
        // The condition's own time counts in full, the pause only up to 0.02 seconds. If the
        // condition takes 0.1 seconds and the machine then hangs for 3, only 0.12 are counted.
        waited += answered - asked + std::min(ClockSeconds() - answered, longestPause);
    }
    return false;
}

// Host and client read the same entry, which is how a host finds the session he has just opened.
std::string ReadSessionName(const GameApp& game) {
    return IniGetText(game.settingsPath, "Multiplayer", "Session", "Skyrnfall");
}

bool HostSession(GameApp& game) {
    N5nServer& server = *game.multiplayer.session->GetServer();
    server.Create();
    server.EnumServiceProviders();
    for (DWORD i = 0; i < server.GetServiceProviderCount(); ++i) {
        std::string name;
        server.GetServiceProviderName(i, name);
        PrintText(N5String::Format("Server: %s", name.c_str()));
    }
    IniGetInt(game.multiplayer.type, game.settingsPath, "Multiplayer", "MultiplayerType");
    // The type goes out with the session as the bytes of a DWORD. JoinSession reads it back with
    // NumberAt, so the two must keep the same form.
    return SUCCEEDED(server.Host(ReadSessionName(game), DWORD(game.multiplayer.serviceProvider),
                                 NumberBytes(DWORD(game.multiplayer.type))));
}

// The host's own player joins like all others, but never somebody else's session of the same name.
bool JoinSession(GameApp& game) {
    N5nClient& client = *game.multiplayer.session->GetClient();
    if (FAILED(client.Create()) || FAILED(client.EnumHosts("", DWORD(game.multiplayer.serviceProvider))))
        return false;
    const N5nServer* const own = game.multiplayer.session->GetServer();
    const std::string wanted = ReadSessionName(game);
    // Outlives the single calls of connect, which goes through the list again and again. With two
    // hosts printed, only index 2 is new.
    DWORD printed = 0;
    const auto connect = [&] {
        for (DWORD i = 0; i < client.GetFoundHostCount(); ++i) {
            std::string name;
            std::vector<BYTE> type;
            client.GetFoundHostName(i, name, &type);
            if (i == printed) {
                PrintText(N5String::Format("Client: %s", name.c_str()));
                ++printed;
            }
            // Passes over other names and hosts without a full type. Whoever has a server of his
            // own also passes over all but that one.
            if (!IsSameWord(name, wanted) || type.size() < 4 ||
                (own && !client.IsFoundHost(i, own->GetInstance())))
                continue;
            // The host's type replaces the local one, and any number but MultiMonitor is taken as
            // a shared world.
            game.multiplayer.type = NumberAt(type, 0) == MultiplayerState::MultiMonitor
                                        ? MultiplayerState::MultiMonitor
                                        : MultiplayerState::SharedWorld;
            // A failed attempt returns false, so WaitUntil tries again until the search time is
            // over.
            return SUCCEEDED(client.Connect(i));
        }
        return false;
    };
    // Connecting is not enough: the session must also have given a peer index, 0 or higher. Search
    // and answer have their own limits, 7 and 10 seconds, so a join may take 17 by WaitUntil's
    // count.
    return WaitUntil(connect, SearchTime) &&
           WaitUntil([&] { return game.multiplayer.session->GetPeerIndex() >= 0; }, AnswerTime);
}

// For something that the host's game tells, as soon as it runs.
bool WaitForHost(GameApp& game, const std::function<bool()>& isTold) {
    const auto isOver = [&] {
        // Polls before each look, because the frames that would otherwise do it don't run during
        // the wait. An ended session stops the wait at once but still counts as a failure.
        game.multiplayer.manager->Poll();
        return Manager(game).hasEnded || isTold();
    };
    return WaitUntil(isOver, LoadingTime) && !Manager(game).hasEnded;
}

// A further monitor begins where the host's ship is.
bool BeginAtHost(GameApp& game) {
    // A negative index means that the host has not yet told where he is.
    if (!WaitForHost(game, [&] { return game.systemIndex >= 0; }))
        return false;
    // A world just for looking up the place. The place points into it, so the script must be made
    // before this function returns.
    dmWorld world(*game.vm);
    world.Load("World.n5c");
    const dmLocation* const place = FindPlace(world, game.systemIndex, game.locationIndex);
    if (!place)
        return false;
    CreateFolder(".\\SavedGames");
    game.requests.startScript = ".\\SavedGames\\Multimonotor.n5c";
    return WriteWholeFile(game.requests.startScript, MakePlayerShipScript(*place));
}

// How the monitor stands beside the host's, in degrees about three axes.
N5mMatrix ReadMonitorTurn(const std::string& settings) {
    // A missing entry leaves 0, which is no turn about that axis; 90 degrees become about 1.57
    // radians.
    const auto read = [&](const char* key) {
        float degrees = 0;
        IniGetFloat(degrees, settings, "Multiplayer", key);
        return degrees * std::numbers::pi_v<float> / 180;
    };
    const N5mMatrix turn = N5mMatrix().RotationX(read("MultimonitorRotationX")) *
                           N5mMatrix().RotationY(read("MultimonitorRotationY")) *
                           N5mMatrix().RotationZ(read("MultimonitorRotationZ"));
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, turn);
}

} // namespace

void GameApp::MakeSession() {
    DeleteSession();
    multiplayer.session = std::make_unique<N5nSession>(Application, &multiplayer.playerNumber);
    multiplayer.manager = std::make_unique<TarnNetManager>(*this);
    // The session gets a bare pointer; the game stays the manager's owner.
    multiplayer.session->SetTaskManager(multiplayer.manager.get());
}

// The manager's ships still speak to the session when they go.
void GameApp::DeleteSession() {
    if (multiplayer.session)
        multiplayer.session->Close();
    // The session goes before the manager, since it and its callback still refer to that one.
    multiplayer.session.reset();
    multiplayer.manager.reset();
    multiplayer.type = MultiplayerState::SharedWorld;
}

// Returns an empty text on success, else the name of the error text. Closing first lets a new
// attempt begin without the last one's connection.
std::string OpenGameSession(GameApp& game) {
    game.multiplayer.session->Close();
    const bool hosts = game.multiplayer.mode == MultiplayerState::HostSession;
    const N5nTransportCallback owner = QueueFor(Manager(game));
    // The order matters: the session is started, a host opens his server, and only then does the
    // client search, which would otherwise not find it.
    if (FAILED(hosts ? game.multiplayer.session->Host(owner) : game.multiplayer.session->Join(owner)) ||
        (hosts && !HostSession(game)) || !JoinSession(game))
        return CannotConnect;
    // The first monitor of a group takes neither branch and keeps the start script that was
    // already requested.
    if (game.multiplayer.type != MultiplayerState::MultiMonitor)
        game.requests.startScript = "Missions\\Saves\\Deathmatch.n5c";
    else if (game.multiplayer.IsFurtherMonitor() && !BeginAtHost(game))
        return CannotConnect;
    game.camera.monitorMatrix = ReadMonitorTurn(game.settingsPath);
    // Read only after JoinSession has succeeded, so the number is 0 or higher. Scripts see it as a
    // global.
    game.multiplayer.playerNumber = game.multiplayer.session->GetPeerIndex();
    const N5cHandle globals = game.vm->GetGlobalTable();
    globals.Member("mpPlayerNumber").Set(game.multiplayer.playerNumber);
    globals.Member("mpPlayerName").Set(game.multiplayer.playerName.c_str());
    return "";
}

void SpreadPlayers(GameApp& game) {
    constexpr double apart = 200; // metres
    dmLocationObject& ship = *game.world->FindObject(game.playerObjectName);
    // Player 0 stays where he is and player 3 begins 600 metres higher, so ships don't start
    // inside each other. A ship at altitude 0 is left alone. The player's ship must be in the
    // world already.
    if (game.multiplayer.session && ship.Altitude > 0)
        ship.Altitude += apart * game.multiplayer.playerNumber;
}

// Null while the host is where this monitor looks.
static dmLocation* FindHostElsewhere(const GameApp& game) {
    const dmLocationObject* const ship = game.world->FindObject(game.playerObjectName);
    dmLocation* const there = FindPlace(*game.world, game.systemIndex, game.locationIndex);
    // Also null if the ship has no record or the host's place isn't in this world.
    return ship && ship->location != there ? there : nullptr;
}

// One who has jumped since is followed in the first frame.
bool WaitForFollowedShip(GameApp& game) {
    return WaitForHost(game, [&] {
        // Sending and updating are done here as well, since ServeGameSession doesn't do it during
        // the wait. Polling is left to WaitForHost.
        game.multiplayer.session->FlushPacket();
        Manager(game).Update();
        return game.multiplayer.followedObject || FindHostElsewhere(game);
    });
}

dmLocation* FindPlace(const dmWorld& world, int system, int location) {
    // As an unsigned number -1 becomes 4294967295, so one comparison with the count rejects
    // negative indices too. The inner list is looked at only once the outer index is known to be
    // right.
    const auto outer = static_cast<std::uint32_t>(system), inner = static_cast<std::uint32_t>(location);
    const bool isThere = outer < world.systems.Count() && inner < world.systems[outer].locations.Count();
    return isThere ? &world.systems[outer].locations[inner] : nullptr;
}

bool FollowHost(GameApp& game) {
    dmLocation* const there = game.multiplayer.IsFurtherMonitor() ? FindHostElsewhere(game) : nullptr;
    if (!there)
        return false;
    // The old location is left while the ship's record still belongs to it; then the record moves,
    // and ChangeLocation goes by its new place. FindHostElsewhere gives a place only if it found
    // that record.
    game.scenario->LeaveLocation();
    PutAtPlace(*game.world->FindObject(game.playerObjectName), {*there, {}, false});
    game.ChangeLocation();
    return true;
}

// Further monitors look on from where the ship was.
void TakeShipsOutOfSession(GameApp& game) {
    if (game.multiplayer.session && game.multiplayer.type == MultiplayerState::SharedWorld)
        Manager(game).TakeOwnShipsOut();
}

// One may begin while the host has paused, or looks at his menu.
static void SendViewToMonitors(const GameApp& game) {
    // Only a copy with a server sends its view, and only while it has a ship to tell about.
    if (game.multiplayer.type == MultiplayerState::MultiMonitor && game.multiplayer.session->GetServer() &&
        game.playerShip)
        game.multiplayer.session->SendUserData(MakeViewState(game));
}

void ServeGameSession(GameApp& game) {
    if (!game.multiplayer.session || !game.multiplayer.manager)
        return;
    // The view and the manager's updates come before the flush, so that they leave with this call
    // and not the next.
    SendViewToMonitors(game);
    Manager(game).Update();
    game.multiplayer.session->FlushPacket();
    game.multiplayer.manager->Poll();
    // Taking the flag clears it, so the message and the return to the menu are requested once for
    // each end of a session.
    if (!std::exchange(Manager(game).hasEnded, false))
        return;
    game.multiplayer.menuMessage = Localise("menu_multiplayer_error_close");
    game.RequestReturnToMainMenu();
}
