/*
 * Draws planets to land on, giants of gas, moons and stars, and gives each its ground, gravity,
 * air and light on a common base. Where there is a view from near by, DrawBody builds it while the
 * camera approaches and replaces the globe once it is ready; low remembers that choice. Activate
 * and Deactivate allow and end this through active. DrawAround comes after DrawBody, as clouds and
 * maps depend on low. Positions of objects are in metres but the camera of a BodyView is in
 * kilometres, which explains the many factors of 1000.
 */
#include "universe/planet_places.h"

#include "app/game_app.h"
#include "app/scene_light.h"
#include "effects/aurora.h"
#include "effects/screen_effect.h"
#include "engine/render/device.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/state_scope.h"
#include "engine/script/vm.h"
#include "objects/physics/physics_solver.h"
#include "planets/geysers.h"
#include "planets/spherical.h"
#include "player/ship_tarn.h"
#include "world/location_object.h"
#include "world/physics_flags.h"
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>
#include <optional>
#include <utility>

namespace {

// The factor must lie between 0 and 1, or a channel would spill into the next one. Alpha keeps its
// value: half of a channel of 200 is 100, half of an alpha of 255 is still 255.
DWORD Scale(DWORD colour, double factor) {
    const auto channel = [&](int shift) { return static_cast<DWORD>((colour >> shift & 0xFF) * factor); };
    return DevMakeColor(channel(0), channel(8), channel(16), colour >> 24);
}

// Instead of the body, the camera and the sun are turned the other way. What is then drawn in the
// body's own axes comes back through the forward turn in toEye, so the picture is the same as with
// a turned body.
BodyView Turned(const BodyView& view, double angle) {
    BodyView turned = view;
    N5mMatrix there, back;
    there.RotationY(angle);
    back.RotationY(-angle);
    view.camera.TransformPoint(turned.camera, back);
    view.towardsSun.TransformDirection(turned.towardsSun, back);
    turned.toEye = there * view.toEye;
    return turned;
}

} // namespace

// ---- What all planets have

TarnPlanet::TarnPlanet(GameApp& game, dmPlanet& planet)
    : Place(game, planet)
    , planet(planet)
    , reach(ReadPlanetNumber(folder, "ColorCoef", 2)) {}

float TarnPlanet::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = nullptr;
    return static_cast<float>(GetHeight(position) * 1000);
}

N5mVector TarnPlanet::Gravity(const TVector<double>& position) const {
    const double length = position.Length();
    // The centre has no direction to fall in, and the division below would fail there.
    if (length == 0)
        return {};
    // The whole pull reaches up to pull.fullTo kilometres and fades out at pull.noneFrom.
    const double part = LinearFade(GetHeight(position) - pull.fullTo, pull.noneFrom - pull.fullTo);
    return (position * (-part * pull.strength / length)).ToFloat();
}

void TarnPlanet::Activate() {
    // An empty function means that the planet has no belt. GetBelt is virtual, so a giant of gas
    // answers with its rings here.
    if (CGAsteroids::IsFree isFree = GetBelt())
        belt = std::make_unique<CollidableAsteroid>(game, folder + "asteroid.cfg", std::move(isFree));
    if (belt && game.physicsSolver)
        game.physicsSolver->AddCollidable(belt.get());
}

void TarnPlanet::Deactivate() { belt.reset(); }

CGAsteroids::IsFree TarnPlanet::GetBelt() const {
    if (planet.HasAsteroidsFromHeight <= 0)
        return nullptr;
    // With a radius of 6000 kilometres and a belt from 500 on, asteroids are free to be from
    // 6,500,000 metres on.
    const double lowest = (planet.Radius + planet.HasAsteroidsFromHeight) * 1000.0;
    return [lowest](const TVector<double>& place, double) { return place.Length() >= lowest; };
}

void TarnPlanet::DrawGround(const View& view, const N5mMatrix& projection) {
    if (belt)
        belt->Draw(view, projection);
}

