#include "ai/task_fly_to.h"

#include "ai/ai_ship.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/storms.h"
#include "ships/ship.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double WaypointRadius = 4000; // metres

TVector<double> AtHeight(const TVector<double>& position, double height) {
    TVector<double> direction;
    return TVector<double>::GetNormalized(direction, position) * height;
}

// Times what the ship itself weighs. The more it carries, the more slowly it brakes.
float GetLoad(const Ship& ship) { return ship.GetMass() / ship.PhysicalObject::GetMass(); }

// Times the way to brake that pilots leave themselves. An empty ship needs half of that.
float GetLongerWay(const Ship& ship) { return std::max(0.55f * GetLoad(ship), 1.0f); }

// Of what pilots keep out of: the ground, and the air above it.
double GetTopOfAir(const Ship& ship) {
    const TarnLocation* place = ship.game.starSystem.get();
    return place ? (place->Radius() + place->AvoidanceMargin()) * 1000.0 : 0;
}

// Over moons and giants nobody is: there the orbital engine has room everywhere.
bool IsBrakedByAir(const Ship& ship, const TVector<double>& aim) {
    const TarnLocation* const place = ship.game.starSystem.get();
    return place && place->SpaceFactor(AtHeight(aim, place->Radius() * 1000.0)) < 1;
}

// What the way to an aim must not lead below, however near that is: over a large planet the straight one
// leads through its clouds. A giant's crush ships, so one comes from above to an aim in its air, too.
// Metres from the centre; 0 where the straight way is good.
double FindLowestWay(const Ship& ship, const TVector<double>& aim) {
    constexpr double far = 200'000; // metres
    const TarnLocation* const place = ship.game.starSystem.get();
    const TVector<double> position = ship.GetPosition();
    const double top = GetTopOfAir(ship);
    const bool isInAir = aim.Length() <= top + WaypointRadius;
    if (!place || place->AvoidanceMargin() <= 0 || (isInAir && IsBrakedByAir(ship, aim)))
        return 0;
    if ((aim - position).Length() > far) // through air it would take minutes
        return top;
    return aim.DotWith(position) >= position.LengthSquared() ? 0 : std::min(aim.Length(), top);
}

// Of the storms that the player's ship flies over, and has to leave behind before it comes down. Metres from
// the centre; 0 where there are none, or where he wants into them.
double GetTopOfStorms(const Ship& ship, const TVector<double>& aim) {
    constexpr double near = 1, margin = 10; // degree, and kilometres
    const TarnLocation* const place = ship.game.starSystem.get();
    const bool fliesOver = ship.IsPlayer() && place && HasStormsBelow(*place, ship.GetPosition(), near) &&
                           !HasStormsBelow(*place, aim, near);
    return fliesOver ? (place->Radius() + StormHeight + margin) * 1000 : 0;
}

// From what the ship touches; zero when it is free.
N5mVector FindWayOff(Ship& ship) {
    constexpr float margin = 1.3f;
    N5mVector off;
    for (const N5mVector& point : ship.GetCollisionPoints()) {
        const TVector<double> start = ship.GetPosition();
        RayHit hit;
        if (Collidable::RayCastAll(start, start + Widen(ToWorld(ship.GetOrientation(), point * margin)), hit,
                                   &ship, AllCollisionKinds))
            off += hit.normal;
    }
    return off.Length() > 0 ? WithLength(off, 1) : off;
}

// Metres that the ground rises for each one along a level direction.
float FindSlope(const Ship& ship, const N5mVector& level) {
    constexpr float near = 50; // metres
    TarnLocation* const place = ship.game.starSystem.get();
    if (!place || place->GetAsteroids())
        return 0;
    const auto measure = [&](float ahead) {
        return place->SurfaceDistance(ship.GetPosition() + Widen(level * ahead), nullptr);
    };
    return (measure(-near) - measure(near)) / (2 * near);
}

