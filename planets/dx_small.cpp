#include "planets/dx_small.h"

#include "planets/globe_kinds.h"
#include "planets/spherical.h"

static constexpr double LandHeight = 0.06; // radii in which the ground is drawn; it is built from twice that on

DxSmall::DxSmall(const std::string& folder, const PlanetGround& ground)
    : ground(ground)
    , globe(MakeRockGlobe(folder, (ground.GetRadius() + ground.GetMap().GetMiddle()) * 0.001))
    , landscape(Landscape::Rock, folder, ground.GetMap(), ground.GetRadius() * 0.001) {}

void DxSmall::Leave() {
    landscape.Release();
    active = low = false;
}

void DxSmall::Prepare(const TVector<double>& position) {
    if (GetHeight(position) < 2 * LandHeight)
        landscape.Follow(position, 100000);
}

void DxSmall::Draw(const BodyView& view) {
    const double height = GetHeight(view.camera);
    if (active && height < 2 * LandHeight)
        landscape.Follow(view.camera);
    else
        landscape.Release();
    low = active && height < LandHeight && landscape.IsReady();
    BodyView lit = view;
    lit.LightNight(0.3 * LinearFade(height, LandHeight));
    const std::vector<D3DXVECTOR4> look = GetRockLook(ground.GetAltitude(view.camera * 1000) * 0.001);
    DrawAlike(low ? &landscape : nullptr, *globe, look, lit);
    if (low && view.showsShadows)
        shadows.Draw(view, ground, landscape);
}