// It comes from below, from the lit side.
bool TarnPlanet::GetSkyLight(Light& light) const {
    if (!game.playerShip)
        return false;
    const TVector<double> ship = game.playerShip->GetPosition();
    // The light fades with height, over the planet's radius times the number from its settings,
    // which is 2 when none is given.
    const double part = LinearFade(GetHeight(ship), planet.Radius * reach);
    NormalizeFloatVector(light.direction, ship.ToFloat());
    // The direction leads from the centre to the ship. Over the night side its product with the
    // sun's is negative and becomes 0, so that only the ambient part is left.
    const double lit = std::max(TowardsSun(game).DotWith(light.direction), 0.0f);
    light.colour = Scale(planet.PlanetDiffuse, lit * part);
    light.ambient = Scale(planet.PlanetAmbient, part);
    return true;
}

DWORD TarnPlanet::AmbientColor(const TVector<double>& position) const {
    // Kilometres over which the air's colour fades. A radius of 6000 gives 1000 for a planet like
    // the Earth and 300 for others.
    const double thickness = planet.Type == dmPlanet::Earth ? planet.Radius / 6 : planet.Radius * 0.05;
    const dmPlanet::Color& air = planet.Color0;
    return Scale(DevMakeColor(air.red, air.green, air.blue, 255), LinearFade(GetHeight(position), thickness));
}

// ---- Planets to land on

namespace {

constexpr double LandHeight = 60, PrepareHeight = 95; // kilometres, in which the ground is drawn and is built

} // namespace

