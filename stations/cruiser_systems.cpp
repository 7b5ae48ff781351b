/*
 * Translates between system ids and their names, and lets damage nodes break cruiser systems.
 * CruiserDamageKinds makes one effect class answer to several keys; its Read settles the system
 * from the key, and Break passes each switch on to the cruiser's SetSystemWorking.
 */
#include "stations/cruiser_systems.h"

#include "engine/core/text.h"
#include "stations/cruiser.h"
#include "stations/station_damage.h"

#include <algorithm>
#include <charconv>

namespace {

// Indexed by id, so the order must follow CruiserSystem::Id; Weapons stands at 5 for AllWeapons.
constexpr const char* names[] = {"Engines",    "XGenerator", "Communications",
                                 "ForceField", "Hangar",     "Weapons"};
constexpr std::string_view weapon = "Weapon";

bool EndsWith(std::string_view text, const char* ending) {
    const std::size_t length = std::string_view(ending).size();
    return text.size() >= length && IsSameWord(text.substr(text.size() - length), ending);
}

} // namespace

std::string CruiserSystem::GetName(int id) {
    return id < FirstWeapon ? std::string(names[id]) : std::string(weapon) + std::to_string(id - FirstWeapon);
}

int CruiserSystem::Find(std::string_view name) {
    for (int id = 0; id < FirstWeapon; ++id)
        if (IsSameWord(name, names[id]))
            return id;
    int number = 0;
    // The cut goes no further than the end, because substr throws beyond it. Weapon12 gives 18,
    // and Weapon without digits gives None.
    const std::string_view digits = name.substr(std::min(name.size(), weapon.size()));
    const bool isWeapon =
        IsSameWord(name.substr(0, weapon.size()), "Weapon") &&
        std::from_chars(digits.data(), digits.data() + digits.size(), number).ec == std::errc();
    return isWeapon && number >= 0 ? FirstWeapon + number : int{None};
}

std::vector<DamageSystem::EffectKind> CruiserDamageKinds() {
    constexpr auto system = DamageSystem::Create<CruiserSystemDamage>;
    return {{"engines", system},    {"xgenerator", system}, {"communications", system},
            {"forcefield", system}, {"hangar", system},     {"weaponslot", system}};
}

void CruiserSystemDamage::Read(const N5String& file, const N5String& section, const N5String& key) {
    constexpr std::string_view slotName = "weaponslot";
    if (key.View().find(slotName) != std::string_view::npos) {
        const Weapons& weapons = static_cast<Cruiser&>(GetOwnerObject()).GetWeapons();
        // A negative answer becomes slot 0, so that system is still a weapon.
        system =
            CruiserSystem::FirstWeapon + std::max(ReadBrokenWeapon(*node, weapons, file, section, key), 0);
        return;
    }
    // CruiserHull lets the excess damage of such a node reach the hull, and goes on hitting it
    // when it is destroyed.
    node->kind = DamageSystem::Node::CarriesSystem;
    for (int id = 0; id < CruiserSystem::NamedCount; ++id)
        if (EndsWith(key, names[id]))
            system = id;
}

void CruiserSystemDamage::Break(bool broken) const {
    static_cast<Cruiser&>(GetOwnerObject()).SetSystemWorking(system, !broken);
}
