#pragma once

#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"
#include "engine/core/text.h"
#include "engine/render/node.h"
#include "weaponry/shot_target.h"
#include "world/ship_weapon.h"
#include "world/weapon_info.h"

#include <cstdint>
#include <optional>
#include <vector>

class Weapons;

// A gun, a beam, a launcher or a bomb bay. Each kind is a class with a name, listed in weapon_kinds.cpp; the
// world's equipment names its kind as SubType. A new kind gives its own body to the steps below and calls
// that of the base first:
//
//   bool Laser::Fire(const ShotTarget& target) {
//       if (!Weapon::Fire(target) || !HasEnergy(0.1f))
//           return false;
//       ...
//       OnFired();
//       return true;
//   }
class Weapon {
public:
    enum Kind : int { Primary = 0, Secondary = 1, Special = 2 };

    // Where it sits and looks. The matrix only turns.
    struct Mount {
        N5mVector origin;
        N5mVector direction;
        N5mMatrix matrix;
    };

    class AttackEvent { // hears of each shot
    public:
        virtual void OnWeaponFired(Weapon& weapon) = 0;

    protected:
        ~AttackEvent() = default;
    };

    Weapon() = default;
    virtual ~Weapon();
    Weapon(const Weapon&) = delete;
    Weapon& operator=(const Weapon&) = delete;

    // ---- The steps of its life

    // Takes over what the type and the slot say. Runs on the thread that loads the owner. Sounds are made
    // only when they are wanted.
    virtual void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSounds);
    virtual bool Fire(const ShotTarget& target);             // true: it fires, or goes on firing
    virtual bool StopFiring() = 0;                           // true when it was firing
    virtual void Update();                                   // every frame
    virtual void Draw(DWORD flags, DrawExtra extra) = 0;     // its shots, with the owner
    virtual void DrawModel();                                // the launcher, in the owner's frame
    virtual void FireRemote(const ShotTarget& /*target*/) {} // shows a shot that another machine tells of

    // ---- What pilots want to know

    virtual float GetRange() const = 0;              // metres
    virtual float GetShotSpeed() const { return 0; } // metres per second; 0: it hits at once
    virtual float GetReloadTime() const { return 0; }
    virtual float GetReadiness() const { return 1; }     // 0 to 1 while it reloads
    virtual bool CanFireOffAxis() const { return true; } // its shots find their way by themselves
    // Where something that falls would meet the ground if it were fired now.
    virtual std::optional<TVector<double>> FindFall() { return {}; }

    virtual bool UsesAmmo() const { return false; }
    virtual int GetAmmo() const { return UsesAmmo() && slot.Get() ? slot.Get()->MissilesLeft : 0; }
    void SetAmmo(int count) {
        if (UsesAmmo() && slot.Get())
            slot.Get()->MissilesLeft = count;
    }
    virtual float GetMass() const;

    virtual float GetDamageFactor() const { return damageFactor; }
    virtual void SetDamageFactor(float factor) { damageFactor = factor; } // for missions that change a weapon
    virtual void SetPowerFactor(float factor) { powerFactor = factor; }

    // ---- Locking on, for what guides itself. Others are always locked.

    virtual void SetTarget(LiveObject* newTarget) { target = newTarget; }
    LiveObject* GetTarget() const { return target; }
    const ShotTarget& GetLastAim() const { return lastAim; } // of the last order to fire
    virtual bool StartLock() { return false; }               // true when it begins to
    virtual void StopLock(bool /*force*/) {}
    virtual bool IsLocking() const { return false; } // or it waits for a target, with what it has got so far
    virtual bool IsLocked() const { return true; }
    virtual float GetLockProgress() const { return 1; } // 0 to 1

    // ---- Rockets under way. A display may watch a selected one, and its owner end it

    virtual int GetLiveRocketCount() const { return 0; }
    virtual bool GetRocketPose(int /*index*/, TVector<double>& /*position*/, float& /*radius*/) const {
        return false;
    }
    virtual bool GetRocketVelocity(int /*index*/, N5mVector& /*velocity*/) const { return false; }
    virtual LiveObject* SelectRocket(int /*index*/, bool /*select*/) { return nullptr; }
    virtual bool GetSelectedRocketPose(TVector<double>& /*position*/, float& /*radius*/) const {
        return false;
    }
    virtual bool GetSelectedRocketVelocity(N5mVector& /*velocity*/) const { return false; }
    virtual void DetonateRocket(int /*index*/) {}
    virtual void DetonateSelectedRocket() {}

    // The same rocket on several machines has the number of its shot.
    virtual void EndRocket(std::uint32_t /*shot*/) {}
    std::uint32_t shotCount = 0; // the last one's number

    // ---- Whether it answers. Both are kept in the slot; those of a mirrored ship follow their owner only.

    bool IsEnabled() const { return enabled; } // it isn't broken
    void SetEnabled(bool on);
    bool IsActivated() const { return activated; } // it is chosen to fire with its kind
    void SetActivated(bool on);
    bool firesUnchosen = false; // all the same

    // ---- What it is

    Weapons& GetWeapons() const { return *set; }
    LiveObject& GetOwner() const;
    bool IsRemote() const;
    const dmWeaponInfo* GetInfo() const { return info.Get(); } // null when its world has gone
    ShipWeapon* GetSlot() const { return slot.Get(); }
    const Mount& GetMount() const { return mount; } // in the owner's frame
    N5mVector GetMuzzlePoint() const;               // where the next shot comes from, in the same frame
    AttackEvent* SetFireListener(AttackEvent* listener) { return std::exchange(fireListener, listener); }

    // ---- States are numbers of each kind. A timed one goes back by itself.

    int GetState() const { return state; }
    void SetState(int newState);
    void SetStateFor(int newState, float seconds);

    // ---- How it is mounted. Before Load, which needs to know the kind.

    Kind kind = Primary;
    int specialIndex = 0; // for special weapons: which one
    int port = 0;
    int group = 0;     // weapons of a group are chosen together; 0 for none
    Mount localMount;  // in the frame of the node, else in the owner's
    N5String nodeName; // of the owner's model

    void BindToModel(N5tNode* model);        // works out the mount; null forgets the node
    void MoveMount(const N5mMatrix& motion); // in the owner's frame, until it is bound again
    void UpdateMount(const N5mVector& position, const N5mQuaternion& orientation); // without a node

protected:
    // ---- For the kinds

    bool HasEnergy(float seconds) const; // to work for so long
    void DrainEnergy(float seconds);
    // After each shot: counts it, tells the listeners and the scripts.
    void OnFired();
    // To all who listen, also for shots that aren't counted.
    void NotifyFired();

    // It clicks, and shows for a moment that there is nothing to fire.
    void ComplainEmpty(int emptyState);

    float GetFrameTime() const;

    float damageFactor = 1;
    float powerFactor = 0;
    float energyUse = 0; // a second
    bool withSounds = false;
    N5tNode* model = nullptr; // of the launcher; held
    LiveObjectPointer target;

private:
    friend class Weapons;

    void CollectRocketNodes(N5tNode& node);
    std::size_t GetFiredRocketNodes() const;

    Weapons* set = nullptr;
    WeakReference<ShipWeapon> slot;
    WeakReference<const dmWeaponInfo> info;
    bool enabled = true;
    bool activated = true;

    Mount mount;
    N5tNode* node = nullptr;

    ShotTarget lastAim;
    int state = 0, stateAfterwards = 0;
    float stateTimer = -1; // seconds; below 0: no timed state runs

    std::vector<N5tNode*> rocketNodes; // of the launcher's model; they vanish one by one
    AttackEvent* fireListener = nullptr;
};
