/*
 * Carries out what scripts call on objects of the world: moving, jumping, removing, destroying,
 * repairing, and switching their rooms, domes, targets and flags. The functions get a record,
 * whose live object may be absent, so they look that up with FindObjectByDescription and change
 * the record, the object or both. KeepChange and MoveObject also serve the writable members of
 * objects. Functions that return an optional leave it empty where the object is of the wrong kind,
 * and give an empty handle once they have dealt with the call.
 */
#include "game/running_game.h"
#include "interiors/interior_menu.h"
#include "mission/mission.h"
#include "mission/placement.h"
#include "objects/artificial_object.h"
#include "objects/track.h"
#include "player/ship_tarn.h"
#include "scriptapi/damage_values.h"
#include "scriptapi/object_members.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/world_object.h"
#include "ships/ship.h"
#include "stations/domna.h"
#include "stations/hyper_cruiser.h"
#include "world/domna.h"
#include "world/station.h"
#include "world/station_info.h"
#include "world/track.h"
#include "world/world.h"

#include <numbers>

using Arguments = CallArguments;

void KeepChange(dmLocationObject& record) {
    const LiveObject* const object = FindObjectByDescription(record);
    // A gate without a live object is marked as well; only one that is just being removed is left
    // out.
    if (record.kind == ObjectKind::Gate && !(object && object->IsBeingRemoved()))
        record.NeedSave = 1;
}

void MoveObject(dmLocationObject& record, const TVector<double>& place) {
    // While a jump is under way for this record, the new place becomes the jump's destination;
    // neither the record nor the live object is moved here.
    if (PlayerJump* const jump = FindJumpOf(record)) {
        jump->position = place;
        jump->arriveIn.clear();
        jump->onGround = false;
        return;
    }
    KeepChange(record);
    // The record moves before the live object, as something standing on the ground is set up again
    // from the record below.
    MoveCentre(record, place);
    LiveObject* const object = FindObjectByDescription(record);
    if (auto* placed = dynamic_cast<ArtificialObject*>(object); placed && placed->IsOnGround()) {
        placed->WaitForLoad(); // which chooses its model
        // Stored before the object is set up from the record, so that both agree on the model that
        // loading chose.
        record.Model = placed->GetModelName();
        // The qualified name calls exactly ArtificialObject's version, not an override in the
        // object's own class.
        placed->ArtificialObject::InitFromDescription(&record); // which says that it stands there no more
    }
    if (auto* moving = dynamic_cast<PhysicalObject*>(object))
        moving->SetCollidable(nullptr);
    if (object)
        object->SetPosition(place);
    if (auto* ship = dynamic_cast<Ship*>(object))
        ship->RiseFromGround();
}

N5cHandle DeleteObject(dmLocationObject& record, const Arguments&) {
    // KillObject passes true here instead. Without a running mission nothing is removed.
    if (Mission* mission = GetRunningMission())
        mission->objects.Remove(record, false);
    return {};
}

N5cHandle KillObject(dmLocationObject& record, const Arguments&) {
    Mission* const mission = GetRunningMission();
    LiveObject* const object = FindObjectByDescription(record);
    // Weak, because the explosion may take the record away; the test below then skips the removal.
    const WeakReference<dmLocationObject> victim = &record;
    if (object)
        object->WaitForLoad(); // what isn't there yet can't explode
    if (object)
        object->Explode();
    // Without a live object the cast gives null, so the record is removed all the same, even that
    // of a ship.
    if (mission && victim && !dynamic_cast<Ship*>(object)) // a ship goes by itself
        mission->objects.Remove(record, true);
    return {};
}

// In space, turned away from the centre of its location.
N5cHandle SetOrbitPosition(dmLocationObject& record, const Arguments& arguments) {
    const TVector<double>* const point = arguments.Vector(0);
    if (!point)
        throw N5cException("object.setOrbitPosition requires vector");
    constexpr float quarter = std::numbers::pi_v<float> / 2;
    // Chosen before MoveObject is called, as that can change OnGround.
    const N5mQuaternion rotation =
        record.OnGround ? N5mQuaternion() : N5mQuaternion::FromAngles(quarter, 0, quarter);
    MoveObject(record, *point);
    TurnTo(record, TurnIntoFrame(rotation, RadialFrame(*point)));
    return {};
}

