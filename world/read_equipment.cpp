/*
 * Makes objects for types of equipment from their script tables. ReadEquipment chooses a reader by
 * the member 'Type'; ReadType then creates the object, fills in the common members and calls the
 * ReadParameters for its class with the table 'Parameters'. Weapons are checked against the ports
 * as soon as both are known. Mistakes go to the log by way of the BeingRead that ReadEquipment
 * holds, and reading goes on after them, so a type can come out incomplete.
 */
#include "engine/core/ini_cache.h"
#include "engine/script/values.h"
#include "platform/files.h"
#include "world/read_values.h"
#include "world/readers.h"
#include "world/saved_state.h"
#include "world/ship_info.h"
#include "world/smoke_info.h"
#include "world/station_info.h"
#include "world/tower_info.h"
#include "world/weapon_info.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// 0 for a text that is none of the words, which is noted unless it is missing.
int FindWord(const N5cHandle& value, const Words& words) {
    const int found = words.Find(value.GetString());
    // Place 0 stands for missing and for unknown words alike; only a text that is there and wrong
    // is worth a message. Values that are no texts pass without one here.
    if (found == 0 && value.As<N5cString>() && !value.GetString().IsEmpty())
        NoteMistake(value, words.List().c_str());
    return found;
}

constexpr Words PortTypes = {{"", "Primary", "Secondary", "Special"}}; // as TowerWeaponPort::Class

void ReadParameters(const N5cHandle& parameters, dmDrillInfo& drill) {
    ReadRequired(parameters, "Productiveness", drill.Productiveness);
    ReadRequired(parameters, "MaxCapacity", drill.MaxCapacity);
}

void ReadParameters(const N5cHandle& parameters, dmUpgradeInfo& upgrade) {
    ReadOptional(parameters, "UpgradeClass", upgrade.UpgradeClass);
    ReadOptional(parameters, "UpProductivenessCoefficient", upgrade.UpProductivenessCoefficient);
    ReadOptional(parameters, "UpCapacity", upgrade.UpCapacity);
}

void ReadParameters(const N5cHandle& parameters, dmSpaceMineInfo& mine) {
    ReadRequired(parameters, "Armor", mine.Armor);
    // The usual value goes in first, so it stays when the member is missing: a mine without
    // 'Damage' gets 100. The fields' types may differ, hence auto.
    const auto read = [&](const char* name, auto& field, float usual) {
        field = usual;
        ReadOptional(parameters, name, field);
    };
    read("Damage", mine.Damage, 100);
    read("Velocity", mine.Velocity, 10);
    read("Acceleration", mine.Acceleration, 2);
    read("EffectiveDistance", mine.EffectiveDistance, 250);
    read("ResponseTime", mine.ResponseTime, 10);
    read("DetonationDistance", mine.DetonationDistance, 50);
}

void ReadActiveWeapon(const N5cHandle& parameters, dmWeaponInfo& weapon) {
    ReadRequired(parameters, "SubType", weapon.SubType);
    ReadRequired(parameters, "TextureName", weapon.TextureName);
    ReadRequired(parameters, "Sound", weapon.Sound);
    ReadOptional(parameters, "Sound2", weapon.Sound2);
    ReadRequired(parameters, "PortType", weapon.PortType);
    // Only for the message about a wrong word: the result isn't needed, as the weapon keeps the
    // text itself.
    FindWord(FindMember(parameters, "PortType"), PortTypes);
    ReadRequired(parameters, "Speed", weapon.Speed);
    ReadRequired(parameters, "MaxLength", weapon.MaxLength);
    ReadRequired(parameters, "ReloadTime", weapon.ReloadTime);
    ReadOptional(parameters, "PackSize", weapon.PackSize);
    // Must come after ReloadTime has been read and before PackReload is: a weapon with a
    // ReloadTime of 2 and no PackReload gets 2 for both.
    weapon.PackReload = weapon.ReloadTime;
    ReadOptional(parameters, "PackReload", weapon.PackReload);
    ReadOptional(parameters, "LockTime", weapon.LockTime);
    ReadOptional(parameters, "Maneuverability", weapon.Maneuverability);
    ReadOptional(parameters, "MaxAngle", weapon.MaxAngle);
    ReadRequired(parameters, "DamageFactor", weapon.DamageFactor);
    ReadOptional(parameters, "AreaDamageMinRadius", weapon.AreaDamageMinRadius);
    ReadOptional(parameters, "AreaDamageMaxRadius", weapon.AreaDamageMaxRadius);
    ReadOptional(parameters, "NumberMissiles", weapon.NumberMissiles);
    ReadOptional(parameters, "AirResistance", weapon.AirResistance);
    ReadOptional(parameters, "ExplosionHeight", weapon.ExplosionHeight);
    ReadOptional(parameters, "ExplosionStrength", weapon.ExplosionStrength);
    ReadOptional(parameters, "PartCount", weapon.PartCount);
    ReadOptional(parameters, "Collidable", weapon.Collidable);
    ReadOptional(parameters, "HudIgnore", weapon.HudIgnore);
    ReadOptional(parameters, "ShotScale", weapon.ShotScale);
}

