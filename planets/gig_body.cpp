/*
 * Draws a gas planet as a plain globe from afar and with a landscape of clouds from near by, with
 * haze and mist that close in as the camera sinks. Draw must come first in each picture: it fills
 * the shared record of what was seen, and DrawAir and DrawMist take their haze, colour and
 * strength from that. Draw lets the clouds follow the camera only while the body is active;
 * Prepare builds them ahead of that, and DrawUnseen rehearses several heights.
 */
#include "planets/gig_body.h"

#include "engine/core/spherical.h"
#include "engine/render/state_scope.h"
#include "planets/unseen_picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Kilometres over the middle of the clouds between which they are drawn from near by.
constexpr double HighestCloudView = 55, LowestCloudView = -10;

} // namespace

GigBody::GigBody(const std::string& folder, const dmPlanet& planet, const Ring& ring)
    : planet(planet)
    , ring(ring)
    , globe(MakeGasGlobe(folder, planet.Radius))
    , air(folder, planet.Radius)
    , haze(folder, planet.Radius, Haze::Clouds)
    , billows(folder, planet.GetRadius(), GroundMap::Clouds)
    , clouds(Landscape::Gas, folder, billows, planet.Radius)
    , pole(LoadPoleTexture(folder)) {}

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

void GigBody::DrawUnseen() {
    // Draw takes the near path only for an active body, so this one counts as active until the
    // heights are done, and then gets its old state back.
    const bool before = std::exchange(active, true);
    const TVector<double> up{0.8, 0.6, 0};
    for (const double height :
         {LowestCloudView / 2, HighestCloudView / 2, LargeBillowsFrom / 2, 2 * LargeBillowsFrom}) {
        const BodyView view = UnseenPicture::LookFrom(up * (planet.Radius + height));
        Prepare(view.camera);
        Draw(view);
        DrawAir(view);
        DrawMist();
    }
    clouds.Release();
    active = before;
    low = false;
}

void GigBody::Draw(const BodyView& view) {
    const double height = GetHeight(view.camera);
    seen = view;
    seen.air = GetAirColour(planet, height, planet.Radius * 0.05);
    seen.haze = haze.See(seen);
    // Without this, DrawMist would go on showing the mist of an earlier picture once the camera
    // has risen.
    mistPart = 0;
    if (active && height < HighestCloudView)
        SeeMist();
    // Copied only after SeeMist, so that the globe and the clouds get the thickened haze as well.
    BodyView turned = seen.Turned(planet.AngleRotationAroundAxis);
    turned.LightNight(LinearFade(height - HighestCloudView / 2, HighestCloudView / 2));
    const bool isNear = active && height < 2 * HighestCloudView && height > LowestCloudView;
    if (isNear)
        clouds.Follow(turned.camera);
    else
        clouds.Release();
    // Until the landscape is ready the globe is drawn in its place, however low the camera is.
    low = isNear && height < HighestCloudView && clouds.IsReady();
    const std::vector<D3DXVECTOR4> look =
        GetGasLook(height, planet.Radius, seen.air, ring, billows.HasBumps());
    constexpr DWORD poleStage = 4;
    StateScope states;
    states.Clamp(poleStage);
    states.Filter(poleStage, D3DTEXF_LINEAR, D3DTEXF_POINT);
    DevSetTexture(pole.get(), poleStage);
    DrawAlike(low ? &clouds : nullptr, *globe, look, turned);
    DevSetTexture(nullptr, poleStage);
}

// Close to the clouds a camera sees less and less far, and within them nothing but mist,
// with less and less light. It is closed before the eye is among them, or their inner sides would be seen.
void GigBody::SeeMist() {
    constexpr double thickFrom = 1500, mistFrom = 160, mistFull = 40, darkness = 15000; // metres
    const TVector<double> camera = seen.Turned(planet.AngleRotationAroundAxis).camera;
    // Metres below the surface of the clouds, negative above it: 100 m over them gives -100.
    const double depth = billows.HeightAt(GroundMap::PlaceOf(camera)) - GetHeight(seen.camera) * 1000;
    TVector<double> up;
    TVector<double>::GetNormalized(up, seen.camera);
    BodyView lit = seen;
    lit.LightNight(1); // as the clouds there
    const auto sunHeight = static_cast<float>(up.DotWith(Widen(lit.towardsSun)));
    const D3DCOLORVALUE light = GetMistLight(lit.sun, lit.ambient, sunHeight, GetSunlitPart(sunHeight));
    const auto left = static_cast<float>(std::exp(-std::max(depth, 0.0) / darkness) / 255);
    const dmPlanet::Color& gas = planet.Color0;
    mistColour = N5mVector{light.r * static_cast<float>(gas.red), light.g * static_cast<float>(gas.green),
                           light.b * static_cast<float>(gas.blue)} *
                 left;
    // Nothing at 160 m above the clouds, half at 100 m, as (-100 + 160) / 120 is 0.5, and full
    // from 40 m downwards.
    mistPart = static_cast<float>(std::clamp((depth + mistFrom) / (mistFrom - mistFull), 0.0, 1.0));

    // This is 0 from 1500 m above the clouds, 0.5 at 750 m and 1 at their surface. The powers
    // below hold the change back until the last stretch: 0.5 to the eighth is only 0.004.
    const auto nearness = static_cast<float>(std::clamp(1 + depth / thickFrom, 0.0, 1.0));
    HazeView& view = seen.haze;
    view.density += 0.02f * std::pow(nearness, 8.0f);
    view.thinning = std::lerp(view.thinning, 50000.0f, std::pow(nearness, 4.0f));
    view.nearest *= 1 - nearness;
    view.away = view.away + (mistColour - view.away) * nearness;
    view.sunward = view.sunward + (mistColour - view.sunward) * nearness;
}

void GigBody::DrawAir(const BodyView& view) const {
    BodyView hazy = view;
    hazy.haze = seen.haze;
    hazy.air = seen.air;
    air.Draw(hazy);
}

void GigBody::DrawMist() const { mist.Draw({mistColour.x, mistColour.y, mistColour.z, mistPart}); }
