/*
 * Turns hits, crashes and direct settings into damage of single nodes, and that into what the
 * whole ship suffers. Hit, SetDamage and SetFraction change the numbers in the ship's record,
 * which FindTaken looks up, then call Settle. That hands the node's state to the damage system,
 * sums the hull anew, and raises warnings or ends the ship. Load and RepairAll go round Settle.
 * Load must come first, for it sizes the armour list that the others index by node number.
 */
#include "ships/hull_damage.h"

#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "ships/damage_kinds.h"
#include "ships/ship_events.h"
#include "ships/ship_fires.h"
#include "ships/ship_parts.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Nothing = 0.00001f;

float Excess(float value, float most) { return std::max(value - most, 0.0f); }

// Spreads a hit over the layers of a node. Gives what went through.
float TakeHit(DamageNode& taken, const Ship::Prototype::Armour& most, float energy, float force) {
    // With limits of 100 and 50, a fresh node hit by energy 30 and force 40 ends at 70 and 40, and
    // nothing goes through. The same hit again fills the energy armour to 100, brings the armour
    // to 80 and gives 30.
    taken.EnergyArmour += energy;
    taken.Armour += Excess(taken.EnergyArmour, most.energyArmour);
    taken.EnergyArmour = std::min(taken.EnergyArmour, most.energyArmour);
    const float throughEnergy = Excess(taken.Armour, most.armour);
    // Force wears the energy armour down, too.
    taken.EnergyArmour += std::min(Excess(force, throughEnergy), most.energyArmour - taken.EnergyArmour);
    // Not capped, unlike the energy armour: SumHull reads what stands above the limit as the
    // hull's damage.
    taken.Armour += force;
    return throughEnergy + Excess(taken.Armour, most.armour);
}

} // namespace

// ---- The nodes

void HullDamage::Load() {
    const Ship::Prototype* type = ship.GetType();
    dmShip* const record = ship.GetShipRecord();
    system.ReadNodes(type ? type->file : N5String(), "Damage", ShipDamageKinds());
    const auto count = static_cast<std::uint32_t>(system.GetNodeCount());
    armour = type ? type->armour : std::vector<Armour>();
    // One entry for each node, however many the type lists, since node numbers index it unchecked.
    armour.resize(count);
    threshold = type ? type->hull : 1;
    if (!record)
        return;
    if (record->DamageNodes.Count() < count)
        record->DamageNodes.SetCount(count);
    // GetFraction needs a record entry for each node, so the record has to grow first. Settle is
    // left out, so a ship that loads damaged raises no warnings.
    for (int i = 0; i < system.GetNodeCount(); ++i)
        system.GetNode(i).SetCondition(GetFraction(i));
}

DamageNode* HullDamage::FindTaken(int node) const {
    dmShip* const record = ship.GetShipRecord();
    const bool known = record && node >= 0 && node < system.GetNodeCount() &&
                       static_cast<std::uint32_t>(node) < record->DamageNodes.Count();
    return known ? &record->DamageNodes[static_cast<std::uint32_t>(node)] : nullptr;
}

float HullDamage::GetFraction(int node) const {
    const DamageNode& taken = *FindTaken(node);
    const Armour& most = armour[static_cast<std::size_t>(node)];
    return GetDamageFraction(taken, most.energyArmour, most.armour);
}

// Armour damage of 80 where 50 is the limit adds 30; the energy armour adds nothing.
float HullDamage::SumHull() const {
    float sum = 0;
    for (int i = 0; i < system.GetNodeCount(); ++i)
        if (const DamageNode* taken = FindTaken(i))
            sum += Excess(taken->Armour, armour[static_cast<std::size_t>(i)].armour);
    return sum;
}

int HullDamage::FindNode(const N5mVector& point) const {
    return system.FindNearestNodeIf(point, [](const DamageSystem::Node& node) {
        return std::ranges::any_of(node.destroyedLevel.effects, [](const auto& effect) {
            return dynamic_cast<const DamageShipSystem*>(effect.get()) != nullptr;
        });
    });
}

bool HullDamage::CarriesSystem(int node, int id) const {
    return std::ranges::any_of(system.GetNode(node).destroyedLevel.effects, [id](const auto& effect) {
        const auto* broken = dynamic_cast<const DamageShipSystem*>(effect.get());
        return broken && broken->GetSystem() == id;
    });
}

float HullDamage::GetSystemDamage(int id, float DamageNode::*layer, float Armour::*most) const {
    float worst = 0;
    for (int i = 0; i < system.GetNodeCount(); ++i) {
        const DamageNode* const taken = FindTaken(i);
        const float whole = armour[static_cast<std::size_t>(i)].*most;
        // A limit of 0 would divide by zero. Armour damage has no cap, so 80 of 50 gives 1.6.
        if (taken && whole > 0 && CarriesSystem(i, id))
            worst = std::max(worst, taken->*layer / whole);
    }
    return worst;
}

bool HullDamage::IsSmoking(int id) const {
    const auto smokes = [](const auto& effect) {
        return dynamic_cast<const DamageParticles*>(effect.get()) != nullptr;
    };
    for (int i = 0; i < system.GetNodeCount(); ++i) {
        const DamageSystem::Node& node = system.GetNode(i);
        // Smoke counts only from levels that are active now, while the system is looked up in the
        // destroyed level, active or not.
        for (unsigned level = 0; level < node.GetActiveLevels(); ++level)
            if (std::ranges::any_of(node.levels[level].effects, smokes) && CarriesSystem(i, id))
                return true;
    }
    return false;
}

void HullDamage::PutOutFires() {
    for (int i = 0; i < system.GetNodeCount(); ++i)
        system.GetNode(i).ForEach<DamageParticles>([](DamageParticles& fire) { fire.PutOut(); });
}