// The eye follows the player's ship. If that pointed steeply away from the ground close to it, it would lose
// sight of it or sit in its tail. Up a slope it may point higher: else it would fly into that.
N5mVector LeaveRoomForEye(const Ship& ship, const N5mVector& heading) {
    constexpr float behind = 50, flattest = 0.15f; // metres, and a sine
    const N5mVector up = ship.GetLocalUp();
    if (ship.altitude >= behind)
        return heading;
    const N5mVector some = heading + ToWorld(ship.GetOrientation(), {0, 0, 0.01f}); // it may be straight up
    const N5mVector level = WithLength(some - up * some.DotWith(up), 1);
    const float slope = std::atan(FindSlope(ship, level)),
                away = std::max(ship.altitude * std::cos(slope) / behind, flattest);
    const float steepest = slope + std::asin(away); // radians
    constexpr float straightUp = 1.5707964f;
    if (steepest >= straightUp || heading.DotWith(up) <= std::sin(steepest))
        return heading;
    return level * std::cos(steepest) + up * std::sin(steepest);
}

} // namespace

TVector<double> TaskFlyTo::FindWaypoint(const TVector<double>& target, const Margins& margins) {
    const TVector<double> position = GetShip().GetPosition();
    const double top = GetTopOfAir(GetShip());
    if (regime == Descend && target.Length() > top + margins.above) // it has flown off into space
        regime = Direct;
    if (regime != Direct) {
        const TVector<double> waypoint = AtHeight(regime == Climb ? position : target, top);
        if ((waypoint - position).Length() >= WaypointRadius)
            return waypoint;
        regime = regime == Climb && IsFarAcrossLand(target, margins) ? Descend : Direct;
        return regime == Direct ? target : AtHeight(target, top);
    }
    const double from = position.Length(), to = target.Length();
    if (from > top + margins.above && to < top - margins.below) {
        regime = Descend;
        return AtHeight(target, top);
    }
    if (from < top - margins.below && to > top + margins.above) {
        regime = Climb;
        return AtHeight(position, top + 2 * WaypointRadius);
    }
    return target;
}

// In the air the orbital engine has no room, and the others would need an hour for what takes three minutes
// through space. Only the player is in a hurry.
bool TaskFlyTo::IsFarAcrossLand(const TVector<double>& target, const Margins& margins) const {
    constexpr double far = 60'000; // metres
    const Ship& ship = GetShip();
    const TVector<double> position = ship.GetPosition();
    return ship.IsPlayer() && IsBrakedByAir(ship, target) &&
           target.Length() < GetTopOfAir(ship) + margins.above &&
           ship.GetEngine(FwdOrbital).powerFactor > 0 &&
           (AtHeight(target, position.Length()) - position).Length() > far;
}

// On the way down from space, where the air doesn't do it: the less there is of that over the goal, the
// sooner, or the ship would ram what hangs there. A giant's brakes nobody.
bool TaskFlyTo::BrakesByItself(const TVector<double>& target) const {
    const Ship& ship = GetShip();
    const TVector<double> position = ship.GetPosition();
    const double top = GetTopOfAir(ship);
    const ShipEngine& orbital = ship.GetEngine(FwdOrbital);
    const double way = GetLoad(ship) * orbital.acceleration * orbital.maximum;
    if (position.Length() <= top && target.Length() > top) // it comes up to what hangs just above the air
        return (target - position).Length() < way;
    if (regime == Climb || (regime == Direct && position.Length() <= top))
        return false;
    return !IsBrakedByAir(ship, target) ||
           (AtHeight(target, top) - position).Length() < way - (top - target.Length());
}

