#include "planets/gig_body.h"

#include <algorithm>
#include <cmath>

namespace {

// Kilometres over the middle of the clouds between which they are drawn from near by.
constexpr double HighestCloudView = 40, LowestCloudView = -10;

} // namespace

GigBody::GigBody(const std::string& folder, const dmPlanet& planet, const Ring& ring)
    : planet(planet)
    , ring(ring)
    , globe(MakeGasGlobe(folder, planet.Radius))
    , air(folder, planet.Radius)
    , billows(folder, planet.GetRadius(), GroundMap::Clouds)
    , clouds(Landscape::Gas, folder, billows, planet.Radius) {}

void GigBody::Leave() {
    clouds.Release();
    active = low = false;
}

void GigBody::Prepare(const TVector<double>& position) {
    if (GetHeight(position) >= 2 * HighestCloudView)
        return;
    BodyView view;
    view.camera = position;
    clouds.Follow(view.Turned(planet.AngleRotationAroundAxis).camera, 100000);
}

void GigBody::Draw(const BodyView& view) {
    const BodyView turned = view.Turned(planet.AngleRotationAroundAxis);
    const double height = GetHeight(view.camera);
    const bool isNear = active && height < 2 * HighestCloudView && height > LowestCloudView;
    if (isNear)
        clouds.Follow(turned.camera);
    else
        clouds.Release();
    low = isNear && height < HighestCloudView && clouds.IsReady();
    const std::vector<D3DXVECTOR4> look = GetGasLook(height, ring, billows.HasBumps());
    DrawAlike(low ? &clouds : nullptr, *globe, look, turned);
}

// Whoever sinks into the clouds sees nothing else, and less and less light.
void GigBody::DrawMist(const BodyView& view) const {
    constexpr double edge = 300; // metres
    const double height = GetHeight(view.camera) * 1000;
    if (!active || height > HighestCloudView * 1000)
        return;
    const TVector<double> camera = view.Turned(planet.AngleRotationAroundAxis).camera;
    const double depth = billows.HeightAt(GroundMap::PlaceOf(camera)) - height;
    TVector<double> up;
    TVector<double>::GetNormalized(up, view.camera);
    const D3DCOLORVALUE light =
        GetMistLight(view.sun, view.ambient, static_cast<float>(up.DotWith(Widen(view.towardsSun))));
    const auto left = static_cast<float>(std::exp(-std::max(depth, 0.0) / 15000) / 255);
    const dmPlanet::Color& gas = planet.Color0;
    mist.Draw({light.r * left * static_cast<float>(gas.red), light.g * left * static_cast<float>(gas.green),
               light.b * left * static_cast<float>(gas.blue),
               static_cast<float>(std::clamp((depth + edge) / (2 * edge), 0.0, 1.0))});
}
