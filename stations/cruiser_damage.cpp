/*
 * Turns weapon hits and set armour values into node damage, script events and the end of the
 * cruiser, and lists the points that others can aim at. A hit runs from OnHit through ApplyHit to
 * armour, and a system that breaks comes back through SetSystemWorking, which posts its own event.
 * Target indexes count first through systemNodes and then through the towers, so FindSystemNodes
 * has to fill that list before others aim.
 */
#include "effects/mega_explosion.h"
#include "engine/render/node.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "ships/ship_events.h"
#include "ships/ship_explosion.h"
#include "stations/cruiser.h"
#include "world/station.h"

#include <algorithm>
#include <limits>

// What happens to a cruiser when it is hit, and where others aim at it.

// ---- Hits

void Cruiser::OnHit(const WeaponHit& hit) {
    if (destroyed || !IsHitBy(hit) || !GetRecord())
        return;
    const float damage = GetDamage(hit);
    const N5mVector point = ToBody(GetOrientation(), (hit.point - GetPosition()).ToFloat());
    // Held only while the hit is applied, so that PostSystemDamage can name the attacker; a system
    // that breaks through SetNodeArmour is posted with an empty one.
    lastAttacker = hit.attacker;
    const N5cHandle event = MakeHitEvent(*this, "cruiser", hit, damage);
    if (const int system = GetNodeSystem(armour.FindStruckNode(point)); system != CruiserSystem::None)
        event.Member("system").Set(GetSystemName(system));
    N5cVM::Instance()->PostEvent(event);
    ApplyHit(point, damage, GetEnergyShare(*hit.weapon), ToBody(GetOrientation(), hit.normal));
    lastAttacker = {};
}

void Cruiser::ApplyHit(const N5mVector& point, float damage, float energyShare, const N5mVector& normal) {
    const dmStation* const record = GetRecord();
    // OnHit has posted its event by now, so scripts still hear of hits that GodsMode turns into
    // nothing.
    if (!IsLoaded() || destroyed || !record || record->GodsMode)
        return;
    if (armour.Hit(point, damage, energyShare, forceField))
        glows.Add(point, normal);
}

bool Cruiser::SetNodeArmour(int node, float damage) {
    return IsLoaded() && !destroyed && armour.SetDamage(node, &DamageNode::Armour, damage);
}

bool Cruiser::SetNodeEnergyArmour(int node, float damage) {
    return IsLoaded() && !destroyed && armour.SetDamage(node, &DamageNode::EnergyArmour, damage);
}

// The pieces take the model's place.
void Cruiser::Explode() {
    // Setting the flag at once makes a second call, even one from within this one, return without
    // another explosion.
    if (std::exchange(destroyed, true))
        return;
    // Up to a radius of 3000 the speed is 40; above that it grows with the square, so a radius of
    // 6000 gives large 2 and speed 160.
    const float large = std::max(GetRadius() / 3000, 1.0f), speed = 40 * large * large; // metres per second
    MegaExplosion::Start(game, GetPosition(), 2 * GetRadius(), {}, MegaExplosion::OfStation);
    weapons.StopAll();
    if (N5tNode* model = GetModelNode()) {
        N5tNode* const breaking = model->FindByName("oblomki_hull");
        const DamageSystem::Shape shape(*this);
        BreakObject(*this, breaking ? *breaking : *model, speed, true);
    }
    if (GetDescription())
        game.ReleaseInnerObjectOf(*GetDescription());
    EndObject(*this, lastAttacker);
}

// ---- Systems

void Cruiser::FindSystemNodes() {
    systemNodes.clear();
    // Searching from the last node down picks the highest numbered node of each system. A system
    // without a node gets no entry, so a place in systemNodes is not a system id: without an
    // XGenerator node, place 1 holds Communications.
    for (int system = 0; system < CruiserSystem::NamedCount; ++system)
        for (int node = armour.GetNodeCount() - 1; node >= 0; --node)
            if (GetNodeSystem(node) == system) {
                systemNodes.emplace_back(system, node);
                break;
            }
}

int Cruiser::GetNodeSystem(int node) const {
    int system = CruiserSystem::None;
    if (node >= 0 && node < armour.GetNodeCount())
        for (const auto& effect : armour.system.GetNode(node).destroyedLevel.effects)
            if (const auto* damage = dynamic_cast<const CruiserSystemDamage*>(effect.get());
                damage && system == CruiserSystem::None)
                system = damage->GetSystem();
    return system;
}

std::string Cruiser::GetSystemName(int system) const {
    const int slot = system - CruiserSystem::FirstWeapon;
    if (slot < 0 || slot >= weapons.Count())
        return CruiserSystem::GetName(system);
    // Scripts know a weapon by its tower, not by its slot: if slot 3 is a gun of tower 1, the name
    // is Weapon1. A gun that no tower carries keeps its slot number.
    const auto carrier = std::ranges::find_if(GetTowers(), [gun = &weapons[slot]](const auto& tower) {
        return std::ranges::find(tower->weapons, gun) != tower->weapons.end();
    });
    const auto number = static_cast<int>(carrier - GetTowers().begin());
    return CruiserSystem::GetName(carrier == GetTowers().end() ? system
                                                               : CruiserSystem::FirstWeapon + number);
}

bool Cruiser::IsSystemWorking(int system) const {
    return system < 0 || system >= CruiserSystem::NamedCount || working[static_cast<std::size_t>(system)];
}