void ReadCanonAngle(const N5cHandle& parameters, const char* name, float& radians) {
    // Scripts give degrees: 90 becomes about 1.5708. Only a value that has just been read is
    // converted; what the field held before stays as it is.
    if (ReadOptional(parameters, name, radians))
        radians *= 0.017453292f;
}

unsigned TargetBit(const N5cHandle& value) {
    // In the order of the words below: the place of the word is the index here. An unknown word
    // finds place 0 and adds no bit.
    constexpr unsigned bits[] = {0, dmWeaponInfo::Vantrels, dmWeaponInfo::Stations, dmWeaponInfo::Ground};
    return bits[FindWord(value, {{"", "Vantrels", "Stations", "Ground"}})];
}

void ReadParameters(const N5cHandle& parameters, dmWeaponInfo& weapon) {
    // The place of the word becomes the class, so the words have to keep the order of the enum.
    weapon.weaponClass = FindWord(TakeMember(parameters, "Type"), {{"", "Passive", "Active"}}); // as Class
    // Other weapons aren't asked for speed, sound and the like, so they needn't have the members
    // that are required here.
    if (weapon.weaponClass == dmWeaponInfo::Active)
        ReadActiveWeapon(parameters, weapon);
    ReadOptional(parameters, "CanonModel", weapon.CanonModel);
    ReadCanonAngle(parameters, "CanonAngleHorizontal", weapon.CanonAngleHorizontal);
    ReadCanonAngle(parameters, "CanonAngleVertical", weapon.CanonAngleVertical);
    ReadOptional(parameters, "EnergyUse", weapon.EnergyUse);
    ReadOptional(parameters, "ArmourDamageFactor", weapon.ArmourDamageFactor);
    ReadOptional(parameters, "ShieldDamageFactor", weapon.ShieldDamageFactor);

    if (const N5cHandle targets = FindMember(parameters, "TargetType")) {
        // Without the member, the usual targets stay. With it, they are replaced and not extended:
        // an empty list leaves none.
        weapon.TargetType = 0;
        // One word or a list of them: 'Ground' sets one bit, {'Stations', 'Ground'} sets two.
        // Repeated words change nothing.
        if (targets.As<N5cString>())
            weapon.TargetType = TargetBit(targets);
        else
            ReadElements(targets, [&](const N5cHandle& target, const N5cHandle&) {
                weapon.TargetType |= TargetBit(target);
            });
    }
}

// The group isn't in the table: the caller knows it from the list in which the emblem stands.
dmShipInfo::EmblemHandle ReadEmblem(const N5cHandle& table, int group) {
    auto emblem = std::make_shared<dmShipInfo::Emblem>();
    ReadRequired(table, "Name", emblem->Name);
    ReadRequired(table, "File", emblem->File);
    ReadOptional(table, "Bump", emblem->Bump);
    ReadOptional(table, "Width", emblem->Width);
    emblem->group = group;
    return emblem;
}

// Adds the corporation, still without emblems, when its name is new. The reference points into the
// array, so use it before another one is added.
dmShipInfo::Corporation& FindCorporation(dmShipInfo& ship, const N5String& name) {
    for (dmShipInfo::Corporation& corporation : ship.corporations)
        if (corporation.Name == name)
            return corporation;
    return ship.corporations[ship.corporations.Add({name, {}})];
}

