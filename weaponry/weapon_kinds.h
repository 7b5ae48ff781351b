#pragma once

#include "weaponry/weapon.h"

#include <memory>
#include <string_view>

// The kinds of weapons by the names that equipment has for them (SubType); letter case doesn't matter. The
// list stands in weapon_kinds.cpp.
struct WeaponKind {
    const char* name;
    std::unique_ptr<Weapon> (*create)();
};

std::unique_ptr<Weapon> CreateWeapon(std::string_view kindName); // null for an unknown name

// Of who holds the trigger and always hits.
float GetDamagePerSecond(const dmWeaponInfo& type);

// One more, that stays until the program ends, for tests.
void RegisterWeaponKind(const WeaponKind& kind);