// The landscape and the forest are made from the map of the ground, so the ground has to be
// declared before them in the class.
TarnWorld::TarnWorld(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , globe(MakeLandGlobe(folder, planet.Radius))
    , air(folder, planet.Radius)
    , haze(folder, planet.Radius)
    , shroud(folder + "shroud.tga")
    , ground(folder, planet.GetRadius())
    , landscape(Landscape::Earth, folder, ground.GetMap(), planet.Radius)
    , sea(folder, planet.Radius)
    , clouds(folder, planet.Radius)
    , puffs(folder, planet.Radius)
    , forest(folder, ground.GetMap(), planet.Radius) {
    pull = {ReadPlanetNumber(folder, "G", 9.8f), 30, 90};
}

void TarnWorld::Activate() {
    TarnPlanet::Activate();
    // An aurora that is there already is kept, since a second one would be drawn and advanced as
    // well.
    if (ReadPlanetNumber(folder, "present", 0, "AURORA") != 0 && !game.FindTask<Aurora>()) {
        auto* aurora = new Aurora;
        aurora->Read(folder + "planet.ini", "AURORA", "");
        game.AddTask(aurora);
    }
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(&ground);
    // The turn is kept in the planet's record, which AdvanceAfar moves on while nobody is here.
    // The ground has to take it over before anything is asked of it.
    ground.SetTurn(planet.GroundTurn);
    if (!ground.GetMap().GetSpecialAreas().GetGeysers().empty())
        game.AddTask(new Geysers(ground));
    active = true;
}

// Undoes what Activate did. Clearing low matters too, because clouds and maps would else still
// expect a landscape that has been released.
void TarnWorld::Deactivate() {
    TarnPlanet::Deactivate();
    game.RemoveTask(game.FindTask<Aurora>());
    game.RemoveTask(game.FindTask<Geysers>());
    ground.LeaveCollisions();
    landscape.Release();
    active = low = false;
}

// Only together with what stands on it.
void TarnWorld::Advance(float time) {
    if (GetGlobalPhysicsFlags() & TurnWithPlanets)
        TurnGround(static_cast<double>(RotationRate({})) * time);
}

// While the player is elsewhere nobody moves what stands on the ground: its records go along.
void TarnWorld::AdvanceAfar(float time) {
    // Where the player is, Advance turns the ground, and doing it here too would turn it twice.
    if (active || !(GetGlobalPhysicsFlags() & TurnWithPlanets))
        return;
    const double angle = -static_cast<double>(planet.SpeedRotationAroundAxis) * time;
    TurnGround(angle);
    constexpr double least = 2e-5; // radians: the float numbers of an orientation lose less than that
    unturned += angle;
    // Small angles are saved up until they are worth a turn. Steps of 7e-6 give 0 twice, and the
    // third turns by 2.1e-5 at once and begins again from 0. The longitude goes along in each
    // step.
    const double turned = std::abs(unturned) < least ? 0 : std::exchange(unturned, 0);
    for (std::uint32_t i = 0; i < planet.GetObjectCount(); ++i)
        if (dmLocationObject& record = *planet.GetObject(i); record.OnGround) {
            // Longitudes run against the turn about the Y axis, hence the minus here and the plain
            // angle for the orientation.
            record.Longitude -= angle;
            if (turned != 0)
                record.Orientation.RotateAroundAxis({0, 1, 0}, turned);
        }
}

void TarnWorld::TurnGround(double angle) {
    // The remainder keeps the turn between -pi and pi, so it doesn't lose digits in a long game.
    planet.GroundTurn = std::remainder(planet.GroundTurn + angle, 2 * std::numbers::pi);
    ground.SetTurn(planet.GroundTurn);
}

// What the player chose, 0 to 2. A script may name a place that is always shown with everything.
unsigned TarnWorld::GetLandscapeDetail() const {
    constexpr unsigned position = 11, most = 2;
    const N5cHandle globals = game.vm->GetGlobalTable();
    // The name is asked for only when a script has set it. It wins over the player's choice.
    const bool isSpecial = globals.HasMember("fullLODLandscape") &&
                           globals.Member("fullLODLandscape").GetString() == planet.Name;
    return isSpecial ? most : game.GetDetailLevel(position, most);
}

// Near the ground eyes get used to the dark: there is always something to steer by.
static void LightNight(BodyView& view, double height) {
    constexpr float brightest = 9;
    // The sine of the sun's height over the horizon. From 0.15 up nothing is changed, from -0.1
    // down the night is fully lit.
    const double sunHeight = view.camera.DotWith(Widen(view.towardsSun)) / view.camera.Length();
    const auto part = static_cast<float>(std::clamp((0.15 - sunHeight) * 4, 0.0, 1.0) *
                                         LinearFade(height - LandHeight / 2, LandHeight / 2));
    // In full night the red grows 6.3 times, the green 7.65 times and the blue 9 times, which
    // makes the light bluish. From 30 kilometres up this fades, and at 60, where the globe takes
    // over, it is gone.
    view.ambient.r *= std::lerp(1.0f, 0.7f * brightest, part);
    view.ambient.g *= std::lerp(1.0f, 0.85f * brightest, part);
    view.ambient.b *= std::lerp(1.0f, brightest, part);
}

void TarnWorld::DrawBody(const BodyView& view) {
    BodyView turned = Turned(view, planet.GroundTurn);
    turned.haze = haze.See(view);
    // The view is kept without the turn, because ApplyAltitudeFog compares it with positions that
    // aren't turned either. The lighter night isn't kept, since it is meant for the ground alone.
    seen = view;
    seen.haze = turned.haze;
    const double height = GetHeight(view.camera * 1000);
    LightNight(turned, height);
    if (active && height < PrepareHeight) {
        // Building begins at 95 kilometres although the ground is first drawn at 60, which leaves
        // time until it is ready. If it isn't, the globe stays for longer.
        landscape.Follow(turned.camera);
        if (GetLandscapeDetail() > 0)
            forest.Follow(turned.camera);
        else
            forest.Clear();
    } else {
        landscape.Release();
    }
    low = active && height < LandHeight && landscape.IsReady();
    if (view.mapLight > 0)
        return DrawMap(turned);
    if (low) {
        landscape.Draw(turned);
        sea.Draw(turned);
        if (view.showsShadows)
            shadows.Draw(turned, ground, landscape);
        if (view.showsShadows && game.IsDetailEnabled(GameApp::ForestShadowDetail))
            forest.DrawShadows(turned);
        forest.Draw(turned);
    } else {
        // The painted clouds go out as the layer of real ones comes in: when that has a part of
        // 0.25, 0.75 is left on the globe. Without such a layer they stay whole.
        const double nearClouds = clouds ? CloudLayer::GetPart(height) : 0;
        SetPaintedClouds(*globe, view.showsClouds ? 1 - nearClouds : 0);
        globe->Draw(turned);
    }
}

void TarnWorld::DrawMap(const BodyView& view) {
    if (low)
        return landscape.DrawMap(view);
    // Made when a map is first looked at and kept from then on.
    if (!mapGlobe)
        mapGlobe = MakeMapGlobe(folder, planet.Radius);
    SetMapLight(*mapGlobe, view.mapLight);
    mapGlobe->Draw(view);
}

// All at once, for a player who begins there. For one who comes later a picture of the landing site is drawn,
// which nobody sees: shaders are made when something is drawn with them for the first time, for the kind of
// picture that it is drawn into.
void TarnWorld::PrepareSurfaceAt(const TVector<double>& position) {
    constexpr int everything = 100000;
    constexpr double above = 1; // kilometres over the ground
    // The position is in kilometres, as a camera is. It counts as low up to the height at which
    // DrawBody would begin to build.
    const bool isLow = GetHeight(position * 1000) <= PrepareHeight;
    TVector<double> up = position * (1 / position.Length());
    // From high up the planet's first base stands for the landing site. Without a base it is the
    // point below the player.
    if (!isLow && planet.GetBasePointCount() > 0)
        up = SphericalPosition{planet.GetBasePoint(0)->Latitude, planet.GetBasePoint(0)->Longitude, 1}
                 .ToPoint();
    const TVector<double> site = ground.OnGround(up) * 0.001 + up * above;
    // Both are in the turned axes of the ground, which Follow expects. FromGround leads back to
    // those of the place, since DrawBody turns the view itself.
    const TVector<double> place = isLow ? ground.ToGround(position) : site;
    landscape.Follow(place, everything);
    forest.Follow(place, everything);

    // The loading screen draws from a thread of its own with the same device, so building a
    // picture here must keep it out.
    const std::lock_guard lock(game.loadingLock);
    DevBeginScene();
    DrawUnseen(ground.FromGround(place));
    DevEndScene();
    // The landing site is far away still, and DrawBody will build the land again on the approach.
    // What was made for a low player is kept, as he sees it at once.
    if (!isLow)
        landscape.Release();
}

void TarnWorld::DrawUnseen(const TVector<double>& camera) {
    std::optional<RenderTargetScope> scope;
    // The scope has to last for the whole function, for it decides into which kind of picture the
    // shaders are made to draw.
    if (game.screenEffect && game.IsDetailEnabled(GameApp::EffectDetail))
        if (IDirect3DTexture9* const picture = game.screenEffect->GetPicture())
            scope.emplace(*picture);
    BodyView view;
    view.camera = camera;
    // An axis that isn't parallel to the way up, or the cross product would be 0 and the camera
    // would have no direction.
    const N5mVector up = camera.ToFloat(),
                    aside = std::abs(up.y) < std::abs(up.x) ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0};
    N5mVector ahead;
    up.Cross(ahead, aside);
    N5mMatrix::LookAt(view.toEye, {}, ahead, up);
    N5mMatrix::PerspectiveFov(view.projection, 1, 4. / 3, 0.005, 4e6);
    // The sun stands right overhead, so the site is in daylight.
    NormalizeFloatVector(view.towardsSun, up);
    // DrawBody overwrites the view that the fog of objects is reckoned from, so it is kept here
    // and put back below.
    const BodyView before = seen;
    DrawBody(view);
    // DrawBody may have chosen the globe, or left out areas that aren't in the picture. This draws
    // the landscape in any case, with all its areas.
    landscape.Draw(view, Landscape::AllAreas);
    shadows.Prepare(view, landscape);
    DrawAround(view);
    DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
    // Nobody is there. Whoever looks away from the planet draws no other picture of it.
    seen = before;
    // A later frame decides anew in DrawBody whether the land is seen from near by.
    low = false;
}

