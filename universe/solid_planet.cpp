#include "universe/solid_planet.h"

#include "engine/core/spherical.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/physics_solver.h"
#include "world/ground_materiel.h"
#include "world/physics_flags.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

SolidPlanet::SolidPlanet(GameScene& game, dmPlanet& planet, GroundMap::Kind kind)
    : TarnPlanet(game, planet)
    , ground(folder, planet.GetRadius(), planet.InitialNumber, kind) {
    ground.SetTurn(planet.GroundTurn);
}

void SolidPlanet::Activate() {
    TarnPlanet::Activate();
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(&ground);
    ground.SetTurn(planet.GroundTurn);
    active = true;
}

void SolidPlanet::Deactivate() {
    TarnPlanet::Deactivate();
    ground.LeaveCollisions();
    active = false;
}

// Only together with what stands on it.
void SolidPlanet::Advance(float time) {
    if (GetGlobalPhysicsFlags() & TurnWithPlanets)
        TurnGround(static_cast<double>(RotationRate({})) * time);
}

// A ship turns with what it stands on.
static const dmLocationObject& FindSite(const dmLocation& place, const dmLocationObject& record) {
    const auto* const ship = dynamic_cast<const dmShip*>(&record);
    const dmLocationObject* const site =
        ship && !ship->StandsOn.IsEmpty() ? place.FindObject(ship->StandsOn.View()) : nullptr;
    return site ? *site : record;
}

// While the player is elsewhere nobody moves what turns with the ground: its records go along.
void SolidPlanet::AdvanceAfar(float time) {
    if (active || !(GetGlobalPhysicsFlags() & TurnWithPlanets))
        return;
    const double angle = -static_cast<double>(planet.SpeedRotationAroundAxis) * time;
    TurnGround(angle);
    constexpr double least = 2e-5; // radians: the float numbers of an orientation lose less than that
    unturned += angle;
    const double turned = std::abs(unturned) < least ? 0 : std::exchange(unturned, 0);
    for (std::uint32_t i = 0; i < planet.GetObjectCount(); ++i) {
        dmLocationObject& record = *planet.GetObject(i);
        const dmLocationObject& site = FindSite(planet, record);
        const double part = site.OnGround ? 1 : 1 - GetFreePart(site.CentrePosition());
        if (part == 0)
            continue;
        record.Longitude -= part * angle;
        if (auto* vehicle = dynamic_cast<dmGroundMateriel*>(&record))
            vehicle->OrderPoint = TurnWithGlobe(vehicle->OrderPoint, angle);
        if (turned != 0)
            record.Orientation.RotateAroundAxis({0, 1, 0}, part * turned);
    }
}

void SolidPlanet::TurnGround(double angle) {
    planet.GroundTurn = std::remainder(planet.GroundTurn + angle, 2 * std::numbers::pi);
    ground.SetTurn(planet.GroundTurn);
}

float SolidPlanet::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = &ground;
    return static_cast<float>(ground.GetAltitude(position));
}

// A ship near the ground turns with it. From 150 kilometres on it turns below.
double SolidPlanet::GetFreePart(const TVector<double>& place) const {
    return std::clamp((GetHeight(place) - 100) * 0.02, 0.0, 1.0);
}

float SolidPlanet::RotationRate(const TVector<double>& position) const {
    if (!game.GetPlayer())
        return 0;
    return static_cast<float>((GetFreePart(position) - GetFreePart(game.GetPlayer()->GetPosition())) *
                              planet.SpeedRotationAroundAxis);
}