void ReadShipEmblems(const N5cHandle& groups, dmShipInfo& ship) {
    // The place here is the number of the group, for the emblem as well as for the corporation's
    // lists.
    constexpr const char* names[] = {"Ensigns", "Stars", "Numbers"};
    for (int group = 0; group < 3; ++group)
        ReadElements(FindMember(groups, names[group]), [&](const N5cHandle& element, const N5cHandle&) {
            // Counted through all groups: after two ensigns, the first star has index 2.
            // Corporations keep these indexes, so the order of Emblems must not change afterwards.
            const unsigned index = ship.Emblems.Add(ReadEmblem(element, group));
            TArray<N5String> corporations;
            // An emblem that names no corporations still goes into Emblems, but into no
            // corporation's list.
            ReadList(FindMember(element, "Corps"), corporations);
            for (const N5String& name : corporations)
                FindCorporation(ship, name).emblems[group].Add(index);
        });
}

void ReadParameters(const N5cHandle& parameters, dmShipInfo& ship) {
    ReadOptional(parameters, "Accumulator", ship.Accumulator);
    ReadOptional(parameters, "DefenceShield", ship.DefenceShield);
    ReadOptional(parameters, "AITable", ship.AITable);
    ReadList(FindMember(parameters, "NotUsedManeurs"), ship.NotUsedManeurs);
    constexpr Words airTypes = {{"", "TorpedoBomber", "Vantrel", "BattlePlane"}, true};
    // The empty word takes place 0, so the types are one lower than their places: 'Vantrel', at 2,
    // becomes 1. A missing or wrong word leaves AirType alone.
    if (const int air = FindWord(FindMember(parameters, "AirType"), airTypes))
        ship.AirType = air - 1;
    StateReader(nullptr, parameters)("Weapons", ship.Weapons);
    // Counts the ports in the file of the model, whose name ReadCommon has already put into the
    // ship.
    NoteWrongPorts(ship.Weapons, ship);
    ReadShipEmblems(FindMember(parameters, "Emblems"), ship);
}

void ReadWeaponPorts(const N5cHandle& list, TArray<TowerWeaponPort>& ports) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        TowerWeaponPort port;
        ReadRequired(element, "Position", port.Position);
        ReadRequired(element, "Direction", port.Direction);
        ReadRequired(element, "Type", port.Type);
        ReadRequired(element, "MaxAngleX", port.MaxAngleX);
        ReadRequired(element, "MaxAngleY", port.MaxAngleY);
        // Stored as a number here, unlike the weapon's PortType, so PortTypes has to keep the
        // order of the enum.
        port.PortType = FindWord(TakeMember(element, "PortType"), PortTypes);
        // Asked only of special ports, so that others aren't reported for lacking it.
        if (port.PortType == TowerWeaponPort::Special)
            ReadRequired(element, "SpecialIndex", port.SpecialIndex);
        // Added even after mistakes: leaving it out would shift the numbers of all ports behind
        // it.
        ports.Add(port);
    });
}

// What towers and vehicles have in common.
template <class Type>
void ReadArmament(const N5cHandle& parameters, Type& type) {
    ReadOptional(parameters, "MissFactor", type.MissFactor);
    ReadOptional(parameters, "MinRotationLimit", type.MinRotationLimit);
    ReadOptional(parameters, "MaxRotationLimit", type.MaxRotationLimit);
    // Before the check below, which compares the weapons' port numbers with the length of this
    // list.
    ReadWeaponPorts(FindMember(parameters, "WeaponPorts"), type.WeaponPorts);
    StateReader(nullptr, parameters)("Weapons", type.Weapons);
    NoteWrongPorts(type.Weapons, type);
}

void ReadParameters(const N5cHandle& parameters, dmWeaponTowerInfo& tower) {
    ReadArmament(parameters, tower);
    ReadElements(FindMember(parameters, "Towers"), [&](const N5cHandle& element, const N5cHandle&) {
        dmWeaponTowerInfo::Tower part;
        ReadRequired(element, "Position", part.Position);
        tower.Towers.Add(part);
    });
}

void ReadParameters(const N5cHandle& parameters, dmGroundMaterielInfo& vehicle) {
    ReadRequired(parameters, "Armor", vehicle.Armor);
    ReadRequired(parameters, "Velocity", vehicle.Velocity);
    ReadRequired(parameters, "Acceleration", vehicle.Acceleration);
    ReadRequired(parameters, "EffectiveDistance", vehicle.EffectiveDistance);
    double onGroundTargets;
    ReadRequired(parameters, "OnGroundTargets", onGroundTargets);
    vehicle.OnGroundTargets = std::abs(onGroundTargets) > 0.00001;
    ReadArmament(parameters, vehicle);
}

