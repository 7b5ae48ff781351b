/*
 * Gives scripts the properties and functions of one ship, through a member table that
 * ShipMetatable passes to its base class. A value can have up to three sources: a jump under way,
 * which Locate reports as lying ahead, the live ship, and the record. Where a jump matters it is
 * asked first, because the old ship may still be there and would answer for the place it is
 * leaving. Setters write to the live ship, to the record or to both, which decides whether a value
 * outlasts the ship. FindShip and FindLoadedShip are the common way from a record to its live
 * ship.
 */
#include "scriptapi/ship_value.h"

#include "ai/ai_ship.h"
#include "ai/task_racing.h"
#include "mission/mission.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "scriptapi/whereabouts.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "stations/ball_game.h"
#include "weaponry/weapons.h"
#include "world/world.h"

#include <algorithm>
#include <optional>

// The result is null both when the record has no live object and when that object is no ship. A
// ship may be returned before it has finished loading.
Ship* FindShip(const dmLocationObject& record) {
    return dynamic_cast<Ship*>(FindObjectByDescription(record));
}

// For callers that need the finished ship. It waits for loading, and a ship that failed to load or
// is being replaced counts as none, so that callers fall back on the record or a fixed value.
Ship* FindLoadedShip(const dmLocationObject& record) {
    Ship* const ship = FindShip(record);
    if (ship)
        ship->WaitForLoad();
    return ship && ship->IsLoaded() && !ship->IsReplaced() ? ship : nullptr;
}

