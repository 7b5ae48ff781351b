/*
 * Sets up and takes down an outside with rooms in it, and hands a launch to the docking of the
 * player's ship.
 */
#include "interiors/local_object_animation.h"

#include "app/game_app.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"

LocalObjectAnimation::~LocalObjectAnimation() {
    LeaveList();
    Unload();
}

void LocalObjectAnimation::InitFromDescription(dmLocationObject* record) {
    SetDescription(record);
    Exterior::InitFromDescription(record);
}

// Without a player's ship nothing happens.
void LocalObjectAnimation::LaunchPlayer(bool withFilm, bool leavesInterior) {
    if (ShipTarn* ship = Interior::game.playerShip)
        ship->GetDocking().TakeOff(withFilm, leavesInterior);
}
