#include "ai/drive.h"

#include "ai/ai_ship.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_air.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Unlimited = std::numeric_limits<float>::max();
constexpr float Straight = 0.98f; // the cosine from which on the nose is on its way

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
    const TVector<double>&here = ship.GetPosition(), ahead = Widen(level * near);
    return (place->SurfaceDistance(here - ahead, nullptr) - place->SurfaceDistance(here + ahead, nullptr)) /
           (2 * near);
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

// The least height near an aim that lies lower: who kept above it would hang over his aim for ever.
float ComeDownTo(const Ship& ship, const TVector<double>& aim, const Arrival& arrival) {
    constexpr float glide = 4, over = 200; // metres ahead for each one down; metres, where it lies in a hill
    TarnLocation* const place = ship.game.starSystem.get();
    const float distance = (aim - ship.GetPosition()).ToFloat().Length(), usual = arrival.minimumHeight,
                height = place && distance < glide * usual ? place->SurfaceDistance(aim, nullptr) : usual,
                inHill = arrival.speed < 0 || height < -arrival.radius ? over : 0;
    return std::min(usual, (height > 0 ? height : inHill) + distance / glide);
}

// Metres per second. Among rocks one sees many a one only when one has turned away from another, and so it is
// with hills where no air keeps ships slow: whoever trusts his autopilot flies no faster than the nearest is
// away. Other pilots take their chances.
float GetSpeedAmongRocks(Ship& ship) {
    constexpr float slowest = 100;
    if (!ship.game.starSystem || !ship.IsPlayer() || ship.GetEnvironment().spaceFactor < 1)
        return Unlimited;
    return std::max(std::min(ship.altitude, ship.beltDistance), slowest);
}

// Times what the ship itself weighs. The more it carries, the more slowly it brakes.
float GetLoad(const Ship& ship) { return ship.GetMass() / ship.PhysicalObject::GetMass(); }

// Times the way to brake that pilots leave themselves. An empty ship needs half of that.
float GetLongerWay(const Ship& ship) { return std::max(0.55f * GetLoad(ship), 1.0f); }

} // namespace

AIShip& Drive::GetPilot() const { return *task.owner; }
Ship& Drive::GetShip() const { return task.GetShip(); }

Route::Traveller Drive::GetTraveller() const {
    const Ship& ship = GetShip();
    const ShipEngine& orbital = ship.GetEngine(FwdOrbital);
    return {.nose = ToWorld(ship.GetOrientation(), {0.01f, 0, 1}), // it may point straight down
            .braking = GetLoad(ship) * orbital.acceleration * orbital.maximum,
            .farthest = orbital.powerFactor <= 0 ? Unlimited
                        : ship.IsPlayer()        ? 60'000
                                                 : 300'000,
            .fearsStorms = ship.IsPlayer()};
}

void Drive::FlyTo(const Route::Waypoint& next, const Arrival& arrival) {
    const Course course = Head(next, arrival);
    if (ComeOff() || TurnFirst(course))
        return;
    const bool sprints = Sprint(course), brakes = !sprints && MustBrake(course);
    task.SetAfterburnerWanted(!sprints && !brakes &&
                              ((course.ahead > 0.3f && (course.clearance > 2000 || !course.isGoal)) ||
                               (course.ahead > 0.9f && arrival.speed < 0)));
    if (brakes)
        GetPilot().Decelerate();
    else
        Cruise(course);
}

bool Drive::Brake(const Arrival& arrival) {
    Ship& ship = GetShip();
    if (arrival.speed < 0)
        return true;
    const bool flies = ship.GetEnvironment().airDensity > 0.5f && !(ship.IsPlayer() && arrival.isFollowed);
    if (ship.GetSpeed() > (flies ? ship.GetEngine(FwdPlanetary).maximum / 2 : arrival.speed) + 1) {
        task.SetAfterburnerWanted(false);
        GetPilot().Decelerate();
        return false;
    }
    for (const int channel : {RevOrbital, RevPlanetary})
        GetPilot().RequestEngine(channel, false);
    return true;
}

