/*
 * Watches the distance between the player's ship and a named object, and posts an event when it
 * falls below the radius. Only the step from far to near counts, so the player must leave and
 * return before the event comes again.
 */
#include "mission/object_watch.h"

#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "mission/live_objects.h"
#include "objects/live_object.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "player/ship_tarn.h"
#include "world/location.h"
#include "world/location_object.h"

WatchedBase::WatchedBase(RunningGame& game, N5String name, float radius, N5String event, bool wasNear)
    : name(std::move(name))
    , game(game)
    , radius(radius)
    , event(std::move(event)) {
    near = IsNear(wasNear);
}

// Looks the object up by name as long as there is no live one. If its record is here but it isn't
// alive, or the player has no ship, the answer stays as it was.
bool WatchedBase::IsNear(bool otherwise) {
    if (object.IsNull() && game.starSystem && game.starSystem->GetDescription()) {
        const dmLocationObject* const record = game.starSystem->GetDescription()->FindObject(name.View());
        if (!record) // he has left it behind
            return false;
        object = FindObjectByDescription(*record);
    }
    if (object.IsNull() || !game.playerShip)
        return otherwise;
    return (object->GetPosition() - game.playerShip->GetPosition()).Length() < static_cast<double>(radius);
}

void WatchedBase::Update(float) {
    const bool before = near;
    near = IsNear(before);
    // From here on object is set: near turns true after false only by a measured distance.
    if (!near || before)
        return;
    const N5cHandle message = MakeEvent(event.CharPtr());
    message.Member("object").Set(MakeObjectValue(object->GetDescription()));
    game.vm->PostEvent(message);
}

void WatchedBase::Store(Storage& storage) const {
    storage.WriteText("scenario.watchObject(").WriteQuoted(name.View(), '"', true);
    storage.Printf(", %g, ", static_cast<double>(radius));
    storage.WriteQuoted(event.View(), '"', true).WriteText(near ? ", true);\n" : ");\n");
}
