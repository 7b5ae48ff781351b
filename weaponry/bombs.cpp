/*
 * Torpedoes and bombs are missiles of the launcher that differ in how they begin and fly. A
 * torpedo drops from its owner and then speeds up along a fixed direction, while a bomb only
 * follows Fall, which CanHitPoint also runs ahead of time to see where one would land. Cassette
 * bombs open at some height and put their bomblets into the same list of missiles, so that these
 * fly on as bombs do.
 */
#include "effects/mega_explosion.h"
#include "engine/core/random.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "weaponry/rockets.h"

#include <algorithm>

// What is dropped: torpedoes, which are lit afterwards, and bombs.

// One for each order: who asks too early has to ask again.
bool Torpedo::Fire(const ShotTarget& target) {
    const bool fires = Launcher::Fire(target);
    StopFiring();
    return fires;
}

void Torpedo::Begin(Missile& missile) {
    // For a torpedo this holds a direction of length 1, the owner's down, which Fly scales to the
    // speed of the drop.
    missile.arrival = ToWorld(GetOwner().GetOrientation(), {0, -1, 0}); // where it is dropped to
    missile.direction = aimed ? aimedDirection : ToWorld(GetOwner().GetOrientation(), {0, 0, 1});
    if (aimed)
        missile.drift = {};
}

bool Torpedo::Fly(Missile& missile, float time) {
    constexpr float unpowered = 1, dropSpeed = 7.5f, dropTime = 2.5f; // seconds, metres per second
    // In the first second it keeps the speed it began with. Then it gains four times its full
    // speed per second, so that even from rest it is at full speed after a quarter of a second.
    if (missile.age > unpowered)
        missile.speed = std::min(missile.speed + 4 * speed * time, speed);
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    const TarnLocation* const location = GetOwner().game.starSystem.get();
    if (ship && ship->IsPlayer() && location) // in space nobody falls
        missile.drift +=
            location->Gravity(missile.place) * (time * (1 - location->SpaceFactor(missile.place)));
    // The drop fades evenly: 7.5 at the start, 3.75 after 1.25 seconds, nothing from 2.5 seconds
    // on. It therefore still sinks for a while after its speed has begun to grow.
    const N5mVector drop = missile.arrival * (dropSpeed * std::max(1 - missile.age / dropTime, 0.0f));
    missile.place += Widen((missile.direction * missile.speed + drop + missile.drift) * time);
    return true;
}

float Torpedo::GetSmoke(const Missile& missile) const {
    return missile.speed > 1 ? std::min(missile.speed * 0.01f, 1.0f) : 0;
}

// What it strikes isn't hurt again by the explosion, and rockets don't set each other off.
bool Torpedo::Spares(const Collidable& near, const Collidable* struck) const {
    return &near == struck || dynamic_cast<const RocketProxy*>(&near);
}

// The larger of the type's two radii, but never below 20, which also holds without a type.
float Torpedo::GetExplosionSize() const {
    return GetInfo() ? std::max({GetInfo()->AreaDamageMinRadius, GetInfo()->AreaDamageMaxRadius, 20.0f}) : 20;
}

// ---- Bombs

void Bombs::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) {
    Launcher::Load(slot, type, sounds);
    airResistance = type.AirResistance;
    highest = type.MaxLength < 1 ? 15000 : type.MaxLength;
    range = 1e9f; // they end on the ground
}

// It isn't enough that the launcher takes the order: the answer is true only if gravity and height
// allow a drop at this moment, too.
bool Bombs::Fire(const ShotTarget& target) {
    return Launcher::Fire(target) && FindRefusal() == Refusal::None;
}

Launcher::Refusal Bombs::FindRefusal() {
    const TarnLocation* place = GetOwner().game.starSystem.get();
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    // Compared with a square: gravity weaker than 0.1 counts as none.
    if (!place || place->Gravity(GetOwner().GetPosition()).LengthSquared() < 0.01f)
        return Refusal::NoGround;
    return ship && ship->altitude > highest ? Refusal::TooHigh : Refusal::None;
}

void Bombs::LoadSounds(const dmWeaponInfo& type) { flightSounds.Load(GetOwner(), type.Sound, false); }

