/*
 * Lays the shadows of objects on the land of a planet. DrawCasters() picks the objects that are
 * seen best, finds where the light carries their shadows and draws them into one picture; Draw()
 * then paints the land near each shadow again with its part of that picture. So DrawCasters() has
 * to run first, and a shadow's index is also its place in the picture. Lengths are in metres, but
 * the camera's place is in kilometres.
 */
#include "planets/ground_shadows.h"

#include "engine/render/material_matrices.h"
#include "objects/live_object.h"
#include "objects/object_shadow.h"
#include "planets/land_shader.h"
#include "planets/picture_pass.h"

#include <algorithm>
#include <array>

namespace {

constexpr float Smallest = 0.015f;   // radii for their distance
constexpr float HighestShadow = 400; // metres over the ground: from there it is lost

// The model is asked for first: FindCasters() and Throw() use it without looking again.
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
        // Counts from the object's lower side: with a radius of 20 m at 120 m it is 1 - 100 / 400
        // = 0.75, and on the ground 1. Haze and darkness then weaken it.
        const float strength =
            std::min(1 - (altitude - model->radius) / HighestShadow, 1.0f) * (1 - hidden) * darkness;
        if (strength > 0.01f)
            casters.push_back({object, size, strength, {}});
    }
    // Has to come before the cut: if there are too many, the element at most is then the largest
    // that is left out.
    std::ranges::sort(casters, std::ranges::greater(), &Caster::size);
    // None comes or goes at once: the last ones get fainter the nearer they are to being left out.
    const float leftOut = casters.size() > most ? casters[most].size : Smallest;
    casters.resize(std::min<std::size_t>(casters.size(), most));
    // At the size that is left out the strength is 0, and it is whole from 7/6 of that size on.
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
        // Both lists grow together, so that Draw() finds shadow i in part i of the picture.
        casts.push_back(cast);
        shadows.push_back(shadow);
    }
    drawn = casts.empty() ? nullptr : picture.Draw(casts);
}

GroundShadows::Way GroundShadows::FindWay(const PlanetGround& ground, const TVector<double>& position,
                                          float radius, const N5mVector& light) {
    N5mVector up;
    NormalizeFloatVector(up, position.ToFloat());
    // How much lower the light gets per metre. The limit keeps a step within ten times the height
    // when the light is nearly level.
    const float slope = std::max(-light.DotWith(up), 0.1f);
    const auto altitudeAfter = [&](float way) {
        return static_cast<float>(ground.GetAltitude(position + Widen(light * way)));
    };
    // Through the air it takes steps into which no hill can rise.
    constexpr int steps = 5;
    Way way;
    float altitude = altitudeAfter(0);
    // With a radius of 10 m and light from straight above level ground, 100 m of altitude give
    // steps of 40, 20 and 10 m: begin is 70, and 30 m are left. Above three radii a step is longer
    // than half a radius, so it never goes back.
    for (int step = 0; step < steps && altitude > 3 * radius; ++step) {
        way.begin += altitude / 2 - radius;
        altitude = altitudeAfter(way.begin);
    }
    // Then those that would end on level ground: down a slope, and behind a ridge, it goes on.
    constexpr int most = 8;
    constexpr float nothing = 1; // metres
    way.end = way.begin;
    // In the same example it is 30 + 20 = 50 m: end becomes 120, the altitude there is -20 m, and
    // the loop stops after one step.
    float above = std::max(altitude, 0.0f) + 2 * radius; // of its upper side
    for (int step = 0; step < most && above > nothing; ++step) {
        way.end += above / slope;
        above = altitudeAfter(way.end) + 2 * radius;
    }
    return way;
}

GroundShadows::Shadow GroundShadows::Throw(const Caster& caster, const ShadowPicture::Cast& cast,
                                           const BodyView& view, const PlanetGround& ground,
                                           const Landscape& landscape) {
    Shadow shadow;
    shadow.place = ground.ToGround(caster.object->GetPosition());
    shadow.strength = caster.strength;
    // The places are subtracted in double and only then made float: both are about as large as the
    // planet's radius, and float would lose the small difference.
    N5mMatrix fromLand = ground.GetTurn(), toLand;
    (landscape.GetOrigin() - shadow.place).ToFloat().TransformDirection(fromLand.t, ground.GetTurn());
    shadow.landToPicture = fromLand * cast.toPicture;
    N5mMatrix::Inverse(toLand, shadow.landToPicture);

    const TVector<double> position = caster.object->GetPosition();
    const float radius = caster.object->GetModelNode()->radius;
    const auto [begin, end] = FindWay(ground, position, radius, cast.light);
    const D3DMATRIX toScreen = MakeClipMatrix(PlaceLand(view, landscape.GetOrigin()), view.projection);
    // Bits 1 and 2 choose the side, bit 4 the end of the way: corner 5 has x = 1, y = -1 and end.
    // A way of 0 lies in the middle of the depth, at 0.5.
    for (int corner = 0; corner < 8; ++corner) {
        const float way = corner & 4 ? end : begin;
        N5mVector point{corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f,
                        0.5f + way / (4 * radius)}; // the picture is four radii deep
        shadow.region.Add(point.TransformPointSelf(toLand), toScreen);
    }
    shadow.middle = ground.ToGround(position + Widen(cast.light * ((begin + end) / 2)));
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
        // Counted by most, not by how many shadows there are, as the picture was made for that
        // many: with four, shadow 2 starts at 0.5.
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

// Goes once through the same kind of drawing, with light from straight above and at most one
// object. It sets neither shadows nor drawn, so DrawCasters() still has to run before Draw().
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