// A location, a place there, whether it stands on the ground, whether a cruiser jumps in a flash, the height
// above the ground.
N5cHandle JumpObject(dmLocationObject& record, const Arguments& arguments) {
    constexpr char function[] = "object.jump";
    Mission* const mission = GetRunningMission();
    dmLocation* const location = record.location->world->FindLocation(arguments.Text(0).View());
    const TVector<double>& position = arguments.NeedVector(1, function);
    // Refuse has to leave the function, since location is used below without another test.
    if (!location)
        arguments.Refuse(0, function, "the name of a location");
    auto* const cruiser = dynamic_cast<HyperCruiser*>(FindObjectByDescription(record));
    const LiveObject* const player = mission ? mission->game.playerShip : nullptr;
    // Three ways, tried in this order: a live cruiser that is to flash jumps by itself, the
    // player's ship is sent by the mission, and anything else is relocated. A live cruiser without
    // the flash takes the last way too. Without a mission only the first can happen.
    if (cruiser && arguments.Flag(3))
        cruiser->Jump({location->Name, position, arguments.Flag(2), arguments.Number(4)});
    else if (player && player->GetDescription() == &record)
        mission->SendPlayer({location->Name.CharPtr(), position, arguments.Flag(2)});
    else if (mission) {
        mission->objects.Relocate(record, {*location, position, arguments.Flag(2), arguments.Number(4)});
        // Looked up again, since relocating can change whether the record has a live object.
        if (auto* arrived = dynamic_cast<HyperCruiser*>(FindObjectByDescription(record));
            arrived && arguments.Flag(3)) // from where nobody has seen it leave
            arrived->Arrive();
    }
    return {};
}

N5cHandle AbortJumpEffect(dmLocationObject& record, const Arguments&) {
    if (auto* cruiser = dynamic_cast<HyperCruiser*>(FindObjectByDescription(record)))
        cruiser->AbortFlash();
    return {};
}

N5cHandle RepairObject(dmLocationObject& record, const Arguments& arguments) {
    // The only level that has an effect; with any other text the object stays as it is.
    if (arguments.Text(0) == "intact")
        RepairAllNodes(record);
    return {};
}

void EnableRooms(dmLocationObject& record, const N5String& name, int on) {
    const bool all = name.CompareCString("all") == 0;
    // A name stops at the first room that bears it, while 'all' goes through the whole list. What
    // has no interior is left alone.
    if (auto* interior = dynamic_cast<dmInterior*>(&record))
        for (dmInteriorRoom& room : interior->rooms)
            if (all || name.CompareCString(room.typeRoom->Name.CharPtr()) == 0) {
                room.Enable = on;
                if (!all)
                    break;
            }
    // The menu may be showing the rooms just switched.
    if (RunningGame* game = RunningGame::Get(); game && game->interiorMenu)
        game->interiorMenu->UpdateRoomButtons();
}

N5cHandle EnableRoom(dmLocationObject& record, const Arguments& arguments) {
    EnableRooms(record, arguments.Text(0), arguments.Integer(1));
    return {};
}

// Those of a cruiser that the player is to aim at, by their names.
std::optional<N5cHandle> SelectSystems(dmLocationObject& record, const Arguments& arguments) {
    auto* const station = dynamic_cast<dmStation*>(&record);
    auto* const cruiser = dynamic_cast<Cruiser*>(FindObjectByDescription(record));
    if (!station || !cruiser)
        return {};
    cruiser->WaitForLoad(); // before, it has none
    // Each call replaces the former choice, so an empty list of names leaves nothing selected.
    station->SelectedSubsystems.Clear();
    const N5cHandle names = arguments.At(0);
    for (std::uint32_t i = 0; i < names.Count(); ++i) {
        // A name that the cruiser doesn't know gives None, and the loop below adds nothing for it.
        const int group = cruiser->GetTargetGroupByName(names.ValueAt(i).GetString().View());
        // The parts of a group needn't be neighbours, so each part is tested: if 0 and 3 belong to
        // it, 0 and 3 are added.
        for (int part = 0; group != MultitargetObject::None && part < cruiser->GetTargetCount(); ++part)
            if (cruiser->IsTargetInGroup(part, group))
                station->SelectedSubsystems.Add(static_cast<unsigned>(part));
    }
    return N5cHandle();
}

N5cHandle OpenDome(dmLocationObject& record, const Arguments&) {
    // A live dome opens its roof itself; without one, the record is set to open at once.
    if (auto* dome = dynamic_cast<Domna*>(FindObjectByDescription(record)))
        dome->OpenRoof();
    else if (auto* far = dynamic_cast<dmDomna*>(&record))
        far->State = Domna::Open;
    return {};
}

N5cHandle CloseDome(dmLocationObject& record, const Arguments&) {
    if (auto* dome = dynamic_cast<Domna*>(FindObjectByDescription(record)))
        dome->CloseRoof();
    else if (auto* far = dynamic_cast<dmDomna*>(&record); far && !Domna::IsBroken(far->State))
        far->State = Domna::Closing;
    return {};
}

std::optional<N5cHandle> SetTrackPoint(dmLocationObject& record, const Arguments& arguments) {
    auto* const track = dynamic_cast<dmTrack*>(&record);
    if (!track)
        return {};
    // A negative number becomes a huge one, so the next test refuses it together with places past
    // the last flag.
    const auto index = static_cast<std::uint32_t>(arguments.Integer(0));
    if (index >= track->Flags.Count())
        return N5cHandle();
    // The record keeps the colour as text, while the live track takes what FindColour makes of it.
    track->Flags[index].Color = arguments.Text(1);
    if (auto* live = dynamic_cast<Track*>(FindObjectByDescription(record)))
        live->SetFlagColour(index, Track::FindColour(arguments.Text(1).View()));
    return N5cHandle();
}