void TarnWorld::DrawAround(const BodyView& view) {
    if (view.mapLight > 0)
        return;
    BodyView turned = Turned(view, planet.GroundTurn);
    turned.haze = haze.See(view);
    if (shroud)
        DrawShroud(turned);
    air.Draw(turned);
    if (view.showsClouds)
        DrawClouds(turned);
    if (active)
        DrawAurora(turned);
}

// Those behind first.
void TarnWorld::DrawClouds(const BodyView& view) {
    // The layer lies over the puffs. From below it is behind them and comes first, from above it
    // is in front of them and comes last. Puffs are there only together with the landscape.
    const bool isAbove = GetHeight(view.camera * 1000) * 1000 > CloudPuffs::LayerHeight;
    if (!isAbove)
        clouds.Draw(view);
    if (low)
        puffs.Draw(view);
    if (isAbove)
        clouds.Draw(view);
}

// It is there from high up, too, but hides nothing: else the first ship in the air would need new shaders.
void TarnWorld::ApplyAltitudeFog(const TVector<double>& position) {
    const TVector<double> way = position - seen.camera * 1000;
    // At least a metre, so that a position at the camera itself doesn't divide by 0. Heights and
    // distance are all handed on in metres.
    const double distance = std::max(way.Length(), 1.0);
    ApplyHaze(seen.haze, {GetHeight(seen.camera * 1000) * 1000, GetHeight(position) * 1000, distance},
              (way * (1 / distance)).ToFloat().DotWith(seen.towardsSun));
}

