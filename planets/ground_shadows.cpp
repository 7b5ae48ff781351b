#include "planets/ground_shadows.h"

#include "engine/render/material_matrices.h"
#include "objects/live_object.h"
#include "objects/object_shadow.h"
#include "planets/land_shader.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float Smallest = 0.015f;   // radii for their distance
constexpr float HighestShadow = 400; // metres over the ground: from there it is lost

bool ThrowsShadows(const LiveObject& object) {
    return object.GetModelNode() && !object.IsBusy() && !object.IsBeingRemoved() && object.IsVisible() &&
           object.DarkensGround();
}

} // namespace

GroundShadows::GroundShadows(float darkness, unsigned most)
    : darkness(darkness)
    , most(most)
    , shaders(ShaderPair::FromFiles("vsh\\land_shadow.vsh", "psh\\land_shadow.psh", LandVertexLayout))
    , picture(most) {}

// Those that are seen best.
std::vector<GroundShadows::Caster> GroundShadows::FindCasters(const BodyView& view,
                                                              const PlanetGround& ground) const {
    std::vector<Caster> casters;
    for (LiveObject* object : AllCollection<LiveObject>::Array) {
        if (!ThrowsShadows(*object))
            continue;
        const N5tNode* const model = object->GetModelNode();
        const TVector<double> place = ground.ToGround(object->GetPosition());
        const auto distance = static_cast<float>((place - view.camera * 1000).Length());
        const float size = model->radius / std::max(distance, 1.0f);
        if (size < Smallest)
            continue;
        const auto altitude = static_cast<float>(ground.GetAltitude(object->GetPosition()));
        const double height = place.Length(), eye = view.camera.Length() * 1000;
        const float hidden =
            view.haze.GetPart(eye - ground.GetRadius(), height - ground.GetRadius(), distance);
        const float strength =
            std::min(1 - (altitude - model->radius) / HighestShadow, 1.0f) * (1 - hidden) * darkness;
        if (strength > 0.01f)
            casters.push_back({object, size, altitude, strength, {}});
    }
    std::ranges::sort(casters, std::ranges::greater(), &Caster::size);
    // None comes or goes at once: the last ones get fainter the nearer they are to being left out.
    const float leftOut = casters.size() > most ? casters[most].size : Smallest;
    casters.resize(std::min<std::size_t>(casters.size(), most));
    for (Caster& caster : casters)
        caster.strength *= std::min((caster.size / leftOut - 1) * 6, 1.0f);
    return casters;
}

void GroundShadows::DrawCasters(const BodyView& view, const PlanetGround& ground,
                                const Landscape& landscape) {
    shadows.clear();
    if (!shaders)
        return;
    N5mVector towardsSun;
    view.towardsSun.TransformDirection(towardsSun, ground.GetTurn());
    std::vector<ShadowPicture::Cast> casts;
    for (Caster& caster : FindCasters(view, ground)) {
        NormalizeFloatVector(caster.up, caster.object->GetPosition().ToFloat());
        const ShadowLight light = BendShadowLight(-towardsSun, caster.up);
        caster.strength *= light.factor;
        if (light.factor <= 0)
            continue;
        const ShadowPicture::Cast cast(*caster.object, light.direction);
        const Shadow shadow = Throw(caster, cast, view, ground, landscape);
        if (!shadow.region.IsSeen())
            continue;
        casts.push_back(cast);
        shadows.push_back(shadow);
    }
    drawn = casts.empty() ? nullptr : picture.Draw(casts);
}

// From where it may meet the ground to where it ends.
GroundShadows::Shadow GroundShadows::Throw(const Caster& caster, const ShadowPicture::Cast& cast,
                                           const BodyView& view, const PlanetGround& ground,
                                           const Landscape& landscape) {
    Shadow shadow;
    shadow.place = ground.ToGround(caster.object->GetPosition());
    shadow.strength = caster.strength;
    N5mMatrix fromLand = ground.GetTurn(), toLand;
    (landscape.GetOrigin() - shadow.place).ToFloat().TransformDirection(fromLand.t, ground.GetTurn());
    shadow.landToPicture = fromLand * cast.toPicture;
    N5mMatrix::Inverse(toLand, shadow.landToPicture);

    const float radius = caster.object->GetModelNode()->radius,
                slope = std::max(-cast.light.DotWith(caster.up), 0.1f);
    const auto placeAfter = [&](float way) { return caster.object->GetPosition() + Widen(cast.light * way); };
    const auto altitudeAfter = [&](float way) {
        return std::max(static_cast<float>(ground.GetAltitude(placeAfter(way))), 0.0f);
    };
    // Through the air it takes steps into which no hill can rise.
    constexpr int steps = 5;
    float begin = 0, altitude = std::max(caster.altitude, 0.0f);
    for (int step = 0; step < steps && altitude > 3 * radius; ++step) {
        begin += altitude / 2 - radius;
        altitude = altitudeAfter(begin);
    }
    // Behind a ridge the ground is lower than below it.
    const float end = begin + (altitude + altitudeAfter(begin + altitude / slope) + 2 * radius) / slope;
    const D3DMATRIX toScreen = MakeClipMatrix(PlaceLand(view, landscape.GetOrigin()), view.projection);
    for (int corner = 0; corner < 8; ++corner) {
        const float way = corner & 4 ? end : begin;
        N5mVector point{corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f,
                        0.5f + way / (4 * radius)}; // the picture is four radii deep
        shadow.region.Add(point.TransformPointSelf(toLand), toScreen);
    }
    shadow.middle = ground.ToGround(placeAfter((begin + end) / 2));
    shadow.reach = (end - begin) / 2 + radius;
    return shadow;
}

void GroundShadows::Draw(const BodyView& view, const Landscape& landscape) {
    if (!drawn)
        return;
    PicturePass pass(shaders, drawn, StateScope::DepthTested, PicturePass::Blend);
    pass.states.Render(D3DRS_CLIPPLANEENABLE, 0);
    for (std::size_t i = 0; i < shadows.size(); ++i) {
        const Shadow& shadow = shadows[i];
        const float part = 1 / static_cast<float>(most);
        const float look[4] = {part, part * static_cast<float>(i), 0, shadow.strength};
        DevSetPixelShaderConstants(0, look, 1);
        shadow.region.Clip();
        for (unsigned axis = 0; axis < 3; ++axis) {
            const D3DXVECTOR4 column = MatrixColumn(shadow.landToPicture, axis);
            DevSetVertexShaderConstants(4 + axis, &column.x, 1);
        }
        landscape.DrawAgain(view, shadow.middle, shadow.reach);
    }
    DevGetDevice()->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
}

void GroundShadows::Prepare(const BodyView& view, const Landscape& landscape) {
    const auto& objects = AllCollection<LiveObject>::Array;
    const auto any =
        std::ranges::find_if(objects, [](const LiveObject* each) { return ThrowsShadows(*each); });
    if (any != objects.end()) // all have the same shaders
        picture.Draw(std::array{ShadowPicture::Cast(**any, {0, -1, 0})});
    picture.Prepare();
    const PicturePass pass(shaders, picture.Draw({}), StateScope::DepthTested, PicturePass::Blend);
    ScreenRegion().Clip();
    constexpr double upToHorizon = 100000; // metres: below the camera nothing is seen
    landscape.DrawAgain(view, view.camera * 1000, upToHorizon);
    DevGetDevice()->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
}
