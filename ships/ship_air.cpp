/*
 * Works out, frame by frame, what the air, heat and gravity at a ship's place do to it. Update
 * runs its steps in a fixed order: it looks around, lets the ship's heat follow what it found,
 * reports the thresholds crossed since the last frame, and then burns or destroys the ship. The
 * steps share the ship's FlightEnvironment, which LookAround refills and the later ones read, and
 * the three heat values.
 */
#include "ships/ship_air.h"

#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "ships/ship_parts.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// In the unit of AtmosphereDensity. It is compared with the uncapped density, because the
// airDensity kept for the ship stops at 1.
constexpr float Crushing = 1.2f;

float FindDensity(const TarnLocation& location, const TVector<double>& place) {
    const N5mVector air = location.AtmosphereDensity(place);
    return std::max({std::abs(air.x), std::abs(air.y), std::abs(air.z)});
}

} // namespace

// All air thins out evenly upwards.
float FindCrushingHeight(const TarnLocation& location, const TVector<double>& place) {
    // The place is counted from the body's centre in metres, the radius in kilometres.
    const double height = place.Length(), surface = location.Radius() * 1000.0;
    if (height <= surface)
        return 0;
    const float here = FindDensity(location, place),
                below = FindDensity(location, place * (surface / height));
    // Without this the logarithms below could turn negative or the divisor zero.
    if (below < Crushing || here >= below)
        return 0;
    // Density is taken to fall exponentially between the surface and the place. With 2.4 at the
    // surface and 0.6 at 1000 m, the result is 1000 * ln 2 / ln 4 = 500 m.
    return static_cast<float>(height - surface) * std::log(below / Crushing) / std::log(below / here);
}

void ShipAir::Update(float time) {
    // Kept before LookAround, which overwrites the density and sets heatAhead back to 0.
    const float densityBefore = ship.GetEnvironment().airDensity, heatBefore = heat,
                dangerBefore = std::max(heat, heatAhead);
    LookAround();
    HeatUp(time);
    // A ship that starts out in air or heat has crossed nothing, so its first frame reports
    // nothing.
    if (!isFirst)
        TellCrossings(densityBefore, heatBefore, dangerBefore);
    isFirst = false;
    if (heat > 1)
        BurnHull(time);
    StopInGround();
}

void ShipAir::LookAround() {
    FlightEnvironment& space = ship.GetEnvironment();
    const N5mVector drag = space.dragCoefficients;
    TarnLocation* const location = ship.game.starSystem.get();
    const TVector<double> place = ship.GetPosition();
    // Clears what the last place left behind. The drag coefficients belong to the ship and are put
    // back at once, since FindHeat reads them from here.
    space = {};
    space.dragCoefficients = drag;
    heatAround = heatAhead = 0;
    if (location && !ship.game.IsInRoom()) {
        const N5mVector air = location->AtmosphereDensity(place);
        const float density = FindDensity(*location, place);
        space.airDensity = std::min(density, 1.0f);
        space.airResistance = {air.x * drag.x, air.y * drag.y, air.z * drag.z};
        space.atmosphereFactor = location->AtmosphereFactor(place);
        space.bodyRadius = location->Radius() * 1000;
        // A star pulls the player even while a computer flies him; other bodies give him weight
        // only when he flies himself.
        if (ship.IsPlayer()) {
            const auto* const body = dynamic_cast<const dmPlanet*>(location->GetDescription());
            if (body && body->Type == dmPlanet::Star) // not over a planet beside it
                space.extraAcceleration = location->Gravity(place);
            else if (!ship.IsComputerControlled())
                space.gravity = location->Gravity(place);
        }
        heatAround = FindHeat(*location, place, ship.GetSpeed());
        if (!ship.IsComputerControlled()) {
            constexpr double warning = 6; // seconds, in which he can turn back
            // At 1000 m/s this looks 6000 m ahead; a space factor of 0.5 there means the heat is
            // worked out for 500 m/s. For computer-controlled ships heatAhead stays 0.
            const TVector<double> ahead = place + Widen(ship.GetVelocity()) * warning;
            const float kept = std::clamp(location->SpaceFactor(ahead), 0.0f, 1.0f); // the air brakes him
            heatAhead = FindHeat(*location, ahead, ship.GetSpeed() * kept);
        }
        if (density >= Crushing)
            ship.OnDestroyed();
    }
    if (location)
        space.spaceFactor = std::max(location->SpaceFactor(place), 0.0f);
    MeasureHeight();
}

