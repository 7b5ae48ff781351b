#pragma once

#include "effects/traces.h"
#include "objects/physics/body_frame.h"
#include "weaponry/pack.h"
#include "weaponry/rocket_proxy.h"
#include "weaponry/shot_sounds.h"
#include "weaponry/weapon.h"

#include <memory>
#include <optional>
#include <vector>

// What fires things that fly by themselves, leave smoke behind and explode: rockets, missiles, torpedoes and
// bombs. They are no objects of the world, the launcher moves them. Where their type says "Collidable",
// others can shoot them.
class Launcher : public Weapon {
public:
    enum State { Idle, Reloading, JustFired, Refused, Empty };
    enum class Refusal { None, NoTarget, TooFar, NoLock, NoEnemy, Behind, TooMany, NoGround, TooHigh };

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

    Refusal GetRefusal() const { return GetState() == Refused ? refusal : Refusal::None; }
    bool HasRockets() const { return !missiles.empty() || !oldTrails.empty(); }
    int GetLiveRocketCount() const override { return canBeShot ? static_cast<int>(missiles.size()) : 0; }
    LiveObject* GetRocket(int index) const; // as others see it; null when they don't
    bool GetRocketPose(int index, TVector<double>& position, float& radius) const override;
    bool GetRocketVelocity(int index, N5mVector& velocity) const override;
    LiveObject* SelectRocket(int index, bool select) override;
    bool GetSelectedRocketPose(TVector<double>& position, float& radius) const override;
    bool GetSelectedRocketVelocity(N5mVector& velocity) const override;
    void DetonateRocket(int index) override; // in the launcher's next update
    void DetonateSelectedRocket() override;
    void EndRocket(std::uint32_t shot) override; // in the next update, too

protected:
    struct Missile {
        std::uint32_t shot = 0;          // its number; 0 for parts of others
        TVector<double> place, lookedAt; // metres from the location's centre
        float unseen = 0;                // seconds since it looked what it has met
        N5mVector direction;             // of its nose
        N5mVector drift;                 // what its carrier gave it
        N5mVector velocity;              // of its last way
        float speed = 0;
        float travelled = 0;
        float age = 0;
        ShotTarget target;
        std::unique_ptr<RocketTrace> trail;
        std::unique_ptr<RocketProxy> proxy;
        FlightSounds::Sound sound;
        int phase = 0; // of the frames in which it looks
        bool isSelected = false;
        bool seeksEnemy = false; // it was fired at one
        bool isOver = false;     // somebody lets it explode

        TVector<double> start;        // of a curve
        N5mVector departure, arrival; // its directions at the curve's ends
        float curve = 0;              // how far it is on its way, 0 to 1
        bool isStraight = false;      // it flies no curve
        float blind = 0;              // seconds without a target
        bool isClose = false;         // its target knows of it
    };

    virtual std::size_t GetMost() const { return 50; }
    virtual ShotTarget ChooseTarget(const ShotTarget& wanted) const { return wanted; }
    virtual Refusal FindRefusal() { return Refusal::None; } // of what it aims at
    virtual void Begin(Missile& missile) = 0;
    std::optional<TVector<double>> PredictFall();
    virtual bool Fly(Missile& missile, float time) = 0; // false: it explodes by itself
    virtual bool LooksAlways(const Missile&) const { return false; }
    // Since it looked last. Puts it where it was next to him.
    virtual bool HasPassedEnemy(Missile&) const { return false; }
    virtual void OnLaunched() {}
    virtual void OnGone(Missile&) {}
    virtual float GetExplosionSize() const { return 20; }
    virtual bool Spares(const Collidable& /*near*/, const Collidable* /*struck*/) const { return false; }
    virtual float GetSmoke(const Missile& missile) const; // 0 to 1
    virtual bool ShowsAll() const { return true; }        // else only the selected one can be shot
    virtual void LoadSounds(const dmWeaponInfo& type);

    void Launch();
    void TellScripts(const char* event) const;
    TVector<double> GetMuzzle() const;
    float GetBodyRadius() const; // metres

    Pack pack;
    ShotTarget aim;
    float range = 1000, speed = 600;
    bool canBeShot = false;
    float smokeBehind = 5;                   // metres from its middle, as the next one
    std::optional<float> flashBehind = 0.0f; // of its engine; bombs have none
    bool fliesAlongY = false;                // the axis of its model, else Z
    int launchesHeard = 5;                   // at once
    ShotSounds launchSounds;
    FlightSounds flightSounds; // outlive what flies
    std::vector<Missile> missiles;

private:
    bool Refuses(Refusal reason);
    Missile MakeMissile() const; // in its tube
    const Missile* FindSelected() const;
    void MoveMissiles(float time);
    bool HasPeace(const Missile& missile) const;
    bool LookForHit(Missile& missile, RayHit& hit);
    void Explode(std::size_t index, const RayHit& hit);
    void TellOfEnd(const Missile& gone);
    void ShowToOthers(Missile& missile) const;
    void Draw(const Missile& missile) const;
    void UpdateTrails(float time);

    IDirect3DTexture9* smoke = nullptr; // of the texture cache
    N5tNode* body = nullptr;            // held
    std::vector<std::unique_ptr<RocketTrace>> oldTrails;
    bool trigger = false;
    Refusal refusal = Refusal::None; // the last one
};

inline N5mVector Towards(const TVector<double>& from, const TVector<double>& to) {
    return WithLength((to - from).ToFloat(), 1);
}
