#pragma once

#include "effects/emblems.h"
#include "effects/engine_fire.h"
#include "objects/multitarget_object.h"
#include "objects/object_pointer.h"
#include "stations/approach_lights.h"
#include "stations/cruiser_systems.h"
#include "stations/gun_towers.h"
#include "stations/hit_glows.h"
#include "stations/hull_lights.h"
#include "stations/local_object_animation.h"
#include "stations/station_armour.h"
#include "weaponry/weapons.h"

#include <array>
#include <memory>
#include <optional>

class dmStation;

// A ship of war as large as a station. It defends itself with towers, a force field swallows what energy hits
// it, its systems break one by one, and ships may enter it. What it looks like and carries stands beside its
// model: content/files/Models/Cruiser explains the keys.
class Cruiser : public LocalObjectAnimation, public MultitargetObject, public LitHull {
public:
    explicit Cruiser(GameScene& game);
    ~Cruiser() override;

    // ---- Systems, see cruiser_systems.h

    bool IsSystemWorking(int system) const;
    void SetSystemWorking(int system, bool works); // told by the damage of its nodes
    int GetNodeSystem(int node) const;             // None when it carries none
    // As scripts hear it. A weapon has the number of its tower.
    std::string GetSystemName(int system) const;

    // ---- Damage. Places and directions are in its own frame.

    void ApplyHit(const N5mVector& point, float damage, float energyShare,
                  const N5mVector& normal = {}); // of its surface there
    int GetDamageNodeCount() const { return IsLoaded() ? armour.GetNodeCount() : 0; }
    bool SetNodeArmour(int node, float damage); // false for a node that it doesn't have
    bool SetNodeEnergyArmour(int node, float damage);
    void Explode() override;
    bool IsDestroyed() const { return destroyed; }
    const DamageSystem* GetDamageSystem() const override { return &armour.system; }
    bool IsForceFieldOn() const { return forceField; } // for tests

    // ---- Flight and weapons

    float GetThrust() const { return thrust; } // 0 to 2
    void SetThrust(float newThrust);
    Weapons& GetWeapons() { return weapons; }
    bool Fights(const LiveObject& other) const override;
    const std::vector<std::unique_ptr<TowerGuns>>& GetTowers() const { return towers.GetAll(); }
    void RetargetTowers(); // after the targets of its record have changed

    // ---- Its life

    void PutOnEmblems(); // those of its type, anew

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void Update() override;
    void ReleaseShadow() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void RenderEffects() override;
    void OnHit(const WeaponHit& hit) override;
    HullLights& GetHullLights() override { return lights; }

    // ---- Where others aim at it: its systems, then its towers

    MultitargetObject* GetMultitarget() override { return this; }
    int GetTargetCount() const override;
    int GetTargetGroup(int index) const override; // the system
    bool IsTargetInGroup(int index, int group) const override;
    int GetTargetGroupByName(std::string_view name) const override { return CruiserSystem::Find(name); }
    TargetPoint GetTargetPoint(int index) const override;
    bool IsPartStruckAt(int index, const TVector<double>& place) const override;
    int GetTargetSystem(int index) const override;
    bool IsMainGun(int group) const; // as its tower's description says

protected:
    void OnLoaded() override;

private:
    dmStation* GetRecord() const;
    void BindModel();
    void FindSystemNodes();
    int FindNodeAt(const TVector<double>& place) const; // of the armour
    int GetTargetNode(int index) const;
    int FindSystemNear(const TVector<double>& place) const; // among those that it has
    bool MayFire(const TowerGuns& tower) const;
    void PostSystemDamage(int system) const;

    bool forceField = true, canShield = true, destroyed = false;
    float thrust = 0;
    std::array<bool, CruiserSystem::NamedCount> working;
    std::vector<std::pair<int, int>> systemNodes; // the systems that it has, each with its node

    StationArmour armour;
    Weapons weapons{*this};
    GunTowers towers{*this, weapons, {.missesShips = 3}};
    LiveObjectPointer lastAttacker;

    N5tNode* boundModel = nullptr;
    std::optional<Emblems> emblems; // with a model
    bool wearsEmblems = false;
    HullLights lights;
    std::vector<std::unique_ptr<ApproachLights>> approachLights;
    std::unique_ptr<PhotonFire::Prototype> fireType;
    PhotonFire fire;
    HitGlows glows;
};

// Of all of them, after a reset of the device.
void UpdateAllCruiserEmblems();
