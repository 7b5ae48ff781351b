#pragma once

#include "weaponry/barrel_blast.h"
#include "weaponry/pack.h"
#include "weaponry/shot_sounds.h"
#include "weaponry/weapon.h"

#include <vector>

struct RayHit;

// A gun whose shots can be seen on their way. They are no objects of the world: the gun moves them, and looks
// in some frames what they have met since the last look. Those of the player go with his ship, so that they
// fly where he aims.
class Maser : public Weapon {
public:
    enum State { Idle, Firing, JustFired, Refused, Empty };

    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool Fire(const ShotTarget& target) override;
    bool StopFiring() override;
    void Update() override;
    void Draw(DWORD flags, DrawExtra extra) override;
    void FireRemote(const ShotTarget& target) override;

    float GetRange() const override { return range; }
    float GetShotSpeed() const override { return speed; }
    float GetReloadTime() const override { return pack.GetReloadTime(); }
    float GetReadiness() const override { return pack.GetReadiness(); }

protected:
    struct Shot {
        TVector<double> place, lookedAt; // metres from the location's centre
        N5mVector direction;
        float travelled = 0;
        float unseen = 0; // seconds since it looked
        int phase = 0;
    };

    virtual void LoadLook(const dmWeaponInfo& type);     // of its shots
    virtual void DrawBody(const Shot& /*shot*/) const {} // besides its light, in the owner's frame
    virtual bool TakeAmmo() { return true; }             // false without any
    virtual void OnShotHit(const Shot& /*shot*/, const RayHit& /*hit*/) {}
    virtual bool LooksAlways() const { return false; }
    virtual bool LookForHit(Shot& shot); // true: it has hit something, and is over
    struct Flash {                       // at the muzzle
        float size, strength;
    };
    virtual float GetFlashTime() const { return 0.1f; }
    virtual Flash GetFlash(float left) const { return {5, left}; } // 1 to 0, of its time
    virtual void DrawBlast(float /*left*/) const {}
    virtual float GetBallSize() const { return 0; } // metres; 0: a shot is only a line

    Pack pack;
    N5mVector shotScale{70, 5, 5};

private:
    void Shoot();
    void AddShot();
    bool Move(Shot& shot, float time); // false when its way has ended
    float GetWay(float travelled, float time) const;
    TVector<double> GetMuzzle() const;

    static constexpr std::size_t MostShots = 50;
    std::vector<Shot> shots;
    ShotSounds sounds;
    IDirect3DTexture9 *picture = nullptr, *flash = nullptr; // of the texture cache
    ShotTarget aim;
    float range = 1000, speed = 600;
    float flashTime = 0; // what is left of it
    bool trigger = false;
};

// Its shots explode.
class MainCalliber final : public Maser {
public:
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;

private:
    void OnShotHit(const Shot& shot, const RayHit& hit) override;
    bool LooksAlways() const override { return true; }
    float GetFlashTime() const override { return 1; }
    Flash GetFlash(float left) const override { return {100 * shotScale.x / 70, left}; }
    void DrawBlast(float left) const override;
    float GetBallSize() const override { return 2 * shotScale.y; }

    BarrelBlast blast;
};

// It needs no energy but cartridges.
class MachineGun final : public Maser {
public:
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool UsesAmmo() const override { return true; }

private:
    bool TakeAmmo() override;
    Flash GetFlash(float left) const override { return {5 - 2.5f * left, 1}; }
};