TaskFlyTo::Course TaskFlyTo::Head(const TVector<double>& aim, float minimumHeight, bool keepsOutOfAir) {
    Ship& ship = GetShip();
    ship.preciseTurning = true;
    const TVector<double> position = ship.GetPosition();
    const N5mVector offset = (aim - position).ToFloat();
    const float distance = offset.Length();
    constexpr double near = 0.05; // radians, as seen from the planet's centre
    aims.Clear();
    aims.Add(aim);
    WayLimits limits{minimumHeight, GetTopOfStorms(ship, aim), &aims};
    const double lengths = aim.Length() * position.Length();
    if (keepsOutOfAir && lengths > 0) {
        const bool isFar = aim.DotWith(position) < std::cos(near) * lengths;
        limits.avoidRadius =
            std::max(limits.avoidRadius, isFar ? GetTopOfAir(ship) : FindLowestWay(ship, aim));
    }
    const Way way = FlyToward(offset, distance, limits);
    const N5mVector heading = ship.IsPlayer() ? LeaveRoomForEye(ship, way.heading) : way.heading;
    TurnToward(heading);
    const bool takesOff = TakesOff(heading != way.heading);
    constexpr float pullingUp = 2; // seconds
    if (minimumHeight > 0)         // the aim may be below the ground
        owner->helm.StayAbove(0, pullingUp * ship.GetSpeed());
    const float ahead = ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(heading);
    return {distance, way.clearance, takesOff ? 0 : ahead};
}

// Straight up: there may be woods ahead. Whoever gets no higher so flies on.
bool TaskFlyTo::TakesOff(bool isSteep) {
    constexpr float low = 20, patience = 5; // metres and seconds
    Ship& ship = GetShip();
    const bool isLow = isSteep && ship.altitude < low;
    takesOffFor = isLow ? takesOffFor + ship.game.clock.frameTime : 0;
    if (!isLow || takesOffFor > patience)
        return false;
    ship.holdLevelRequest = true;
    owner->SetEngineOn(EngineUp, true);
    return true;
}

// The least height near an aim that lies lower: who kept above it would hang over his aim for ever.
float TaskFlyTo::ComeDownTo(const TVector<double>& aim, float minimumHeight) const {
    constexpr float glide = 4; // metres ahead for each one down
    TarnLocation* const place = GetShip().game.starSystem.get();
    const float distance = (aim - GetShip().GetPosition()).ToFloat().Length();
    if (!place || distance >= glide * minimumHeight)
        return minimumHeight;
    const float height = place->SurfaceDistance(aim, nullptr);
    return height > 0 ? std::min(minimumHeight, height + distance / glide) : minimumHeight;
}

bool TaskFlyTo::IsWayFree(const N5mVector& offset) {
    const float length = offset.Length();
    if (length <= 0)
        return true;
    if (FlyToward(offset, length).clearance < length)
        return false;
    const TVector<double> start = GetShip().GetPosition(), way = Widen(offset);
    const double top = GetTopOfAir(GetShip());
    const double lowest = std::clamp(-start.DotWith(way) / way.LengthSquared(), 0.0, 1.0);
    return start.Length() < top || (start + way * lowest).Length() >= top;
}

// Metres that the orbital engine needs to get down to a speed, with some to spare.
float TaskFlyTo::GetOrbitalWay(float speed) const {
    const ShipEngine& engine = GetShip().GetEngine(FwdOrbital);
    return GetLongerWay(GetShip()) * engine.acceleration * std::max(engine.current - speed, 0.0f) *
           GetShip().GetEnvironment().spaceFactor;
}

// Metres per second. Among rocks one sees many a one only when one has turned away from another, and so it is
// with hills where no air keeps ships slow: whoever trusts his autopilot flies no faster than the nearest is
// away. Other pilots take their chances.
float TaskFlyTo::GetSpeedAmongRocks() const {
    constexpr float slowest = 100;
    Ship& ship = GetShip();
    const TarnLocation* const place = ship.game.starSystem.get();
    if (!place || !ship.IsPlayer() || ship.GetEnvironment().spaceFactor < 1)
        return std::numeric_limits<float>::max();
    return std::max(std::min(ship.altitude, ship.beltDistance), slowest);
}

// Metres to the ground where the nose points. It may have to turn for seconds, and flies there meanwhile.
float TaskFlyTo::GetRoomAhead() const {
    const Ship& ship = GetShip();
    const TarnLocation* const place = ship.game.starSystem.get();
    const float sinking = -ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(ship.GetLocalUp());
    const bool isFree = !place || place->GetAsteroids() || sinking <= 0;
    return isFree ? std::numeric_limits<float>::max() : ship.altitude / sinking;
}

