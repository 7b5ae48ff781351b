/*
 * Carries a hit, a collision or an order to explode through to the ship's hull and, at the end, to
 * its wreck. Points of impact are turned into the ship's own axes and handed to HullDamage, which
 * holds the nodes and remembers who attacked and what was met. That memory is set before the
 * damage is done and, for attackers, cleared after it, so that Explode can name the destroyer.
 * Explode runs once until Repair takes the ship back into service.
 */
#include "effects/mega_explosion.h"
#include "engine/render/node.h"
#include "engine/script/print.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "ships/ship_events.h"
#include "ships/ship_explosion.h"
#include "ships/ship_parts.h"
#include "world/ship.h"

#include <algorithm>

// Hits, crashes and what comes of them.

// ---- Weapons

void Ship::OnHit(const WeaponHit& hit) {
    // A hit without a weapon or on a ship without a record is ignored, as is one on a ship already
    // exploded or being removed.
    const dmShip* record = GetShipRecord();
    if (!IsLoaded() || exploded || IsBeingRemoved() || !record || !hit.weapon)
        return;
    parts->pilot.OnHit();
    // A factor of 1.5, a hit of 100 and an armour coefficient of 2 give 75.
    const float damage = hit.weapon->GetDamageFactor() * hit.damage / GetArmourCoef();
    const dmWeaponInfo* weapon = hit.type;

    HullDamage& hull = parts->damage;
    // Attacker and event are filled in before the damage, because the hull may need them while it
    // is being hit.
    hull.lastAttacker = hit.attacker;
    hull.hitEvent = MakeShipEvent("ShipHit", *this);
    hull.hitEvent.Member("ship_type").Set("ship");
    AddAttacker(hull.hitEvent, hit.attacker);
    hull.hitEvent.Member("weapon").Set(weapon ? weapon->Name : N5String());
    hull.hitEvent.Member("damage").Set(damage);
    // The difference is taken in doubles and only then cut to float, so that large coordinates
    // don't cost precision.
    const N5mVector point = ToBody(GetOrientation(), (hit.point - GetPosition()).ToFloat());
    DamageAtPoint(point, damage, weapon ? std::clamp(weapon->ShieldDamageFactor, 0.0f, 1.0f) : 0);
    hull.PostHitEvent(); // when nothing could be damaged
    // Otherwise later damage from something else would be put down to this attacker.
    hull.lastAttacker = {};
}

void Ship::ApplyHitDamage(int node, const N5mVector& point, float damage, float energyShare) {
    if (IsLoaded())
        parts->damage.Hit(node, point, damage, energyShare);
}

void Ship::DamageAtPoint(const N5mVector& point, float damage, float energyShare) {
    // For callers that know only a point: the hull looks for the node that belongs to it.
    if (IsLoaded())
        parts->damage.Hit(parts->damage.FindNode(point), point, damage, energyShare);
}

void Ship::DamageByShot(LiveObject* attacker, const N5mVector& point, float damage, float energyShare) {
    parts->damage.lastAttacker = attacker;
    DamageAtPoint(point, damage, energyShare);
    parts->damage.lastAttacker = {};
}

void Ship::DamageByContact(const Collidable& other, const N5mVector& point, float damage, float energyShare) {
    // A named local, so that it lasts until the damage is done; an unnamed one would be gone
    // before the next line.
    const HullDamage::Meeting meeting(parts->damage, &other);
    DamageAtPoint(point, damage, energyShare);
}

// The nose points along +z, so this point lies astern on the ship's axis. None of the damage
// counts as energy.
void Ship::ApplyOverheatDamage(float damage) { DamageAtPoint({0, 0, -GetDimensions().z}, damage, 0); }

// ---- What scripts and displays want to know

int Ship::GetDamageNodeCount() const { return IsLoaded() ? parts->damage.system.GetNodeCount() : 0; }

void Ship::SetNodeArmourDamage(int node, float damage) {
    if (IsLoaded())
        parts->damage.SetDamage(node, &DamageNode::Armour, damage);
}

void Ship::SetNodeEnergyDamage(int node, float damage) {
    if (IsLoaded())
        parts->damage.SetDamage(node, &DamageNode::EnergyArmour, damage);
}

float Ship::GetNodeCondition(int node) const { return parts->damage.system.GetNode(node).GetCondition(); }
void Ship::SetNodeCondition(int node, float condition) { parts->damage.SetFraction(node, condition); }

float Ship::GetDamageRatio() const { return IsLoaded() ? parts->damage.GetRatio() : 0; }

float Ship::GetSystemEnergyDamage(int system) const {
    // Both member pointers have to name the same layer: energy armour here, plain armour in the
    // method below.
    return IsLoaded() ? parts->damage.GetSystemDamage(system, &DamageNode::EnergyArmour,
                                                      &Prototype::Armour::energyArmour)
                      : 0;
}

float Ship::GetSystemArmourDamage(int system) const {
    return IsLoaded() ? parts->damage.GetSystemDamage(system, &DamageNode::Armour, &Prototype::Armour::armour)
                      : 0;
}

