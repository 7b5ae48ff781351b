/*
 * Draws what stands and flies in a place, in passes that the frame calls one after the other:
 * CoverBodies before the bodies, DrawBehindClouds before the clouds, then Render for the rest. The
 * clear heights divide ships and standing objects between the last two. The passes share the clip
 * planes, the mark that hulls were covered, and the haze and the near and far split that effects
 * read. The rest answers questions about the place, such as the distance to what lies below a
 * position.
 */
#include "universe/place.h"

#include "effects/effect_scene.h"
#include "effects/near_far_split.h"
#include "effects/point_silhouettes.h"
#include "effects/screen_effect.h"
#include "engine/render/device.h"
#include "engine/render/scene_lights.h"
#include "objects/artificial_object.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/collidable.h"
#include "platform/draws.h"
#include "universe/scanner.h"
#include "universe/sky.h"
#include "world/location.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>

namespace {

constexpr float LowHeight = 130; // metres: below, the planes of the last picture from above stay

constexpr int ShipPasses[] = {2, 3}; // high and low ones; the frame draws near ships itself
enum TaskMask : unsigned { PlainTasks = 1, DistortingTasks = 4, SplitTasks = 16 };

// Default heights leave nothing out, so a bound that differs from theirs means that clouds hide
// what lies beyond it.
bool HasCloudsBelow(const ShipView::Heights& clear) { return clear.from > ShipView::Heights().from; }
bool HasClouds(const ShipView::Heights& clear) {
    return HasCloudsBelow(clear) || clear.to < ShipView::Heights().to;
}

} // namespace

Place::Place(GameScene& game, dmLocation& description)
    : game(game)
    , description(description)
    , folder(std::string(description.ResourcePath.View()) + '\\')
    , objects(game) {}

N5mMatrix Place::GetOrientation() const { return description.GetRotation(); }

TVector<double> Place::GetPosition() const { return Widen(description.Origin); }

float Place::TraceObjects(const TVector<double>& position, Collidable** surface) {
    double nearest = SurfaceDistance(position, surface);
    // The point of the surface straight below. 5000 metres from the centre and 100 metres up the
    // factor is 0.98, which leads to 4900 metres.
    const TVector<double> ground = position * (1 - nearest / position.Length());
    for (int i = 0; nearest > 0 && i < objects.Count(); ++i) {
        ArtificialObject& object = *objects.ListAt(i);
        auto* collidable = dynamic_cast<Collidable*>(&object);
        RayHit hit;
        // Only what stands on the ground counts. Each hit has to be nearer than the nearest one
        // before, so the order of the list doesn't matter, and the surface named last belongs to
        // the distance returned.
        if (!collidable || !object.IsOnGround() ||
            !collidable->TestSegment(position, ground, hit, AllCollisionKinds))
            continue;
        const double distance = (hit.point - position).Length();
        if (distance >= nearest)
            continue;
        nearest = distance;
        if (surface)
            *surface = collidable;
    }
    return static_cast<float>(nearest);
}

void Place::DrawSunAndFlares(bool sunShown) {
    // Render made its own test just before it took this count, so an equal count means that
    // nothing was drawn since then.
    if (DevGetPrimitiveCount() != drawnBeforeObjects) // else nothing hides more of them
        TestSunAndFlares(sunShown);
}

void Place::TestSunAndFlares(bool sunShown) {
    if (!game.details.IsEnabled(Details::Flares))
        return;
    if (sunShown && game.sun)
        game.sun->UpdateOcclusion();
    if (game.flares)
        game.flares->Accumulate(lens);
}

// It may stand before a ship near by.
bool Place::HasHullNear(const TVector<double>& camera) const {
    const double reach = FindNearReach(camera);
    for (int i = 0; i < objects.Count(); ++i) {
        const ArtificialObject& object = *objects.ListAt(i);
        // What stands on the ground is left out, and so is what has no model to be cut open by the
        // near plane.
        if (!object.IsOnGround() && object.GetModelNode() &&
            (object.GetPosition() - camera).Length() < object.GetRadius() + reach)
            return true;
    }
    return false;
}

