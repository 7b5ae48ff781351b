#pragma once

#include "weaponry/light_quads.h"
#include "weaponry/pack.h"
#include "weaponry/shot_sounds.h"
#include "weaponry/weapon.h"

class Collidable;

// A beam that hits at once and stays for a moment. The player's follows what it has hit.
class Laser : public Weapon {
public:
    enum State { Idle, Waiting, Shining, WithoutEnergy = 4 };

    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool Fire(const ShotTarget& target) override;
    bool StopFiring() override { return std::exchange(trigger, false); }
    void Update() override;
    void Draw(DWORD flags, DrawExtra extra) override;
    void FireRemote(const ShotTarget& target) override;

    float GetRange() const override { return range; }
    float GetReloadTime() const override { return pack.GetReloadTime(); }
    float GetReadiness() const override { return GetState() == Shining ? 1 : pack.GetReadiness(); }

protected:
    virtual void OnShine(const TVector<double>& /*muzzle*/, const N5mVector& /*direction*/,
                         float /*length*/) {}
    virtual bool FollowsHit() const { return true; }
    virtual float GetHitStrength(float /*length*/) const { return 1; } // of what the beam hits so far away
    float scale = 1;                                                   // of all that is seen

private:
    TVector<double> GetMuzzle() const;
    void AimAt(const TVector<double>& place);
    void Shine();
    void Trace();
    void Follow();
    float GetShineTime() const { return pack.GetReloadTime() / 2; }

    Pack pack;
    ShotSounds sounds;
    IDirect3DTexture9 *beam = nullptr, *flash = nullptr; // of the texture cache
    float range = 1000;
    bool trigger = false;

    N5mVector direction{0, 0, 1}, firedDirection{0, 0, 1}; // in the owner's frame
    float length = 0;
    bool hasHit = false;
    StaticObjectPointer struck;
    N5mVector struckPlace; // in the frame of what was struck
    bool follows = true;
    float followAngle = 0.349f; // radians, at most
};

// A larger one, for whoever devours stars.
class StarDevourerWeapon final : public Laser {
public:
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
};

// It drains the engines of all that fly near the beam.
class AntiPhoton final : public Laser {
    void OnShine(const TVector<double>& muzzle, const N5mVector& direction, float length) override;
    bool FollowsHit() const override { return false; }
};
