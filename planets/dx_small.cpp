#include "planets/dx_small.h"

#include "planets/globe_kinds.h"

DxSmall::DxSmall(const std::string& folder, const PlanetGround& ground)
    : ground(ground)
    , globe(MakeRockGlobe(folder, (ground.GetRadius() + ground.GetMap().GetMiddle()) * 0.001))
    , landscape(Landscape::Rock, folder, ground.GetMap(), ground.GetRadius() * 0.001) {}

void DxSmall::Leave() {
    landscape.Release();
    active = low = false;
}

void DxSmall::Draw(const BodyView& view) {
    const double radius = ground.GetRadius() * 0.001, height = view.camera.Length() - radius,
                 landHeight = radius * 0.06;
    if (active && height < 2 * landHeight)
        landscape.Follow(view.camera);
    else
        landscape.Release();
    low = active && height < landHeight && landscape.IsReady();
    const std::vector<D3DXVECTOR4> look = GetRockLook(ground.GetAltitude(view.camera * 1000) * 0.001);
    DrawAlike(low ? &landscape : nullptr, *globe, look, view);
}
