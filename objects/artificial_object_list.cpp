/*
 * Places, loads, sorts and draws the objects of a location. Two arrays hold the same objects: one
 * in the order of the list, the other in the order of drawing. Draw drops deleted objects, places
 * those of its mode, sorts all of them and loads or releases models; the passes for effects and
 * transparent parts then go through the order it left. Objects on the ground are drawn with a
 * matrix of their own. An object is unloaded while it still knows its list, because its model goes
 * back to the list's store.
 */
#include "objects/artificial_object_list.h"

#include "effects/screen_effect.h"
#include "effects/silhouettes.h"
#include "engine/render/device.h"
#include "engine/render/resource_cache.h"
#include "objects/artificial_object.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physics_solver.h"

#include <algorithm>
#include <optional>

ArtificialObjectList::ArtificialObjectList(GameScene& game)
    : game(game)
    , modelStore(std::make_unique<ResourceCache>()) {}

// Hands all models back before modelStore goes. The objects live on without a list.
ArtificialObjectList::~ArtificialObjectList() {
    while (!objects.IsEmpty())
        RemoveAt(Count() - 1);
}

// ---- The list

ArtificialObject& ArtificialObjectList::Create(dmLocationObject& record) {
    ArtificialObject& object = *CreateLiveObject(record, game);
    game.AddTask(&object);
    // Comes before the record is read, so that GetModelStore already has a store to answer with.
    Add(object);
    object.InitFromDescription(&record);
    if (auto* collidable = dynamic_cast<Collidable*>(&object))
        game.physicsSolver->AddCollidable(collidable);
    return object;
}

void ArtificialObjectList::Add(ArtificialObject& object) {
    objects.Add(&object);
    object.list = this;
    // Rebuilds sorted from the last camera, so that the new object is in both arrays at once.
    Sort(sortedFrom);
}

// The index has to be valid; -1 from IndexOf must not get here. RemoveFromScene does nothing
// during instantiation, hence the wait, and it needs list to release the model, so list is cleared
// after it. The index is looked up afresh, so that a list changed in the meantime doesn't lose the
// wrong object.
void ArtificialObjectList::RemoveAt(int index) {
    ArtificialObject& object = *ListAt(index);
    object.WaitForInstantiation(); // it needs the list
    object.RemoveFromScene();
    object.Unload();
    object.list = nullptr;
    objects.RemoveAt(static_cast<std::uint32_t>(IndexOf(&object)));
    sorted.RemoveAt(static_cast<std::uint32_t>(sorted.IndexOf(&object)));
}

void ArtificialObjectList::ReleaseAll() {
    while (!objects.IsEmpty()) {
        ArtificialObject& object = *ListAt(0);
        // The state is saved first, while the object is still loaded and in its list.
        if (dmLocationObject* record = object.GetDescription())
            object.SaveState(*record);
        RemoveAt(0);
        object.flags = N5aTask::Deleting;
    }
}

int ArtificialObjectList::IndexOf(const ArtificialObject* object) const {
    return objects.IndexOf(const_cast<ArtificialObject*>(object));
}

// Asks in the order of the list, so with several crossings the answer need not be the nearest one.
ArtificialObject* ArtificialObjectList::FindCrossing(const TVector<double>& from, const TVector<double>& to,
                                                     bool pointOnly) {
    for (std::uint32_t i = 0; i < objects.Count(); ++i)
        if (ArtificialObject* crossed = objects[i]->TestCrossing(from, to, pointOnly))
            return crossed;
    return nullptr;
}

void ArtificialObjectList::Sort(const TVector<double>& from) {
    sortedFrom = from;
    sorted = objects;
    // Lower drawOrder first, then the farthest first, so that near objects are drawn over far
    // ones. With orders 0, 0 and -1 at 100, 500 and 50 m the result is 50, 500, 100. Equal ones
    // keep the order of the list, which keeps them from changing places between frames.
    std::ranges::stable_sort(sorted, [&](const ArtificialObject* a, const ArtificialObject* b) {
        if (a->drawOrder != b->drawOrder)
            return a->drawOrder < b->drawOrder;
        return (a->GetPosition() - from).LengthSquared() > (b->GetPosition() - from).LengthSquared();
    });
}

// ---- Every frame

void ArtificialObjectList::Update(const TVector<double>& camera) {
    // All are placed before the first distance is measured. Objects that are too far away are not
    // taken out here; Draw does that.
    for (std::uint32_t i = 0; i < objects.Count(); ++i)
        objects[i]->UpdatePlacement();
    for (std::uint32_t i = 0; i < objects.Count(); ++i)
        BringIntoScene(*objects[i], camera);
}

void ArtificialObjectList::ResetPlacement() {
    for (std::uint32_t i = 0; i < objects.Count(); ++i)
        objects[i]->UpdatePlacement(true);
}

// False when the object is too far away, or stands on the ground of a planet that isn't there.
bool ArtificialObjectList::BringIntoScene(ArtificialObject& object, const TVector<double>& camera) {
    if (object.IsOnGround() && !game.starSystem)
        return false;
    if ((object.GetPosition() - camera).Length() >= object.GetViewDistance())
        return false;
    // Starts loading once. The answer is true even while the model is still on its way, so callers
    // can't take it as a sign that there is a model.
    if (!object.GetModelNode() && !object.IsInScene() && !object.IsBusy())
        object.Instantiate();
    return true;
}

// ---- Drawing