void ReadParameters(const N5cHandle& parameters, dmSmokingObjectInfo& type) {
    ReadElements(FindMember(parameters, "Smokes"), [&](const N5cHandle& element, const N5cHandle&) {
        dmSmokingObjectInfo::SmokeElement smoke;
        ReadRequired(element, "LifeTime", smoke.LifeTime);
        ReadRequired(element, "Velocity", smoke.Velocity);
        ReadRequired(element, "Size", smoke.Size);
        ReadRequired(element, "AngularVelocity", smoke.AngularVelocity);
        ReadRequired(element, "Radius", smoke.Radius);
        ReadRequired(element, "Angle", smoke.Angle);
        ReadRequired(element, "VelocityRandRange", smoke.VelocityRandRange);
        ReadRequired(element, "Freq", smoke.Freq);
        ReadRequired(element, "Texture", smoke.Texture);
        ReadRequired(element, "Axis", smoke.Axis);
        ReadRequired(element, "Position", smoke.Position);
        ReadRequired(element, "Normal", smoke.Normal);
        type.Smokes.Add(smoke);
    });
}

void ReadParameters(const N5cHandle& parameters, dmStationInfo& station) {
    ReadOptional(parameters, "DefenceShield", station.DefenceShield);
    ReadFlag(parameters, "IsBase", station.IsBase);
    ReadElements(FindMember(parameters, "Emblems"), [&](const N5cHandle& element, const N5cHandle&) {
        dmStationInfo::Emblem emblem;
        ReadVariants(TakeMember(element, "File"), emblem.files);
        ReadVariants(FindMember(element, "Bump"), emblem.bumps);
        // Bumps are matched to files by index. Missing ones are filled up with empty elements and
        // surplus ones are cut off.
        emblem.bumps.SetCount(emblem.files.Count());
        ReadVariants(FindMember(element, "Width"), emblem.widths);
        // The same for widths, but with 1 for those that are missing: three files and the single
        // width 2 give 2, 1, 1. Surplus widths stay.
        while (emblem.widths.Count() < emblem.files.Count())
            emblem.widths.Add(1);
        ReadRequired(element, "Place", emblem.Place);
        station.Emblems.Add(emblem);
    });
    ReadExteriorInfo(parameters, station);
    ReadInteriorInfo(parameters, station);
}

void ReadParameters(const N5cHandle& parameters, dmPortInfo& port) {
    ReadOptional(parameters, "DefenceShield", port.DefenceShield);
    ReadInteriorInfo(parameters, port);
}

// These two have no parameters of their own, but ReadType calls ReadParameters for each type and
// wouldn't compile without them.
void ReadParameters(const N5cHandle&, dmResourcesInfo&) {}
void ReadParameters(const N5cHandle&, dmDomnaInfo&) {}

void ReadCommon(const N5cHandle& table, dmEquipmentInfo& type) {
    ReadRequired(table, "Name", type.Name);
    ReadRequired(table, "Description", type.Description);
    ReadRequired(table, "Icon", type.Icon);
    ReadRequired(table, "Model", type.Model);
    ReadOptional(table, "Instalation", type.Instalation);
    ReadOptional(table, "Builder", type.Builder);
    ReadOptional(table, "HUDType", type.HUDType);
    // The full name serves unless there is a short one, so Name has to be read before this.
    type.ShortName = type.Name;
    ReadOptional(table, "ShortName", type.ShortName);
    ReadRequired(table, "ProducerPrice", type.ProducerPrice);
    ReadOptional(table, "MenuModel", type.MenuModel);
    ReadOptional(table, "LoadDistance", type.LoadDistance);
    ReadOptional(table, "Mass", type.Mass);
    ReadOptional(table, "ItemMass", type.ItemMass);
}

template <class Type>
std::unique_ptr<dmEquipmentInfo> ReadType(const N5cHandle& table) {
    auto type = std::make_unique<Type>();
    // First, because the parameters of ships need the model to check their ports.
    ReadCommon(table, *type);
    // The overload is chosen by Type when this is compiled; no virtual call is involved.
    ReadParameters(TakeMember(table, "Parameters"), *type);
    return type;
}

