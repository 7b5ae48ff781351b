#pragma once

#include "effects/traces.h"
#include "weaponry/pack.h"
#include "weaponry/shot_sounds.h"
#include "weaponry/weapon.h"

#include <memory>
#include <vector>

class Collidable;

// What fires things that fly by themselves, leave smoke behind and explode: rockets, missiles, torpedoes and
// bombs. They are no objects of the world, the launcher moves them.
class Launcher : public Weapon {
public:
    enum State { Idle, Reloading, JustFired, Refused, Empty };

    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    ~Launcher() override;
    bool Fire(const ShotTarget& target) override;
    bool StopFiring() override { return std::exchange(trigger, false); }
    void Update() override;
    void Draw(DWORD flags, DrawExtra extra) override;
    void FireRemote(const ShotTarget& target) override;

    float GetRange() const override { return range; }
    float GetShotSpeed() const override { return speed * 5 / 6; }
    float GetReloadTime() const override { return pack.GetReloadTime(); }
    float GetReadiness() const override { return pack.GetReadiness(); }
    bool UsesAmmo() const override { return true; }
    int GetAmmo() const override { return GetSlot() ? GetSlot()->MissilesLeft : 0; }
    void SetAmmo(int count) override {
        if (GetSlot())
            GetSlot()->MissilesLeft = count;
    }

protected:
    struct Missile {
        TVector<double> place, lookedAt; // metres from the location's centre
        N5mVector direction;             // of its nose
        N5mVector drift;                 // what its carrier gave it
        float speed = 0;
        float travelled = 0;
        float unseen = 0; // seconds since it looked what it meets
        float age = 0;
        ShotTarget target;
        std::unique_ptr<RocketTrace> trail;
        int phase = 0; // of the frames in which it looks what it has met

        TVector<double> start;        // of a curve
        N5mVector departure, arrival; // its directions at the curve's ends
        float curve = 0;              // how far it is on its way, 0 to 1
        bool isStraight = false;      // instead of the curve
        float blind = 0;              // seconds without a target
    };

    virtual std::size_t GetMost() const { return 50; }
    virtual bool MayLaunch(const ShotTarget&) { return true; } // else it refuses
    virtual void Begin(Missile& missile) = 0;
    virtual bool Fly(Missile& missile, float time) = 0; // false: it explodes by itself
    virtual bool LooksAlways(const Missile&) const { return false; }
    // Since it looked last. Puts it where it was next to him.
    virtual bool HasPassedEnemy(Missile&) const { return false; }
    virtual void OnGone(Missile&) {}
    virtual float GetExplosionSize() const { return 20; }

    void Launch();
    TVector<double> GetMuzzle() const;

    Pack pack;
    ShotTarget aim;
    float range = 1000, speed = 600;
    std::vector<Missile> missiles;

private:
    bool LookForHit(Missile& missile, const Collidable*& struck);
    void Explode(std::size_t index, const Collidable* struck);
    void Draw(const Missile& missile) const;
    void MoveMissiles(float time);
    void UpdateTrails(float time);

    ShotSounds sounds;
    IDirect3DTexture9* smoke = nullptr; // of the texture cache
    N5tNode* body = nullptr;            // held
    std::vector<std::unique_ptr<RocketTrace>> oldTrails;
    bool trigger = false;
};