// Films show things from near by, and say how near.
double Place::FindNearPlane(const TVector<double>& camera) const {
    const DynamicShip* const ship = game.GetPlayer();
    const bool isByAsteroids =
        description.kind == LocationKind::Asteroid || (ship && std::isfinite(ship->beltDistance));
    // Asteroids win over hulls, and hulls over the usual 10 metres.
    const double usual = isByAsteroids ? 1 : HasHullNear(camera) ? ClipPlanes::BeforeShips : 10;
    const auto film = game.GetFilmPlanes();
    // A film can bring the plane nearer, down to 0.1 metres, but can't push it away: in open space
    // a film that asks for 50 still gets 10.
    return film ? std::clamp(double(film->near), 0.1, usual) : usual;
}

double Place::FindNearestHull(const TVector<double>& camera) const {
    return game.GetFilmPlanes() || HasHullNear(camera) ? FindNearPlane(camera)
                                                       : std::numeric_limits<double>::infinity();
}

Place::ClipPlanes Place::FindObjectPlanes(const TVector<double>& camera) const {
    // Depths can be compared only between pictures with the same planes, so near the ground the
    // objects take those of the bodies.
    if (StandsOnGround())
        return bodyPlanes;
    ClipPlanes planes{FindNearPlane(camera)};
    // A far plane before the near one would give no usable projection, so such a film keeps the
    // usual one.
    if (const auto film = game.GetFilmPlanes(); film && double(film->far) > planes.nearPlane)
        planes.farPlane = film->far;
    return planes;
}

void Place::CoverBodies(const View& view) {
    if (StandsOnGround()) // they share their depths with the objects
        return;
    // The hulls are drawn with the matrices that are set, so Look has to come first. Render learns
    // from isCovered that these depths must go again.
    Look(view, FindObjectPlanes(view.camera * 1000));
    isCovered = hulls.Draw(objects, view.camera * 1000);
}

void Place::Render(const View& view) {
    const bool grounded = StandsOnGround();
    viewPlanes = FindObjectPlanes(view.camera * 1000);
    if (grounded || SurfaceDistance(view.camera * 1000, nullptr) > LowHeight)
        flightPlanes = viewPlanes;
    // The flares are tested with this lens, so it must be set before TestSunAndFlares.
    N5mMatrix::PerspectiveFov(lens, view.fieldOfView, view.aspect, viewPlanes.nearPlane, viewPlanes.farPlane);
    StartDraws(*DevGetDevice()); // meanwhile the objects are made ready
    // This comes before the depths are cleared, while those of the bodies are still there.
    // DrawSunAndFlares tests again when objects have been drawn.
    TestSunAndFlares(view.sunShown);
    // The exchange stands first so that it runs whether the place is grounded or not. Otherwise
    // the mark could stay for a later frame.
    if (std::exchange(isCovered, false) || !grounded) // what was drawn until now has depths of its own
        DevClear(ClearDepth, 0);
    drawnBeforeObjects = DevGetPrimitiveCount();
    DrawObjects(view);
}

N5mMatrix Place::Look(const View& view, const ClipPlanes& planes) const {
    N5mMatrix turn = view.matrix, projection;
    // The camera stands at the origin and the view only turns. The objects get the camera's place
    // separately, in doubles, which keeps big numbers out of the float matrix.
    turn.t = {};
    N5mMatrix::PerspectiveFov(projection, view.fieldOfView, view.aspect, planes.nearPlane, planes.farPlane);
    DevSetDepthTest(1);
    DevSetTransform(TransformWorld, {});
    DevSetTransform(TransformView, turn);
    DevSetTransform(TransformProjection, projection, 1);
    return projection;
}