Drive::Course Drive::Head(const Route::Waypoint& next, const Arrival& arrival) {
    Ship& ship = GetShip();
    ship.preciseTurning = true;
    const float distance = (next.place - ship.GetPosition()).ToFloat().Length(),
                minimumHeight = ComeDownTo(ship, next.place, arrival);
    TArray<TVector<double>> aims; // obstacles leave them free
    aims.Add(next.place);
    const AIShipTask::Way way =
        task.FlyToward(FlyPast(next, arrival, distance) * distance, distance, {minimumHeight, &aims});
    const N5mVector heading = ship.IsPlayer() ? LeaveRoomForEye(ship, way.heading) : way.heading;
    task.TurnToward(heading);
    const bool takesOff = TakeOff(heading != way.heading);
    const float pullingUp = 1 + 1 / ship.GetTurningSpeed(); // seconds: freighters take long
    if (minimumHeight > 0)                                  // the aim may be below the ground
        GetPilot().helm.StayAbove(0, pullingUp * ship.GetSpeed() + std::max(ship.GetSinkingSpeed(), 0.0f));
    const float ahead = takesOff ? 0 : ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(heading),
                nearest = FindRoomAhead(ahead < Straight ? &aims : nullptr),
                room = std::min(way.clearance, nearest) - GetOrbitalWay(std::max(arrival.speed, 0.0f));
    return {arrival, next.isGoal, distance, way.clearance, ahead, nearest, GetSpeedAmongRocks(ship), room};
}

// A ship flies where its nose points, also while it turns to another goal, which may take seconds. Metres
// that are free there of ground, of air that crushes and, for who turns, of all else.
float Drive::FindRoomAhead(const TArray<TVector<double>>* aims) {
    constexpr float far = 20'000; // metres
    const Ship& ship = GetShip();
    const TarnLocation* const place = ship.game.starSystem.get();
    const N5mVector nose = ToWorld(ship.GetOrientation(), {0, 0, 1});
    const float sinking = -nose.DotWith(ship.GetLocalUp()),
                free = aims ? task.FlyToward(nose * far, far, {.keepClear = aims}).clearance : far,
                room = free < far ? free : Unlimited;
    if (!place || place->GetAsteroids() || sinking <= 0)
        return room;
    return std::min(room, (ship.altitude - FindCrushingHeight(*place, ship.GetPosition())) / sinking);
}

// Whoever was sent there at full speed from near by can't stop in time: he passes it on the side to which his
// nose points, and comes back.
N5mVector Drive::FlyPast(const Route::Waypoint& next, const Arrival& arrival, float distance) const {
    constexpr float aside = 5000, shortest = 0.4f; // metres, and times the way that pilots leave themselves
    if (!next.isGoal || arrival.isFollowed || arrival.speed < 0 ||
        shortest * GetOrbitalWay(arrival.speed) < distance)
        return next.heading;
    const N5mVector nose = ToWorld(GetShip().GetOrientation(), {0.01f, 0, 1});
    return PassBy(next.heading, nose, std::asin(std::min(aside / distance, 1.0f)), nose);
}

// Straight up: there may be woods ahead. Whoever gets no higher so flies on.
bool Drive::TakeOff(bool isSteep) {
    constexpr float low = 20, patience = 5; // metres and seconds
    Ship& ship = GetShip();
    const bool isLow = isSteep && ship.altitude < low;
    takesOffFor = isLow ? takesOffFor + ship.game.clock.frameTime : 0;
    if (!isLow || takesOffFor > patience)
        return false;
    ship.holdLevelRequest = true;
    GetPilot().SetEngineOn(EngineUp, true);
    return true;
}

// Whoever presses against a deck can't turn away from it, and his engines would keep him there.
bool Drive::ComeOff() {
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
    GetPilot().Decelerate();
    ship.ApplyImpulse(wayOff * speed - ship.GetMotion(), {});
    return true;
}

