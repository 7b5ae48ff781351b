/*
 * Lets a computer gunner work one cannon of a ship. On each Update he makes sure that he may act,
 * picks a target at intervals or when the old one is lost, and turns the gun towards it. He fires
 * while it points closely enough and otherwise holds fire. The flag fires remembers whether the
 * shooting is his, so that he doesn't stop a player who uses the gun himself.
 */
#include "ships/tower_ai.h"

#include "objects/physics/body_frame.h"
#include "ships/cannon.h"
#include "weaponry/turret.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <algorithm>

// Turning on what is already on leaves the fire alone; each other call stops it.
void ShipTowerAI::Enable(bool on) {
    if (std::exchange(enabled, on) != on || !on) // nor does whoever leaves the gun to him fire on
        HoldFire();
}

void ShipTowerAI::HoldFire() {
    fires = false;
    ship.GetWeapons().StopSpecial(cannon);
}

// Looks at all special weapons of the ship, not just the one on this cannon. Ammunition counts
// unless it is exactly 0, so a negative number passes too.
bool ShipTowerAI::HasWeapon() const {
    const Weapons& weapons = ship.GetWeapons();
    for (int i = 0; i < weapons.Count(); ++i) {
        const Weapon& weapon = weapons[i];
        if (weapon.kind == Weapon::Special &&
            ((weapon.GetInfo() && weapon.GetInfo()->ShieldDamageFactor > 0.00001f) || weapon.GetAmmo() != 0))
            return true;
    }
    return false;
}

void ShipTowerAI::Update(float time) {
    Ship::Cannon* const gun = ship.GetCannon(cannon);
    const dmShip* record = ship.GetShipRecord();
    if (!gun || !record)
        return;
    if (!enabled || !record->TowerAIEnabled || !HasWeapon()) {
        if (fires) // else somebody else may
            HoldFire();
        if (!ship.IsPlayer() || (enabled && !record->TowerAIEnabled)) // else it stays as the player left it
            Relax(*gun, time);
        return;
    }
    constexpr float pause = 5;
    sinceChoice += time;
    if (sinceChoice > pause) {
        // Subtracted rather than set to zero, so the excess counts towards the next choice: 5.02
        // leaves 0.02.
        sinceChoice -= pause;
        ChooseTarget();
    }
    // Also covers a target that has vanished or stopped being an enemy between two choices. While
    // there is none, the search is repeated on every update.
    if (target.IsNull() || !IsEnemy(*target.Get()))
        ChooseTarget();
    if (!target.IsNull() && Aim(*gun, time))
        return Fire();
    HoldFire();
    if (target.IsNull())
        Relax(*gun, time);
}

bool ShipTowerAI::IsEnemy(const LiveObject& object) const {
    // Uses the ship's record unchecked; Update has returned before this if there is none.
    return ship.GetShipRecord()->Hostility != Neutral && ship.Fights(object) &&
           object.GetDescription()->kind == ObjectKind::Ship;
}

// Near ones rather than far ones, and what others can't reach: those behind the tower at rest.
void ShipTowerAI::ChooseTarget() {
    const Ship::Cannon& gun = *ship.GetCannon(cannon);
    const float range = ship.GetWeapons().GetMaxRange(Weapon::Special);
    target = {};
    float best = 0;
    for (LiveObject* object : AllCollection<LiveObject>::Array) {
        if (!IsEnemy(*object))
            continue;
        const N5mVector way =
            ToBody(ship.GetOrientation(), (object->GetPosition() - ship.GetPosition()).ToFloat()) -
            gun.GetAimPoint();
        const float distance = way.Length();
        const float score = (1 - 0.5f * way.DotWith(gun.GetForward())) * (range - distance);
        // The first enemy within range is taken whatever its score, which may be negative. After
        // that only a higher score replaces it, so the earlier one wins a tie.
        if (distance > range || (!target.IsNull() && score <= best))
            continue;
        best = score;
        target = object;
    }
}

bool ShipTowerAI::Aim(Ship::Cannon& gun, float time) const {
    const N5mVector way =
        ToBody(ship.GetOrientation(), (target->GetPosition() - ship.GetPosition()).ToFloat()) -
        gun.GetAimPoint();
    // The direction to the target as the gun sees it, of length 1, with z along the barrel.
    N5mVector seen;
    WithLength(way, 1).TransformDirection(seen, gun.GetAimMatrix());
    // What is behind is turned to at full speed.
    const auto turn = [&seen](float aside) { return seen.z >= 0 ? aside : aside < 0 ? -1.0f : 1.0f; };
    // The sideways part shrinks as the gun comes round, so the turn slows down near the target
    // instead of swinging past it.
    gun.TurnTower(time * turn(seen.x));
    gun.TurnBarrel(-time * turn(seen.y));
    // The cosine of about 18 degrees. It is compared with the direction from before this step's
    // turn.
    constexpr float sure = 0.95f;
    return seen.z > sure;
}

// At the ship, for weapons that follow it, and at where it will be.
void ShipTowerAI::Fire() {
    fires = true;
    Weapons& weapons = ship.GetWeapons();
    N5mVector motion = -ship.GetVelocity();
    const float speed = weapons.GetAverageShotSpeed(Weapon::Special);
    if (const auto* moving = dynamic_cast<const PhysicalObject*>(target.Get()); moving && speed > 0)
        motion += moving->GetVelocity();
    const TVector<double> place = target->GetPosition();
    // The flight time of a shot: 1000 m at 500 m/s take 2 seconds, so a target that drifts by 30
    // m/s relative to the ship is led by 60 m. Without a speed the time is 0 and the aim is its
    // present place.
    const float time = speed > 0 ? static_cast<float>((place - ship.GetPosition()).Length()) / speed : 0;
    weapons.Fire(ShotTarget(target.Get()), Weapon::Special, cannon);
    weapons.Fire(ShotTarget(place + Widen(motion * time)), Weapon::Special, cannon);
}

void ShipTowerAI::Relax(Ship::Cannon& gun, float time) {
    // The step is proportional to the angle that is left, so the gun eases into its rest position.
    gun.TurnTower(-time * gun.GetTowerAngle() / 3);
    gun.TurnBarrel(-time * gun.GetBarrelAngle() / 3);
}