// Twice as wide as the globe, in the plane of its edge.
void TarnWorld::DrawShroud(const BodyView& view) const {
    constexpr double seenFrom = 150, fullFrom = 300; // kilometres above the sea
    const double distance = view.camera.Length(), radius = planet.Radius;
    // It comes up with the distance: nothing at 150 kilometres, half at 225 and all from 300 on.
    const double seen = std::min((distance - radius - seenFrom) / (fullFrom - seenFrom), 1.0);
    if (seen <= 0)
        return;
    const double edge = radius / distance;
    const auto light = static_cast<float>(seen);
    // The edge that can be seen of a globe is a circle nearer to the camera than the centre. At
    // two radii from the centre it lies half a radius before it and is 0.87 radii wide to each
    // side, so the picture reaches out to 1.73.
    shroud.Draw(view, {2 * radius * std::sqrt(1 - edge * edge),
                       radius * edge,
                       {view.sun.r, view.sun.g, view.sun.b, light},
                       1});
}

void TarnWorld::DrawAurora(const BodyView& view) const {
    Aurora* aurora = game.FindTask<Aurora>();
    if (!aurora || !aurora->visible)
        return;
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    // The curtains are seen from both sides, so neither may be left out.
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    DevSetTransform(TransformWorld, {});
    DevSetTransform(TransformView, view.toEye);
    DevSetTransform(TransformProjection, view.projection, 1);
    aurora->Render(view.camera, true);
}

float TarnWorld::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = &ground;
    return static_cast<float>(ground.GetAltitude(position));
}

N5mVector TarnWorld::AtmosphereDensity(const TVector<double>& position) const {
    // At 20 kilometres 0.37 of the air is left. Below the sea the height counts as 0, so the
    // density stays at 1.
    const float density = static_cast<float>(std::exp(-std::max(GetHeight(position), 0.0) * 0.05));
    return {density, density, density};
}

float TarnWorld::AtmosphereFactor(const TVector<double>& position) const {
    return static_cast<float>(LinearFade(GetHeight(position) - 30, 20));
}

float TarnWorld::SpaceFactor(const TVector<double>& position) const {
    // The pieces meet without a step: at 70 kilometres both give 0.2, and at 100 the middle one
    // has reached 1.
    const double height = GetHeight(position);
    return static_cast<float>(height > 100  ? 1
                              : height > 70 ? (0.8 * height - 50) / 30
                                            : (0.2 * height - 4) / 50);
}