void Bombs::Begin(Missile& missile) {
    missile.target = {}; // they fall on whatever is there
    // All of a bomb's motion is in its drift, which Fall changes; the launcher's speed has no part
    // in it.
    missile.speed = 0;
    missile.trail.reset();
}

// Moves place and velocity on by one step. It needs a star system, which CanHitPoint tests for
// before it calls.
void Bombs::Fall(TVector<double>& place, N5mVector& velocity, float time) const {
    const TarnLocation& location = *GetOwner().game.starSystem;
    const N5mVector gravity = location.Gravity(place);
    const float air = std::min(location.AtmosphereDensity(place).Length(), 1.0f);
    const N5mVector before = velocity;
    velocity += gravity * time;
    N5mVector down;
    // The velocity is split into its part along gravity, braked by the type's AirResistance, and
    // the rest, braked by a fixed tenth per second; both are scaled by the air, which counts as 1
    // at most.
    N5mVector::ProjectOnto(down, gravity, velocity);
    constexpr float across = 0.1f;
    velocity -= down * (airResistance * air * time) + (velocity - down) * (across * air * time);
    // The mean of the old and the new velocity makes a fall without air exact for any length of
    // step, so that the coarse steps of CanHitPoint stay near to what Fly does in short frames.
    place += Widen((before + velocity) * (time / 2));
}

bool Bombs::Fly(Missile& missile, float time) {
    Fall(missile.place, missile.drift, time);
    missile.direction = WithLength(missile.drift, 1);
    return true;
}

bool Bombs::CanHitPoint(const TVector<double>& target) const {
    if (!GetOwner().game.starSystem || !GetInfo())
        return false;
    TVector<double> place = GetMuzzle();
    const auto* carrier = dynamic_cast<const PhysicalObject*>(&GetOwner());
    N5mVector velocity = carrier ? carrier->GetVelocity() : N5mVector();
    // Heights are measured from the origin, and the ground is taken to be as high everywhere as at
    // the target.
    const double ground = target.Length();
    constexpr float step = 0.25f, longest = 100; // seconds
    for (float time = 0; time < longest && place.Length() > ground; time += step) {
        const TVector<double> before = place;
        Fall(place, velocity, step);
        const double above = before.Length() - ground, below = ground - place.Length();
        if (below < 0)
            continue;
        // The point where the path crosses that height, by proportion: 30 above before the step
        // and 10 below after it put it at three quarters of the way.
        const TVector<double> end = before + (place - before) * (above / (above + below));
        return (end - target).Length() < GetInfo()->AreaDamageMaxRadius / 2;
    }
    return false;
}

float Bombs::GetExplosionSize() const {
    return GetInfo() ? std::max((GetInfo()->AreaDamageMinRadius + GetInfo()->AreaDamageMaxRadius) / 2, 10.0f)
                     : 10;
}

void CassetteBombs::Update() {
    Bombs::Update();
    TarnLocation* const location = GetOwner().game.starSystem.get();
    const dmWeaponInfo* type = GetInfo();
    if (!location || !type)
        return;
    const std::size_t count = missiles.size(); // those that come now are open already
    for (std::size_t i = 0; i < count; ++i) {
        if (missiles[i].blind != 0 ||
            location->SurfaceDistance(missiles[i].place, nullptr) >= type->ExplosionHeight)
            continue;
        missiles[i].blind = 1; // it has opened
        MegaExplosion::Start(GetOwner().game, missiles[i].place, 10, missiles[i].drift,
                             MegaExplosion::OfCharge);
        // The limit holds for the whole list, bomblets included, so the last bomb to open may
        // release fewer than its type says.
        for (int part = 0; part < type->PartCount && missiles.size() < GetMost(); ++part) {
            Missile bomblet;
            // On each axis by itself: a strength of 10 and a fraction of 0.75 give 5, a fraction
            // of 0.25 gives -5.
            const auto scatter = [&] { return type->ExplosionStrength * (2 * RandomFraction() - 1); };
            bomblet.place = bomblet.lookedAt = missiles[i].place;
            bomblet.drift = missiles[i].drift + N5mVector{scatter(), scatter(), scatter()};
            bomblet.phase = RandomNumber() % 3;
            bomblet.blind = 1;
            // Growing the list may move its elements, which is why the opened bomb is reached by
            // its index and never by a kept reference.
            missiles.push_back(std::move(bomblet));
        }
    }
}
