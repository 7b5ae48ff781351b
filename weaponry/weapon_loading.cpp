/*
 * Fills a weapon set from the slots of a ship, a tower or a vehicle, or from an ini section for a
 * station. The four loaders empty the set first, then go through the slots and hand them to Add
 * with a lambda that places the weapon. Add finds the equipment in the owner's world, lets
 * CreateWeapon make the object and joins it to the set, so the owner needs a description with a
 * location and a world beforehand. Records lend their own slots, while stations get theirs from
 * ownSlots.
 */
#include "engine/core/cross.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "objects/live_object.h"
#include "platform/log.h"
#include "weaponry/weapon_kinds.h"
#include "weaponry/weapons.h"
#include "world/deposit.h"
#include "world/ground_materiel.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/tower_info.h"
#include "world/world.h"

namespace {

// Null when the owner has no record, location or world, and also when the name belongs to
// equipment that isn't a weapon. Add treats all of these alike.
const dmWeaponInfo* FindType(const LiveObject& owner, const N5String& name) {
    const dmLocationObject* record = owner.GetDescription();
    const dmWorld* world = record && record->location ? record->location->world : nullptr;
    return world ? dynamic_cast<const dmWeaponInfo*>(world->FindEquipment(name)) : nullptr;
}

} // namespace

// The weapons go before ownSlots, from which a station's weapons were loaded.
void Weapons::Clear() {
    weapons.clear();
    ownSlots.Clear();
    current = 0;
}

// The mount comes before the weapon's own loading, which depends on it.
Weapon* Weapons::Add(ShipWeapon& slot, const std::function<void(Weapon&)>& mount, bool withSounds) {
    const dmWeaponInfo* type = FindType(owner, slot.WeaponName);
    std::unique_ptr<Weapon> weapon = type ? CreateWeapon(type->SubType) : nullptr;
    if (!weapon) {
        const dmLocationObject* const record = owner.GetDescription();
        // Either the type or its SubType can be unknown; the SubType is named only when the type
        // was found.
        LogOnce("'" + (record ? std::string(record->Name) : std::string()) + "' carries '" +
                std::string(slot.WeaponName) + "', which is no weapon" +
                (type ? " of a known SubType: " + std::string(type->SubType) : std::string()));
        return nullptr;
    }
    // The set and its power come first, then the mount. The copy of localMount into mount must
    // follow the lambda, which fills localMount, and precede Load.
    weapon->set = this;
    weapon->SetPowerFactor(powerFactor);
    mount(*weapon);
    weapon->mount = weapon->localMount;
    weapon->Load(slot, *type, withSounds);
    return weapons.emplace_back(std::move(weapon)).get();
}

// ---- Ships

void Weapons::LoadShipWeapons(const std::vector<WeaponPort>& ports, dmShip& ship) {
    const DeviceScope scope("ShipWeapons");
    Clear();
    std::vector<char> used(ports.size());
    const auto load = [&](ShipWeapon& slot) {
        const auto index = static_cast<std::size_t>(slot.PortNumber);
        const WeaponPort& port = ports[index];
        // Marked even when Add fails, so a port whose weapon is unknown isn't given to another
        // slot later.
        used[index] = 1;
        Add(
            slot,
            [&](Weapon& weapon) {
                weapon.kind = port.kind;
                weapon.specialIndex = port.kind == Weapon::Special ? port.specialIndex : 0;
                weapon.port = slot.PortNumber;
                weapon.group = port.group;
                weapon.localMount = port.mount;
                weapon.localMount.direction = Normalized(port.mount.direction);
                weapon.nodeName = port.nodeName;
            },
            true);
    };
    // Two passes: slots with a fixed port go first, so that those asking for any port can't take
    // it from them. With two primary ports and the slots -3 and 0, the second slot gets port 0 and
    // the first then gets port 1. The set's order can therefore differ from that of ship.Weapons.
    const auto count = static_cast<int>(ports.size());
    for (ShipWeapon& slot : ship.Weapons)
        if (slot.PortNumber >= 0 && slot.PortNumber < count)
            load(slot);
    for (ShipWeapon& slot : ship.Weapons) {
        const int kind = slot.PortNumber < 0 ? slot.PortNumber + 3 : -1; // -3 to -1: any port of a kind
        if (kind < Weapon::Primary)
            continue;
        // Without a free port of the kind the slot keeps its negative number and no weapon is made
        // for it.
        for (int free = 0; free < count; ++free)
            if (!used[static_cast<std::size_t>(free)] && ports[static_cast<std::size_t>(free)].kind == kind) {
                slot.PortNumber = free;
                load(slot);
                break;
            }
    }
}