// What stands on the ground near by is left to the frame, which draws it together with the player's ship.
double Place::FindNearReach(const TVector<double>& camera) const {
    const TVector<double> ship = game.GetPlayer() ? game.GetPlayer()->GetPosition() : camera;
    // With the camera 50 metres from the ship this is 550 metres. Without a ship the distance is 0
    // and 250 metres are left.
    return (camera - ship).Length() * 6 + 250;
}

// One haze for all effects: what lies before things ahead. Objects have their own.
EffectHaze Place::FindHaze(const View& view) const {
    constexpr double ahead = 10000;
    // The third column of a view matrix is the direction in which the camera looks, in the axes of
    // the place.
    const N5mMatrix& turn = view.matrix;
    return GetHazeBefore(view.camera * 1000 + Widen(N5mVector{turn.x.z, turn.y.z, turn.z.z}) * ahead);
}

void Place::DrawShips(const View& view, const ShipView::Heights& heights, DWORD flags,
                      const DrawExtra& extra) {
    const TVector<double> camera = view.camera * 1000;
    for (const int pass : ShipPasses)
        game.RenderShipsForPass(pass, {camera, camera, {}, heights}, true, flags, extra);
}

namespace {

// While it lives, the lights shine from the same sides in the scene round the player's ship, which is turned
// as he is.
class LightsAroundPlayer {
public:
    LightsAroundPlayer() {
        const N5mMatrix turn = EffectScene::FindViewer().value_or(EffectScene::Viewer()).turn;
        for (unsigned i = 0; i < before.size(); ++i) {
            N5mVector turned;
            // GetLightDirection also leaves the direction in before, from where the destructor
            // puts it back.
            Shine(i, GetLightDirection(before[i], i).TransformDirection(turned, turn));
        }
    }
    ~LightsAroundPlayer() {
        for (unsigned i = 0; i < before.size(); ++i)
            Shine(i, before[i]);
    }
    // A copy would put the lights back a second time, perhaps while another turn is wanted.
    LightsAroundPlayer(const LightsAroundPlayer&) = delete;
    LightsAroundPlayer& operator=(const LightsAroundPlayer&) = delete;

private:
    static void Shine(unsigned light, const N5mVector& way) { SetLightDirection(way.x, way.y, way.z, light); }

    std::array<N5mVector, 2> before;
};

} // namespace

// Of what clouds hide, or of the rest.
void Place::DrawFarEffects(const View& view, const N5mMatrix& projection, bool isBehindClouds) {
    const TVector<double> camera = view.camera * 1000;
    const double near = FindNearReach(camera);
    const ShipView::Heights clear = GetClearHeights(view);
    // With clouds below, standing objects belong to the pass behind the clouds, else to the other
    // one. So their effects are drawn in one of the two, not in both.
    if (HasCloudsBelow(clear) == isBehindClouds)
        objects.RenderEffectsInSphere({camera, {}, ArtificialObjectList::GroundObjects},
                                      {camera, near, false});

    // Tasks stand in the scene round the player's ship.
    const LightsAroundPlayer lights;
    DevSetTransform(TransformWorld, {});
    DevSetTransform(TransformView, game.camera.matrix);
    nearFarSplit = {static_cast<float>(near), false};
    if (HasClouds(clear)) {
        // The split keeps this function after the call has ended, so what belongs to the call is
        // captured by value. The products with the rows of the view's matrix undo its turn and
        // give the place of what is seen.
        nearFarSplit.isBehindClouds = [this, camera, clear, turn = view.matrix](const N5mVector& seen) {
            const TVector<double> place =
                camera + Widen(N5mVector{seen.DotWith(turn.x), seen.DotWith(turn.y), seen.DotWith(turn.z)});
            const double height = place.Length() - Radius() * 1000.0;
            // Whatever is higher than the clear heights is hidden. What is lower is hidden only
            // while it is also below the clouds' top at that place.
            return height > clear.to || (height < clear.from && height < GetCloudTop(place));
        };
        nearFarSplit.behindClouds = isBehindClouds;
    }
    // Plain tasks aren't divided by clouds, so they wait for the second pass. The others are drawn
    // in both, and the split decides which part shows.
    if (!isBehindClouds)
        game.RenderTasks(game.camera.matrix, projection, 0, PlainTasks);
    game.RenderTasks(game.camera.matrix, projection, 0, SplitTasks);
}

