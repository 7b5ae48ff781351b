#include "planets/dx_planet.h"

#include "effects/aurora.h"
#include "engine/core/ini_cache.h"
#include "engine/core/spherical.h"
#include "engine/render/device.h"
#include "engine/render/state_scope.h"
#include "engine/script/vm.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/scene_light.h"
#include "planets/global_texture.h"
#include "planets/unseen_picture.h"
#include "world/position.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>

namespace {

constexpr unsigned FullDetail = 2; // 0 has no trees, 1 fewer ones
constexpr double LowHeight = 75,
                 PrepareHeight = 110; // kilometres, in which the ground is drawn and is built

// By how much nights are lighter there than from space.
double GetNearness(double height) { return LinearFade(height - LowHeight / 2, LowHeight / 2); }

// Pixels along a side of each plane.
int ReadPlaneSize(const std::string& settings) {
    int size = DevGetVideoMemory() >> 20 >= 200 ? 1024 : 512;
    IniGetInt(size, settings, "SETTINGS", "PlanetPlaneRTSize");
    constexpr unsigned least = 128, most = 2048;
    return static_cast<int>(std::bit_floor(static_cast<unsigned>(std::clamp<int>(size, least, most))));
}

} // namespace

static std::unique_ptr<Globe> MakeGlobe(const GameScene& game, const std::string& folder, double radius,
                                        const PlanetGround& ground) {
    PrepareGlobalTexture(GlobalTextureSettings::Read(game.settingsPath), folder, ground.GetMap(), radius);
    return MakeLandGlobe(folder, radius, LoadGlobalTexture(folder, ground.GetMap(), radius));
}

DxPlanet::DxPlanet(GameScene& game, const std::string& folder, const dmPlanet& planet,
                   const PlanetGround& ground)
    : game(game)
    , folder(folder)
    , planet(planet)
    , ground(ground)
    , planes(PlanetPlanes::Ground(folder, ground.GetMap(), planet.Radius), planet.Radius,
             ReadPlaneSize(game.settingsPath))
    , globe(MakeGlobe(game, folder, planet.Radius, ground))
    , air(folder, planet.Radius)
    , haze(folder, planet.Radius, Haze::Land)
    , shroud(folder + "shroud.tga")
    , landscape(Landscape::Earth, folder, ground.GetMap(), planet.Radius,
                GetAirColour(planet, 0, GetAirTop()))
    , sea(folder, planet.Radius)
    , clouds(folder, ground.GetMap(), planet.Radius, GetAirColour(planet, 0, GetAirTop()),
             ReadPlaneSize(game.settingsPath))
    , cloudLayer(folder, ground.GetMap(), planet.Radius)
    , forest(folder, ground.GetMap(), planet.Radius) {
    ShowPlanes(*globe, planes);
}

void DxPlanet::Leave() {
    landscape.Release();
    planes.Release();
    if (clouds)
        clouds.GetPlanes()->Release();
    active = low = false;
}

// What the player chose. A script may name a place that is always shown with everything.
unsigned DxPlanet::GetDetail() const {
    constexpr unsigned position = 11;
    const N5cHandle globals = game.vm->GetGlobalTable();
    const bool isSpecial = globals.HasMember("fullLODLandscape") &&
                           globals.Member("fullLODLandscape").GetString() == planet.Name;
    return isSpecial ? FullDetail : game.details.GetLevel(position, FullDetail);
}

// The ground has the same shape for everybody.
void DxPlanet::ApplyDetail(unsigned detail) {
    const bool isFull = detail == FullDetail;
    landscape.SetPlain(!isFull);
    forest.SetPart(isFull ? 1 : 0.4);
}

BodyView DxPlanet::Turn(const BodyView& view) const {
    BodyView turned = view.Turned(GetTurn());
    turned.air = GetAirColour(planet, GetHeight(view.camera), GetAirTop());
    turned.haze = haze.See(turned);
    return turned;
}

void DxPlanet::Draw(const BodyView& view) {
    // Kilometres: low over the ground nothing shows the planes.
    constexpr double unseen = 8;
    // And where clouds have a relief nothing shows theirs. From below it is seen again.
    constexpr double cloudsFrom = 25, cloudsBelow = 6;
    // Once a frame. Behind the camera it is still seen in reflections, and soon the player turns round.
    const std::uint32_t ticks = game.clock.ticks;
    const bool follows = active && (!view.isReflection || ticks - followed > 1);
    if (follows)
        followed = ticks;
    const double height = GetHeight(view.camera);
    if (follows && height > unseen)
        planes.Follow(view.Turned(GetTurn()), game.clock.frameTime);
    if (follows && clouds && view.showsClouds && (height > cloudsFrom || height < cloudsBelow))
        clouds.GetPlanes()->Follow(view.Turned(GetTurn()), game.clock.frameTime);
    DrawBody(view);
}

