/*
 * Declares the weapons that let go of something which then moves by itself: rockets, guided
 * missiles, torpedoes, bombs and decoys. All but the decoys build on Launcher, which deals with
 * them through the virtual methods: Begin prepares a Missile, Fly moves it by a span of time, and
 * others answer questions about it. What belongs to a single shot is in the Missile, while the
 * fields here hold for the whole launcher. CounterMissiles derives from Weapon directly and so
 * brings its own pack, sounds and list.
 */
#pragma once

#include "objects/guided_missile.h"
#include "weaponry/launcher.h"

// They fly a curve to where their target is.
class RocketLauncher final : public Launcher {
    // Private here, as are the other overrides: they are reached through the base class.
    void Begin(Missile& missile) override;
    bool Fly(Missile& missile, float time) override;
    bool HasPassedEnemy(Missile& missile) const override;
    void OnLaunched() override;
    void OnGone(Missile& missile) override;
    bool Spares(const Collidable& near, const Collidable* struck) const override;
    void FlyCurve(Missile& missile, float time);
};

// Missiles that turn after their target. The pilot holds the lock until it is complete; each pack needs one.
class GuidedRocketLauncher final : public Launcher, public GuidedMissile {
public:
    ~GuidedRocketLauncher() override;
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    void Update() override;

    bool StartLock() override;
    void StopLock(bool force) override;
    bool IsLocking() const override { return locking; }
    bool IsLocked() const override;
    float GetLockProgress() const override;

    void OnTargetEvaded(LiveObject& target) override;
    void OnTargetDecoyed(LiveObject& target, LiveObject* decoy, float probability) override;

private:
    ShotTarget ChooseTarget(const ShotTarget& wanted) const override;
    Refusal FindRefusal() override;
    void Begin(Missile& missile) override;
    bool Fly(Missile& missile, float time) override;
    bool LooksAlways(const Missile& missile) const override;
    bool ShowsAll() const override { return false; }
    void OnGone(Missile& missile) override;
    void WarnTarget(Missile& missile, float away);
    void LeaveTarget(const Missile& missile);
    bool IsOpponent(const LiveObject& object) const;
    LiveObject* FindTarget(const TVector<double>& place, const N5mVector& direction) const;
    void Retarget(Missile& missile, LiveObject* target);
    float GetLockTime() const;

    // About 19 degrees per second, so a quarter turn takes almost 5 seconds.
    float turnRate = 0.33f; // radians per second
    // 0.1 is about 84 degrees to each side. A greater value makes the cone narrower.
    float cone = 0.1f;      // the cosine of the angle that it sees
    float lockTime = 1;
    // Starts as high as lockTime does; whoever changes one default should look at the other.
    float lock = 1; // seconds; a new launcher has begun already
    bool locking = false;
};

// Heavy and straight: dropped first, then lit.
class Torpedo final : public Launcher {
public:
    Torpedo() {
        // These belong to the base class, so they can't stand in an initialiser list here and are
        // set once Launcher has been built.
        smokeBehind = 8;
        flashBehind = 6.9f;
        launchesHeard = 3;
    }
    bool Fire(const ShotTarget& target) override;
    bool CanFireOffAxis() const override { return false; }
    std::optional<TVector<double>> FindFall() override { return PredictFall(); }
    // An attack may send them another way than ahead.
    bool aimed = false;
    N5mVector aimedDirection;

private:
    std::size_t GetMost() const override { return 12; }
    void Begin(Missile& missile) override;
    bool Fly(Missile& missile, float time) override;
    bool LooksAlways(const Missile&) const override { return true; }
    bool Spares(const Collidable& near, const Collidable* struck) const override;
    float GetSmoke(const Missile& missile) const override;
    float GetExplosionSize() const override;
};

// They fall. Only over ground.
class Bombs : public Launcher {
public:
    Bombs() {
        // Emptied instead of set to 0, which would still be a distance.
        flashBehind.reset();
        fliesAlongY = true;
    }
    bool Fire(const ShotTarget& target) override;
    std::optional<TVector<double>> FindFall() override { return PredictFall(); }
    // Neither this nor the speed of 0 is a real measure: whoever compares with the range or
    // divides by the speed needs a case of its own for bombs.
    float GetRange() const override { return -1; }
    float GetShotSpeed() const override { return 0; }
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool CanHitPoint(const TVector<double>& target) const; // one that is dropped now

protected:
    std::size_t GetMost() const override { return 200; }
    Refusal FindRefusal() override;
    void LoadSounds(const dmWeaponInfo& type) override;
    void Begin(Missile& missile) override;
    bool Fly(Missile& missile, float time) override;
    float GetExplosionSize() const override;

private:
    // Changes the place and velocity passed in and, being const, not the launcher. So it can serve
    // a forecast as well as a bomb in the air.
    void Fall(TVector<double>& place, N5mVector& velocity, float time) const;
    float airResistance = 0.1f, highest = 15000;
};

// They open over the ground.
class CassetteBombs final : public Bombs {
public:
    // Everything else comes from Bombs, whose Fall and air resistance are private and out of reach
    // here.
    void Update() override;
};

// Decoys for missiles that are on their way to the carrier.
class CounterMissiles final : public Weapon {
public:
    enum State { Idle, Reloading, JustFired, Refused, Empty };

    CounterMissiles();
    // Decoy is only declared in this header, and unique_ptr needs the whole type to delete one. So
    // the destructor has to be defined where Decoy is complete.
    ~CounterMissiles() override;
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool Fire(const ShotTarget& target) override;
    bool StopFiring() override;
    void Update() override;
    void Draw(DWORD flags, DrawExtra extra) override;
    // Ignores the target and goes straight to Launch, past Fire.
    void FireRemote(const ShotTarget&) override { Launch(); }

    float GetRange() const override { return 0; }
    float GetShotSpeed() const override { return 0.1f; }
    float GetReloadTime() const override { return pack.GetReloadTime(); }
    // Measured against the pause that is due, not against GetReloadTime: with a pack pause of 4
    // seconds, 2 seconds after the last shot of a pack it is 0.5.
    float GetReadiness() const override { return pack.GetReadiness(); }
    bool UsesAmmo() const override { return true; }

private:
    struct Decoy;
    void Launch();

    Pack pack;
    ShotSounds sounds;
    std::vector<std::unique_ptr<Decoy>> decoys;
    float lifetime = 3, speed = 50;
    bool trigger = false;
};