namespace {

using Record = dmLocationObject;
using Arguments = CallArguments;

// What a live ship answers; another number without one.
template <auto Function, int Missing = 0>
N5cHandle GetFromLive(Record& record) {
    // Missing is the answer without a live ship. It is 0 unless given; the landing gear uses -1,
    // so that a script can tell a missing ship from a gear at 0.
    const Ship* const ship = FindShip(record);
    return ScriptNumber(ship ? static_cast<double>(Function(*ship)) : Missing);
}

// A number of the record that the live ship has, too.
template <auto Field, auto Function>
N5cHandle GetFromBoth(Record& record) {
    // The live ship's answer wins, and nothing waits for its loading.
    const Ship* const ship = FindShip(record);
    return ScriptNumber(static_cast<double>(ship ? Function(*ship) : AsShip(record).*Field));
}

template <auto Field, auto Function>
void SetBoth(Record& record, const N5cHandle& value) {
    // The record is written in any case, so the value is kept without a live ship. It gets the
    // script's value unclamped, while Function may limit its own: burn = 3 offers 3 to the record,
    // but the ship gets 1.
    FieldFromScript(AsShip(record).*Field, value);
    if (Ship* ship = FindShip(record))
        Function(*ship, value.GetFloat());
}

template <auto Function>
void SetLive(Record& record, const N5cHandle& value) {
    // Without a live ship the value is lost, as the record has no part in it.
    if (Ship* ship = FindShip(record))
        Function(*ship, value.GetFloat());
}

template <auto Field>
N5cHandle GetFlag(Record& record) {
    return ScriptNumber(AsShip(record).*Field != 0);
}

template <auto Field>
void SetFlag(Record& record, const N5cHandle& value) {
    // The comparison comes before the conversion to the field's type, so 0.5 counts as on and is
    // not cut down to 0.
    AsShip(record).*Field = value.GetNumber() != 0;
}

// ---- Flight

const Ship* FindMovingShip(const Record& record) {
    // A ship that will rest at its destination is treated as absent, so speed and velocity read as
    // zero even while the old ship is still flying.
    return Locate(record).RestsAhead() ? nullptr : FindShip(record);
}

N5cHandle GetSpeed(Record& record) {
    const Ship* const ship = FindMovingShip(record);
    return ScriptNumber(ship ? static_cast<double>(ship->GetSpeed()) : 0);
}

N5cHandle GetVelocity(Record& record) {
    const Ship* const ship = FindMovingShip(record);
    return N5cHandle::New<N5cVector>(ship ? Widen(ship->GetVelocity()) : TVector<double>());
}

double GetRadius(const Record& record) { return record.location->GetRadius(); }

// No value means that there is no jump to go by, which is different from a height of 0. In flight
// the height is measured from the sphere of the destination: at 6500 from the centre with a radius
// of 6000 it is 500, and at 5990 it is 0 and not -10.
std::optional<double> FindHeightAhead(const Record& record) {
    const Whereabouts where = Locate(record);
    if (!where.isAhead)
        return {};
    return where.onGround ? 0 : std::max(where.position.Length() - where.location->GetRadius(), 0.0);
}

// The jump is asked first, then the live ship, then the record. The live height is taken from the
// location's radius, whatever the ground below: 6500 from the centre and a radius of 6000 give
// 500.
N5cHandle GetSeaHeight(Record& record) {
    if (const auto ahead = FindHeightAhead(record))
        return ScriptNumber(*ahead);
    const Ship* const ship = FindShip(record);
    return ScriptNumber(ship ? ship->GetDistanceFromCentre() - GetRadius(record) : record.CentreDistance());
}

N5cHandle GetHeight(Record& record) {
    if (const auto ahead = FindHeightAhead(record))
        return ScriptNumber(*ahead);
    const Ship* const ship = FindShip(record);
    // A live ship gives its altitude, which can differ from seaHeight by the height of the land.
    // During a jump both heights are the same number.
    return ScriptNumber(ship ? static_cast<double>(ship->altitude) : record.CentreDistance());
}

N5cHandle GetLandHeight(Record& record) {
    const Ship* const ship = FindShip(record);
    const bool known = ship && record.location->kind == LocationKind::Planet && !Locate(record).isAhead;
    // What is left is the height of the ground itself: 6500 from the centre, less an altitude of
    // 300 and a radius of 6000, gives 200. The number 0 also stands for unknown: no live ship, no
    // planet, or a jump under way.
    return ScriptNumber(
        known ? ship->GetDistanceFromCentre() - static_cast<double>(ship->altitude) - GetRadius(record) : 0);
}

N5cHandle IsLanded(Record& record) {
    // During a jump its destination decides alone, since contacts of the old ship say nothing
    // about the arrival.
    if (const Whereabouts where = Locate(record); where.isAhead)
        return ScriptNumber(where.onGround || where.port);
    const Ship* const ship = FindShip(record);
    // Either sign is enough. The record's flag also covers a ship that has been put on the ground
    // but is not live yet.
    return ScriptNumber((ship && ship->HasCollidable()) || record.OnGround);
}

N5cHandle GetLandingSite(Record& record) {
    const Whereabouts where = Locate(record);
    const Ship* const ship = where.isAhead ? nullptr : FindShip(record); // still at the last one
    // The ship may touch nothing, or something that is no live object; the cast gives null for
    // both, and the port from Locate is used. If that is missing too, the script gets 0 instead of
    // an object.
    const auto* const live = dynamic_cast<const LiveObject*>(ship ? ship->GetCollidable() : nullptr);
    dmLocationObject* const site = live ? live->GetDescription() : where.port;
    return site ? N5cHandle::New<ObjectMetatable>(site) : ScriptNumber(0);
}

// 1 between the lights of a dock, 2 while the station holds it: on its way in, in the dock or on its way out.
N5cHandle GetDockingStage(Record& record) {
    Ship* const ship = FindShip(record);
    if (const Whereabouts where = Locate(record); where.isAhead)
        return ScriptNumber(where.dock ? 2 : 0);
    // The order matters: a ship held by the station may also have passed a check point, and must
    // then read as 2 and not as 1. The missing ship comes first because the other tests use it.
    return ScriptNumber(!ship                                    ? 0
                        : ship->GetDocking().HoldsShip()         ? 2
                        : ship->GetDocking().GetCheckPoint() > 0 ? 1
                                                                 : 0);
}

// Ahead, and a little away from the centre of the location.
N5cHandle GetBestDirection(Record& record) {
    const Whereabouts where = Locate(record);
    const N5mVector ahead = ToWorld(where.orientation, {0, 0, 1});
    N5mVector up, level;
    NormalizeFloatVector(up, where.position.ToFloat());
    // The part of the direction that points up is taken away, and 1/30 of up is added. A ship
    // flying level gets a climb of about 2 degrees, whose tangent is 1/30. When the nose points
    // straight up the level part vanishes, and the added part keeps the vector from having no
    // length.
    N5mVector::Normalize(level, ahead - up * ahead.DotWith(up) + up * (1 / 30.f));
    return N5cHandle::New<N5cVector>(Widen(level));
}

// ---- On a race track; -1 beside it

template <auto Function>
N5cHandle GetRacing(Record& record) {
    Ship* const ship = FindShip(record);
    const TaskRacing* const task = ship ? TaskRacing::FindOf(*ship) : nullptr;
    // A script needs -1 here because 0 can be a real position or speed.
    return ScriptNumber(task ? static_cast<double>(Function(*task)) : -1);
}

// The speed belongs to the racing task and not to the record, so without such a task the value is
// dropped.
void SetTrackSpeed(Record& record, const N5cHandle& value) {
    Ship* const ship = FindShip(record);
    if (TaskRacing* task = ship ? TaskRacing::FindOf(*ship) : nullptr)
        FieldFromScript(task->racingSpeed, value);
}

// ---- State

N5cHandle IsInWing(Record& record) {
    // A live ship answers by its physical group alone. Its list of tasks is searched just when it
    // is not live.
    if (const Ship* ship = FindShip(record))
        return ScriptNumber(ship->GetPhysicalGroup() != PhysicalObject::NoGroup);
    return ScriptNumber(std::ranges::any_of(
        AsShip(record).AI, [](const dmShip::AI_Element& task) { return task.Type == "WingMember"; }));
}

// This waits for the ship to load. The result 0 can mean an undamaged ship or none at all.
N5cHandle GetTotalDamage(Record& record) {
    const Ship* const ship = FindLoadedShip(record);
    return ScriptNumber(ship ? static_cast<double>(ship->GetDamageRatio()) : 0);
}

N5cHandle GetLevel(Record& record) {
    Ship* const ship = FindShip(record);
    // Nothing waits here: until the ship has loaded, the record's level is the answer.
    return ScriptNumber(ship && ship->IsLoaded() ? ship->GetAI().GetLevel() : AsShip(record).Level);
}

// The pilot gets the level read back from the record, so both hold the same number after
// conversion to the field's type.
void SetLevel(Record& record, const N5cHandle& value) {
    FieldFromScript(AsShip(record).Level, value);
    if (Ship* ship = FindShip(record))
        ship->GetAI().SetLevel(AsShip(record).Level);
}

N5cHandle GetAtmoFire(Record& record) {
    const dmShip& ship = AsShip(record);
    const Ship* const live = FindShip(record);
    // In the record the intensity counts just when its flag is set; the live ship's own fire goes
    // before both.
    return ScriptNumber(static_cast<double>(live                ? live->GetAtmoFire()
                                            : ship.FakeAtmoFire ? ship.FakeAtmoFireIntensity
                                                                : 0));
}

void SetAtmoFire(Record& record, const N5cHandle& value) {
    const auto intensity = value.GetFloat();
    // The record takes the value for any ship, but just the player's live ship is changed at once.
    // A value of 0 or less clears the flag.
    AsShip(record).FakeAtmoFire = intensity > 0;
    AsShip(record).FakeAtmoFireIntensity = intensity;
    if (Ship* ship = FindShip(record); ship && ship->IsPlayer())
        ship->SetAtmoFire(intensity);
}

void SetShieldOn(Record& record, const N5cHandle& value) {
    const bool on = value.GetNumber() != 0;
    if (Ship* ship = FindShip(record))
        ship->SetShieldOn(on);
    const auto* const type = dynamic_cast<const dmShipInfo*>(record.typeRecord);
    // The record accepts the shield only if the ship's type has one, while the live ship was
    // already given the script's wish unchanged. Without a ship type the record's flag becomes
    // false.
    AsShip(record).DefenceShield = on && type && type->DefenceShield;
}

float Part(float value) { return std::clamp(value, 0.0f, 1.0f); }

// His next ship has it up again.
void SetGear(Record& record, const N5cHandle& value) {
    // During a jump the value is also sent along as an errand, to be set again on the ship that
    // arrives. The present ship still gets it below, limited to 0 to 1.
    if (FindJumpOf(record))
        TakeAlong(*GetRunningMission(), "scenario.playerShip.shassi", value, Errand::Player);
    SetLive<[](Ship& ship, float place) { ship.SetGearPosition(Part(place)); }>(record, value);
}

void SetLeaderWaits(Record& record, const N5cHandle& value) {
    FieldFromScript(AsShip(record).LeaderWaitPlayer, value);
}

// ---- Functions

N5cHandle Leave(Record& record, const Arguments&) {
    LeaveForGood(AsShip(record));
    return {};
}

N5cHandle PutOnGround(Record& record, const Arguments&) {
    if (PlayerJump* const jump = FindJumpOf(record)) {
        // During a jump the destination is changed instead of the ship: the position Locate gives
        // now is fixed, arriveIn is emptied and the ship is marked as landed. The old ship and the
        // record stay as they are.
        jump->position = Locate(record).position;
        jump->arriveIn.clear();
        jump->onGround = true;
        return {};
    }
    record.OnGround = 1; // a ship that is being loaded lands as soon as it can
    if (Ship* ship = FindShip(record)) {
        record.Altitude = ship->GetDistanceFromCentre(); // not above the ground, as when it was saved there
        ship->PlaceOnGround();
    }
    return {};
}

N5cHandle SwitchModel(Record& record, const Arguments& arguments) {
    // The cast refuses unknown names and equipment that is no ship alike, and it does so before a
    // mission is looked for.
    if (!dynamic_cast<const dmShipInfo*>(record.location->world->FindEquipment(arguments.Text(0).View())))
        arguments.Refuse(0, "ship.switchModel", "the name of a type of ships");
    if (Mission* mission = GetRunningMission())
        mission->objects.ReloadShip(AsShip(record), arguments.Text(0).View());
    return {};
}

N5cHandle OverridePhysics(Record& record, const Arguments& arguments) {
    // The record keeps the flag even if there is no live ship to tell.
    AsShip(record).OverridePhysics = arguments.Flag(0);
    if (Ship* ship = FindShip(record))
        ship->OverridePhysics(arguments.Flag(0));
    return {};
}

N5cHandle IsInField(Record& record, const Arguments& arguments) {
    const dmLocationObject* const place = AsWorldObject(arguments.At(0));
    const auto* const field =
        place ? dynamic_cast<const GameField*>(FindObjectByDescription(*place)) : nullptr;
    const Whereabouts where = Locate(record);
    // The field is tested first because the last test uses it. An argument that is no game field
    // gives 0, and so does a jump under way or a missing live ship, since a position alone does
    // not put a ship inside.
    return ScriptNumber(field && !where.isAhead && FindShip(record) && !field->HitsWall(where.position, 0));
}

// The first argument is read as a flag for every function, but just accelerate uses it, to choose
// the orbital engines. Without a live ship nothing happens.
template <auto Function>
N5cHandle CallShip(Record& record, const Arguments& arguments) {
    if (Ship* ship = FindShip(record))
        Function(*ship, arguments.Flag(0));
    return {};
}

// The helper in a row shows where a value is kept: SetLive needs a live ship, SetBoth also writes
// the record, and GetFlag and SetFlag work on the record alone. A row without a write function has
// nothing to assign with; physics, photonThrust and planetaryThrust have no read function.
constexpr ObjectMember ShipMembers[] = {
    {.name = "ai", .read = ReadLive<MakePilotValue>},
    {.name = "engines", .read = ReadLive<MakeEnginesValue>},
    {.name = "systems", .read = ReadLive<MakeSystemsValue>},
    {.name = "upgrades", .read = ReadLive<MakeUpgradesValue>},
    {.name = "cargo", .read = ReadLive<MakeCargoValue>},
    {.name = "weapons", .read = ReadLive<MakeWeaponsValue>},
    {.name = "emblems", .read = ReadLive<MakeEmblemsValue>},

    {.name = "speed", .read = ReadLive<GetSpeed>},
    {.name = "velocity", .read = ReadLive<GetVelocity>},
    {.name = "height", .read = ReadLive<GetHeight>},
    {.name = "seaHeight", .read = ReadLive<GetSeaHeight>},
    {.name = "landHeight", .read = ReadLive<GetLandHeight>},
    {.name = "landed", .read = ReadLive<IsLanded>},
    {.name = "landingSite", .read = ReadLive<GetLandingSite>},
    {.name = "docking", .read = ReadLive<GetDockingStage>},
    {.name = "bestDirection", .read = ReadLive<GetBestDirection>},
    {.name = "trackPosition",
     .read = ReadLive<GetRacing<[](const TaskRacing& task) { return task.GetTrackPosition(); }>>},
    {.name = "trackSpeed",
     .read = ReadLive<GetRacing<[](const TaskRacing& task) { return task.racingSpeed; }>>,
     .write = WriteLive<SetTrackSpeed>},
    {.name = "physics",
     .write =
         WriteLive<SetBoth<&dmShip::Physics, [](Ship& ship, float on) { ship.SetPhysicsEnabled(on != 0); }>>},
    {.name = "photonThrust",
     .write = WriteLive<SetLive<[](Ship& ship, float thrust) { ship.SetPhotonThrust(thrust); }>>},
    {.name = "planetaryThrust",
     .write = WriteLive<SetLive<[](Ship& ship, float thrust) { ship.SetPlanetaryThrust(thrust); }>>},

    {.name = "visible",
     .read = ReadLive<GetFromLive<[](const Ship& ship) { return ship.IsVisible(); }>>,
     .write = WriteLive<SetLive<[](Ship& ship, float on) { ship.SetVisible(on != 0); }>>},
    {.name = "totalDamage", .read = ReadLive<GetTotalDamage>},
    {.name = "godsMode",
     .read = ReadLive<GetFlag<&dmShip::GodsMode>>,
     .write = WriteLive<SetFlag<&dmShip::GodsMode>>},
    {.name = "fullGM",
     .read = ReadLive<GetFlag<&dmShip::FullGM>>,
     .write = WriteLive<SetFlag<&dmShip::FullGM>>},
    {.name = "burn",
     .read = ReadLive<GetFromBoth<&dmShip::FakeFire, [](const Ship& ship) { return ship.GetFakeFire(); }>>,
     .write =
         WriteLive<SetBoth<&dmShip::FakeFire, [](Ship& ship, float fire) { ship.SetFakeFire(Part(fire)); }>>},
    {.name = "atmoFire", .read = ReadLive<GetAtmoFire>, .write = WriteLive<SetAtmoFire>},
    {.name = "shassi",
     .read = ReadLive<GetFromLive<[](const Ship& ship) { return ship.GetGearPosition(); }, -1>>,
     .write = WriteLive<SetGear>},
    {.name = "useShield",
     .read =
         ReadLive<GetFromBoth<&dmShip::DefenceShield, [](const Ship& ship) { return ship.IsShieldOn(); }>>,
     .write = WriteLive<SetShieldOn>},

    {.name = "level", .read = ReadLive<GetLevel>, .write = WriteLive<SetLevel>},
    {.name = "inWing", .read = ReadLive<IsInWing>},
    {.name = "towerAIEnabled",
     .read = ReadLive<GetFlag<&dmShip::TowerAIEnabled>>,
     .write = WriteField<dmShip, &dmShip::TowerAIEnabled>},
    {.name = "leaderWaitPlayer",
     .read = ReadLive<GetFlag<&dmShip::LeaderWaitPlayer>>,
     .write = WriteLive<SetLeaderWaits>},
    {.name = "autoJump",
     .read = ReadLive<GetFlag<&dmShip::AlwaysInPlayerWorld>>,
     .write = WriteField<dmShip, &dmShip::AlwaysInPlayerWorld>},
    {.name = "advancedAutopilot",
     .read = ReadLive<GetFlag<&dmShip::AdvancedAutopilot>>,
     .write = WriteField<dmShip, &dmShip::AdvancedAutopilot>},
    {.name = "disguise",
     .read = ReadLive<GetFlag<&dmShip::Disguise>>,
     .write = WriteField<dmShip, &dmShip::Disguise>},
    {.name = "ship_type", .read = ReadField<dmShip, &Record::Model>},
    {.name = "owner", .read = ReadField<dmShip, &dmShip::Owner>, .write = WriteField<dmShip, &dmShip::Owner>},

    {.name = "leave", .call = CallLive<Leave>},
    {.name = "setOnGround", .call = CallLive<PutOnGround>},
    {.name = "switchModel", .call = CallLive<SwitchModel>},
    {.name = "overridePhysics", .call = CallLive<OverridePhysics>},
    {.name = "inField", .call = CallLive<IsInField>},
    {.name = "stop", .call = CallLive<CallShip<[](Ship& ship, bool) { ship.Stop(); }>>},
    {.name = "accelerate",
     .call = CallLive<CallShip<[](Ship& ship, bool orbital) { ship.Accelerate(orbital); }>>},
    {.name = "decelerate", .call = CallLive<CallShip<[](Ship& ship, bool) { ship.Decelerate(); }>>},
};

} // namespace

ShipMetatable::ShipMetatable(dmShip* record)
    : ObjectMetatable(record, ShipMembers) {}

// The cast down to dmShip holds because the constructor takes no other kind of record. The copy
// refers to the same record, so both show the same ship.
N5cHandle ShipMetatable::Clone() { return N5cHandle::New<ShipMetatable>(static_cast<dmShip*>(owner.Get())); }