// The damage that it is loaded with is no news.
void Cruiser::SetSystemWorking(int system, bool works) {
    if (system < CruiserSystem::NamedCount) {
        // The old value decides whether there is news: only the change from working to broken is
        // posted, while repairs and repeated damage are silent.
        const bool before = std::exchange(working[static_cast<std::size_t>(system)], works);
        // ApplyHit passes this flag to armour, so a repaired field comes back only where canShield
        // allows it.
        if (system == CruiserSystem::ForceField)
            forceField = works && canShield;
        if (before && !works)
            PostSystemDamage(system);
        return;
    }
    const int slot = system - CruiserSystem::FirstWeapon;
    // AllWeapons is 5 and gives slot -1, which ends here: it is a name for events and groups, not
    // something to switch.
    if (slot < 0 || slot >= weapons.Count() || weapons[slot].IsEnabled() == works)
        return;
    const auto isDefenceless = [this] {
        return std::ranges::all_of(GetTowers(), [](const auto& tower) { return tower->IsDestroyed(); });
    };
    // Asked before and after the weapon is switched off, so that AllWeapons is posted when the
    // last tower goes, ahead of the weapon's own event. Without towers both answers are true and
    // it is not posted.
    const bool before = isDefenceless();
    weapons[slot].SetEnabled(works);
    if (works)
        return;
    if (!before && isDefenceless())
        PostSystemDamage(CruiserSystem::AllWeapons);
    PostSystemDamage(system);
}

void Cruiser::PostSystemDamage(int system) const {
    if (!IsLoaded())
        return;
    const N5cHandle event = MakeEvent("CruiserSystemDamaged");
    event.Member("cruiser").Set(MakeObjectValue(GetDescription()));
    event.Member("system").Set(GetSystemName(system));
    AddAttacker(event, lastAttacker);
    N5cVM::Instance()->PostEvent(event);
}

// ---- Where others aim

int Cruiser::GetTargetCount() const {
    return IsLoaded() && !destroyed ? static_cast<int>(systemNodes.size() + GetTowers().size()) : 0;
}

int Cruiser::GetTargetGroup(int index) const {
    const auto place = static_cast<std::size_t>(index), systems = systemNodes.size();
    if (index < 0 || index >= GetTargetCount())
        return None;
    // With three system nodes, index 4 is tower 1 and gives group 7. The number counts towers, not
    // weapon slots.
    return place < systems ? systemNodes[place].first
                           : CruiserSystem::FirstWeapon + static_cast<int>(place - systems);
}

bool Cruiser::IsTargetInGroup(int index, int group) const {
    const int system = GetTargetGroup(index);
    return system == group || (group == CruiserSystem::AllWeapons && system > CruiserSystem::AllWeapons);
}

int Cruiser::FindNodeAt(const TVector<double>& place) const {
    // The subtraction is done in double, since positions far from the origin would lose their
    // small digits as floats.
    return armour.system.FindNearestNode(ToBody(GetOrientation(), (place - GetPosition()).ToFloat()));
}

int Cruiser::GetTargetNode(int index) const {
    const auto place = static_cast<std::size_t>(index), systems = systemNodes.size();
    return place < systems ? systemNodes[place].second
                           : FindNodeAt(GetTowers()[place - systems]->GetPosition());
}

MultitargetObject::TargetPoint Cruiser::GetTargetPoint(int index) const {
    const auto place = static_cast<std::size_t>(index), systems = systemNodes.size();
    const int number = GetTargetNode(index);
    const float damage = armour.GetDamage(number);
    if (place >= systems) {
        // A tower brings its own place, size and state, but its damage is that of the nearest
        // node.
        const TowerGuns& tower = *GetTowers()[place - systems];
        return {tower.GetPosition(), tower.GetRadius(), tower.IsDestroyed(), damage};
    }
    const DamageSystem::Node& node = armour.system.GetNode(number);
    return {GetPosition() + Widen(ToWorld(GetOrientation(), node.position)), node.radius, node.IsDestroyed(),
            damage};
}

bool Cruiser::IsPartStruckAt(int index, const TVector<double>& place) const {
    return FindNodeAt(place) == GetTargetNode(index);
}

// A tower belongs to the system next to it, unless it is a large gun.
int Cruiser::GetTargetSystem(int index) const {
    const auto place = static_cast<std::size_t>(index), systems = systemNodes.size();
    if (place < systems || GetTowers()[place - systems]->IsMainCaliber())
        return None;
    // The result is a target index, the place in systemNodes, and not a system id.
    return FindSystemNear(GetTowers()[place - systems]->GetPosition());
}

bool Cruiser::IsMainGun(int group) const {
    const auto tower = static_cast<std::size_t>(group - CruiserSystem::FirstWeapon);
    return group >= CruiserSystem::FirstWeapon && tower < GetTowers().size() &&
           GetTowers()[tower]->IsMainCaliber();
}

int Cruiser::FindSystemNear(const TVector<double>& place) const {
    int found = None;
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < systemNodes.size(); ++i) {
        const TargetPoint system = GetTargetPoint(static_cast<int>(i));
        // Measured to the surface of the node, and negative inside it: a node 300 away with radius
        // 200 counts as 100 and beats one 150 away with radius 10, which counts as 140.
        const double distance = (system.position - place).Length() - system.radius;
        if (distance < least) {
            least = distance;
            found = static_cast<int>(i);
        }
    }
    return found;
}