void DxPlanet::DrawBody(const BodyView& view) {
    BodyView turned = Turn(view);
    seen = view;
    seen.haze = turned.haze;
    mist = {};
    const double height = GetHeight(view.camera);
    turned.LightNight(GetNearness(height));
    if (!active || height >= PrepareHeight)
        landscape.Release();
    else if (!view.isReflection) // a reflection takes what there is: nothing is built twice in one frame
        FollowGround(turned.camera);
    low = active && height < LowHeight && landscape.IsReady();
    if (view.mapLight > 0)
        return DrawMap(turned);
    if (low) {
        // From high up the ground looks as the globe does: so nobody sees when it takes over.
        const auto fromAbove = [&](double from, double full) { // kilometres
            return planes.GetPart(turned) *
                   static_cast<float>(std::clamp((height - from) / (full - from), 0.0, 1.0));
        };
        const float planesPart = fromAbove(PlanetPlanes::GroundTakesOver, 62), coastsPart = fromAbove(14, 22);
        if (planesPart == 1)
            return landscape.DrawPlanes(turned, planes, 1, 1);
        if (view.showsShadows)
            shadows.DrawCasters(turned, ground, landscape);
        if (!view.isReflection)
            forest.DrawForest(turned, game.GetPlayer() ? ground.ToGround(game.GetPlayer()->GetPosition())
                                                       : turned.camera * 1000);
        landscape.Draw(turned);
        if (coastsPart > 0)
            landscape.DrawPlanes(turned, planes, planesPart, coastsPart);
        sea.Draw(turned);
        if (view.showsShadows)
            shadows.Draw(turned, landscape);
        if (!view.isReflection && game.details.IsEnabled(Details::ForestShadows))
            forest.DrawForestShadows(turned);
    } else {
        globe->Draw(turned);
    }
}

void DxPlanet::FollowGround(const TVector<double>& camera) {
    landscape.Follow(camera);
    const unsigned detail = GetDetail();
    ApplyDetail(detail);
    if (detail > 0) {
        forest.SetClearings(FindClearings(ground));
        // As many in a second at any frame rate.
        forest.Follow(camera, std::min(static_cast<int>(1 + 90 * game.clock.frameTime), 8));
    } else {
        forest.Clear();
    }
}

void DxPlanet::DrawMap(const BodyView& view) {
    if (low)
        return landscape.DrawMap(view);
    if (!mapGlobe)
        mapGlobe =
            MakeMapGlobe(folder, planet.Radius, LoadGlobalTexture(folder, ground.GetMap(), planet.Radius));
    SetMapLight(*mapGlobe, view.mapLight);
    mapGlobe->Draw(view);
}

// All at once, for a player who begins there. For one who comes later a picture of the landing site is drawn.
void DxPlanet::Prepare(const TVector<double>& position) {
    constexpr int everything = 100000;
    constexpr double above = 1; // kilometres over the ground
    const bool isLow = GetHeight(position) <= PrepareHeight;
    TVector<double> up = position * (1 / position.Length());
    if (!isLow && planet.GetBasePointCount() > 0)
        up = SphericalPosition{planet.GetBasePoint(0)->Latitude, planet.GetBasePoint(0)->Longitude, 1}
                 .ToPoint();
    const TVector<double> site = ground.OnGround(up) * 0.001 + up * above;
    const TVector<double> place = isLow ? ground.ToGround(position) : site;
    landscape.Follow(place, everything);
    ApplyDetail(GetDetail());
    forest.Follow(place, everything);

    BodyView view;
    view.camera = position;
    NormalizeFloatVector(view.towardsSun, game.light.TowardsSun());
    planes.Finish(view.Turned(GetTurn()));
    if (clouds)
        clouds.GetPlanes()->Finish(view.Turned(GetTurn()));

    DrawUnseen(ground.FromGround(place));
    if (!isLow)
        landscape.Release();
}

void DxPlanet::PrepareAfar() {
    if (active) // it will be prepared for the place itself
        return;
    active = true;
    Prepare({0, 0, 10 * planet.Radius});
    Leave();
}

void DxPlanet::DrawUnseen(const TVector<double>& camera) {
    const UnseenPicture picture(game);
    const BodyView view = UnseenPicture::LookFrom(camera);
    const BodyView before = seen;
    DrawBody(view);
    // The finest ground, on which all of its shaders are tried, lies below the camera.
    BodyView below = Turn(view);
    below.toEye = below.toEye * N5mMatrix().RotationX(-std::numbers::pi / 2);
    landscape.Draw(below, Landscape::AllAreas);
    planes.MakePictures();
    planes.DrawInBothStates([&] {
        globe->Prepare(view);
        if (planes.IsReady())
            for (const float part : {1.0f, 0.5f}) // alone, and blended with the ground
                landscape.DrawPlanes(view, planes, part, 1);
    });
    shadows.Prepare(view, landscape);
    forest.Prepare(view);
    clouds.Prepare(view);
    cloudLayer.Prepare();
    veil.Draw(view, std::array{SkyDisc{{0, 0, 1}, 0.1}}, [](const N5mVector&) { return 0.01; });
    DrawAround(view);
    // Nobody is there. While the camera looks away from the planet there is no other picture of it.
    seen = before;
    low = false;
}