// ---- Towers and vehicles

namespace {

void MountOnTower(Weapon& weapon, const TowerWeaponPort& port) {
    weapon.localMount.origin = port.Position;
    weapon.localMount.direction = Normalized(port.Direction);
    switch (port.PortType) {
    case TowerWeaponPort::Primary:
        weapon.kind = Weapon::Primary;
        break;
    case TowerWeaponPort::Secondary:
        weapon.kind = Weapon::Secondary;
        break;
    // Any other port type counts as special too, but with index 0.
    default:
        weapon.kind = Weapon::Special;
        weapon.specialIndex = port.PortType == TowerWeaponPort::Special ? port.SpecialIndex : 0;
    }
}

} // namespace

void Weapons::LoadTowerWeapons(dmDepositObject& tower) {
    const DeviceScope scope("ShipWeapons");
    Clear();
    const auto* type = dynamic_cast<const dmWeaponTowerInfo*>(tower.typeRecord);
    for (ShipWeapon& slot : tower.Weapons)
        if (const auto port = static_cast<unsigned>(slot.PortNumber);
            type && port < type->WeaponPorts.Count())
            Add(
                slot, [&](Weapon& weapon) { MountOnTower(weapon, type->WeaponPorts[port]); }, true);
}

void Weapons::LoadGroundWeapons(dmGroundMateriel& vehicle) {
    const DeviceScope scope("ShipWeapons");
    Clear();
    const auto* type = dynamic_cast<const dmGroundMaterielInfo*>(vehicle.typeRecord);
    for (ShipWeapon& slot : vehicle.Weapons)
        if (const auto port = static_cast<unsigned>(slot.PortNumber);
            type && port < type->WeaponPorts.Count())
            Add(
                slot, [&](Weapon& weapon) { MountOnTower(weapon, type->WeaponPorts[port]); }, true);
}

// ---- Stations

void Weapons::LoadFromIni(const N5String& file, const N5String& section, bool withSounds) {
    const DeviceScope scope("ShipWeapons");
    Clear();
    N5String name;
    for (int number = 0;; ++number) {
        const std::string key = "Weapon" + std::to_string(number);
        // The first missing or empty name ends the list: with Weapon0 and Weapon2 but no Weapon1,
        // just Weapon0 is loaded. A name that is no weapon is logged by Add and the count goes on.
        if (!IniGetN5String(name, file, section, key) || name.IsEmpty())
            return;
        ShipWeapon& slot = ownSlots.Add();
        slot.WeaponName = name;
        // No record gives a number of missiles here, so the slot gets a fixed stock.
        slot.MissilesLeft = 1000;
        const auto mount = [&](Weapon& weapon) {
            IniGetVector(weapon.localMount.origin, file, section, key + "Origin");
            IniGetVector(weapon.localMount.direction, file, section, key + "Direction");
            weapon.localMount.direction = Normalized(weapon.localMount.direction);
            IniGetN5String(weapon.nodeName, file, section, key + "Binding");
            IniGetInt(weapon.group, file, section, key + "Group");
            // The kind isn't named in the section: having an Index key is what makes a weapon
            // special.
            if (IniGetInt(weapon.specialIndex, file, section, key + "Index"))
                weapon.kind = Weapon::Special;
        };
        Add(slot, mount, withSounds);
    }
}
