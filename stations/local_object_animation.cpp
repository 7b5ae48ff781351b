/*
 * Joins the outside and the rooms of a station, and lets the player's ship take off from it; a
 * player without a ship is ignored.
 */
#include "stations/local_object_animation.h"

#include "objects/game_scene.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"

LocalObjectAnimation::~LocalObjectAnimation() {
    // Done here, while both bases are still whole.
    LeaveList();
    Unload();
}

void LocalObjectAnimation::InitFromDescription(dmLocationObject* record) {
    SetDescription(record);
    Exterior::InitFromDescription(record);
}

void LocalObjectAnimation::LaunchPlayer(bool withFilm, bool leavesInterior) {
    if (auto* const ship = dynamic_cast<Ship*>(game.GetPlayer()))
        ship->GetDocking().TakeOff(withFilm, leavesInterior);
}
