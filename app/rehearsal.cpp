/*
 * Draws one object of each model not met before, from close by, while the player's ship stands in
 * for a visitor. FindNew picks the objects, StandBefore moves the ship in front of each, and a
 * frame is rendered there; a last frame shows the cockpit. The flag that IsRehearsing returns is
 * up only around these frames, and the ship's place, orientation and view are put back afterwards.
 */
#include "app/rehearsal.h"

#include "app/game_app.h"
#include "objects/static_object.h"
#include "player/ship_tarn.h"
#include "world/location_object.h"

#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace {

bool rehearsing = false;

// Those of another kind than all that were seen since the program began.
std::vector<const StaticObject*> FindNew(GameApp& game) {
    static std::set<std::string> seen; // models
    std::vector<const StaticObject*> found;
    for (const StaticObject* object : AllCollection<StaticObject>::Array) {
        const dmLocationObject* record = object->GetDescription();
        // The insertion stands last in the chain: a model counts as seen only once an object of it
        // passed the other tests, so one without a model node yet gets its turn on a later call.
        if (record && object != game.playerShip && object->IsInScene() && object->GetModelNode() &&
            seen.emplace(record->Model.CharPtr()).second)
            found.push_back(object);
    }
    return found;
}

void StandBefore(ShipTarn& ship, const StaticObject& object) {
    // A radius of 100 gives 1.5 * 100 + 30 = 180; even a radius of zero leaves 30.
    const double distance = 1.5 * static_cast<double>(object.GetRadius()) + 30; // metres
    const TVector<double> back{0, 0, -distance};
    ship.SetPosition(object.GetPosition() + back);
    ship.SetOrientation({}); // it looks along the Z axis
}

} // namespace

bool IsRehearsing() { return rehearsing; }

void Rehearse(GameApp& game) {
    const std::vector<const StaticObject*> all = FindNew(game);
    if (all.empty() || !game.playerShip || !game.starSystem)
        return;
    ShipTarn& ship = *game.playerShip;
    const TVector<double> position = ship.GetPosition();
    const N5mQuaternion orientation = ship.GetOrientation();
    const std::lock_guard lock(game.loadingLock);
    rehearsing = true;
    for (const StaticObject* object : all) {
        StandBefore(ship, *object);
        game.Render();
    }
    const int view = std::exchange(ship.viewMode, ShipTarn::CockpitView);
    game.Render();
    ship.viewMode = view;
    rehearsing = false;
    ship.SetPosition(position);
    ship.SetOrientation(orientation);
    game.UpdateCamera();
}