namespace {

// Each mode shuts out one kind: FreeObjects those on the ground, GroundObjects the free ones.
// AllObjects equals neither value and takes both. Objects on asteroids count as free unless
// onGround is set.
bool Takes(ArtificialObjectList::Mode mode, const ArtificialObject& object) {
    return mode !=
           (object.IsOnGround() ? ArtificialObjectList::FreeObjects : ArtificialObjectList::GroundObjects);
}

// Takes the caller's view back for objects on the ground, unless only free ones are drawn.
N5mMatrix GroundMatrix(const ArtificialObjectList::View& view) {
    N5mMatrix matrix;
    return view.mode == ArtificialObjectList::FreeObjects ? matrix : N5mMatrix::Inverse(matrix, view.matrix);
}

bool Passes(const ArtificialObjectList::Sphere* sphere, const ArtificialObject& object) {
    if (!sphere)
        return true;
    const double distance = (object.GetPosition() - sphere->centre).LengthSquared();
    // Compares squares, and just the object's position, not its size. With a radius of 100 an
    // object at 60 gives 3,600 < 10,000 and is inside; one at exactly 100 is outside. So a pass
    // inside and a pass outside share the objects without drawing one twice.
    return (distance < sphere->radius * sphere->radius) == sphere->inside;
}

} // namespace

void ArtificialObjectList::Render(const View& view, DWORD flags, DrawExtra extra) {
    Draw(view, nullptr, flags, extra);
}
void ArtificialObjectList::RenderInSphere(const View& view, const Sphere& sphere, DWORD flags,
                                          DrawExtra extra) {
    Draw(view, &sphere, flags, extra);
}

void ArtificialObjectList::Draw(const View& view, const Sphere* sphere, DWORD flags, DrawExtra extra) {
    // Backwards, because a removal moves the objects behind it, which have been looked at already.
    for (int i = Count() - 1; i >= 0; --i)
        if (ListAt(i)->flags & N5aTask::Deleting)
            RemoveAt(i);
    for (std::uint32_t i = 0; i < objects.Count(); ++i)
        if (Takes(view.mode, *objects[i]))
            objects[i]->UpdatePlacement();
    // Follows the placement, so that the order fits the new positions.
    Sort(view.camera);

    const N5mMatrix ground = GroundMatrix(view);
    for (std::uint32_t i = 0; i < sorted.Count(); ++i) {
        ArtificialObject& object = *sorted[i];
        if (!Takes(view.mode, object))
            continue;
        // Here the models of distant objects are released. The sphere is tested later, so an
        // object on its wrong side is loaded and kept, but not drawn.
        if (!BringIntoScene(object, view.camera)) {
            object.RemoveFromScene();
        } else if (!Passes(sphere, object)) {
            continue;
        } else if (object.IsOnGround()) {
            object.RenderAtWithMatrix(view.camera, ground, flags, extra);
        } else {
            object.RenderAt(view.camera, flags, extra);
        }
    }
}

void ArtificialObjectList::RenderEffects(const View& view) { DrawEffects(view, nullptr); }
void ArtificialObjectList::RenderEffectsInSphere(const View& view, const Sphere& sphere) {
    DrawEffects(view, &sphere);
}

void ArtificialObjectList::DrawEffects(const View& view, const Sphere* sphere) {
    if (!game.details.IsEnabled(Details::Effects) || !game.screenEffect)
        return;
    const N5mMatrix ground = GroundMatrix(view);
    std::optional<DistortionScope> scope; // opened by the first object
    for (std::uint32_t i = 0; i < sorted.Count(); ++i) {
        ArtificialObject& object = *sorted[i];
        // The same conditions as in BringIntoScene, but without starting to load anything.
        const bool isNear = (object.GetPosition() - view.camera).Length() < object.GetViewDistance();
        const bool isThere = game.starSystem || !object.IsOnGround();
        if (!Takes(view.mode, object) || !isNear || !isThere || !Passes(sphere, object))
            continue;
        // Without a fitting object no scope is opened; otherwise it lasts until the method ends
        // and covers all the objects after the first.
        if (!scope)
            scope.emplace(*game.screenEffect);
        if (object.IsOnGround())
            object.RenderEffectsAtWithMatrix(view.camera, ground);
        else
            object.RenderEffectsAt(view.camera);
    }
}

void ArtificialObjectList::RenderTransparent(const View& view, SilhouetteMarker& marker,
                                             SilhouettePoints& points) {
    const N5mMatrix ground = GroundMatrix(view);
    const OutlineScope outlines;
    for (std::uint32_t i = 0; i < sorted.Count(); ++i) {
        ArtificialObject& object = *sorted[i];
        const bool isNear = (object.GetPosition() - view.camera).Length() < object.GetViewDistance();
        // Points in space are shown in every mode.
        if (!Takes(view.mode, object) && (object.IsOnGround() || isNear))
            continue;
        int kind = 0;
        if ((object.IsOnGround() && !game.starSystem) || !marker.Accepts(object, kind))
            continue;
        // A near object whose model hasn't arrived is shown as a point, too. The camera is
        // subtracted in double and the small difference turned into float, which keeps the digits
        // that large coordinates would lose.
        if (!isNear || !object.GetModelNode()) {
            N5mVector point = (object.GetPosition() - view.camera).ToFloat();
            if (object.IsOnGround())
                point.TransformPointSelf(ground);
            points.AddPoint(point);
        } else if (object.IsOnGround()) {
            object.RenderTransparentAtWithMatrix(view.camera, ground, kind);
        } else {
            object.RenderTransparentAt(view.camera, kind);
        }
    }
}
