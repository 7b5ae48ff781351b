#pragma once

#include "engine/core/vector.h"
#include "objects/object_pointer.h"
#include "player/buzzer.h"

#include <string_view>
#include <vector>

class ShipTarn;

// What threatens the player's ship: it is heard and said before it hurts.
class Warnings {
public:
    explicit Warnings(ShipTarn& ship)
        : ship(ship) {}

    void Load(std::string_view shipFile); // its section "CABIN"
    void Update(float time);
    void Silence();

    // ---- Those who have chosen the player as their target

    void AddAttacker(LiveObject& attacker);
    void RemoveAttacker(const LiveObject& attacker);
    bool IsAttacker(const LiveObject& object) const;
    bool HasAttackers() const;                // who can still shoot
    void OnAimedAt() { aimedAt = true; }      // in this frame
    bool HidesAttackers() const;              // their marks blink with the tone
    void OnLockReleased() { lockedTime = 0; } // of the player's own missile

    bool IsHot() const;     // of the air's heat or pressure
    bool IsAlarmed() const; // a missile is on its way, or an attack has begun

    bool IsCrashNear() const;  // whoever has just come here hardly has time to look round and turn away
    bool IsInOwnBlast() const; // of the torpedo that he would drop now, and fly after

    float GetSinkingSpeed() const; // metres per second
    bool RunsOrbitalDrive() const; // or it runs down
    N5mVector GetStick() const;    // also by keys: X to the right, Y down

    // ---- Places that destroy every ship

    bool IsInStorm() const { return FindStorm() == Storm::Here; }
    bool IsDeepInGiant() const;

private:
    struct Limits {
        float dangerTemperature = 0.7f; // 1 burns the hull
        float dangerDensity = 1.1f;     // times the air at the ground of Terna
        float maxDensity = 1.2f;
    };

    enum class Storm { Far, Near, Here };
    Storm FindStorm() const; // over the poles

    void WatchNeighbours();
    void WatchPoles();
    bool HitsSomethingWithin(float distance) const; // metres, on the ship's way
    void WatchStick(float time);
    void WatchCrash(float time);
    const char* FindRocksAhead() const;  // what to tell him, null without any
    const char* FindGroundAhead() const; // the same
    bool HitsGround(float delay) const;  // seconds until he pulls up
    void WatchSupplies();
    void WatchPressure();
    void SoundLock(float time);
    void SoundAttack(float time);
    float GetPressure() const;

    ShipTarn& ship;
    Limits limits;
    std::vector<LiveObjectPointer> attackers;
    Buzzer lockTone{"Sound\\FX\\Weapons\\TryLock.ogg"}, attackTone{"Sound\\FX\\Vantrel\\WeAttacked2.ogg"};
    bool aimedAt = false;
    bool locking = false;
    float lockedTime = 0; // seconds for which a complete lock is heard

    static constexpr float Calm = 20, AlarmLength = 5; // seconds
    float calm = Calm;                                 // without an attacker
    float alarm = 0;                                   // left
    static constexpr float Watchful = 2;               // seconds after he has moved his stick
    float sinceSteered = Watchful;
    N5mVector stick;                       // as he last moved it
    static constexpr float CrashPause = 5; // seconds: behind one rock there is the next
    float sinceCrash = CrashPause;         // was seen ahead
};