void ShipAir::MeasureHeight() {
    TarnLocation* const location = ship.game.starSystem.get();
    const TVector<double> place = ship.GetPosition();
    constexpr float nowhere = 1000;
    ship.altitude = location ? location->SurfaceDistance(place, nullptr) : nowhere;
    ship.beltDistance = location ? location->BeltDistance(place) : nowhere;
    const bool amongAsteroids = location && location->GetAsteroids();
    // Among asteroids a ship counts as near only below 500, elsewhere already below 7000.
    ship.nearSurface = ship.altitude < (amongAsteroids ? 500 : 7000);
}

float ShipAir::GetRacingSpeed() const {
    // Solves explosionTemperature * resistance * speed² = 9 for the speed. A product of 0.0001
    // gives 300; without air or temperature there is no limit.
    const float heat = explosionTemperature * ship.GetEnvironment().airResistance.Length();
    return heat > 0 ? std::sqrt(9 / heat) : std::numeric_limits<float>::max();
}

float ShipAir::FindHeat(const TarnLocation& location, const TVector<double>& place, float speed) const {
    const dmShip* record = ship.GetShipRecord();
    const N5mVector air = location.AtmosphereDensity(place), drag = ship.GetEnvironment().dragCoefficients;
    const float resistance = N5mVector{air.x * drag.x, air.y * drag.y, air.z * drag.z}.Length();
    constexpr float fast = 4000; // metres per second
    // Friction below 100000 doesn't heat, and each 350000 above it adds 1. At 2000 m/s and a
    // resistance of 0.2 that is (800000 - 100000) / 350000 = 2, halved below because the speed is
    // half of fast: heat 1.
    float rubbed = std::max((speed * speed * resistance - 100000.0f) / 350000.0f, 0.0f);
    if (record && record->HasIonParachute())
        rubbed *= 0.5f;
    return std::max(rubbed * std::min(speed / fast, 1.0f), location.Heat(place));
}

void ShipAir::HeatUp(float time) {
    if (fakeFire) {
        heat = fakeFireIntensity;
    } else if (heatAround < heat) {
        // Heat rises at once but falls gradually. The power of time makes the fall independent of
        // the frame rate: the difference halves in about 0.14 seconds.
        const float kept = std::pow(0.99f, time * 500);
        heat = (1 - kept) * heatAround + kept * heat;
    } else {
        heat = heatAround;
    }
}

void ShipAir::TellCrossings(float densityBefore, float heatBefore, float dangerBefore) {
    // Only rising values report, so a ship must drop below a threshold before it can report it
    // again. One frame may cross several.
    const float density = ship.GetEnvironment().airDensity;
    if (densityBefore < 0.01f && density >= 0.01f)
        ship.OnAtmosphereEntered();
    if (densityBefore < 0.3f && density >= 0.3f)
        ship.OnDenseAtmosphereEntered();
    if (heatBefore < 0.4f && heat >= 0.4f)
        ship.OnOverheating();
    if (dangerBefore < 0.8f && std::max(heat, heatAhead) >= 0.8f)
        ship.OnOverheatDanger();
}

// Only the player has to look after that by himself.
void ShipAir::BurnHull(float time) {
    constexpr float damage = 450; // a second
    if (ship.IsPlayer() && !ship.IsComputerControlled()) {
        DamageSystem& nodes = ship.GetParts().damage.system;
        if (nodes.GetNodeCount() == 0) {
            // Without nodes there is nothing to wear down, so the ship ends at once.
            ship.OnDestroyed();
        } else {
            const int node = RandomNumber() % nodes.GetNodeCount();
            // The damage is spread by choosing a node anew each frame. A heat of 1.2 over 0.02
            // seconds does 10.8.
            ship.ApplyHitDamage(node, nodes.GetNode(node).position, time * heat * damage, 0);
        }
    }
    // Cut back only now, because the damage above depends on the excess. For ships that don't
    // burn, this is all that happens.
    heat = 1;
}

void ShipAir::StopInGround() {
    if (ship.GetDistanceFromCentre() < ship.GetEnvironment().bodyRadius)
        ship.OnDestroyed();
}