// Whoever is low turns with the ground. From 150 kilometres on it turns below.
float TarnWorld::RotationRate(const TVector<double>& position) const {
    if (!game.playerShip)
        return 0;
    const auto weight = [&](const TVector<double>& place) {
        // 0 up to 100 kilometres and 1 from 150 on. The rate is the difference from the ship's
        // weight, so things as high as the ship stand still for it, and what is high turns the
        // other way for a low ship than what is low does for a high one.
        return std::clamp((GetHeight(place) - 100) * 0.02, 0.0, 1.0);
    };
    return static_cast<float>((weight(position) - weight(game.playerShip->GetPosition())) *
                              planet.SpeedRotationAroundAxis);
}

int TarnWorld::DetailLevel(const TVector<double>& position) const {
    const double height = GetHeight(position);
    return height < 10 ? 3 : height < 50 ? 2 : height < 100 ? 1 : 0;
}

// From near by, or as a globe. Both have the same constants, so nobody sees which.
static void DrawAlike(Landscape* near, Globe& globe, const std::vector<D3DXVECTOR4>& look,
                      const BodyView& view) {
    // The constants have to be set before the drawing that uses them, in both cases.
    if (near) {
        near->SetConstants(look);
        near->Draw(view);
    } else {
        globe.SetConstants(look);
        globe.Draw(view);
    }
}

// ---- Giants of gas

namespace {

constexpr double RingInner = 1.2, RingOuter = 2.9; // in radii
// Kilometres over the middle of the clouds between which they are drawn from near by.
constexpr double HighestCloudView = 40, LowestCloudView = -10;

} // namespace

