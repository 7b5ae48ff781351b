/*
 * Carries the settings of the player's seat through a saved game, and hands out a copy when he
 * leaves it. SaveView writes them as script variables; RestoreView and LoadSelection take them
 * back from the script's globals by the same names. LoadSelection takes the seat first, and the
 * first TakeSeat of a loaded ship in turn runs RestoreView.
 */
#include "engine/script/globals.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "game/running_game.h"
#include "player/radar_ball.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "world/selection.h"
#include "world/world.h"

#include <algorithm>
#include <iterator>
#include <utility>

// What a saved game keeps of the seat, and a jump.

namespace {

// Saving and restoring both walk this table, so a new int setting needs only a row here. Renaming
// a variable loses its value from games saved before.
constexpr std::pair<const char*, int ShipTarn::*> SavedSettings[] = {
    {"ManualSwitchViewMode", &ShipTarn::manualSwitchViewMode},
    {"ObserverType", &ShipTarn::observerType},
    {"ViewMode", &ShipTarn::viewMode},
    {"Behaviour", &ShipTarn::behaviour},
    {"CurrentTowerIndex", &ShipTarn::currentTowerIndex},
    {"ShowsRadar", &ShipTarn::showsRadar},
    {"RadarRange", &ShipTarn::radarRange}};

} // namespace

SeatSettings ShipTarn::LeaveSeat() {
    GetDocking().SkipFilm(); // nobody else would end it
    // A copy: the change of observerType below leaves the ship's own value untouched.
    SeatSettings settings = *this;
    views.LeaveFilmIn(settings);
    if (observerType == FromExternTower) // it stays behind
        settings.observerType = FromShip;
    return settings;
}

void ShipTarn::RestoreView() {
    for (const auto& [name, setting] : SavedSettings)
        this->*setting = TakeGlobalNumber(*app.vm, name, this->*setting);
    // A saved number may lie outside the table: with four ranges, 7 would become 3, and -1 would
    // become 0.
    radarRange = std::clamp(radarRange, 0, static_cast<int>(std::size(RadarBall::Ranges)) - 1);
    // Null unless he sat in a tower whose cannon this ship has. A tower index that does not fit
    // therefore puts him back in the ship's own seat.
    if (GetMannedCannon())
        ManTower(currentTowerIndex);
    else if (observerType != FromExternTower)
        observerType = FromShip;
    if (TakeGlobalNumber(*app.vm, "GearDown", 0))
        PutGearDown();
    views.Reset();
}

void ShipTarn::SaveView(Storage& storage) const {
    const auto write = [&](const char* name, int value) {
        storage.WriteText("var ").WriteText(name).WriteText(" = ").WriteDouble(value).WriteText(";\n");
    };
    for (const auto& [name, setting] : SavedSettings)
        write(name, this->*setting);
    // InitFromDescription reads this one back, not RestoreView.
    write("FlightModel", static_cast<int>(GetPhysicsMode()));
    write("GearDown", IsGearLowered());
    if (const dmLocationObject* object = GetSelectedWorldObject()) {
        storage.WriteText("var SelectedObject = ").WriteQuoted(object->Name, '"', true).WriteText(";\n");
        write("SelectedPart", GetSelectedPart());
    } else if (const SelectedWorldPoint* point = GetSelectedWorldPoint()) {
        storage.WriteText("var SelectedPoint = { 'Point' => vector(").WriteDouble(point->position.x);
        storage.WriteText(", ").WriteDouble(point->position.y).WriteText(", ").WriteDouble(point->position.z);
        storage.WriteText("), 'Radius' => ").WriteDouble(point->radius).WriteText(", 'Name' => ");
        storage.WriteQuoted(point->name, '"', true)
            .WriteText(", 'Hostility' => ")
            .WriteDouble(point->hostility);
        storage.WriteText(" };\n");
    }
}

void ShipTarn::LoadSelection() {
    TakeSeat(); // where he looks from
    // A missing part and any negative number both end up as -1.
    const int part = std::max(TakeGlobalNumber(*app.vm, "SelectedPart", -1), -1);
    if (const N5cHandle object = TakeGlobal(*app.vm, "SelectedObject"))
        SelectWorldObject(app.world->FindObject(object.GetString()), part);
    else if (const N5cHandle point = TakeGlobal(*app.vm, "SelectedPoint"))
        if (const N5cVector* place = GetScriptVector(point.Member("Point")))
            SelectWorldPoint(place->vector, static_cast<float>(point.Member("Radius").GetNumber()),
                             point.Member("Name").GetString(),
                             static_cast<int>(point.Member("Hostility").GetNumber()));
}
