#include "weaponry/weapon_kinds.h"

#include <vector>

namespace {

std::vector<WeaponKind>& Kinds() {
    static std::vector<WeaponKind> kinds;
    return kinds;
}

} // namespace

void RegisterWeaponKind(const WeaponKind& kind) { Kinds().push_back(kind); }

std::unique_ptr<Weapon> CreateWeapon(std::string_view kindName) {
    const N5String name(kindName);
    for (const WeaponKind& kind : Kinds())
        if (name.CompareCString(kind.name) == 0)
            return kind.create();
    return nullptr;
}
