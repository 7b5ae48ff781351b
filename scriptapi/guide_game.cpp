#include "game/end_game_screen.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "mission/mission.h"
#include "mission/timeouts.h"
#include "player/ship_tarn.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/world_object.h"
#include "stations/station_kinds.h"
#include "world/ship.h"
#include "world/world.h"

// Scripts lead the player on: to the next mission, to another place, back to the menu. The frame does most of
// it when nothing of the game is at work.

using Arguments = CallArguments;

N5cHandle BeginMission(Mission& mission, const Arguments& arguments) {
    mission.tasks.Insert(std::make_unique<StartMission>(mission, arguments.Text(0), arguments.Float(1)));
    if (arguments.Flag(2)) // in a saved game: all the rest has happened before
        return {};
    if (mission.game.world) {
        SelectNothing(mission, arguments);
        Exterior::EnableAllEnters(*mission.game.world, false); // the mission opens what it needs
    }
    if (dmShip* ship = mission.game.playerShip ? mission.game.playerShip->GetShipRecord() : nullptr)
        ship->RelaxedNoFuel = false;
    return {};
}

N5cHandle AwakenWorld(Mission& mission, const Arguments&) {
    if (mission.game.world)
        mission.game.world->ReadFromScript();
    return {};
}

// The name becomes a file's: it stays in the folder of saved games.
N5cHandle SaveTheGame(Mission& mission, const Arguments& arguments) {
    if (!arguments.Has(0))
        return {};
    const N5String name = arguments.Text(0);
    if (name.View().find_first_of("/\\:") != std::string_view::npos || name.View().starts_with('.'))
        throw N5cException("scenario.save: a name without a path is expected");
    SaveOrder& save = mission.game.requests.save = {};
    save.automatic = true;
    save.name = name.View();
    save.format = mission.game.saveFormat;
    if (arguments.Has(1))
        save.comment = arguments.Text(1).View();
    if (arguments.Has(2))
        save.ignoreInMenu = arguments.Flag(2);
    return {};
}

// A location, a place there, whether it is on the ground, nothing, an object to arrive in, nothing, another
// type of ship.
N5cHandle JumpPlayer(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.jump";
    const dmLocation& location = NeedLocation(mission, arguments, 0, function);
    mission.SendPlayer({location.Name.CharPtr(), arguments.NeedVector(1, function), arguments.Flag(2),
                        std::string(arguments.Text(4))});
    auto* const ship = dynamic_cast<dmShip*>(mission.game.world->FindObject(mission.game.playerObjectName));
    if (ship && arguments.Has(6) && mission.FindJump()) // at once: the rest of the script may arm it
        mission.objects.ReloadShip(*ship, arguments.Text(6).View());
    return {};
}

N5cHandle SetInnerObject(Mission& mission, const Arguments& arguments) {
    const dmLocationObject* const record = AsWorldObject(arguments.At(0));
    mission.game.innerObject =
        record ? dynamic_cast<InnerObject*>(FindObjectByDescription(*record)) : nullptr;
    return {};
}

N5cHandle ReanimatePlayer(Mission& mission, const Arguments&) {
    if (mission.game.playerShip)
        mission.game.playerShip->Repair();
    if (mission.game.endGameScreen) // it has begun when he was shot down
        mission.game.endGameScreen->Reset();
    return {};
}

N5cHandle ShowEndOfGame(Mission& mission, const Arguments&) {
    if (mission.game.endGameScreen)
        mission.game.endGameScreen->Start();
    return {};
}

N5cHandle LeaveGame(Mission& mission, const Arguments&) {
    mission.game.RequestReturnToMainMenu();
    return {};
}

N5cHandle SkipFrames(Mission& mission, const Arguments& arguments) {
    constexpr int most = 10000;
    mission.game.framesToSkip = static_cast<unsigned>(std::clamp(arguments.Integer(0), 0, most));
    return {};
}