// Metres that are left to the planetary engine. One that is broken would take minutes for them.
float TaskFlyTo::GetPlanetaryWay(float whole) const {
    constexpr float least = 0.1f;
    return whole * std::max(GetShip().GetEngine(FwdPlanetary).powerFactor, least);
}

void TaskFlyTo::UseOrbital(bool forward, bool brake) {
    owner->RequestEngine(FwdOrbital, forward);
    owner->RequestEngine(RevOrbital, brake);
}

// To the ground or to space, so fast that the air burns around him where it is thin, and slower and slower
// towards whatever comes. Low over the hills only straight up or down.
bool TaskFlyTo::Sprints(const Course& course, float arrivalRadius) {
    constexpr float low = 1000, hilly = 2000, high = 12000; // metres
    constexpr float straight = 0.9f;
    Ship& ship = GetShip();
    if (speedLimit >= 0 || course.ahead < straight || ship.GetEnvironment().spaceFactor >= 1)
        return false;
    const bool isOnlyPassing = regime != Direct && course.clearance >= course.distance;
    const float way = isOnlyPassing ? ship.altitude : course.clearance - arrivalRadius;
    const float room = std::max(std::min(way, ship.altitude - low), 0.0f);
    const float steepness = std::abs(ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(ship.GetLocalUp()));
    const float freedom = std::clamp((ship.altitude - hilly) / (high - hilly), steepness, 1.0f);
    const float speed = 1.2f * std::pow(room, 0.75f) * freedom;
    const ShipEngine& planetary = ship.GetEngine(FwdPlanetary);
    const float braking = 0.55f * GetLoad(ship) * planetary.acceleration * planetary.maximum; // metres
    if (speed <= planetary.maximum || way <= braking) // which brakes by its own rules
        return false;
    ship.sprintRequest = speed;
    return true;
}

// Whoever presses against a deck can't turn away from it, and his engines would keep him there.
bool TaskFlyTo::ComesOff() {
    constexpr float still = 5, speed = 20;    // metres per second
    constexpr float patience = 2, length = 1; // seconds
    Ship& ship = GetShip();
    const float time = ship.game.clock.frameTime;
    if (comesOffFor <= 0) {
        stillFor = ship.GetSpeed() < still ? stillFor + time : 0;
        if (stillFor < patience)
            return false;
        stillFor = 0;
        wayOff = FindWayOff(ship);
        if (wayOff.Length() == 0)
            return false;
        comesOffFor = length;
    }
    comesOffFor -= time;
    owner->Decelerate();
    ship.ApplyImpulse(wayOff * speed - ship.GetMotion(), {});
    return true;
}

bool TaskFlyTo::SteerToPoint(const TVector<double>& target, const Arrival& arrival) {
    const Ship& ship = GetShip();
    constexpr Margins margins{10000, 15000};
    if (regime == Direct && IsFarAcrossLand(target, margins))
        regime = ship.GetPosition().Length() < GetTopOfAir(ship) - margins.below ? Climb : Descend;
    const bool brakes = BrakesByItself(target);
    if (brakes)
        regime = Direct;
    const TVector<double> aim = brakes ? target : FindWaypoint(target, margins);
    if (regime == Direct && (aim - ship.GetPosition()).Length() < arrival.radius)
        return BrakeTo(arrival.speed);
    constexpr float straight = 0.95f, near = 20000; // metres
    const Course course = Head(aim, ComeDownTo(aim, arrival.minimumHeight), true);
    if (ComesOff())
        return false;
    if (arrival.turnsFirst && regime == Direct && course.distance < near && course.ahead < straight)
        owner->Decelerate();
    else
        Drive(course, arrival);
    return false;
}

// At its goal. True: it is slow enough. In dense air nobody stops.
bool TaskFlyTo::BrakeTo(float wanted) {
    Ship& ship = GetShip();
    if (wanted < 0)
        return true;
    const bool flies = ship.GetEnvironment().airDensity > 0.5f;
    if (ship.GetSpeed() > (flies ? ship.GetEngine(FwdPlanetary).maximum / 2 : wanted) + 1) {
        owner->Decelerate();
        return false;
    }
    for (const int channel : {RevOrbital, RevPlanetary})
        owner->RequestEngine(channel, false);
    return true;
}