// The clouds are built from the billows as a landscape is from its ground, so the billows must be
// declared before them.
TarnGig::TarnGig(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , rings(folder, RingInner * planet.Radius, RingOuter * planet.Radius, planet.Radius)
    , dust(folder)
    , globe(MakeGasGlobe(folder, planet.Radius))
    , air(folder, planet.Radius)
    , billows(folder, planet.GetRadius(), GroundMap::Clouds)
    , clouds(Landscape::Gas, folder, billows, planet.Radius) {
    pull = {30, 0, 30};
}

void TarnGig::Activate() {
    TarnPlanet::Activate();
    active = true;
}

void TarnGig::Deactivate() {
    TarnPlanet::Deactivate();
    clouds.Release();
    active = low = false;
}

void TarnGig::PrepareSurfaceAt(const TVector<double>& position) {
    // DrawBody follows the clouds only below this height, so for a player farther out they would
    // be built for nothing.
    if (GetHeight(position * 1000) >= 2 * HighestCloudView)
        return;
    BodyView view;
    view.camera = position;
    clouds.Follow(Turned(view, planet.AngleRotationAroundAxis).camera, 100000);
}

void TarnGig::DrawBody(const BodyView& view) {
    const BodyView turned = Turned(view, planet.AngleRotationAroundAxis);
    const double height = GetHeight(view.camera * 1000);
    // The clouds are built from 80 kilometres down and drawn from 40 down when they are ready.
    // Below -10 they are released, and the mist hides what is left.
    const bool isNear = active && height < 2 * HighestCloudView && height > LowestCloudView;
    if (isNear)
        clouds.Follow(turned.camera);
    else
        clouds.Release();
    low = isNear && height < HighestCloudView && clouds.IsReady();
    const std::vector<D3DXVECTOR4> look =
        GetGasLook(height, rings ? Ring{RingInner, RingOuter} : Ring(), billows.HasBumps());
    DrawAlike(low ? &clouds : nullptr, *globe, look, turned);
}

// Whoever sinks into the clouds sees nothing else, and less and less light.
void TarnGig::DrawMist(const BodyView& view) const {
    constexpr double edge = 300; // metres
    const double height = GetHeight(view.camera * 1000) * 1000;
    if (!active || height > HighestCloudView * 1000)
        return;
    const TVector<double> camera = Turned(view, planet.AngleRotationAroundAxis).camera;
    // Metres below the top of the clouds at this very place, which turns with the planet; negative
    // above it.
    const double depth = billows.HeightAt(GroundMap::PlaceOf(camera)) - height;
    TVector<double> up;
    TVector<double>::GetNormalized(up, view.camera);
    const D3DCOLORVALUE light =
        GetMistLight(view.sun, view.ambient, static_cast<float>(up.DotWith(Widen(view.towardsSun))));
    // At a depth of 15 kilometres 0.37 of the light is left. The 255 brings the bytes of the gas
    // colour down to between 0 and 1.
    const auto left = static_cast<float>(std::exp(-std::max(depth, 0.0) / 15000) / 255);
    const dmPlanet::Color& gas = planet.Color0;
    mist.Draw({light.r * left * static_cast<float>(gas.red), light.g * left * static_cast<float>(gas.green),
               light.b * left * static_cast<float>(gas.blue),
               static_cast<float>(std::clamp((depth + edge) / (2 * edge), 0.0, 1.0))});
}

double TarnGig::GetRingDensity(const TVector<double>& place) const {
    const double inner = RingInner * planet.Radius, outer = OuterRadius();
    // 0 at the inner edge of the rings and 1 at the outer one, measured from the Y axis, so a
    // place of any height gets an answer. At 0.7 it lies in the wider gap and the density is 0.
    const double at = (std::hypot(place.x, place.z) - inner) / (outer - inner);
    const bool inGap = (at > 0.687 && at < 0.753) || (at > 0.962 && at < 0.992);
    return at > 0 && at < 1 && !inGap ? 1 : 0;
}

CGAsteroids::IsFree TarnGig::GetBelt() const {
    if (!rings)
        return nullptr;
    // The planet's turn can be left out, since the density depends only on the distance from the
    // axis. The place comes in metres, but the density wants kilometres. The function refers to
    // this planet and must not outlive it.
    return [this](const TVector<double>& place, double) {
        return std::abs(place.y) < PlanetRings::HalfThickness * 1000 && GetRingDensity(place * 0.001) > 0;
    };
}

void TarnGig::DrawAround(const BodyView& view) {
    air.Draw(view);
    rings.Draw(view);
    if (rings && std::abs(view.camera.y) < 2 * RingDust::HalfThickness)
        dust.Draw(view, static_cast<float>(GetRingDensity(view.camera)));
    // Last, because the mist has to cover the air and the rings as well.
    DrawMist(view);
}

N5mVector TarnGig::AtmosphereDensity(const TVector<double>& position) const {
    // 30 at the middle of the clouds and below, about 11 at 8 kilometres over it.
    const float density = static_cast<float>(30 * std::exp(-std::max(GetHeight(position), 0.0) * 0.125));
    return {density, density, density};
}

// ---- Moons

TarnSmall::TarnSmall(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , ground(folder, planet.GetRadius())
    , globe(MakeRockGlobe(folder, planet.Radius + ground.GetMap().GetMiddle() * 0.001))
    , landscape(Landscape::Rock, folder, ground.GetMap(), planet.Radius) {
    pull = {3, 0, 30};
}

void TarnSmall::Activate() {
    TarnPlanet::Activate();
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(&ground);
    active = true;
}

void TarnSmall::Deactivate() {
    TarnPlanet::Deactivate();
    ground.LeaveCollisions();
    landscape.Release();
    active = low = false;
}

void TarnSmall::DrawBody(const BodyView& view) {
    // A share of the radius, so that small moons change over lower down. With a radius of 1000
    // kilometres the land is built from 120 down and drawn from 60 down.
    const double height = GetHeight(view.camera * 1000), landHeight = planet.Radius * 0.06;
    if (active && height < 2 * landHeight)
        landscape.Follow(view.camera);
    else
        landscape.Release();
    low = active && height < landHeight && landscape.IsReady();
    // Measured over the ground itself, not from the radius, so a camera over a high mountain
    // counts as near.
    const std::vector<D3DXVECTOR4> look = GetRockLook(ground.GetAltitude(view.camera * 1000) * 0.001);
    DrawAlike(low ? &landscape : nullptr, *globe, look, view);
}

float TarnSmall::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = &ground;
    return static_cast<float>(ground.GetAltitude(position));
}

// ---- Stars

TarnStar::TarnStar(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , disc(folder, planet.Radius)
    , explosion(folder) {}

float TarnStar::SurfaceDistance(const TVector<double>&, Collidable** surface) {
    if (surface)
        *surface = nullptr;
    // The same distance everywhere, about 100,000 kilometres, so nobody comes near a surface here.
    return 9.9999e7f;
}

bool TarnStar::GetSkyLight(Light& light) const {
    if (!game.playerShip)
        return false;
    // Unlike that of a planet, this light doesn't fade with height and has no dark side.
    NormalizeFloatVector(light.direction, game.playerShip->GetPosition().ToFloat());
    light.colour = planet.PlanetDiffuse;
    light.ambient = planet.PlanetAmbient;
    return true;
}

// It swells for some seconds, everything is white for a moment, and then the light comes back slowly.
void TarnStar::Burst(float seconds) {
    constexpr double whiteFrom = 3.25, whiteFor = 0.1, dimFor = 4;
    // The time is kept in the planet's record, from which the explosion and the drawing read too.
    // The white lasts from 3.25 to 3.35 seconds and the dark after it until 7.35.
    planet.GrowthTime += seconds;
    const double time = planet.GrowthTime - whiteFrom;
    white = time > 0 && time < whiteFor;
    flashing = planet.GrowthTime > 3 && time <= whiteFor + dimFor;
    flashLevel = planet.GrowthTime > 3 ? 0.25f : 0;
    if (white) {
        flashLevel = 1;
    } else if (time >= whiteFor && time <= whiteFor + dimFor) {
        const double part = (time - whiteFor) / dimFor;
        // It begins at about 0.01, has only 0.04 at half the time and reaches 1 at the end, so the
        // light stays low for long and then returns quickly.
        flashLevel =
            static_cast<float>((std::pow(0.5 - 0.5 * std::cos(std::numbers::pi * part), 5) + 0.01) / 1.01);
    }
    const double growth = std::min(planet.GrowthTime * 0.1, 3.0);
    // 0 at the beginning, lowest with -0.09 after 3 seconds, 0 again after 6, and rising from then
    // on.
    const double swing = (growth - 0.3) * (growth - 0.3) - 0.09;
    brightness = static_cast<float>(std::max(1 - 2 * swing, 1.0));
    // The star first shrinks to 0.64 of its size at 3 seconds, has its own size again at 6 and
    // then grows to about 22 times that. Growth ends after 30 seconds, when its time stops at 3.
    // The brightness peaks at 1.18, also after 3 seconds.
    planet.GrowthFactor = (1 - std::exp(-(4.15 - growth) * (4.15 - growth))) * (4 * swing + 1);
}

// Not while it is drawn: a frame may show it several times, or never.
void TarnStar::AdvanceAfar(float time) {
    // This runs for stars that don't explode, too. The remainder keeps the phase small, so that
    // short steps aren't lost in a float.
    phase = std::fmod(phase + time, 10);
    if (!planet.RenderPlanet || !planet.ExplodeStar)
        return;
    Burst(time);
    explosion.Advance(planet, time);
}

void TarnStar::Draw(const BodyView& view, double scale) const {
    if (!planet.RenderPlanet)
        return;
    // White takes the place of whatever was drawn before, so neither the disc nor the clouds are
    // needed.
    if (white) {
        DevClear(ClearTarget, DevMakeColor(255, 255, 255, 255));
        return;
    }
    explosion.DrawCloud(view, planet, scale);
    disc.Draw(view, planet.GrowthFactor * scale, brightness, phase);
    explosion.DrawFlash(view, planet, scale);
}

void TarnStar::DrawAround(const BodyView& view) { Draw(view, 1); }

void TarnStar::DrawAsSun(BodyView view, const N5mVector& towardsSun) {
    constexpr double seenFrom = 15000, standsAt = 2e6; // kilometres: behind everything else
    // The view is a copy, so its camera can be moved. The star stands at the origin, and a camera
    // on the side away from the sun sees it in the sun's direction.
    view.camera = Widen(towardsSun) * -standsAt;
    // Drawn 133 times larger from 2,000,000 kilometres, it looks as large as it would from 15,000.
    Draw(view, standsAt / seenFrom);
}
