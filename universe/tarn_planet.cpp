/*
 * Gives planets their common behaviour: height, pull, the belt of asteroids and the light they
 * throw back. A derived class sets pull and may replace GetBelt, which Activate asks once to build
 * the belt. The belt lives until Deactivate, and whatever uses it has to cope with its absence.
 * Positions are in metres from the centre, but radii and heights in kilometres.
 */
#include "universe/tarn_planet.h"

#include "engine/core/spherical.h"
#include "engine/render/device.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/physics_solver.h"
#include "objects/scene_light.h"
#include "planets/globe.h"

#include <algorithm>
#include <utility>

// Scales three channels and keeps the alpha. The factor has to stay within 0 to 1, or a channel
// would outgrow its 8 bits; fractions are cut off, so half of 255 is 127.
static DWORD Scale(DWORD colour, double factor) {
    const auto channel = [&](int shift) { return static_cast<DWORD>((colour >> shift & 0xFF) * factor); };
    return DevMakeColor(channel(0), channel(8), channel(16), colour >> 24);
}

// The lower limit keeps the distance over which GetSkyLight fades above zero.
TarnPlanet::TarnPlanet(GameScene& game, dmPlanet& planet)
    : Place(game, planet)
    , planet(planet)
    , reach(std::max(ReadPlanetNumber(folder, "ColorCoef", 2), 0.01f)) {}

float TarnPlanet::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = nullptr;
    return static_cast<float>(GetHeight(position) * 1000);
}

// Without a belt the answer is infinity, so a comparison never takes it for something near.
float TarnPlanet::BeltDistance(const TVector<double>& position) const {
    constexpr double near = 500; // metres
    return belt ? static_cast<float>(belt->FindDistance(position, near))
                : std::numeric_limits<float>::infinity();
}

N5mVector TarnPlanet::Gravity(const TVector<double>& position) const {
    const double length = position.Length();
    // The centre has no direction to pull in, and the division below would fail.
    if (length == 0)
        return {};
    const double part = LinearFade(GetHeight(position) - pull.fullTo, pull.noneFrom - pull.fullTo);
    return (position * (-part * pull.strength / length)).ToFloat();
}

void TarnPlanet::Activate() {
    // An empty function means no belt. The physics solver may be missing too; the belt is then
    // still there to be drawn.
    if (CGAsteroids::IsFree isFree = GetBelt())
        belt = std::make_unique<CollidableAsteroid>(game, folder + "asteroid.cfg", std::move(isFree));
    if (belt && game.physicsSolver)
        game.physicsSolver->AddCollidable(belt.get());
}

void TarnPlanet::Deactivate() { belt.reset(); }

CGAsteroids::IsFree TarnPlanet::GetBelt() const {
    if (planet.HasAsteroidsFromHeight <= 0)
        return nullptr;
    // With a radius of 6000 and a height of 500 kilometres, asteroids may be from 6500000 metres
    // on. The number is copied into the function, which therefore doesn't depend on the planet's
    // life.
    const double lowest = (planet.Radius + planet.HasAsteroidsFromHeight) * 1000.0;
    return [lowest](const TVector<double>& place, double) { return place.Length() >= lowest; };
}

void TarnPlanet::DrawGround(const View& view, const N5mMatrix& projection) {
    if (belt)
        belt->Draw(view, projection, CGAsteroids::Solid);
}

void TarnPlanet::DrawFaintGround(const View& view, const N5mMatrix& projection) {
    if (belt)
        belt->Draw(view, projection, CGAsteroids::Faint);
}

// It comes from below, from the lit side.
bool TarnPlanet::GetSkyLight(Light& light) const {
    if (!game.GetPlayer())
        return false;
    const TVector<double> ship = game.GetPlayer()->GetPosition();
    // With the default reach of 2, a planet of 6000 kilometres lights ships up to a height of
    // 12000.
    const double part = LinearFade(GetHeight(ship), planet.Radius * reach);
    NormalizeFloatVector(light.direction, ship.ToFloat());
    // 1 where the sun is overhead and 0 on the night side. The ambient part fades with height
    // alone.
    const double lit = std::max(game.light.TowardsSun().DotWith(light.direction), 0.0f);
    light.colour = Scale(planet.PlanetDiffuse, lit * part);
    light.ambient = Scale(planet.PlanetAmbient, part);
    return true;
}

DWORD TarnPlanet::AmbientColor(const TVector<double>& position) const {
    const double thickness = planet.Type == dmPlanet::Earth ? planet.Radius / 6 : planet.Radius * 0.05;
    const dmPlanet::Color& air = planet.Color0;
    return Scale(DevMakeColor(air.red, air.green, air.blue, 255), LinearFade(GetHeight(position), thickness));
}
