#include "ai/ai_ship.h"
#include "ai/auto_landing.h"
#include "ai/wing.h"
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>

// What the player can tell the autopilot to do: a single task each.

bool AIShip::StartOrder(const char* type, const N5cHandle& parameters) {
    dmShip* const record = ship.GetShipRecord();
    if (!IsAutopilotWorking() || !record)
        return false;
    CancelAllTasks();
    record->AI.Clear();
    record->AI.Add({type, parameters});
    LoadTasks(this);
    return GetTaskCount() > 0;
}

static N5cHandle MakeTarget(const LiveObject& target) {
    const N5cHandle parameters = N5cHandle::New<N5cTable>();
    if (const dmLocationObject* record = target.GetDescription())
        parameters.Member("Target").Set(record->Name);
    return parameters;
}

bool AIShip::FlyToPoint(const TVector<double>& point) {
    const N5cHandle parameters = N5cHandle::New<N5cTable>();
    parameters.Member("Radius").Set(300);
    parameters.Member("Point").Set(N5cHandle::New<N5cVector>(point));
    return StartOrder("Fly", parameters);
}

bool AIShip::StartFollow(const LiveObject& target) {
    const N5cHandle parameters = MakeTarget(target);
    const dmLocationObject* record = target.GetDescription();
    if (!record || record->kind != ObjectKind::Ship)
        return StartOrder("FlyToObject", parameters);
    parameters.Member("Displacement").Set(N5cHandle::New<N5cVector>(TVector<double>{250, 0, -500}));
    return StartOrder("Follow", parameters);
}

// Not on what hangs high above it, nor under the roof of a town.
static bool StandsOnGround(const LiveObject& target) {
    constexpr double high = 50; // metres
    const auto* const placed = dynamic_cast<const ArtificialObject*>(&target);
    const dmLocationObject* const record = target.GetDescription();
    return placed && placed->IsOnGround() && placed->place.altitude < high && record &&
           record->kind != ObjectKind::Domna;
}

bool AIShip::StartApproach(const LiveObject& target) {
    const auto* station = dynamic_cast<const Exterior*>(&target);
    const dmLocationObject* record = target.GetDescription();
    constexpr float slow = 20; // metres per second: beside whoever flies on nobody comes to rest
    if (const auto* const other = dynamic_cast<const Ship*>(&target); other && other->GetSpeed() > slow)
        return StartFollow(target);
    const char* const type = dynamic_cast<const PortBase*>(&target)                           ? "LandOnPort"
                             : station && !station->GetCheckPoints().empty()                  ? "Dock"
                             : record && record->kind == ObjectKind::Gate                     ? "FlyIntoGate"
                             : record && record->Hostility != Enemy && StandsOnGround(target) ? "LandOnObject"
                                                                                              : "FlyToObject";
    const N5cHandle parameters = MakeTarget(target);
    if (record && record->Hostility != Enemy && std::string_view(type) == "FlyToObject")
        parameters.Member("Hover").Set(true); // whoever wanted in wants to see it, at least
    return StartOrder(type, parameters);
}

bool AIShip::HasLandBelow() const {
    constexpr float low = 50000; // metres
    const TarnLocation* const location = ship.game.starSystem.get();
    const auto* const planet = location ? dynamic_cast<const dmPlanet*>(location->GetDescription()) : nullptr;
    return planet && (planet->Type == dmPlanet::Earth || planet->Type == dmPlanet::Small) &&
           ship.altitude < low && !ship.HasCollidable();
}

bool AIShip::StartLandingBelow() {
    const N5cHandle parameters = N5cHandle::New<N5cTable>();
    parameters.Member("Point").Set(N5cHandle::New<N5cVector>(ship.GetPosition()));
    return StartOrder("LandOnObject", parameters);
}

bool AIShip::MayJoinWingOf(const Ship& leader) const {
    const dmShip *const record = ship.GetShipRecord(), *const other = leader.GetShipRecord();
    return record && other && &leader != &ship && other->Hostility == record->Hostility &&
           Wing::FindLedBy(leader);
}

bool AIShip::JoinWingOf(const Ship& leader) {
    if (!MayJoinWingOf(leader))
        return false;
    CancelAllTasks();
    Wing::FindLedBy(leader)->Add(*ship.GetShipRecord());
    return true;
}

// ---- How they end: he gets his ship back standing still, and it hangs there until he flies on. He may be
// reading, or away. In a fight he needs the stick at once, where no ground is near.

