#include "universe/tarn_gig.h"

#include <algorithm>
#include <cmath>

static constexpr Ring RingSize{1.2, 2.9};

TarnGig::TarnGig(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , rings(folder, RingSize.inner * planet.Radius, RingSize.outer * planet.Radius, planet.Radius)
    , dust(folder)
    , body(folder, planet, rings ? RingSize : Ring()) {
    pull = {30, 0, 30};
}

void TarnGig::Activate() {
    TarnPlanet::Activate();
    body.Enter();
}

void TarnGig::Deactivate() {
    TarnPlanet::Deactivate();
    body.Leave();
}

double TarnGig::OuterRadius() const { return rings ? RingSize.outer * planet.Radius : planet.Radius; }

double TarnGig::GetRingDensity(const TVector<double>& place) const {
    const double inner = RingSize.inner * planet.Radius, outer = OuterRadius();
    const double at = (std::hypot(place.x, place.z) - inner) / (outer - inner);
    const bool inGap = (at > 0.687 && at < 0.753) || (at > 0.962 && at < 0.992);
    return at > 0 && at < 1 && !inGap ? 1 : 0;
}

CGAsteroids::IsFree TarnGig::GetBelt() const {
    if (!rings)
        return nullptr;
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
    if (rings && std::abs(view.camera.y) < 2 * RingDust::HalfThickness)
        dust.Draw(view, static_cast<float>(GetRingDensity(view.camera)));
    body.DrawMist();
}

N5mVector TarnGig::AtmosphereDensity(const TVector<double>& position) const {
    const float density = static_cast<float>(30 * std::exp(-std::max(GetHeight(position), 0.0) * 0.125));
    return {density, density, density};
}
