#pragma once

#include "engine/core/arrays.h"
#include "objects/physics/collision_kinds.h"
#include "weaponry/weapon.h"

#include <functional>
#include <memory>
#include <vector>

class Collidable;
class dmDepositObject;
class dmGroundMateriel;
class dmShip;
struct RayHit;

// A place for a weapon on a ship's model.
struct WeaponPort {
    Weapon::Kind kind = Weapon::Primary;
    Weapon::Mount mount;
    int specialIndex = 0;
    int group = 0;
    N5String nodeName;
};

// What a pilot gives for firing secondary weapons: a sum of these times what he sees must exceed the step.
struct WeaponStrategy {
    float distance = 0;    // of the target, metres
    float missAngle = 0;   // how far off he aims
    float speed = 0;       // with which it comes nearer or goes
    float size = 0;        // its radius
    float refreshTime = 0; // since he last fired
    float weaponSpeed = 0; // of the slowest shot
    float step = 0;
};

// All weapons of a ship, a station, a tower or a vehicle, in the order in which they were loaded. The owner
// updates, draws and fires them.
class Weapons {
public:
    class Events {
    public:
        virtual void OnReloaded(Weapons& /*set*/) {} // there are others than before
        virtual void OnWeaponFired(Weapons& /*set*/, Weapon& /*weapon*/) {}
        // Of a remote set: only when somebody here has shot it.
        virtual void OnRocketGone(Weapons& /*set*/, Weapon& /*weapon*/, std::uint32_t /*shot*/) {}

    protected:
        ~Events() = default;
    };

    explicit Weapons(LiveObject& owner)
        : owner(owner) {}
    ~Weapons() { Clear(); }
    Weapons(const Weapons&) = delete;
    Weapons& operator=(const Weapons&) = delete;

    // ---- Loading, in the place of what was there. A weapon that nobody knows is left out.

    // A slot's port number -3, -2 or -1 asks for the first free port for primary, secondary or special
    // weapons, and is changed into that port's number.
    void LoadShipWeapons(const std::vector<WeaponPort>& ports, dmShip& ship);
    void LoadTowerWeapons(dmDepositObject& tower);
    void LoadGroundWeapons(dmGroundMateriel& vehicle);
    // Weapon0=, Weapon1= ... are names of equipment; the mount's keys begin with them: Weapon0Origin ...
    void LoadFromIni(const N5String& file, const N5String& section, bool withSounds);
    void Clear();

    // ---- The weapons

    int Count() const { return static_cast<int>(weapons.size()); }
    Weapon& operator[](int index) const { return *weapons[static_cast<std::size_t>(index)]; }
    int IndexOf(const Weapon& weapon) const;         // or -1
    Weapon* FindByDescription(int portNumber) const; // the first one on a port, or null
    Weapon* GetCurrent() const;                      // null without weapons
    Weapon* SelectWeapon(int index);                 // stops the one before; null for a bad index

    // ---- Every frame

    void Update();
    void DrawAll(DWORD flags, DrawExtra extra);
    void DrawModels();
    void BindToModel(N5tNode* model);

    // ---- Firing

    void Fire(const ShotTarget& target, Weapon::Kind kind, int specialIndex = 0);
    void StopKind(Weapon::Kind kind);
    void StopSpecial(int specialIndex);
    void StopAll();

    void SetTargetAll(LiveObject* target);
    bool StartLockSecondary(); // true when any begins to lock
    void StopLockSecondary(bool force);

    // ---- For pilots. Only activated weapons count.

    float GetMaxRange(Weapon::Kind kind) const;          // 0 for none
    float GetAverageShotSpeed(Weapon::Kind kind) const;  // 0 for none
    N5mVector GetAverageOrigin(Weapon::Kind kind) const; // in the owner's frame, as the direction
    N5mVector GetAverageDirection(Weapon::Kind kind) const;
    float GetTotalMass() const;

    // Fires the secondary weapons when it is worth it, and stops them when it isn't.
    void AutoFire(LiveObject& target, int part, float aim, const WeaponStrategy& strategy);

    // Choose one group of a kind. The weak ones are those that shields hold off.
    void ActivateRandomGroup(Weapon::Kind kind);
    void ActivateRandomGroupWeak(bool preferWeak, Weapon::Kind kind);
    void ActivateGroupByMask(unsigned targets, Weapon::Kind kind); // bits of dmWeaponInfo::Target

    // ---- What shots meet

    // The nearest thing on a shot's way, except for one collidable. Far from the player, where nobody sees
    // what is in between, only the target counts.
    bool TestShotCollision(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                           Collidable* skipped, LiveObject* target, CollisionKinds kinds) const;
    void ApplyHit(Weapon& weapon, const RayHit& hit, const TVector<double>& shotOrigin, float damage);
    // What it last hit, some seconds ago. Who has changed sides since begins anew.
    bool HasJustHit(const LiveObject& object) const;

    // ---- Settings of the owner

    void SetPowerFactor(float factor); // 1: they have power
    LiveObject& owner;
    float* energySource = nullptr; // the owner's store; null: they need none
    Events* events = nullptr;
    bool fireAllPrimary = false; // activated or not
    bool remote = false;         // of a ship that another machine flies

    enum CollisionMode { MeetAll = 1, MeetTargetOnly = 2 };
    CollisionMode collisionMode = MeetAll;

private:
    Weapon* Add(ShipWeapon& slot, const std::function<void(Weapon&)>& mount, bool withSounds);
    template <class Do>
    void ForEachOfKind(Weapon::Kind kind, Do action) const {
        for (const auto& weapon : weapons)
            if (weapon->kind == kind)
                action(*weapon);
    }
    template <class Do>
    void ForActivated(Weapon::Kind kind, Do action) const {
        ForEachOfKind(kind, [&](Weapon& weapon) {
            if (weapon.IsActivated())
                action(weapon);
        });
    }
    Weapon* PickRandom(Weapon::Kind kind, const std::function<bool(Weapon&)>& accepts) const;
    void ActivateGroup(Weapon::Kind kind, int group);
    bool IsWorthFiring(LiveObject& target, int part, float aim, const WeaponStrategy& strategy) const;

    std::vector<std::unique_ptr<Weapon>> weapons;
    ShipWeapons ownSlots; // of weapons that no record describes
    int current = 0;
    float powerFactor = 0;
    float sinceFired = 0; // seconds
    LiveObjectPointer lastHit;
    double lastHitTime = 0; // of the game
    int lastHitSide = 0;    // on which the owner was
};
