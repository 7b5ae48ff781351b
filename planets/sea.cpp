#include "planets/sea.h"

#include "engine/render/state_scope.h"
#include "planets/haze.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double SeenTo = 2500; // metres of height
constexpr float Reach = 9000;   // metres, where the waves are lost in the distance
constexpr double Lifted = 0.3;  // metres over the ground's own water

} // namespace

Sea::Sea(const std::string& folder, double radius)
    : folder(folder)
    , radius(radius) {}

// The waves stay where they are while the camera moves over them.
void Sea::FollowCamera(const BodyView& view) {
    TVector<double>::GetNormalized(up, view.camera);
    const TVector<double> axis = std::abs(up.y) < 0.9 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0};
    axis.Cross(across, up).Normalize();
    up.Cross(ahead, across);
    const TVector<double> way = (view.camera - std::exchange(camera, view.camera)) * 1000;
    x = std::remainder(x + way.DotWith(across), WaterSurface::WavesRepeat);
    y = std::remainder(y + way.DotWith(ahead), WaterSurface::WavesRepeat);
}

void Sea::Draw(const BodyView& view) {
    const double height = (view.camera.Length() - radius) * 1000 - Lifted;
    if (height <= 0 || height > SeenTo)
        return;
    if (!water)
        water = std::make_unique<WaterSurface>(folder);
    FollowCamera(view);
    const auto toEye = [&](const TVector<double>& direction) {
        TVector<double> seen;
        return direction.TransformPoint(seen, view.toEye).ToFloat() * 0.001f;
    };
    N5mMatrix eye{toEye(across), toEye(ahead), toEye(up), {}};
    eye.t =
        -(eye.x * static_cast<float>(x) + eye.y * static_cast<float>(y) + eye.z * static_cast<float>(height));

    const float sunHeight = static_cast<float>(up.DotWith(Widen(view.towardsSun)));
    const auto brightness = [](const D3DCOLORVALUE& colour) {
        return 0.3f * colour.r + 0.59f * colour.g + 0.11f * colour.b;
    };
    water->SetReach(Reach);
    // From near by it is as good as level, and its corners are too far from each other to bend it.
    constexpr double levelTo = 150, bentFrom = 500; // metres of height
    water->SetBend(static_cast<float>(std::clamp((height - levelTo) / (bentFrom - levelTo), 0.0, 1.0) /
                                      (2000 * radius)));
    water->SetOpacity(static_cast<float>(std::clamp(2 - 2 * height / SeenTo, 0.0, 1.0)));
    water->SetIntensity(std::max(brightness(view.sun) * std::clamp(0.25f + 1.5f * sunHeight, 0.04f, 1.0f),
                                 brightness(view.ambient)));
    const N5mVector towardsSun{static_cast<float>(across.DotWith(Widen(view.towardsSun))),
                               static_cast<float>(ahead.DotWith(Widen(view.towardsSun))), sunHeight};
    water->SetSunDirection(-towardsSun);
    const auto againstDay = [&day = view.haze.day](const N5mVector& sky) {
        constexpr float least = 0.01f;
        return N5mVector{sky.x / std::max(day.x, least), sky.y / std::max(day.y, least),
                         sky.z / std::max(day.z, least)};
    };
    water->SetSky(againstDay(view.haze.away), againstDay(view.haze.sunward));

    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    DevSetTransform(TransformWorld, {});
    DevSetTransform(TransformView, eye);
    // Far away depths are too coarse to tell it from the ground's water.
    N5mMatrix projection = view.projection;
    projection.z.z *= 1 - 5e-7f;
    DevSetTransform(TransformProjection, projection, 1);
    N5mMatrix fromEye;
    N5mMatrix::Inverse(fromEye, view.toEye);
    ApplyHaze(view.haze, {height, 0, Reach / 2}, fromEye.z.DotWith(view.towardsSun), 1000);
    water->Render(eye, projection);
    DevSetFogEnabled(0);
}
