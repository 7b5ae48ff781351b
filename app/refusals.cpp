/*
 * Tells the player why an action of his is refused, as an answer from his ship. ExplainRefusal
 * first sorts out what needs no explanation, then FindReason tests the situations one after the
 * other, and the first that fits names the text. Null means that nothing is said.
 */
#include "app/refusals.h"

#include "ai/ai_ship.h"
#include "app/game_app.h"
#include "game/input/actions.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"

namespace {

bool IsModifier(int action) { return action == Action::ModifyKey || action == Action::ModifyKey_LAlt; }
// Round the ship it moves the eye.
bool IsWheel(int action) { return action == Action::NextWeapon || action == Action::PrevWeapon; }
// They turn the eye in rooms, and the gun where one sits at it.
bool TurnsRoom(int action) {
    // This relies on the order of the Action values: one inserted between YawLeft and Engine_Rev
    // would count as turning the eye too.
    return (action >= Action::YawLeft && action <= Action::Engine_Rev) ||
           action == Action::Physics_Special_Key;
}

// The caller must have made sure that there is a ship.
const char* FindReason(const GameApp& game, int action) {
    ShipTarn& ship = *game.playerShip;
    if (game.IsCutScene() || ship.views.ShowsFilm())
        return "pager_in_film";
    const Interior* const interior = game.GetCurrentInterior();
    // Rooms and gun posts are settled here for good: either silence or "pager_in_room", and none
    // of the reasons below.
    if (interior && (interior->IsRoomActive() || FindGunPost(game.innerObject))) {
        const bool isAnswer = interior->GetCurrentRoom()->talk.HasJustTalked(); // digits are
        return isAnswer || TurnsRoom(action) ? nullptr : "pager_in_room";
    }
    if (ship.observerType != ShipTarn::FromShip)
        return "pager_at_guns";
    if (ship.GetDocking().IsOnItsWay())
        return "pager_dock_flies";
    if (action == Action::ShowMissionTasks)
        return "pager_other_view";
    return ship.GetAI().GetTaskCount() > 0 ? "pager_autopilot_flies" : nullptr;
}

} // namespace

void ExplainRefusal(const GameApp& game, int action) {
    // Saving and loading come before the other tests, so they are answered even when the ship is
    // destroyed.
    if (game.playerShip && (action == Action::QuickSave || action == Action::QuickLoad))
        return game.playerShip->Answer("pager_with_others");
    if (!game.playerShip || game.playerShip->destroyed || IsModifier(action) || IsWheel(action))
        return;
    if (const char* const reason = FindReason(game, action))
        game.playerShip->Answer(reason);
}