// As fast as it can, and still stop in time.
void TaskFlyTo::Drive(const Course& course, const Arrival& arrival) {
    const Ship& ship = GetShip();
    const bool enRoute = regime != Direct;
    const float speed = ship.GetSpeed(), bearable = GetSpeedAmongRocks(),
                limit = std::min(speedLimit < 0 ? (speed + 1) * 2 : speedLimit, bearable);
    const float stopping = GetOrbitalWay(std::max(arrival.speed, 0.0f)),
                room = std::min(course.clearance, GetRoomAhead());
    const bool hasRoom =
        bearable > 1.3f * DynamicShip::SlowestOrbitalSpeed && stopping + GetPlanetaryWay(5000) < room;
    const bool usesOrbital =
        (enRoute && course.ahead > 0.9f) ||
        (speed < limit && hasRoom && ship.GetEngine(FwdOrbital).GetThrustFraction() < 0.875f);
    const bool sprints = Sprints(course, arrival.radius);
    SetAfterburnerWanted(!sprints && ((course.ahead > 0.3f && (course.clearance > 2000 || enRoute)) ||
                                      (course.ahead > 0.9f && arrival.speed < 0)));
    if ((!sprints && !MayGoOn(course, arrival.speed, usesOrbital)) ||
        (course.clearance < 30 && course.ahead < 0.9f))
        return owner->Decelerate();
    constexpr float tooFast = 1.1f; // times what is allowed
    owner->RequestEngine(FwdPlanetary, speed < limit);
    owner->RequestEngine(RevPlanetary, speed > tooFast * limit);
    UseOrbital(usesOrbital,
               !enRoute && (stopping + GetPlanetaryWay(4000) >= room || speed > tooFast * bearable));
}

// Neither what is in the way nor the aim itself is too near for its speed.
bool TaskFlyTo::MayGoOn(const Course& course, float arrivalSpeed, bool usesOrbital) const {
    const float speed = GetShip().GetSpeed();
    const ShipEngine& engine = GetShip().GetEngine(FwdPlanetary);
    const float braking =
        1 + GetLongerWay(GetShip()) * engine.GetThrustFraction() * engine.acceleration; // seconds
    if (course.clearance < course.distance)
        return speed * braking < course.clearance || course.ahead > (usesOrbital ? 0.99f : 0.9f);
    const float excess = arrivalSpeed < 0 ? 0 : speed - arrivalSpeed;
    return (braking * excess < course.distance && (course.clearance > 400 || course.ahead > 0)) ||
           (regime != Direct && course.ahead > 0.5f);
}

bool TaskFlyTo::SteerAlongPath(const TVector<double>& target, const N5mVector& direction, float& projection,
                               float minimumHeight) {
    Ship& ship = GetShip();
    const TVector<double> aim = FindWaypoint(target, {4000, 0});
    if (regime == Direct) {
        const float now = (aim - ship.GetPosition()).ToFloat().DotWith(direction);
        if (now * projection <= 0)
            return true;
        projection = now;
    }

    const Course course = Head(aim, minimumHeight, false);
    if (ComesOff())
        return false;
    const bool enRoute = regime != Direct;
    const float stopping = GetOrbitalWay(0);
    const bool usesOrbital = enRoute || (stopping + GetPlanetaryWay(4000) < course.clearance &&
                                         ship.GetEngine(FwdOrbital).GetThrustFraction() < 0.875f);
    SetAfterburnerWanted(course.clearance > 2000);
    if (ship.GetSpeed() * 5 >= course.clearance && course.ahead <= (usesOrbital ? 0.99f : 0.9f)) {
        owner->Decelerate();
        return false;
    }
    owner->RequestEngine(FwdPlanetary, true);
    owner->RequestEngine(RevPlanetary, false);
    UseOrbital(usesOrbital, !enRoute && stopping + GetPlanetaryWay(3000) >= course.clearance);
    return false;
}
