/*
 * Draws a star, lets it burst and shows the gas when the camera is inside it. AdvanceAfar moves
 * the time on and leaves the growth, brightness and flash behind; the drawing methods only read
 * these, so they may run any number of times per frame. The growth is kept in the dmPlanet, the
 * rest in the star itself.
 */
#include "universe/tarn_star.h"

#include "engine/render/device.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "planets/unseen_picture.h"

#include <algorithm>
#include <cmath>
#include <numbers>

TarnStar::TarnStar(GameScene& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , disc(folder, planet.Radius)
    , explosion(folder)
    , gas(folder) {}

float TarnStar::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = nullptr;
    return static_cast<float>(GetHeight(position) * 1000);
}

// 0 from 1000 kilometres on, 0.5 at 650 and 1 at 300. There is no upper limit: at the surface it
// is about 1.43.
float TarnStar::Heat(const TVector<double>& position) const {
    constexpr double feltFrom = 1000, burnsFrom = 300; // kilometres
    return static_cast<float>(std::max((feltFrom - GetHeight(position)) / (feltFrom - burnsFrom), 0.0));
}

// Unlike TarnPlanet's, this light doesn't fade with height or depend on the sun's direction.
bool TarnStar::GetSkyLight(Light& light) const {
    if (!game.GetPlayer())
        return false;
    NormalizeFloatVector(light.direction, game.GetPlayer()->GetPosition().ToFloat());
    light.colour = planet.PlanetDiffuse;
    light.ambient = planet.PlanetAmbient;
    return true;
}

// It swells for some seconds, everything is white for a moment, and then the light comes back slowly.
void TarnStar::Burst(float seconds) {
    constexpr double whiteFrom = 3.25, whiteFor = 0.1, dimFor = 4;
    planet.GrowthTime += seconds;
    // Counts from the white moment, which lasts from 3.25 to 3.35 seconds of growth; the flash
    // ends at 7.35.
    const double time = planet.GrowthTime - whiteFrom;
    white = time > 0 && time < whiteFor;
    flashing = planet.GrowthTime > 3 && time <= whiteFor + dimFor;
    flashLevel = planet.GrowthTime > 3 ? 0.25f : 0;
    if (white) {
        flashLevel = 1;
    } else if (time >= whiteFor && time <= whiteFor + dimFor) {
        // The fifth power keeps it dark for long: the level is about 0.01 at first, 0.04 halfway
        // and 1 at the end.
        const double part = (time - whiteFor) / dimFor;
        flashLevel =
            static_cast<float>((std::pow(0.5 - 0.5 * std::cos(std::numbers::pi * part), 5) + 0.01) / 1.01);
    }
    if (planet.GrowthTime <= 0) // a mission may have delayed it
        return;
    // One unit is 10 seconds, and growth stops at 3. The factor first falls to 0.64 at 3 seconds,
    // is back at 1 after 6 and reaches about 21.9 after 30.
    const double growth = std::min(planet.GrowthTime * 0.1, 3.0);
    const double swing = (growth - 0.3) * (growth - 0.3) - 0.09;
    brightness = static_cast<float>(std::max(1 - 2 * swing, 1.0));
    planet.GrowthFactor = (1 - std::exp(-(4.15 - growth) * (4.15 - growth))) * (4 * swing + 1);
}

// Not while it is drawn: a frame may show it several times, or never.
void TarnStar::AdvanceAfar(float time) {
    phase = std::fmod(phase + time, 10);
    if (!planet.RenderPlanet || !planet.ExplodeStar)
        return;
    Burst(time);
    explosion.Advance(planet, time);
}

void TarnStar::Draw(const BodyView& view, double scale) const {
    if (!planet.RenderPlanet)
        return;
    if (white) {
        DevClear(ClearTarget, DevMakeColor(255, 255, 255, 255));
        return;
    }
    explosion.DrawCloud(view, planet, scale);
    disc.Draw(view, planet.GrowthFactor * scale, brightness, phase);
    explosion.DrawFlash(view, planet, scale);
}

// After it has burst it is so large that others may be in it: 0 to 1.
float TarnStar::GetPartInside(const TVector<double>& camera) const {
    constexpr double edge = 0.25; // of its size
    // Negative outside, which the clamp turns into 0. A tenth of the way in gives 0.4, and from a
    // quarter on it is 1.
    const double depth = 1 - camera.Length() / (planet.Radius * planet.GrowthFactor);
    return static_cast<float>(std::clamp(depth / edge, 0.0, 1.0));
}

double TarnStar::OuterRadius() const { return disc.GetReach() * planet.GrowthFactor; }

void TarnStar::DrawAround(const BodyView& view) {
    const float inside = planet.RenderPlanet && !white ? GetPartInside(view.camera) : 0;
    // From deep inside, the disc is left out and the gas alone is drawn. During the white moment
    // inside is 0, so that Draw gets to clear the screen.
    if (inside < 1)
        Draw(view, 1);
    const auto channel = [&](int shift) {
        return static_cast<float>(planet.PlanetDiffuse >> shift & 0xFF) / 255;
    };
    gas.Draw(view, {channel(0), channel(8), channel(16)}, inside, planet.GrowthTime);
}

void TarnStar::DrawUnseen() {
    const UnseenPicture picture(game);
    gas.Draw(UnseenPicture::LookFrom({0, 0, 2 * planet.Radius}), {1, 1, 1}, 1, 0);
}

void TarnStar::DrawAsSun(BodyView view, const N5mVector& towardsSun) {
    constexpr double seenFrom = 15000, standsAt = 2e6; // kilometres: behind everything else
    // The star is at the origin, so the camera moves away from it, against the direction to the
    // sun, which must have a length of 1. Scaling by 2000000 / 15000, about 133, makes it look as
    // large as from 15000 kilometres. The view is a copy, so the caller's camera stays.
    view.camera = Widen(towardsSun) * -standsAt;
    Draw(view, standsAt / seenFrom);
}
