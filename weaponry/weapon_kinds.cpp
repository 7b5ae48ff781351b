/*
 * Keeps the list of weapon kinds by name and makes weapons from it. Kinds() holds the one list,
 * which RegisterWeaponKind lengthens and CreateWeapon searches. GetDamagePerSecond makes a
 * short-lived weapon through CreateWeapon just to learn whether the type is a laser.
 */
#include "weaponry/weapon_kinds.h"

#include "weaponry/football_weapon.h"
#include "weaponry/laser.h"
#include "weaponry/meteor_weapon.h"
#include "weaponry/rockets.h"
#include "weaponry/shots.h"

#include <algorithm>
#include <vector>

namespace {

template <class Kind>
std::unique_ptr<Weapon> Create() {
    return std::make_unique<Kind>();
}

std::vector<WeaponKind>& Kinds() {
    // Made at the first call, so code that registers a kind while the program is still starting
    // finds the list ready.
    static std::vector<WeaponKind> kinds = {
        {"Laser", Create<Laser>},
        {"StarDevourerWeapon", Create<StarDevourerWeapon>},
        {"AntiPhoton", Create<AntiPhoton>},
        {"Maser", Create<Maser>},
        {"MainCalliber", Create<MainCalliber>},
        {"MachineGun", Create<MachineGun>},
        {"Rockets", Create<RocketLauncher>},
        {"GuidedRockets", Create<GuidedRocketLauncher>},
        {"Torpedo", Create<Torpedo>},
        {"Bombs", Create<Bombs>},
        {"CassetteBombs", Create<CassetteBombs>},
        {"CounterMissiles", Create<CounterMissiles>},
        {"MeteorWeapon", Create<MeteorWeapon>},
        {"FootballWeapon", Create<FootballWeapon>},
    };
    return kinds;
}

} // namespace

void RegisterWeaponKind(const WeaponKind& kind) { Kinds().push_back(kind); }

std::unique_ptr<Weapon> CreateWeapon(std::string_view kindName) {
    const N5String name(kindName);
    // The first match wins, so a registered kind can't replace a listed one of the same name.
    for (const WeaponKind& kind : Kinds())
        if (name.CompareCString(kind.name) == 0)
            return kind.create();
    return nullptr;
}

float GetDamagePerSecond(const dmWeaponInfo& type) {
    const std::unique_ptr<Weapon> weapon = CreateWeapon(type.SubType.View());
    const float shine = dynamic_cast<const Laser*>(weapon.get()) ? Laser::ShineShare * type.ReloadTime : 0;
    const auto size = static_cast<float>(std::max(type.PackSize, 1));
    const float pause = type.PackReload > 0 ? type.PackReload : type.ReloadTime;
    // A pack has size - 1 short pauses and one long one: 4 shots of 10 damage with a reload of 0.5
    // and a pack reload of 3, not of a laser, take 3 * 0.5 + 3 = 4.5 s, about 8.9 a second.
    const float time = (size - 1) * type.ReloadTime + pause + size * shine;
    return time > 0 ? size * type.DamageFactor / time : 0;
}
