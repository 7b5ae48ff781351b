#pragma once

#include "weaponry/barrel_blast.h"
#include "weaponry/pack.h"
#include "weaponry/shot_sounds.h"
#include "weaponry/weapon.h"

class Collidable;

// A beam that hits at once and stays for a moment. The player's follows what it has hit.
class Laser : public Weapon {
public:
    enum State { Idle, Waiting, Shining, WithoutGoal, WithoutEnergy };
    static constexpr float ShineShare = 0.5f; // of the reload time, which begins when the beam ends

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
    // Before each shot, when it is to go elsewhere than it was aimed. False: there is nothing to shoot at.
    virtual bool PickGoal() { return true; }
    virtual void OnShine(const TVector<double>& /*muzzle*/, const N5mVector& /*direction*/,
                         float /*length*/) {}
    virtual float GetShineTime() const { return pack.GetReloadTime() * ShineShare; }
    virtual bool TurnsWithOwner() const { return true; }               // else it stays where it was fired to
    virtual float GetHitStrength(float /*length*/) const { return 1; } // of what the beam hits so far away
    virtual TVector<double> GetFlashPlace() const { return GetMuzzle(); } // of the light on the owner
    virtual void DrawBlast(float /*part*/) const {}                       // of the time that it shines

    TVector<double> GetMuzzle() const;
    N5mVector GetDirection() const; // in the location
    float GetLength() const { return length; }
    void AimAt(const TVector<double>& place);

    float scale = 1; // of all that is seen

private:
    void Shine();
    void StartBeam();
    void Trace();
    void Follow();

    Pack pack;
    ShotSounds sounds;
    IDirect3DTexture9 *beam = nullptr, *flash = nullptr; // of the texture cache
    float range = 1000;
    bool trigger = false;

    N5mVector direction{0, 0, 1}, firedDirection{0, 0, 1}; // in the owner's frame
    N5mVector firedWay;                                    // in the location
    float length = 0;
    bool hasHit = false;
    LiveObjectPointer struck;
    N5mVector struckPlace; // in the frame of what was struck
    bool follows = true;
    float followAngle = 0.349f; // radians, at most
};

// A larger one, for whoever devours stars.
class StarDevourerWeapon final : public Laser {
public:
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;

private:
    void DrawBlast(float part) const override;

    BarrelBlast blast;
};

// It drains the engines of all that fly near the beam.
class AntiPhoton final : public Laser {
    void OnShine(const TVector<double>& muzzle, const N5mVector& direction, float length) override;
    bool TurnsWithOwner() const override { return false; }
};
