/*
 * Saves the player's surroundings as script variables and brings them back. Each row of SavedParts
 * pairs a variable's name with a function that writes its value as script text and one that
 * applies the value again. SavePlace wraps every text that isn't empty into a "var" statement;
 * RestorePlace looks the names up among the script's global variables, so the saved script must
 * have run before. The player's ship and the world must exist by then too, as the restoring
 * functions use them without asking.
 */
#include "app/place_saving.h"

#include "app/game_app.h"
#include "effects/aurora.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "objects/artificial_object.h"
#include "objects/object_reference.h"
#include "objects/physics/collidable.h"
#include "player/ship_tarn.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "world/interior.h"
#include "world/read_values.h"
#include "world/station_info.h"
#include "world/world.h"
#include "world/write_values.h"

namespace {

void WriteSkyTurn(const GameApp& game, Storage& value) { WriteNumber(value, game.light.skyTurn); }

void TurnSky(GameApp& game, const N5cHandle& turn) { game.light.skyTurn = turn.GetNumber(); }

void WriteAurora(const GameApp& game, Storage& value) {
    // An aurora that is absent or hidden leaves no variable, and so loading doesn't touch the
    // aurora at all.
    const Aurora* const aurora = game.FindTask<Aurora>();
    if (!aurora || !aurora->visible)
        return;
    const auto& [x, y, z] = aurora->position;
    // Seventeen significant digits are enough to bring a double back exactly.
    value.Printf("vector(%.17g,%.17g,%.17g)", Finite(x), Finite(y), Finite(z));
}

void ShowAurora(GameApp& game, const N5cHandle& saved) {
    // Null when the variable holds something other than a vector; the aurora then stays as it is.
    const N5cVector* const place = GetScriptVector(saved);
    Aurora* const aurora = game.FindTask<Aurora>();
    if (!place || !aurora)
        return;
    aurora->position = place->vector;
    aurora->visible = true;
}

// A script may have told him outside while the dock still holds his ship.
const Interior* FindInteriorAround(const GameApp& game) {
    // The current interior wins. Only without one does the site of a dock that holds the ship
    // count, and the cast gives null if that site is no interior.
    const Interior* const interior = game.GetCurrentInterior();
    const ShipDocking* const docking = game.playerShip ? &game.playerShip->GetDocking() : nullptr;
    return interior || !docking || !docking->HoldsShip() ? interior
                                                         : dynamic_cast<const Interior*>(docking->GetSite());
}

void WriteRoom(const GameApp& game, Storage& value) {
    const Interior* const interior = FindInteriorAround(game);
    // The cast gives null for a null interior too, so the test below also covers a player who is
    // in no interior.
    const auto* const place = dynamic_cast<const LiveObject*>(interior);
    if (!place || !place->GetDescription())
        return;
    value.WriteText("{\n'Name' => ").WriteQuoted(place->GetDescription()->Name, '\'', true);
    // Without a current room the record has only 'Name'. ReturnToRoom therefore asks for
    // 'RoomName' before it restores a room.
    if (const InteriorRoom* room = interior->GetCurrentRoom()) {
        value.WriteText(",\n'RoomName' => ")
            .WriteQuoted(interior->GetCurrentRoomRecord()->typeRoom->Name, '\'', true)
            .WriteText(",\n'RoomData' => { ");
        room->WriteRoomData(value); // which it reads itself
        value.WriteText(" }");
    }
    value.WriteText("\n}");
}

void ReturnToRoom(GameApp& game, const N5cHandle& place) {
    // This has to come first, since the steps below work on the inner object it sets. A name that
    // isn't found leaves the inner object as it was.
    game.SetInnerObjectByName(place.Member("Name").GetString());
    if (dynamic_cast<PortBase*>(game.innerObject)) // nothing else would hold the ship on its deck
        game.playerShip->SetCollidable(dynamic_cast<Collidable*>(game.innerObject));
    Interior* const interior = game.GetCurrentInterior();
    if (interior && place.HasMember("RoomName"))
        interior->RestoreRoom(place.Member("RoomName").GetString().CharPtr());
}

// Who stands on the ground has it in his record, and who stands on a port's deck is in its rooms.
void WriteHullBelow(const GameApp& game, Storage& value) {
    Collidable* const below = game.playerShip ? game.playerShip->GetCollidable() : nullptr;
    const auto* const hull = dynamic_cast<const ArtificialObject*>(below);
    // The name is kept only for an artificial object that has a description, is not on the ground
    // and has no current interior around the player.
    if (hull && hull->GetDescription() && !hull->IsOnGround() && !game.GetCurrentInterior())
        value.WriteQuoted(hull->GetDescription()->Name, '\'', true);
}

void LieOnHull(GameApp& game, const N5cHandle& name) {
    const dmLocationObject* const record = game.world->FindObject(name.GetString());
    // A name the world no longer knows, or an object that can't be collided with, leaves the ship
    // without a new hull below.
    if (auto* const below = record ? dynamic_cast<Collidable*>(FindObjectByDescription(*record)) : nullptr)
        game.playerShip->SetCollidable(below);
}

// The rows are written and restored from top to bottom. Their names are part of the saved games:
// after renaming one, older saves would silently lose that value.
constexpr struct {
    const char* name;                              // of the saved game's variable
    void (*write)(const GameApp&, Storage& value); // nothing: there will be no such variable
    void (*restore)(GameApp&, const N5cHandle& value);
} SavedParts[] = {
    {"SkyTurn", WriteSkyTurn, TurnSky},
    {"AuroraPlace", WriteAurora, ShowAurora},
    {"InnerObject", WriteRoom, ReturnToRoom},
    {"HullBelow", WriteHullBelow, LieOnHull},
};

} // namespace

void SavePlace(const GameApp& game, Storage& storage) {
    for (const auto& part : SavedParts) {
        Storage value;
        part.write(game, value);
        // A ship on a hull named Tower gives the line: var HullBelow = 'Tower';
        if (!value.Text().empty())
            storage.WriteText("var " + std::string(part.name) + " = " + value.Text() + ";\n");
    }
}

void RestorePlace(GameApp& game) {
    // A variable that is missing, as after an empty value, skips its part and leaves the game's
    // present state.
    for (const auto& part : SavedParts)
        if (const N5cHandle value = FindMember(game.vm->GetGlobalTable(), part.name))
            part.restore(game, value);
}
