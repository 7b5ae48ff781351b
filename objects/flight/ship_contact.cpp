#include "objects/flight/dynamic_ship.h"
#include "objects/flight/footing.h"
#include "objects/flight/held_ship.h"
#include "objects/physics/body_frame.h"

#include <algorithm>

// What a ship does when it meets something, and when it lies or stands on that.

// ---- Impacts

void DynamicShip::ApplyImpulse(const N5mVector& velocityChange, const N5mVector& angularVelocityChange) {
    sinceTouch = 0;
    SetAngularVelocity(GetAngularVelocity() + angularVelocityChange);
    N5mVector rest = velocityChange - StopFall(velocityChange);
    if (physicsMode == PhysicsMode::Arcade)
        rest -= StopEngines(rest);
    if (const float square = extraVelocity.LengthSquared(); square > 0) { // what stops a push, ends its way
        const float stopped = std::clamp(-rest.DotWith(extraVelocity) / square, 0.0f, 1.0f);
        rest += extraVelocity * stopped;
        extraVelocity *= 1 - stopped;
        pushedWay *= 1 - stopped;
    }
    extraVelocity += rest;
    pushedWay += rest * std::max(PushTime - GetRestOfStep(), 0.0f);
}

bool DynamicShip::OnCollision(const N5mVector& /*impactVelocity*/, const RayHit& hit) {
    if (dynamic_cast<LiveObject*>(hit.collidable))
        snag.Touch((hit.point - GetPosition()).ToFloat());
    return true;
}

bool DynamicShip::WantsOut(N5mVector& velocity) { return snag.LetsGo(velocity); }

// The arcade mode's engines hold speeds. One that drives the ship into what it has hit would do so for ever.
N5mVector DynamicShip::StopEngines(const N5mVector& push) {
    const struct {
        N5mVector way;
        std::initializer_list<int> channels;
    } drives[] = {{{0, 0, 1}, {FwdPlanetary, FwdOrbital}},
                  {{1, 0, 0}, {EngineRight}},
                  {{-1, 0, 0}, {EngineLeft}},
                  {{0, 1, 0}, {EngineUp}},
                  {{0, -1, 0}, {EngineDown}}};
    const N5mVector inBody = ToBody(GetOrientation(), push), speeds = ToBody(GetOrientation(), GetVelocity());
    N5mVector stopped;
    for (const auto& [way, channels] : drives) {
        const float speed = speeds.DotWith(way), against = -inBody.DotWith(way);
        if (speed <= 0 || against <= 0)
            continue;
        const float share = std::min(against / speed, 1.0f);
        bool drives = way.z > 0 && sprintSpeed > 0;
        if (drives)
            sprintSpeed *= 1 - share;
        for (const int channel : channels) {
            drives |= engines[channel].current > 0;
            engines[channel].current *= 1 - share;
        }
        if (drives)
            stopped -= way * (speed * share);
    }
    stopped = ToWorld(GetOrientation(), stopped);
    SetVelocity(GetVelocity() + stopped);
    return stopped;
}

// What pushes a ship against its fall takes speed from that first. Otherwise it would press itself onto the
// ground again in the next frame, ever harder.
N5mVector DynamicShip::StopFall(const N5mVector& push) {
    N5mVector stopped;
    for (N5mVector* const fall : {&driftVelocity, &slideVelocity}) {
        const N5mVector way = WithLength(*fall, 1);
        const N5mVector part = way * std::clamp((push - stopped).DotWith(way), -fall->Length(), 0.0f);
        *fall += part;
        stopped += part;
    }
    SetVelocity(GetVelocity() + stopped);
    return stopped;
}

// ---- Standing

// The simulator's engines lift the ship, however slowly that begins.
bool DynamicShip::IsLifted() const {
    const float weight = -GetMass() * ToBody(GetOrientation(), environment.gravity).y;
    return physicsMode == PhysicsMode::Simulator &&
           simulatorForces[EngineUp] - simulatorForces[EngineDown] > weight;
}

bool DynamicShip::IsMoving() const {
    if (physicsMode == PhysicsMode::Simulator && IsHeld(*this))
        return IsLifted();
    return std::ranges::any_of(engines, [](const Engine& engine) { return engine.current > 0.01f; });
}

// Without weight its lift would only press it onto that.
static bool TouchesSomethingAbove(DynamicShip& ship) {
    constexpr float near = 0.5f; // metres
    const N5mVector up = ToWorld(ship.GetOrientation(), {0, 1, 0});
    return std::ranges::any_of(ship.GetCollisionPoints(), [&](const N5mVector& point) {
        const TVector<double> start = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point));
        RayHit hit;
        return Collidable::RayCastAll(start, start + Widen(up * near), hit, &ship, AllCollisionKinds) &&
               hit.normal.DotWith(up) < 0;
    });
}

// Not on its tail, its nose or a wing.
static bool StandsOnFeet(DynamicShip& ship) {
    constexpr float uneven = 0.2f; // as a sine
    N5mVector tilt;
    return FindTiltOnGround(ship, tilt) && tilt.Length() < uneven;
}

bool DynamicShip::IsAlmostStill() const {
    constexpr float steepest = 0.3f; // as a cosine: nobody stands on a wall
    if (IsLifted())
        return false;
    if (HasWeight() && ToWorld(GetOrientation(), {0, 1, 0}).DotWith(DynamicShip::GetLocalUp()) < steepest)
        return false;
    auto& ship = const_cast<DynamicShip&>(*this);
    return (GetVelocity() + extraVelocity).Length() < 5.1f && GetAngularVelocity().Length() < 0.5f &&
           StandsOnFeet(ship) && (HasWeight() || !TouchesSomethingAbove(ship));
}

bool DynamicShip::IsOnTop() const {
    constexpr float still = 0.5f, steady = 0.05f; // metres and radians per second
    const bool hasSettled =
        (GetVelocity() + extraVelocity).Length() < still && GetAngularVelocity().Length() < steady;
    return LiesOnTop(const_cast<DynamicShip&>(*this), hasSettled);
}
