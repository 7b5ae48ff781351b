/*
 * Puts a gas planet together from a body with air and mist and, if its folder has them, rings with
 * dust and asteroids. The density across the ring decides both where asteroids may be and how
 * thick the dust is drawn. Planet sizes and cameras are in kilometres here, but the places of
 * asteroids are in metres.
 */
#include "universe/tarn_gig.h"

#include "planets/unseen_picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr Ring RingSize{1.2, 2.9};

// The body gets an empty Ring when there are no rings, so rings has to be constructed before it.
TarnGig::TarnGig(GameScene& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , rings(folder, RingSize.inner * planet.Radius, RingSize.outer * planet.Radius, planet.Radius)
    , dust(folder)
    , body(folder, planet, rings ? RingSize : Ring()) {
    pull = {30, 0, 30};
}

// The base class asks GetBelt, which is virtual, so the asteroids here are those of the ring.
void TarnGig::Activate() {
    TarnPlanet::Activate();
    body.Enter();
}

void TarnGig::Deactivate() {
    TarnPlanet::Deactivate();
    body.Leave();
}

double TarnGig::OuterRadius() const { return rings ? RingSize.outer * planet.Radius : planet.Radius; }

double TarnGig::FindNearest(const TVector<double>& camera) const {
    const double surface = TarnPlanet::FindNearest(camera);
    return rings ? std::min(surface, rings.FindNearest(camera)) : surface;
}

// Call it only when there are rings, as the width comes from OuterRadius. Each part rises from 0
// at its edge to 1 within 200 kilometres. With a radius of 60000 the ring begins at 72000, so
// 72100 gives 0.5; in a gap the minimum is negative and the result stays 0.
double TarnGig::GetRingDensity(const TVector<double>& place) const {
    constexpr double edge = 200; // kilometres: nobody sees the pieces end all at once
    constexpr std::pair<double, double> parts[] = {{0, 0.687}, {0.753, 0.962}, {0.992, 1}}; // gaps between
    const double inner = RingSize.inner * planet.Radius, width = OuterRadius() - inner;
    const double at = (std::hypot(place.x, place.z) - inner) / width;
    double density = 0;
    for (const auto& [from, to] : parts)
        density = std::max(density, std::min({at - from, to - at, edge / width}) * width / edge);
    return density;
}

CGAsteroids::IsFree TarnGig::GetBelt() const {
    if (!rings)
        return nullptr;
    // The function keeps a pointer to this planet and mustn't outlive it.
    return [this](const TVector<double>& place, double) {
        return std::abs(place.y) < PlanetRings::HalfThickness * 1000 && GetRingDensity(place * 0.001) > 0;
    };
}

void TarnGig::DrawAround(const BodyView& view) {
    // From within the ring all of it lies behind the air.
    const bool isInside = view.camera.Length() < RingSize.inner * planet.Radius;
    if (isInside)
        rings.Draw(view);
    body.DrawAir(view);
    if (!isInside)
        rings.Draw(view);
    if (rings && std::abs(view.camera.y) < RingDust::HalfThickness + RingDust::Reach)
        dust.Draw(view, rings.GetLight(view), static_cast<float>(GetRingDensity(view.camera)));
    body.DrawMist();
}

void TarnGig::DrawUnseen() {
    const UnseenPicture picture(game);
    body.DrawUnseen();
    // This is 1.2 + 0.3 * 1.7 = 1.71 radii from the centre, within the first part of the ring and
    // not in a gap.
    const BodyView inRing =
        UnseenPicture::LookFrom({std::lerp(RingSize.inner, RingSize.outer, 0.3) * planet.Radius, 0, 0});
    rings.Draw(inRing);
    dust.Draw(inRing, rings.GetLight(inRing), 1);
}

// It crushes ships 25 kilometres above the clouds already.
N5mVector TarnGig::AtmosphereDensity(const TVector<double>& position) const {
    // Falls by a factor of e every 8 kilometres: 30 at the surface and below it, about 1.3 at 25
    // kilometres.
    const float density = static_cast<float>(30 * std::exp(-std::max(GetHeight(position), 0.0) * 0.125));
    return {density, density, density};
}
