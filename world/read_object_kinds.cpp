#include "engine/script/values.h"
#include "world/ball.h"
#include "world/deposit.h"
#include "world/domna.h"
#include "world/equipment.h"
#include "world/gate.h"
#include "world/ground_materiel.h"
#include "world/perimeter.h"
#include "world/read_damage.h"
#include "world/read_values.h"
#include "world/read_weapons.h"
#include "world/readers.h"
#include "world/ship.h"
#include "world/space_mine.h"
#include "world/station.h"
#include "world/track.h"
#include "world/world.h"

// A text that is missing stays empty here: saved games leave many out.

void ReadDamageNodes(const N5cHandle& list, TArray<DamageNode>& nodes) {
    std::uint32_t index = 0;
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        if (index == nodes.Count())
            nodes.Add({});
        ReadRequired(element, "Armour", nodes[index].Armour);
        ReadRequired(element, "EnergyArmour", nodes[index].EnergyArmour);
        ++index;
    });
}

namespace {

struct Reading {
    dmWorld& world;
    const dmLocation& location;
    const N5cHandle& parameters;
};

void Read(const Reading& from, dmGate& gate) {
    ReadOptional(from.parameters, "MirrorGroup", gate.MirrorGroup);
    ReadOptional(from.parameters, "MirrorAxis", gate.MirrorAxis);
    ReadRequired(from.parameters, "RingRadius", gate.RingRadius);
    ReadOptional(from.parameters, "Immortal", gate.Immortal);
    ReadOptional(from.parameters, "Hull", gate.Hull);
}

int WeaponFilterOf(std::string_view text) {
    int filter = 0;
    while (!text.empty()) {
        const std::size_t length = std::min(text.find(' '), text.size());
        const N5String word = text.substr(0, length);
        if (word.CompareCString("all") == 0)
            filter |= dmStation::Energetic | dmStation::Kinetic;
        else if (word.CompareCString("kinetic") == 0)
            filter |= dmStation::Kinetic;
        else if (word.CompareCString("energetic") == 0)
            filter |= dmStation::Energetic;
        text.remove_prefix(std::min(length + 1, text.size()));
    }
    return filter;
}

void Read(const Reading& from, dmStation& station) {
    const N5cHandle& parameters = from.parameters;
    ReadFlag(parameters, "EnterEnabled", station.EnterEnabled);
    ReadInteriorRooms(from.world, parameters, station);
    ReadFlag(parameters, "DefenceShield", station.DefenceShield);
    ReadOptional(parameters, "Hull", station.Hull);
    ReadDamageNodes(TakeMember(parameters, "DamageNodes"), station.DamageNodes);
    ReadFlag(parameters, "WeaponsActive", station.WeaponsActive);
    ReadFlag(parameters, "GodsMode", station.GodsMode);
    ReadList(FindMember(parameters, "SelectedSubsystems"), station.SelectedSubsystems);
    bool thrust;
    if (ReadOptional(parameters, "Thrust", thrust))
        station.Thrust = thrust;
    ReadList(FindMember(parameters, "Targets"), station.Targets);
    ReadOptional(parameters, "JumpLocation", station.JumpLocation);
    ReadOptional(parameters, "JumpPosition", station.JumpPosition);
    ReadFlag(parameters, "JumpOnGround", station.JumpOnGround);
    N5String filter;
    if (ReadOptional(parameters, "WeaponFilter", filter))
        station.WeaponFilter = WeaponFilterOf(filter);
}

void Read(const Reading& from, dmPort& port) {
    const N5cHandle& parameters = from.parameters;
    ReadInteriorRooms(from.world, parameters, port);
    ReadOptional(parameters, "DefenceShield", port.DefenceShield);
    ReadOptional(parameters, "Hull", port.Hull);
    ReadDamageNodes(TakeMember(parameters, "DamageNodes"), port.DamageNodes);
    ReadOptional(parameters, "WeaponsActive", port.WeaponsActive);
    ReadList(FindMember(parameters, "Targets"), port.Targets);
    ReadFlag(parameters, "GodsMode", port.GodsMode);
}

void Read(const Reading& from, dmTrack& track) {
    ReadOptional(from.parameters, "StartModel", track.StartModel);
    ReadOptional(from.parameters, "FinishModel", track.FinishModel);
    ReadOptional(from.parameters, "CheckPointModel", track.CheckPointModel);
    ReadElements(FindMember(from.parameters, "Flags"), [&](const N5cHandle& element, const N5cHandle&) {
        dmTrack::Flag flag;
        ReadRequired(element, "Position", flag.Position);
        ReadRequired(element, "Radius", flag.Radius);
        ReadRequired(element, "WayPoints", flag.WayPoints);
        ReadRequired(element, "DeadZone", flag.DeadZone);
        ReadOptional(element, "Color", flag.Color);
        ReadOptional(element, "FadeZone", flag.FadeZone);
        track.Flags.Add(flag);
    });
}

void Read(const Reading& from, dmDeposit& deposit) {
    ReadOptional(from.parameters, "Owner", deposit.Owner);
    ReadRequired(from.parameters, "ShieldActive", deposit.ShieldActive);
    ReadRequired(from.parameters, "ShieldRadius", deposit.ShieldRadius);
}

// Replaces the weapons of the type.
void ReadOwnWeapons(const N5cHandle& list, ShipWeapons& weapons) {
    if (list.Count() == 0)
        return;
    weapons.Clear();
    ReadWeapons(list, weapons);
}

void Read(const Reading& from, dmDepositObject& object) {
    const N5cHandle& parameters = from.parameters;
    ReadOptional(parameters, "DepositName", object.DepositName);
    ReadOwnWeapons(FindMember(parameters, "Weapons"), object.Weapons);
    ReadOptional(parameters, "Active", object.Active);
    ReadOptional(parameters, "Armor", object.Armor);
    ReadOptional(parameters, "ShieldArmor", object.ShieldArmor);
    ReadOptional(parameters, "MissFactor", object.MissFactor);

    const EquipmentKind type = object.typeRecord ? object.typeRecord->kind : EquipmentKind::None;
    if (type == EquipmentKind::Drill || type == EquipmentKind::Weapon || type == EquipmentKind::WeaponTower ||
        type == EquipmentKind::Domna)
        object.Model = object.typeRecord->Model;

    auto* deposit = dynamic_cast<dmDeposit*>(from.location.FindObject(object.DepositName));
    if (deposit)
        deposit->depositObjects.Add(&object);
    // A drill goes on from where the saved game left it.
    const bool hasResources = ReadOptional(parameters, "Resources", object.Resources);
    if (!ReadOptional(parameters, "LastVisit", object.LastVisit) && (deposit || !hasResources))
        object.LastVisit = from.world.GameTime;
}

void Read(const Reading& from, dmPerimeter& perimeter) {
    ReadRequired(from.parameters, "Height", perimeter.Height);
    ReadList(FindMember(from.parameters, "Points"), perimeter.Points);
    ReadOptional(from.parameters, "Event", perimeter.Event);
    ReadList(FindMember(from.parameters, "Insiders"), perimeter.Insiders);
}

void Read(const Reading& from, dmDomna& domna) {
    ReadOptional(from.parameters, "DamagePosition", domna.DamagePosition);
    ReadOptional(from.parameters, "DamageOrientation", domna.DamageOrientation);
    ReadOptional(from.parameters, "State", domna.State);
    ReadOptional(from.parameters, "AnimationPosition", domna.AnimationPosition);
    ReadOptional(from.parameters, "Armor", domna.Armor);
}

void Read(const Reading& from, dmSpaceMine& mine) {
    ReadRequired(from.parameters, "Armor", mine.Armor);
    ReadRequired(from.parameters, "ElapsedTime", mine.ElapsedTime);
    ReadOptional(from.parameters, "TargetName", mine.TargetName);
}

void Read(const Reading& from, dmGroundMateriel& vehicle) {
    ReadOptional(from.parameters, "Armor", vehicle.Armor);
    ReadOptional(from.parameters, "ElapsedTime", vehicle.ElapsedTime);
    ReadOptional(from.parameters, "TargetName", vehicle.TargetName);
    ReadOwnWeapons(FindMember(from.parameters, "Weapons"), vehicle.Weapons);
}

void Read(const Reading& from, dmBall& ball) {
    ReadRequired(from.parameters, "Velocity", ball.Velocity);
    ReadOptional(from.parameters, "Field", ball.Field);
    ReadRequired(from.parameters, "Inertia", ball.Inertia);
    ReadRequired(from.parameters, "Interval", ball.Interval);
}

void Read(const Reading& from, dmFootballField& field) {
    ReadRequired(from.parameters, "Dimensions", field.Dimensions);
    ReadRequired(from.parameters, "GateWidth", field.GateWidth);
    ReadOptional(from.parameters, "GateModel", field.GateModel);
}

void Read(const Reading& from, dmShip& ship) { ReadShip(from.world, from.parameters, ship); }

} // namespace

