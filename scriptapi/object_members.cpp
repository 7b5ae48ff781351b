/*
 * Lists by name what scripts can read, write, call or index on objects of the world, and holds the
 * functions behind much of it. Members is the one table for all kinds of objects, so the functions
 * find out by casts what a record is and answer with a default, or do nothing, where a member
 * doesn't fit. Several values exist both in the record and in its live object: such setters bring
 * both into line, and getters ask the live object first where it has the value. Setters whose
 * change a gate must keep call KeepChange.
 */
#include "scriptapi/object_members.h"

#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "game/running_game.h"
#include "mission/live_objects.h"
#include "mission/placement.h"
#include "objects/artificial_object.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "scriptapi/damage_values.h"
#include "scriptapi/room_value.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/world_object.h"
#include "stations/cruiser.h"
#include "stations/ground_materiel.h"
#include "stations/port.h"
#include "stations/weapon_tower.h"
#include "world/deposit.h"
#include "world/domna.h"
#include "world/gate.h"
#include "world/selection.h"
#include "world/station.h"
#include "world/station_info.h"
#include "world/track.h"

#include <cmath>

namespace {

using Record = dmLocationObject;

// ---- Place

N5cHandle GetPosition(Record& record) { return N5cHandle::New<N5cVector>(Locate(record).position); }
N5cHandle GetWorld(Record& record) { return ScriptText(Locate(record).location->Name); }
// Position, world and ground are all asked of Locate, so they agree with one another.
N5cHandle IsOnGround(Record& record) { return ScriptNumber(Locate(record).onGround); }

void SetPosition(Record& record, const N5cHandle& value) {
    const TVector<double>* const place = CallArguments::AsPlace(value.Get());
    if (!place)
        throw N5cException("object.position requires vector");
    // Remembered first, because MoveObject can change it.
    const int onGround = record.OnGround;
    MoveObject(record, *place);
    // Written to (0, 0, 0), an object with OnGround 1 has 1 again afterwards; written to (0, 5,
    // 0), it keeps what MoveObject left.
    if (place->LengthSquared() == 0) // no direction: what stands on the ground goes down to it there
        record.OnGround = onGround;
}

N5cHandle GetOrientation(Record& record) {
    N5mMatrix matrix;
    return N5cHandle::New<N5cMatrix>(Locate(record).orientation.ToMatrix(matrix));
}

void SetOrientation(Record& record, const N5cHandle& value) {
    const N5cMatrix* const matrix = AsMatrixValue(value.Get());
    if (!matrix)
        throw N5cException("object.orientation requires matrix");
    // Comes after the check, so a value of the wrong type throws before anything is marked or
    // turned.
    KeepChange(record);
    TurnTo(record, N5mQuaternion().FromMatrix(matrix->matrix));
}

// ---- Seen from the player's ship

struct Sight {
    // Compares the whereabouts of the object with those of the player's ship. Without a ship, or
    // with one that has no record, it stops early and isThere stays false, so readers must look at
    // isThere before they use the ship.
    explicit Sight(const Record& record)
        : ship(RunningGame::Get() ? RunningGame::Get()->playerShip : nullptr) {
        if (!ship || !ship->GetDescription())
            return;
        const Whereabouts there = Locate(record), here = Locate(*ship->GetDescription());
        // If the player's whereabouts lie ahead, being in the same location is enough; otherwise
        // the object counts as there only while it is live.
        isThere = here.isAhead ? there.location == here.location : FindObjectByDescription(record) != nullptr;
        way = there.position - here.position;
        orientation = here.orientation;
    }