void Place::DrawBehindClouds(const View& view) {
    constexpr ShipView::Heights all;
    const ShipView::Heights clear = GetClearHeights(view);
    if (!HasClouds(clear))
        return;
    const TVector<double> camera = view.camera * 1000;
    // With the planes of the bodies, so that the depths left here fit those of the bodies and
    // clouds.
    const N5mMatrix projection = Look(view, bodyPlanes);
    DevApplyStagePreset(0);
    effectHaze = FindHaze(view);
    SilhouetteMarker* const marker = game.GetMarker();
    if (marker)
        marker->BeginStencilMark();
    if (HasCloudsBelow(clear))
        objects.RenderInSphere({camera, {}, ArtificialObjectList::GroundObjects},
                               {camera, FindNearReach(camera), false}, 0, {});
    // The bands below and above the clear heights. DrawObjects draws the ships between them, by
    // the same heights.
    DrawShips(view, {all.from, clear.from}, 0, {});
    DrawShips(view, {clear.to, all.to}, 0, {});
    if (marker)
        marker->EndStencilMark();
    DrawFarEffects(view, projection, true);
}

void Place::DrawObjects(const View& view) {
    const TVector<double> camera = view.camera * 1000;
    const N5mMatrix projection = Look(view, viewPlanes);
    // The ground comes first, so that its depths hide objects behind it. It may change the texture
    // stages, hence the preset after it.
    DrawGround(view, projection);
    DevApplyStagePreset(0);
    const ArtificialObjectList::View flying{camera, {}, ArtificialObjectList::FreeObjects},
        standing{camera, {}, ArtificialObjectList::GroundObjects}, all{camera, {}, {}};
    const ArtificialObjectList::Sphere far{camera, FindNearReach(camera), false};
    const ShipView::Heights clear = GetClearHeights(view);
    effectHaze = FindHaze(view); // also for those near the ship, which the frame draws
    SilhouetteMarker* const marker = game.GetMarker();
    if (marker)
        marker->BeginStencilMark();
    const bool isFlat = GetScannerLight(game) > 0;
    // The flag and the callback go together: either both are set for flat drawing or neither is.
    const DWORD flags = isFlat ? DWORD(DrawWithCallback) : 0;
    const DrawExtra extra = isFlat ? DrawExtra(&FlatMaterialPass()) : DrawExtra();
    objects.Render(flying, flags, extra);
    if (!HasCloudsBelow(clear))
        objects.RenderInSphere(standing, far, flags, extra);
    DrawShips(view, clear, flags, extra);
    if (marker)
        marker->EndStencilMark();
    // Objects show through this ground, so the solid ones must be in the picture before it.
    DrawFaintGround(view, projection);
    if (marker && game.pointSilhouettes)
        objects.RenderTransparent(all, *marker, *game.pointSilhouettes);
    for (const int pass : ShipPasses)
        game.RenderShipStencilForPass(pass, {camera, camera, {}});
    if (game.pointSilhouettes)
        game.pointSilhouettes->Flush();
    objects.RenderEffects(flying);
    // After everything solid, since these effects are tested against its depths. The tasks that
    // distort come last, when there is a whole picture to bend.
    DrawFarEffects(view, projection, false);
    if (game.screenEffect && game.details.IsEnabled(Details::Effects)) {
        const DistortionScope scope(*game.screenEffect);
        game.RenderTasks(game.camera.matrix, projection, 0, DistortingTasks);
    }
}