void ReadObjectParameters(dmWorld& world, const N5cHandle& table, const dmLocation& location,
                          dmLocationObject& object) {
    const auto read = [&]<class Kind>(Kind& record) {
        const N5cHandle parameters = TakeMember(table, "Parameters");
        Read({world, location, parameters}, record);
    };
    switch (object.kind) {
    case ObjectKind::Gate:
        return read(static_cast<dmGate&>(object));
    case ObjectKind::Station:
        return read(static_cast<dmStation&>(object));
    case ObjectKind::Track:
        return read(static_cast<dmTrack&>(object));
    case ObjectKind::Port:
        return read(static_cast<dmPort&>(object));
    case ObjectKind::Deposit:
        return read(static_cast<dmDeposit&>(object));
    case ObjectKind::Ship:
        return read(static_cast<dmShip&>(object));
    case ObjectKind::DepositObject:
        return read(static_cast<dmDepositObject&>(object));
    case ObjectKind::Perimeter:
        return read(static_cast<dmPerimeter&>(object));
    case ObjectKind::Domna:
        return read(static_cast<dmDomna&>(object));
    case ObjectKind::SpaceMine:
        return read(static_cast<dmSpaceMine&>(object));
    case ObjectKind::GroundMateriel:
        return read(static_cast<dmGroundMateriel&>(object));
    case ObjectKind::Ball:
        return read(static_cast<dmBall&>(object));
    case ObjectKind::FootballField:
        return read(static_cast<dmFootballField&>(object));
    case ObjectKind::Unknown:
    case ObjectKind::LandscapeObject:
    case ObjectKind::SmokingObject:
        return; // nothing of their own
    }
}