    // May be null, but never while isThere is true.
    const ShipTarn* ship;
    bool isThere = false;
    // From the ship to the object, not yet turned into the ship's axes: from (0, 0, 100) to (0, 0,
    // 300) it is (0, 0, 200).
    TVector<double> way;
    N5mQuaternion orientation;
};

N5cHandle IsOnScreen(Record& record) {
    const Sight sight(record);
    if (!sight.isThere)
        return ScriptNumber(0);
    // Each is half of the view, as the angles are compared without their sign: 90 degrees across
    // and 67.5 from top to bottom.
    constexpr float widest = 0.7853982f, highest = 0.5890486f; // radians: 45 and 33.75 degrees
    // In the ship's own axes z points ahead, so both angles are measured from the direction of
    // flight.
    const N5mVector way = ToBody(sight.orientation, sight.way.ToFloat());
    // A way of (50, 0, 100) lies about 26.6 degrees to the side and counts, while (150, 0, 100)
    // lies at about 56.3 and doesn't. At the ship's own place both angles would be 0, and z > 0
    // keeps that out. Only the object's position is tested, neither its size nor what stands in
    // between.
    return ScriptNumber(way.z > 0 && std::abs(std::atan2(way.x, way.z)) < widest &&
                        std::abs(std::atan2(way.y, way.z)) < highest);
}

N5cHandle GetTravelTime(Record& record) {
    constexpr double never = 10000000;
    const Sight sight(record);
    const double distance = sight.way.Length();
    // The part of the ship's velocity that points at the object; the object's own motion isn't
    // counted. With a way of (0, 0, 1000) and a velocity of (30, 0, 50) it is 50000 / 1000 = 50,
    // which gives a time of 20. The test of distance prevents a division by zero.
    const double speed =
        sight.isThere && distance > 0 ? Widen(sight.ship->GetVelocity()).DotWith(sight.way) / distance : 0;
    // 0 means that the object isn't there, not that the ship has arrived. Standing still, flying
    // sideways or away, and a distance of 0 all give the huge number.
    return ScriptNumber(!sight.isThere ? 0 : speed > 0 ? distance / speed : never);
}

// ---- What it is

N5cHandle GetModel(Record& record) {
    // The name of the type goes before the model; the record's own model counts only where there
    // is no type.
    return ScriptText(record.typeRecord ? record.typeRecord->Name : record.Model);
}

// Whatever is neither friend nor enemy reads as neutral.
N5cHandle GetHostility(Record& record) {
    return ScriptText(record.Hostility == Friend  ? "friend"
                      : record.Hostility == Enemy ? "enemy"
                                                  : "neutral");
}

void SetHostility(Record& record, const N5cHandle& value) {
    KeepChange(record);
    record.Hostility = FindSide(value.GetString());
}

N5cHandle IsBase(Record& record) {
    // The cast also gives null where the record has no type, so such an object is no base.
    const auto* const type = dynamic_cast<const dmStationInfo*>(record.typeRecord);
    return ScriptNumber(type && type->IsBase);
}

N5cHandle IsCloaked(Record& record) {
    const LiveObject* object = FindObjectByDescription(record);
    return ScriptNumber(object ? object->IsStealthed() : record.HasStealth());
}

void SetCloaked(Record& record, const N5cHandle& value) {
    const bool on = value.GetNumber() != 0;
    KeepChange(record);
    if (LiveObject* object = FindObjectByDescription(record))
        object->SetStealth(on);
    // Both are set, since IsCloaked asks the live object while there is one and the record
    // otherwise.
    record.SetStealth(on);
}

void SetFriendlyName(Record& record, const N5cHandle& value) {
    KeepChange(record);
    record.Brand = value.GetString();
}

// For fields of the record that need no more than KeepChange before they are written.
template <auto Field>
void ChangeField(Record& record, const N5cHandle& value) {
    KeepChange(record);
    FieldFromScript(record.*Field, value);
}

// Gates, ports and stations keep this flag in fields of their own, which for gates is Immortal.
// Whatever is neither gate nor port is asked as a station.
N5cHandle GetGodsMode(Record& record) {
    if (const auto* gate = dynamic_cast<const dmGate*>(&record))
        return ScriptNumber(gate->Immortal);
    return record.kind == ObjectKind::Port ? GetField<dmPort, &dmPort::GodsMode>(record)
                                           : GetField<dmStation, &dmStation::GodsMode>(record);
}

void SetGodsMode(Record& record, const N5cHandle& value) {
    const bool on = value.GetNumber() != 0;
    KeepChange(record);
    // A cast that doesn't fit writes nothing, so the three can simply follow one another, and on
    // any other kind of object the write has no effect.
    if (auto* gate = dynamic_cast<dmGate*>(&record))
        gate->Immortal = on;
    if (auto* station = dynamic_cast<dmStation*>(&record))
        station->GodsMode = on;
    if (auto* port = dynamic_cast<dmPort*>(&record))
        port->GodsMode = on;
}

// ---- Deposits

N5cHandle GetDeposit(Record& record) {
    const auto* const tower = dynamic_cast<const dmDepositObject*>(&record);
    // What belongs to no deposit gives an empty list.
    if (!tower)
        return N5cHandle::New<N5cList>();
    // The record knows its deposit only by name, so it is looked up at each read, in the object's
    // own location.
    return N5cHandle::New<ObjectMetatable>(record.location->FindObject(tower->DepositName));
}

// The record is written in any case, and a live tower is told as well, as it doesn't learn of the
// change through SetField.
void SetActive(Record& record, const N5cHandle& value) {
    SetField<dmDepositObject, &dmDepositObject::Active>(record, value);
    if (auto* tower = dynamic_cast<WeaponTower*>(FindObjectByDescription(record)))
        tower->SetActive(value.GetNumber() != 0);
}

void SetMissFactor(Record& record, const N5cHandle& value) {
    SetField<dmDepositObject, &dmDepositObject::MissFactor>(record, value);
    // As with SetActive, the tower has to be told separately.
    if (auto* tower = dynamic_cast<WeaponTower*>(FindObjectByDescription(record)))
        tower->SetMissFactor(value.GetFloat());
}

// A read must settle on one class, so the kind decides: a Domna has its own field, and the rest
// are asked as deposit objects.
N5cHandle GetArmour(Record& record) {
    return record.kind == ObjectKind::Domna ? GetField<dmDomna, &dmDomna::Armor>(record)
                                            : GetField<dmDepositObject, &dmDepositObject::Armor>(record);
}

void SetArmour(Record& record, const N5cHandle& value) {
    // Both classes are tried, which relies on SetField leaving a record of another class alone.
    SetField<dmDomna, &dmDomna::Armor>(record, value);
    SetField<dmDepositObject, &dmDepositObject::Armor>(record, value);
}

// ---- Guns of stations and ports

N5cHandle GetWeaponFilter(Record& record) {
    const auto* const station = dynamic_cast<const dmStation*>(&record);
    // What isn't a station gives the text of filter 0.
    return ScriptText(dmStation::GetFilterText(station ? station->WeaponFilter : 0));
}

void SetWeaponFilter(Record& record, const N5cHandle& value) {
    if (auto* const station = dynamic_cast<dmStation*>(&record))
        station->WeaponFilter = dmStation::ParseFilter(value.GetString());
}

// An object, a table of objects, or "none". True while there is somebody to shoot at.
bool ReadTargets(const N5cHandle& value, TArray<N5String>& names) {
    // Asked first, so that a single object isn't gone through like a table.
    if (value.As<ObjectMetatable>()) {
        const Record* const target = AsWorldObject(value);
        // If the object is gone, the former names stay in the list, but the answer is false and
        // the guns are switched off.
        if (target) {
            names.Clear();
            names.Add(target->Name);
        }
        return target;
    }
    names.Clear();
    if (value.GetString() == "none")
        return false;
    // Entries that aren't objects are passed over: two ships and a number give two names.
    for (std::uint32_t i = 0; i < value.Count(); ++i)
        if (const Record* target = AsWorldObject(value.ValueAt(i)))
            names.Add(target->Name);
    return true;
}

void SetTargets(Record& record, const N5cHandle& value) {
    if (auto* station = dynamic_cast<dmStation*>(&record))
        station->WeaponsActive = ReadTargets(value, station->Targets);
    if (auto* port = dynamic_cast<dmPort*>(&record))
        port->WeaponsActive = ReadTargets(value, port->Targets);
    // Has to follow the writing of the lists above, or the towers would be retargeted while the
    // record still names the old targets.
    LiveObject* const object = FindObjectByDescription(record);
    if (auto* cruiser = dynamic_cast<Cruiser*>(object))
        cruiser->RetargetTowers();
    if (auto* port = dynamic_cast<Port*>(object))
        port->RetargetTowers();
}

// ---- Stations

N5cHandle IsEnterEnabled(Record& record) {
    const auto* const exterior = dynamic_cast<const Exterior*>(FindObjectByDescription(record));
    // The record answers only where no exterior is live.
    return exterior ? ScriptNumber(exterior->CheckPointsEnabled())
                    : GetField<dmStation, &dmExterior::EnterEnabled>(record);
}

void SetEnterEnabled(Record& record, const N5cHandle& value) {
    // Both sides are written, because IsEnterEnabled reads from either, depending on whether the
    // exterior is live.
    SetField<dmStation, &dmExterior::EnterEnabled>(record, value);
    if (auto* exterior = dynamic_cast<Exterior*>(FindObjectByDescription(record)))
        exterior->SetCheckPointsEnabled(value.GetNumber() != 0);
}

N5cHandle GetThrust(Record& record) {
    const auto* const cruiser = dynamic_cast<const Cruiser*>(FindObjectByDescription(record));
    return cruiser ? FieldToScript(cruiser->GetThrust()) : GetField<dmStation, &dmStation::Thrust>(record);
}

void SetThrust(Record& record, const N5cHandle& value) {
    // A live cruiser alone takes the value, limited to 1: 1.5 becomes 1 and 0.4 stays. The record
    // is written only without one, which matches where GetThrust reads.
    if (auto* cruiser = dynamic_cast<Cruiser*>(FindObjectByDescription(record)))
        return cruiser->SetThrust(std::min(value.GetFloat(), 1.0f));
    SetField<dmStation, &dmStation::Thrust>(record, value);
}

// object.room['Bar']
ScriptResult GetRoom(ObjectReference& owner, N5cResource& key, N5cHandle& value) {
    auto* const interior = dynamic_cast<dmInterior*>(owner.Get());
    RunningGame* const game = RunningGame::Get();
    const N5String name = N5cHandle(&key, true).GetString();
    // Without an interior or a running game the loop doesn't start, and the index is refused like
    // an unknown name.
    for (std::uint32_t i = 0; interior && game && i < interior->rooms.Count(); ++i)
        if (interior->rooms[i].typeRoom->Name == name) {
            value = MakeRoomValue(*game, *interior, interior->rooms[i]);
            return ScriptResult::Success;
        }
    return ScriptResult::InvalidIndex;
}

std::optional<N5cHandle> GetTrackPoints(Record& record) {
    const auto* const track = dynamic_cast<const dmTrack*>(&record);
    // An empty optional tells that this is no track, while a track without flags gives an empty
    // table.
    if (!track)
        return {};
    N5cHandle points = N5cHandle::New<N5cTable>();
    // Flags are stored relative to the track, so each is turned by its orientation and added to
    // this centre: with no turn, a centre of (100, 0, 0) and a flag at (0, 0, 10) give (100, 0,
    // 10).
    const TVector<double> centre = record.CentrePosition();
    for (const dmTrack::Flag& flag : track->Flags)
        points.As<N5cTable>()->Append(
            *N5cHandle::New<N5cVector>(centre + Widen(ToWorld(record.Orientation, flag.Position))));
    return points;
}

N5cHandle Select(Record& record, const CallArguments&) {
    record.SetSelected();
    return {};
}
N5cHandle SelectBold(Record& record, const CallArguments&) {
    record.SetSelectedBold();
    return {};
}
N5cHandle Unselect(Record& record, const CallArguments&) {
    record.ClearSelected();
    return {};
}

// Its object is alive and of this class.
template <class Kind>
bool IsLive(const ObjectReference& owner) {
    // Serves as the exists test of members: tank_move is there for a live vehicle, but not for a
    // ship or for a vehicle that isn't live. The record may be gone, so the owner is tested before
    // it is dereferenced.
    return owner && dynamic_cast<const Kind*>(FindObjectByDescription(*owner));
}

// Scripts use these names, so changing one breaks the missions that use it. Some differ from the
// functions behind them: objectName and name read the same field, friendlyName is Brand, and
// setDamageLevel leads to RepairObject. Entries without a write function, such as model, are there
// for reading, while cruiser_targets has only a write function. Members that need a live object of
// one class carry an exists test.
constexpr ObjectMember Members[] = {
    {.name = "position", .read = ReadLive<GetPosition>, .write = WriteLive<SetPosition>},
    {.name = "orientation", .read = ReadLive<GetOrientation>, .write = WriteLive<SetOrientation>},
    {.name = "world", .read = ReadLive<GetWorld>},
    {.name = "onGround", .read = ReadLive<IsOnGround>},
    {.name = "onScreen", .read = ReadLive<IsOnScreen>},
    {.name = "travelTime", .read = ReadLive<GetTravelTime>},
    {.name = "isTarget",
     .read = ReadLive<[](Record& record) { return ScriptNumber(GetSelectedWorldObject() == &record); }>},

    {.name = "objectName", .read = ReadField<Record, &Record::Name>},
    {.name = "name", .read = ReadField<Record, &Record::Name>},
    {.name = "model", .read = ReadLive<GetModel>},
    {.name = "friendlyName", .read = ReadField<Record, &Record::Brand>, .write = WriteLive<SetFriendlyName>},
    {.name = "hostility", .read = ReadLive<GetHostility>, .write = WriteLive<SetHostility>},
    {.name = "isBase", .read = ReadLive<IsBase>},
    {.name = "cloaked", .read = ReadLive<IsCloaked>, .write = WriteLive<SetCloaked>},
    {.name = "shield",
     .read = ReadField<Record, &Record::Shield>,
     .write = WriteLive<ChangeField<&Record::Shield>>},
    {.name = "showInHUD",
     .read = ReadField<Record, &Record::ShowInHud>,
     .write = WriteLive<ChangeField<&Record::ShowInHud>>},
    {.name = "showHudType",
     .read = ReadField<Record, &Record::ShowHudType>,
     .write = WriteLive<ChangeField<&Record::ShowHudType>>},
    {.name = "godsMode", .read = ReadLive<GetGodsMode>, .write = WriteLive<SetGodsMode>},
    {.name = "damages", .read = ReadLive<MakeDamagesValue>},

    {.name = "deposit", .read = ReadLive<GetDeposit>},
    {.name = "active",
     .read = ReadField<dmDepositObject, &dmDepositObject::Active>,
     .write = WriteLive<SetActive>},
    {.name = "missFactor",
     .read = ReadField<dmDepositObject, &dmDepositObject::MissFactor>,
     .write = WriteLive<SetMissFactor>},
    {.name = "armour", .read = ReadLive<GetArmour>, .write = WriteLive<SetArmour>},

    {.name = "enterEnabled", .read = ReadLive<IsEnterEnabled>, .write = WriteLive<SetEnterEnabled>},
    {.name = "thrust", .read = ReadLive<GetThrust>, .write = WriteLive<SetThrust>},
    {.name = "defaultRoom",
     .read = ReadField<dmInterior, &dmInterior::EnterToRoomOnTakeOn>,
     .write = WriteField<dmInterior, &dmInterior::EnterToRoomOnTakeOn>},
    {.name = "room", .index = GetRoom},
    {.name = "cruiser_targets", .write = WriteLive<SetTargets>},
    {.name = "cruiser_weaponFilter", .read = ReadLive<GetWeaponFilter>, .write = WriteLive<SetWeaponFilter>},
    {.name = "track_points", .read = ReadLive<GetTrackPoints>},

    {.name = "select", .call = CallLive<Select>},
    {.name = "selectBold", .call = CallLive<SelectBold>},
    {.name = "unselect", .call = CallLive<Unselect>},
    {.name = "delete", .call = CallLive<DeleteObject>},
    {.name = "kill", .call = CallLive<KillObject>},
    {.name = "setOrbitPosition", .call = CallLive<SetOrbitPosition>},
    {.name = "jump", .call = CallLive<JumpObject>},
    {.name = "abortJumpEffect", .call = CallLive<AbortJumpEffect>},
    {.name = "setDamageLevel", .call = CallLive<RepairObject>},
    {.name = "enableRoom", .call = CallLive<EnableRoom>},
    {.name = "setSelectedSystems", .call = CallLive<SelectSystems>, .exists = IsLive<Cruiser>},
    {.name = "openDomna", .call = CallLive<OpenDome>},
    {.name = "closeDomna", .call = CallLive<CloseDome>},
    {.name = "track_setPoint", .call = CallLive<SetTrackPoint>},
    {.name = "move", .call = CallLive<MoveAlong>},
    {.name = "moveto", .call = CallLive<MoveTo>},
    {.name = "stop", .call = CallLive<StopMoves>},
    {.name = "tank_move", .call = CallLive<SendVehicle>, .exists = IsLive<GroundMateriel>},
    {.name = "tank_attack", .call = CallLive<AttackWithVehicle>, .exists = IsLive<GroundMateriel>},
    {.name = "launchPhotoRocket", .call = CallLive<LaunchPhotoRocket>, .exists = IsLive<GroundMateriel>},
};

} // namespace

// The table lasts as long as the program, so the span may be kept.
std::span<const ObjectMember> GetObjectMembers() { return Members; }