bool Drive::TurnFirst(const Course& course) {
    constexpr float straight = 0.95f, near = 20000; // metres
    if (!course.arrival.turnsFirst || !course.isGoal || course.distance >= near || course.ahead >= straight)
        return false;
    GetPilot().Decelerate();
    return true;
}

// To the ground or to space, so fast that the air burns around him where it is thin, and slower and slower
// towards whatever comes. Low over the hills only straight up or down.
bool Drive::Sprint(const Course& course) {
    constexpr float low = 1000, hilly = 2000, high = 12000; // metres
    Ship& ship = GetShip();
    if (course.arrival.speedLimit < Unlimited || course.ahead < 0.9f ||
        ship.GetEnvironment().spaceFactor >= 1)
        return false;
    const bool isOnlyPassing = !course.isGoal && course.clearance >= course.distance;
    const float way =
        std::min(isOnlyPassing ? ship.altitude : course.clearance - course.arrival.radius, course.nearest);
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

// What is in the way or the aim itself is too near for its speed. An aim that is only passed needs a nose
// that points there.
bool Drive::MustBrake(const Course& course) const {
    const ShipEngine& engine = GetShip().GetEngine(FwdPlanetary);
    const float speed = GetShip().GetSpeed(), arrivalSpeed = course.arrival.speed; // metres per second
    const float braking =
        1 + GetLongerWay(GetShip()) * engine.GetThrustFraction() * engine.acceleration; // seconds
    if ((course.clearance < 30 && course.ahead < 0.9f) ||
        (course.ahead < Straight && speed * braking >= course.nearest))
        return true;
    if (course.clearance >= course.distance && !course.isGoal && course.ahead > 0.5f)
        return false;
    if (course.isGoal && arrivalSpeed >= 0 && braking * (speed - arrivalSpeed) >= course.distance)
        return true;
    if (course.clearance < course.distance || arrivalSpeed < 0)
        return speed * braking >= course.clearance && course.ahead <= (UsesOrbital(course) ? 0.99f : 0.9f);
    return course.clearance <= 400 && course.ahead <= 0;
}

// As fast as it can, and still stop in time.
void Drive::Cruise(const Course& course) {
    constexpr float tooFast = 1.1f; // times what is allowed
    AIShip& pilot = GetPilot();
    const float speed = GetShip().GetSpeed(), limit = std::min(course.arrival.speedLimit, course.bearable);
    const bool mustStop = course.room <= GetPlanetaryWay(4000) || speed > tooFast * course.bearable;
    pilot.RequestEngine(FwdPlanetary, speed < limit);
    pilot.RequestEngine(RevPlanetary, speed > tooFast * limit);
    pilot.RequestEngine(FwdOrbital, UsesOrbital(course));
    pilot.RequestEngine(RevOrbital, course.isGoal && mustStop);
}

bool Drive::UsesOrbital(const Course& course) const {
    const float least = GetPlanetaryWay(5000);
    return (!course.isGoal && course.ahead > 0.9f && course.nearest > least) ||
           (GetShip().GetSpeed() < std::min(course.arrival.speedLimit, course.bearable) &&
            course.bearable > 1.3f * DynamicShip::SlowestOrbitalSpeed && course.room > least &&
            GetShip().GetEngine(FwdOrbital).GetThrustFraction() < 0.875f);
}

float Drive::GetOrbitalWay(float speed) const {
    const ShipEngine& engine = GetShip().GetEngine(FwdOrbital);
    return GetLongerWay(GetShip()) * engine.acceleration * std::max(engine.current - speed, 0.0f) *
           GetShip().GetEnvironment().spaceFactor;
}

// Metres that are left to the planetary engine. One that is broken would take minutes for them.
float Drive::GetPlanetaryWay(float whole) const {
    constexpr float least = 0.1f;
    return whole * std::max(GetShip().GetEngine(FwdPlanetary).powerFactor, least);
}