// A new kind of equipment needs an entry here and a ReadParameters for its class. The names are
// compared with 'Type' letter by letter.
constexpr struct {
    const char* name;
    std::unique_ptr<dmEquipmentInfo> (*read)(const N5cHandle& table);
} EquipmentTypes[] = {
    {"Drill", ReadType<dmDrillInfo>},         {"Weapon", ReadType<dmWeaponInfo>},
    {"Ship", ReadType<dmShipInfo>},           {"Upgrade", ReadType<dmUpgradeInfo>},
    {"Resources", ReadType<dmResourcesInfo>}, {"WeaponTower", ReadType<dmWeaponTowerInfo>},
    {"Station", ReadType<dmStationInfo>},     {"Port", ReadType<dmPortInfo>},
    {"Domna", ReadType<dmDomnaInfo>},         {"SmokingObject", ReadType<dmSmokingObjectInfo>},
    {"SpaceMine", ReadType<dmSpaceMineInfo>}, {"GroundMateriel", ReadType<dmGroundMaterielInfo>},
};

// Those of a ship stand beside its model.
int CountPorts(const dmEquipmentInfo& type) {
    // Towers and vehicles bring their ports in their own tables, which have been read by now.
    if (const auto* tower = dynamic_cast<const dmWeaponTowerInfo*>(&type))
        return static_cast<int>(tower->WeaponPorts.Count());
    if (const auto* vehicle = dynamic_cast<const dmGroundMaterielInfo*>(&type))
        return static_cast<int>(vehicle->WeaponPorts.Count());
    // With the highest number as the count, no port number is too high, so a missing model doesn't
    // cause a second message for each weapon.
    if (!FileExists(type.Model))
        return std::numeric_limits<int>::max(); // which is another mistake
    const std::vector<std::string> keys = IniListKeys(type.Model, "WeaponPorts");
    const auto hasPort = [&](int number) {
        const std::string wanted = "Port" + std::to_string(number) + "Type";
        return std::ranges::any_of(keys, [&](const std::string& key) { return IsSameWord(key, wanted); });
    };
    int count = 0;
    // Ports are numbered from 1 without gaps: with Port1Type, Port2Type and Port4Type the count is
    // 2.
    while (hasPort(count + 1))
        ++count;
    return count;
}

} // namespace

void NoteWrongPorts(const ShipWeapons& weapons, const dmEquipmentInfo& type) {
    constexpr int least = -3; // up to -1: the first free one of a kind
    // Port numbers of weapons begin at 0, so two ports allow -3 to 1, and none at all only -3 to
    // -1. Without weapons there is nothing to check, and the model's file isn't opened.
    const int last = weapons.IsEmpty() ? 0 : CountPorts(type) - 1;
    for (const ShipWeapon& weapon : weapons)
        if (weapon.PortNumber < least || weapon.PortNumber > last)
            NoteMistake("'PortNumber' of '" + std::string(weapon.WeaponName) + "' is " +
                        std::to_string(weapon.PortNumber) + " and should be from " + std::to_string(least) +
                        " to " + std::to_string(last));
}

// Null when the type is unknown, which callers have to expect.
std::unique_ptr<dmEquipmentInfo> ReadEquipment(const N5cHandle& table) {
    // Has to live until the type is read completely: its end names the members that nobody looked
    // up. The name is fetched first, so that each message can begin with it.
    const BeingRead equipment("equipment", FindMember(table, "Name").GetString());
    const N5cHandle typeName = TakeMember(table, "Type");
    for (const auto& type : EquipmentTypes)
        if (typeName.GetString() == type.name)
            return type.read(table);
    NoteMistake(typeName, "a kind of equipment");
    // No reader has run, so almost every member would be reported as unread on top of the real
    // mistake.
    BeingRead::NoteUnknown();
    return nullptr;
}

void ReadPersonalEmblems(const N5cHandle& list) {
    // The list is shared by all ships. It is emptied first, so reading again replaces the emblems
    // and doesn't double them.
    dmShipInfo::PersonalEmblems().Clear();
    ReadElements(list, [](const N5cHandle& element, const N5cHandle&) {
        dmShipInfo::PersonalEmblems().Add(ReadEmblem(element, dmShipInfo::Ensigns));
    });
}