bool AIShip::ComesToRest() {
    constexpr float still = 1, braking = 100; // metres per second, and those in a second
    const float speed = ship.GetSpeed(),
                patience = 30 + speed / braking; // seconds, for a ship that doesn't obey
    const dmShip* const record = ship.GetShipRecord();
    const bool isLast = ship.IsPlayer() && GetTaskCount() == 1 && (!record || record->AIQueue.IsEmpty()) &&
                        !ship.HasCollidable() && !ship.GetDocking().HoldsShip();
    const bool fights = ship.IsHunted() && !ship.nearSurface;
    if (isLast && !fights && comesToRestFor <= patience && !(LiesReady() && speed < still)) {
        comesToRestFor += ship.game.clock.frameTime;
        ship.SetAfterburner(false);
        ReleaseEngines(); // it may have been sinking
        Decelerate();
        return true;
    }
    if (isLast && speed < still)
        ship.Stop(); // or it would creep on for ever
    helm.Release();  // where there is no air it would turn on
    comesToRestFor = 0;
    return false;
}

// Metres that a way must rise for each one ahead to get away from the ground. Ships sink a little as they
// fly.
static float FindLeastRise(const Ship& ship, const N5mVector& ahead) {
    constexpr float step = 250, far = 4000, over = 30, away = 0.1f;
    float rise = -1;
    for (float way = step; way <= far; way += step) {
        const TVector<double> place = ship.GetPosition() + Widen(ahead * way);
        const float height = ship.game.starSystem->SurfaceDistance(place, nullptr);
        rise = std::max(rise, (over - height) / way + away);
    }
    return rise;
}

// Over the ground it lies upright, with its nose over all hills: he may have come straight down, and his
// first push on the throttle would end there.
bool AIShip::LiesReady() {
    constexpr float steepest = 0.9f, almost = 0.999f;
    if (!ship.nearSurface || !ship.game.starSystem)
        return true;
    const N5mVector up = ship.GetUpVector(), roof = ToWorld(ship.GetOrientation(), {0, 1, 0}),
                    nose = ToWorld(ship.GetOrientation(), {0, 0, 1});
    const float rise = nose.DotWith(up);
    const N5mVector ahead = nose - roof * rise; // it may point straight down
    const float least = FindLeastRise(ship, WithLength(ahead - up * ahead.DotWith(up), 1));
    const N5mVector wanted =
        WithLength(up - nose * std::clamp(std::max(rise, least), -steepest, steepest), 1);
    helm.LieWithUp(wanted);
    return roof.DotWith(wanted) > almost;
}

// ---- Landing where it is

AutoLanding* AIShip::FindAutoLanding() const {
    for (const auto& task : tasks)
        if (auto* landing = dynamic_cast<AutoLanding*>(task.get()))
            return landing;
    return nullptr;
}

// High up the air is thin over every ground.
static bool HasAirBelow(const Ship& ship, float least) {
    const TarnLocation* const location = ship.game.starSystem.get();
    const TVector<double>& place = ship.GetPosition();
    const double height = place.Length(), ground = height - static_cast<double>(ship.altitude);
    return location && height > 0 && location->AtmosphereDensity(place * (ground / height)).Length() >= least;
}

AIShip::LandingFault AIShip::FindLandingFault() const {
    constexpr float high = 500, fast = 200, thin = 0.01f;
    const bool isThin = ship.GetEnvironment().airDensity < thin;
    return isThin && !HasAirBelow(ship, thin) ? LandingFault::WithoutAir
           : ship.altitude > high             ? LandingFault::TooHigh
           : ship.GetSpeed() > fast           ? LandingFault::TooFast
           : isThin                           ? LandingFault::WithoutAir
                                              : LandingFault::None;
}

bool AIShip::StartAutoLanding() {
    if (!IsAutopilotWorking())
        return false;
    if (AutoLanding* running = FindAutoLanding()) {
        running->ToggleAction();
        return true;
    }
    return FindLandingFault() == LandingFault::None && StartOrder("AutoLanding", N5cHandle::New<N5cTable>());
}

void AIShip::EndAutoLanding() {
    const AutoLanding* running = FindAutoLanding();
    if (running && (running->GetAction() == AutoLanding::Land || running->GetAction() == AutoLanding::Hover))
        CancelAllTasks();
}
