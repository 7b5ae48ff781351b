#include "planets/dx_small.h"

#include "planets/globe_kinds.h"
#include "planets/spherical.h"

// Radii over the ground from which on it is drawn. It is built from twice that on.
static constexpr double LandHeight = 0.06;

DxSmall::DxSmall(const std::string& folder, const PlanetGround& ground)
    : ground(ground)
    , surface(folder, ground.GetMap())
    , globe(MakeRockGlobe((ground.GetRadius() + ground.GetMap().GetMiddle()) * 0.001))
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

void DxSmall::Draw(const BodyView& view) {
    BodyView turned = view.Turned(ground.GetTurnAngle());
    const double height = GetHeight(view.camera);
    if (active && height < 2 * LandHeight)
        landscape.Follow(turned.camera);
    else
        landscape.Release();
    low = active && height < LandHeight && landscape.IsReady();
    turned.LightNight(0.3 * LinearFade(height, LandHeight));
    {
        StateScope states;
        surface.Bind(states);
        DrawAlike(low ? &landscape : nullptr, *globe,
                  surface.GetLook(ground.GetAltitude(view.camera * 1000) * 0.001), turned);
        MountainSurface::Unbind();
    }
    if (low && view.showsShadows)
        shadows.Draw(turned, ground, landscape);
}