// Not at once: the solver may be pushing the ship by one of them.
void HullDamage::FitCollisionPoints() {
    const Ship::Prototype* const type = ship.GetType();
    if (!std::exchange(isReshaped, false) || !type)
        return;
    ship.GetCollisionPoints().Clear();
    for (const N5mVector& point : type->collisionPoints)
        if (!system.HasLost(point))
            ship.GetCollisionPoints().Add(point);
}

// ---- Hits

void HullDamage::Hit(int node, const N5mVector& point, float damage, float energyShare) {
    DamageNode* const taken = FindTaken(node);
    if (!taken || ship.IsProtected())
        return;
    const dmShip& record = *ship.GetShipRecord();
    // Damage 100 with a share of 0.4 is energy 40 and force 60; super armour leaves 45 of the
    // force, super shield 34 of the energy.
    float energy = damage * energyShare;
    float force = damage - energy;
    if (record.HasSuperArmor())
        force *= 0.75f;
    if (record.HasSuperShield())
        energy *= 0.85f;
    if (ship.IsShieldOn() && energyShare > 0) {
        if (energy > Nothing) {
            ship.GetParts().glow.ShowShieldHit(point);
            ship.OnShieldHit();
        }
        // The shield takes the energy whole, however much it is; the force goes on to the node.
        energy = 0;
    }
    const float through = TakeHit(*taken, armour[static_cast<std::size_t>(node)], energy, force);
    // Asked before SetOnFire, which makes IsBurning true: only a hit that starts the fire says so
    // in the event.
    const bool ignites = through > Nothing && !ship.GetParts().hullFire.IsBurning();
    if (hitEvent)
        hitEvent.Member("burn").Set(ignites);
    if (through > Nothing)
        SetOnFire();
    // Before Settle, which may end the ship: the hit is posted ahead of whatever that brings.
    PostHitEvent();
    Settle(node, point, true);
}

void HullDamage::SetOnFire() {
    HullFire& fire = ship.GetParts().hullFire;
    if (!fire.IsBurning()) {
        const N5cHandle event = MakeShipEvent("ShipBurn", ship);
        AddAttacker(event, lastAttacker);
        N5cVM::Instance()->PostEvent(event);
    }
    if (!ship.IsPlayer())
        ship.GetShipRecord()->Burning = true;
    // Starts the burning time over, also when the hull burns already; the event above marks only
    // the beginning.
    fire.Ignite();
}

void HullDamage::PostHitEvent() {
    if (hitEvent)
        N5cVM::Instance()->PostEvent(std::exchange(hitEvent, {}));
}

// Who is pushed on is touched in each frame. That is one crash, however many frames there are in a second.
void HullDamage::Crash(const N5mVector& point, float damage) {
    constexpr double pause = 0.3; // seconds between two crashes
    const double now = ship.game.clock.gameTime;
    if (now - crashTime > pause)
        crashDamage = 0;
    crashTime = now;
    // Only what exceeds the worst touch so far is dealt: touches of 10, 10 and 25 cost 10, 0 and
    // 15. The share of 0 makes it all force.
    if (damage > crashDamage)
        ship.DamageAtPoint(point, damage - std::exchange(crashDamage, damage), 0);
}

void HullDamage::SetDamage(int node, float DamageNode::*layer, float damage) {
    DamageNode* const taken = FindTaken(node);
    if (!taken)
        return;
    taken->*layer = std::isnan(damage) ? 0 : damage;
    taken->EnergyArmour = std::min(taken->EnergyArmour, armour[static_cast<std::size_t>(node)].energyArmour);
    Settle(node, system.GetNode(node).position, false);
}

void HullDamage::SetFraction(int node, float fraction) {
    DamageNode* const taken = FindTaken(node);
    if (!taken)
        return;
    const Armour& most = armour[static_cast<std::size_t>(node)];
    // With limits of 100 and 50, a fraction of 0.8 is 120: energy armour 100, armour 20. At 1.2 it
    // is 180, and 30 of the armour's 80 are the hull's.
    const float damage = fraction * (most.energyArmour + most.armour);
    taken->EnergyArmour = std::min(damage, most.energyArmour);
    taken->Armour = Excess(damage, most.energyArmour);
    Settle(node, system.GetNode(node).position, false);
}

void HullDamage::Wear(int node, float damage) {
    if (const DamageNode* taken = FindTaken(node))
        SetDamage(node, &DamageNode::Armour, taken->Armour + damage);
}

// All nodes before any of them tells what follows: the rest would be news.
void HullDamage::RepairAll() {
    for (int i = 0; i < system.GetNodeCount(); ++i)
        if (DamageNode* taken = FindTaken(i))
            taken->Armour = taken->EnergyArmour = 0;
    // Settle's next comparison starts from here, so the warnings can come again.
    hull = 0;
    for (int i = 0; i < system.GetNodeCount(); ++i)
        system.GetNode(i).SetCondition(0);
}

// What follows from a node's new state: effects, warnings, and the ship's end.
void HullDamage::Settle(int node, const N5mVector& point, bool isHit) {
    system.GetNode(node).SetCondition(GetFraction(node), point);
    const float before = std::exchange(hull, SumHull());
    // True only on the way up. At a threshold of 1000, a step from 350 to 900 passes 0.4, 0.5 and
    // 0.8 at once, so several calls may follow one hit.
    const auto passes = [&](float part) { return before < part * threshold && hull >= part * threshold; };
    if (isHit && passes(0.5f))
        ship.OnHeavyHit();
    if (passes(0.4f))
        ship.OnDamagePassed40();
    if (passes(0.8f))
        ship.OnDamagePassed80();
    if (hull < threshold || ship.IsExploded())
        return;
    ship.OnDestroyed();
    ship.SetPhysicsEnabled(false);
}