bool Ship::IsSystemSmoking(int system) const { return IsLoaded() && parts->damage.IsSmoking(system); }

// ---- Crashes

bool Ship::OnCollision(const N5mVector& impactVelocity, const RayHit& hit) {
    if (!IsLoaded() || exploded)
        return false;
    DynamicShip::OnCollision(impactVelocity, hit);
    const HullDamage::Meeting meeting(parts->damage, hit.collidable);
    if (fullGodMode) {
        OnSoftContact();
        return true;
    }
    constexpr float hard = 50, harmless = 20; // metres per second
    // An impact of 60 m/s with a factor of 0.5 counts as 30. That is a soft contact, but above
    // harmless, so it does 0.05 * 30 = 1.5 damage.
    const float impact = impactVelocity.Length() * hit.impactFactor;
    auto* const other = dynamic_cast<PhysicalObject*>(hit.collidable);
    // God mode covers hits on physical objects and those that name no collidable. Any other
    // collidable still destroys the ship above the hard limit.
    const bool isSafe = godMode && (!hit.collidable || other);
    if (impact <= hard || isSafe) {
        OnSoftContact();
        if (impact > harmless && !godMode)
            parts->damage.Crash(ToBody(GetOrientation(), (hit.point - GetPosition()).ToFloat()),
                                0.05f * impact);
        return true;
    }
    OnDestroyed();
    // The cast of a null pointer gives null, so a hit without another object ends here. OnRammed
    // doesn't ram back, so the two can't call each other without end.
    if (auto* ship = dynamic_cast<Ship*>(other); ship && ship->IsLoaded() && !ship->exploded)
        ship->OnRammed(this);
    return false;
}

void Ship::OnRammed(const Ship* by) {
    const HullDamage::Meeting meeting(parts->damage, by);
    if (!IsProtected())
        OnDestroyed();
}

// ---- The end

void Ship::Explode() {
    if (!IsLoaded() || exploded)
        return;
    const TVector<double> place = GetPosition();
    PrintText(N5String::Format("%s vector(%f,%f,%f)\n",
                               GetDescription() ? GetDescription()->Name.CharPtr() : "", place.x, place.y,
                               place.z));
    // Set early, so that a second call from anything below returns at once.
    exploded = true;
    // Copied now, because the callers clear lastAttacker as soon as they get control back.
    parts->damage.destroyer = parts->damage.lastAttacker;
    parts->docking.LetGo();
    parts->weapons.StopAll();
    parts->weapons.StopLockSecondary(true);
    MegaExplosion::Start(game, place, 2 * GetRadius(), GetVelocity(), MegaExplosion::OfShip);
    // Comes before the ship is disabled, and needs its model while it is still there to be broken
    // up.
    BreakUp();
    SetPhysicsEnabled(false);
    SetEnabled(false); // nobody runs into what isn't seen any more
    if (!game.scenario)
        return;
    if (IsPlayer())
        game.scenario->OnPlayerShipDestroyed();
    else
        game.scenario->OnShipDestroyed(*this);
}

void Ship::ExplodeBy(LiveObject* destroyer) {
    // Explode takes its destroyer from lastAttacker, so it is set just for this call.
    parts->damage.lastAttacker = destroyer;
    Explode();
    parts->damage.lastAttacker = {};
}

LiveObject* Ship::GetAttacker() const { return parts->damage.lastAttacker.Get(); }
const Collidable* Ship::GetMet() const { return parts->damage.met; }
LiveObject* Ship::GetDestroyer() const { return parts->damage.destroyer.Get(); }

const DamageSystem* Ship::GetDamageSystem() const { return &parts->damage.system; }

// The pieces take the model's place.
void Ship::BreakUp() {
    constexpr float speed = 40; // metres per second
    N5tNode* const model = GetModelNode();
    // Held until the end of the method, so it still exists while the pieces are made.
    const DamageSystem::Shape shape(*this);
    // Without a model the root is null, and ThrowPieces then does nothing.
    ThrowPieces(model ? model->FindByName("oblomki_hull") : nullptr, speed);
    SetVisible(false);
}

void Ship::ThrowPieces(N5tNode* root, float speed) {
    if (GetModelNode() && ShipExplosion::IsWanted(game))
        game.AddTask(new ShipExplosion(*this, root, speed));
}

void Ship::Repair() {
    if (!IsLoaded())
        return;
    // Tells a wreck brought back from a ship that was merely damaged; only the former has to be
    // shown and enabled again.
    const bool isBack = std::exchange(exploded, false);
    if (isBack) {
        SetVisible(true);
        SetEnabled(true);
    }
    if (dmShip* record = GetShipRecord()) {
        record->NeedSave = 1;
        record->Burning = false;
    }
    parts->hullFire.PutOut();
    parts->damage.RepairAll();
    if (isBack) { // what follows it would be the old one's
        parts->fires.Forget();
        parts->flames.BeginTrail();
    }
    // Done for a merely damaged ship as well; after an explosion this undoes what Explode switched
    // off.
    SetPhysicsEnabled(true);
    Refuel();
}
