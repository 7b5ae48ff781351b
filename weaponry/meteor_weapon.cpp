/*
 * Chooses where a laser beam goes. For the player's ship PickGoal looks for a meteor in a cone
 * round the aim and fails if there is none; for others it picks a random direction. Both ways set
 * the aim from the muzzle.
 */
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

bool MeteorWeapon::StopFiring() {
    SetState(Idle);
    return Laser::StopFiring();
}

bool MeteorWeapon::PickGoal() {
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    if (ship && ship->IsPlayer())
        return AimAtMeteor();
    AimAtSky();
    // Fails one time in ten, though the aim has been set by then.
    return RandomNumber() % 10 != 0;
}

bool MeteorWeapon::AimAtMeteor() {
    const auto* meteors = GetOwner().game.FindTask<Meteors>();
    const TVector<double> muzzle = GetMuzzle();
    const N5mVector ahead = GetDirection();
    for (int i = 0; meteors && i < meteors->Count(); ++i) {
        const N5mVector way = (meteors->GetPosition(i) - muzzle).ToFloat();
        const float along = way.DotWith(ahead);
        // The cone widens evenly from the muzzle: with a radius of 100 at range 1000, a meteor 500
        // ahead may be up to 50 aside. The first in the list wins, not the nearest.
        if (along <= 0 || along >= GetRange() ||
            (way - ahead * along).Length() >= coneRadius * along / GetRange())
            continue;
        AimAt(meteors->GetPosition(i));
        return true;
    }
    return false;
}

// Up to half a radian beside the location's Z axis.
void MeteorWeapon::AimAtSky() {
    const float turn = RandomFraction() / 2, rise = RandomFraction() / 2;
    const N5mVector way = ToWorld(N5mQuaternion::FromAngles(rise, turn, 0), {0, 0, GetRange()});
    AimAt(GetMuzzle() + Widen(way));
}

TVector<double> MeteorWeapon::GetFlashPlace() const {
    return GetMuzzle() + Widen(GetDirection() * GetLength());
}
