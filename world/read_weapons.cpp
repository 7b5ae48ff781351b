/*
 * Turns each element of a script list into a new weapon in the caller's list, without clearing
 * what that list held before.
 */
#include "world/read_weapons.h"

#include "engine/script/values.h"
#include "world/read_values.h"

void ReadWeapons(const N5cHandle& list, ShipWeapons& weapons, bool withMasks) {
    ReadElements(list, [&](const N5cHandle& element, const N5cHandle&) {
        ShipWeapon& weapon = weapons.Add();
        ReadRequired(element, "PortNumber", weapon.PortNumber);
        ReadRequired(element, "WeaponName", weapon.WeaponName);
        // Only the number 0 switches it off, 0.5 does not.
        const auto* enabled = FindMember(element, "Enabled").As<N5cNumber>();
        weapon.Enabled = !enabled || enabled->number != 0;
        ReadOptional(element, "MissilesLeft", weapon.MissilesLeft);
        // Without the flag, a Masked member in the script is passed over and the weapon keeps its
        // initial value.
        if (withMasks)
            ReadOptional(element, "Masked", weapon.Masked);
    });
}
