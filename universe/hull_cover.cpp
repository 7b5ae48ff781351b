#include "universe/hull_cover.h"

#include "engine/render/material_matrices.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"

// Smaller ones take longer than what they hide. Parts of their distance.
static constexpr float LeastObject = 0.4f, LeastMesh = 0.1f;

static bool IsLarge(const N5tNode& mesh) {
    const MaterialMatrices place;
    N5mVector centre;
    mesh.centre.TransformPoint(centre, place.world);
    return mesh.radius > LeastMesh * (centre - place.eye).Length();
}

HullCover::HullCover()
    : cover(1e-6f, IsLarge) {} // before everything, but not before the near plane

bool HullCover::Draw(const ArtificialObjectList& objects, const TVector<double>& camera) const {
    bool isAny = false;
    cover.Draw([&](const DrawCallback& callback) {
        for (int i = 0; i < objects.Count(); ++i) {
            ArtificialObject& object = *objects.ListAt(i);
            // Others are moved once more before they are drawn.
            const bool isFree =
                !object.IsOnGround() && object.GetAsteroidIndex() == ArtificialObject::NoAsteroid;
            const double distance = (object.GetPosition() - camera).Length();
            const bool isLeaving = object.flags & N5aTask::Deleting; // before it is drawn
            if (!isFree || isLeaving || !object.GetModelNode() || distance >= object.GetViewDistance() ||
                object.GetRadius() <= LeastObject * distance)
                continue;
            object.RenderAt(camera, DrawWithCallback, &callback);
            isAny = true;
        }
    });
    return isAny;
}