void DxPlanet::DrawAround(const BodyView& view) {
    if (view.mapLight > 0)
        return;
    const BodyView turned = Turn(view);
    if (shroud)
        DrawShroud(turned);
    const bool isBelow = GetHeight(view.camera) * 1000 < Clouds::LayerHeight; // clouds hide it
    if (isBelow)
        DrawAurora(view);
    air.Draw(turned);
    if (view.showsClouds) {
        DrawClouds(LightClouds(turned));
        mist = GetMist(view.camera);
    }
    if (!isBelow)
        DrawAurora(view);
}

// From high up clouds lie on the ground.
void DxPlanet::DimBehindClouds(const BodyView& view, std::span<const SkyDisc> bodies) {
    constexpr double highest = 20; // kilometres
    if (!view.showsClouds || view.mapLight > 0 || GetHeight(view.camera) > highest)
        return;
    const BodyView turned = view.Turned(GetTurn());
    const double misty = GetMist(view.camera).a;
    veil.Draw(turned, bodies, [&, camera = turned.camera * 1000](const N5mVector& seen) {
        const N5mMatrix& toEye = turned.toEye;
        const N5mVector way{seen.DotWith(toEye.x), seen.DotWith(toEye.y), seen.DotWith(toEye.z)};
        return std::max(clouds.GetCover(camera, Widen(way)), misty);
    });
}

BodyView DxPlanet::LightClouds(BodyView view) const {
    constexpr double onClouds = 0.6; // else they would outshine the land below them
    view.LightNight(onClouds * GetNearness(GetHeight(view.camera)));
    return view;
}

// Those behind first. Between both layers they hide nothing of each other, but the upper one has mist below
// it.
void DxPlanet::DrawClouds(const BodyView& view) {
    constexpr double between = (CloudLayer::LayerHeight + Clouds::LayerHeight) / 2;
    const bool isOverHeaps = GetHeight(view.camera) * 1000 > between;
    if (!isOverHeaps)
        clouds.Draw(view);
    if (low && clouds)
        cloudLayer.Draw(view, game.clock.frameTime);
    if (isOverHeaps)
        clouds.Draw(view);
}

N5mVector DxPlanet::GetDaylight(const TVector<double>& position) const {
    constexpr float brightest = 1.3f, least = 0.1f;
    N5mVector up;
    NormalizeFloatVector(up, position.ToFloat());
    const D3DCOLORVALUE light = GetMistLight(seen.sun, seen.ambient, up.DotWith(seen.towardsSun));
    return N5mVector{light.r, light.g, light.b} * brightest + N5mVector{least, least, least};
}

EffectHaze DxPlanet::GetHazeBefore(const TVector<double>& position) const {
    constexpr float seenInClouds = 250; // metres
    EffectHaze haze = GetHaze(seen, planet.Radius, position);
    if (mist.a > 0) {
        const float more = mist.a / seenInClouds;
        haze.density += more;
        haze.colour = haze.colour + (N5mVector{mist.r, mist.g, mist.b} - haze.colour) * (more / haze.density);
    }
    return haze;
}

D3DCOLORVALUE DxPlanet::GetMist(const TVector<double>& camera) const {
    BodyView view = seen;
    view.camera = camera;
    return seen.showsClouds ? clouds.GetMist(LightClouds(view.Turned(GetTurn()))) : D3DCOLORVALUE{};
}

double DxPlanet::GetCloudTop(const TVector<double>& position) const {
    return clouds.GetTopAt(ground.ToGround(position) * (1 / position.Length()));
}

// Twice as wide as the globe, in the plane of its edge. It lies behind it also where depths are too coarse to
// tell.
void DxPlanet::DrawShroud(BodyView view) const {
    view.MoveBack(1);
    constexpr double seenFrom = 150, fullFrom = 300; // kilometres above the sea
    const double distance = view.camera.Length(), radius = planet.Radius;
    const double seen = std::min((distance - radius - seenFrom) / (fullFrom - seenFrom), 1.0);
    if (seen <= 0 || view.IsFilledBy(radius))
        return;
    const double edge = radius / distance;
    const auto light = static_cast<float>(seen);
    shroud.Draw(view, {2 * radius * std::sqrt(1 - edge * edge),
                       radius * edge,
                       {view.sun.r, view.sun.g, view.sun.b, light},
                       1});
}

// It stays where scripts put it, and doesn't turn with the ground. By day it is seen as little as stars are.
void DxPlanet::DrawAurora(const BodyView& view) const {
    Aurora* aurora = active ? game.FindTask<Aurora>() : nullptr;
    if (!aurora || !aurora->visible)
        return;
    aurora->brightness = static_cast<float>(game.light.sunGlare);
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    DevSetTransform(TransformWorld, {});
    DevSetTransform(TransformView, view.toEye);
    DevSetTransform(TransformProjection, view.projection, 1);
    aurora->Render(view.camera, true);
}
