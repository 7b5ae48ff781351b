#include "universe/tarn_world.h"

#include "app/game_app.h"
#include "effects/aurora.h"
#include "objects/physics/physics_solver.h"
#include "planets/geysers.h"
#include "planets/spherical.h"
#include "player/ship_tarn.h"
#include "world/location_object.h"
#include "world/physics_flags.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

TarnWorld::TarnWorld(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , ground(folder, planet.GetRadius(), planet.InitialNumber)
    , body(game, folder, planet, ground) {
    pull = {ReadPlanetNumber(folder, "G", 9.8f), 30, 90};
}

void TarnWorld::Activate() {
    TarnPlanet::Activate();
    if (ReadPlanetNumber(folder, "present", 0, "AURORA") != 0 && !game.FindTask<Aurora>()) {
        auto* aurora = new Aurora;
        aurora->Read(folder + "planet.ini", "AURORA", "");
        game.AddTask(aurora);
    }
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(&ground);
    ground.SetTurn(planet.GroundTurn);
    if (!ground.GetMap().GetSpecialAreas().GetGeysers().empty())
        game.AddTask(new Geysers(ground));
    body.Enter();
    active = true;
}

void TarnWorld::Deactivate() {
    TarnPlanet::Deactivate();
    game.RemoveTask(game.FindTask<Aurora>());
    game.RemoveTask(game.FindTask<Geysers>());
    ground.LeaveCollisions();
    body.Leave();
    active = false;
}

// Only together with what stands on it.
void TarnWorld::Advance(float time) {
    if (GetGlobalPhysicsFlags() & TurnWithPlanets)
        TurnGround(static_cast<double>(RotationRate({})) * time);
}

// While the player is elsewhere nobody moves what stands on the ground: its records go along.
void TarnWorld::AdvanceAfar(float time) {
    if (active || !(GetGlobalPhysicsFlags() & TurnWithPlanets))
        return;
    const double angle = -static_cast<double>(planet.SpeedRotationAroundAxis) * time;
    TurnGround(angle);
    constexpr double least = 2e-5; // radians: the float numbers of an orientation lose less than that
    unturned += angle;
    const double turned = std::abs(unturned) < least ? 0 : std::exchange(unturned, 0);
    for (std::uint32_t i = 0; i < planet.GetObjectCount(); ++i)
        if (dmLocationObject& record = *planet.GetObject(i); record.OnGround) {
            record.Longitude -= angle;
            if (turned != 0)
                record.Orientation.RotateAroundAxis({0, 1, 0}, turned);
        }
}

void TarnWorld::TurnGround(double angle) {
    planet.GroundTurn = std::remainder(planet.GroundTurn + angle, 2 * std::numbers::pi);
    ground.SetTurn(planet.GroundTurn);
}

float TarnWorld::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = &ground;
    return static_cast<float>(ground.GetAltitude(position));
}

// Before the ground there: most that burns and steams does it on the ground.
EffectHaze TarnWorld::GetHazeBefore(const TVector<double>& position) const {
    if (!body.IsLow())
        return {};
    EffectHaze haze = body.GetHazeBefore(position * (1 - ground.GetAltitude(position) / position.Length()));
    haze.light = body.GetDaylight(position);
    return haze;
}

N5mVector TarnWorld::AtmosphereDensity(const TVector<double>& position) const {
    const float density = static_cast<float>(std::exp(-std::max(GetHeight(position), 0.0) * 0.05));
    return {density, density, density};
}

float TarnWorld::AtmosphereFactor(const TVector<double>& position) const {
    return static_cast<float>(LinearFade(GetHeight(position) - 30, 20));
}

float TarnWorld::SpaceFactor(const TVector<double>& position) const {
    const double height = GetHeight(position);
    return static_cast<float>(height > 100  ? 1
                              : height > 70 ? (0.8 * height - 50) / 30
                                            : (0.2 * height - 4) / 50);
}

// Whoever is low turns with the ground. From 150 kilometres on it turns below.
float TarnWorld::RotationRate(const TVector<double>& position) const {
    if (!game.playerShip)
        return 0;
    const auto weight = [&](const TVector<double>& place) {
        return std::clamp((GetHeight(place) - 100) * 0.02, 0.0, 1.0);
    };
    return static_cast<float>((weight(position) - weight(game.playerShip->GetPosition())) *
                              planet.SpeedRotationAroundAxis);
}

int TarnWorld::DetailLevel(const TVector<double>& position) const {
    const double height = GetHeight(position);
    return height < 10 ? 3 : height < 50 ? 2 : height < 100 ? 1 : 0;
}
