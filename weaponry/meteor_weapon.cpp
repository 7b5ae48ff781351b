#include "weaponry/meteor_weapon.h"

#include "engine/core/random.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "stations/meteors.h"
#include "world/weapon_info.h"

void MeteorWeapon::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Laser::Load(slot, type, withSound);
    coneRadius = (type.AreaDamageMinRadius + type.AreaDamageMaxRadius) / 2;
}

bool MeteorWeapon::FindMeteor(const TVector<double>& aim, TVector<double>& found) const {
    const StaticObject& owner = GetOwner();
    const auto* meteors = owner.game.FindTask<Meteors>();
    const TVector<double> muzzle =
        owner.GetPosition() + Widen(ToWorld(owner.GetOrientation(), GetMount().origin));
    N5mVector ahead;
    NormalizeFloatVector(ahead, (aim - muzzle).ToFloat());
    for (int i = 0; meteors && i < meteors->Count(); ++i) {
        const N5mVector way = (meteors->GetPosition(i) - muzzle).ToFloat();
        const float along = way.DotWith(ahead);
        if (along <= 0 || along >= GetRange() ||
            (way - ahead * along).Length() >= coneRadius * along / GetRange())
            continue;
        found = meteors->GetPosition(i);
        return true;
    }
    return false;
}

bool MeteorWeapon::Fire(const ShotTarget& aim) {
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    TVector<double> place = aim.ResolvePoint();
    if (ship && ship->IsPlayer()) {
        if (!FindMeteor(place, place)) {
            StopFiring();
            return false;
        }
    } else {
        const float turn = RandomFraction() / 2, rise = RandomFraction() / 2; // radians
        place = GetOwner().GetPosition() +
                Widen(ToWorld(N5mQuaternion::FromAngles(rise, turn, 0), {0, 0, GetRange()}));
    }
    return Laser::Fire(ShotTarget(place));
}
