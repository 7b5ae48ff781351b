#include "planets/dx_small.h"

#include "engine/core/spherical.h"
#include "planets/globe_kinds.h"
#include "planets/unseen_picture.h"

#include <utility>

#include <algorithm>

// Radii over the ground from which on it is drawn. It is built from twice that on.
static constexpr double LandHeight = 0.06;

// What is grey from space would be white all round a ship near the ground, if eyes didn't get used to it.
static void DimDay(BodyView& view, double nearness) {
    constexpr double dimmest = 0.42; // less light under a sun overhead
    const double sunHeight = view.camera.DotWith(Widen(view.towardsSun)) / view.camera.Length();
    const auto light = static_cast<float>(1 - dimmest * std::max(sunHeight, 0.0) * nearness);
    view.sun = {view.sun.r * light, view.sun.g * light, view.sun.b * light, view.sun.a};
}

DxSmall::DxSmall(const std::string& folder, const PlanetGround& ground)
    : ground(ground)
    , surface(folder, ground.GetMap())
    , globe(MakeRockGlobe(folder, (ground.GetRadius() + ground.GetMap().GetMiddle()) * 0.001))
    , landscape(Landscape::Rock, folder, ground.GetMap(), ground.GetRadius() * 0.001) {
    landscape.SetTiles(surface.GetTileLength(), surface.GetWidth());
}

void DxSmall::Leave() {
    landscape.Release();
    active = low = false;
}

void DxSmall::Prepare(const TVector<double>& position) {
    if (GetHeight(position) < 2 * LandHeight)
        landscape.Follow(ground.ToGround(position), 100000);
}

void DxSmall::DrawUnseen() {
    const bool before = std::exchange(active, true);
    const TVector<double> up{0.8, 0.6, 0};
    for (const double height : {0.003, 0.5 * LandHeight, 1.0}) { // on the ground, over it, in space
        const TVector<double> place = up * ((1 + height) * ground.GetRadius() * 0.001);
        Prepare(place);
        const BodyView view = UnseenPicture::LookFrom(place);
        Draw(view);
        if (low)
            shadows.Prepare(view.Turned(ground.GetTurnAngle()), landscape);
    }
    landscape.Release();
    active = before;
    low = false;
}

void DxSmall::Draw(const BodyView& view) {
    BodyView turned = view.Turned(ground.GetTurnAngle());
    const double height = GetHeight(view.camera);
    if (active && height < 2 * LandHeight)
        landscape.Follow(turned.camera);
    else
        landscape.Release();
    low = active && height < LandHeight && landscape.IsReady();
    const double nearness = LinearFade(height, LandHeight);
    turned.LightNight(0.3 * nearness);
    DimDay(turned, nearness);
    const bool hasShadows = low && view.showsShadows;
    if (hasShadows)
        shadows.DrawCasters(turned, ground, landscape);
    {
        StateScope states;
        surface.Bind(states);
        DrawAlike(low ? &landscape : nullptr, *globe,
                  surface.GetLook(ground.GetAltitude(view.camera * 1000) * 0.001), turned);
        MountainSurface::Unbind();
    }
    if (hasShadows)
        shadows.Draw(turned, landscape);
}
