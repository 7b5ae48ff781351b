#include "universe/hull_cover.h"

#include "engine/render/material_matrices.h"
#include "engine/render/mesh.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"

// Smaller ones take longer than what they hide, and so do those of many triangles. Parts of their distance.
static constexpr float LeastObject = 0.3f, LeastMesh = 0.1f;
static constexpr float MostTriangles = 70000; // of a mesh as large as its distance

static bool IsWorthIt(const N5tNode& mesh) {
    const MaterialMatrices place;
    N5mVector centre;
    mesh.centre.TransformPoint(centre, place.world);
    const float part = mesh.radius / (centre - place.eye).Length();
    const auto* const object = dynamic_cast<const N5tObject*>(&mesh);
    return part > LeastMesh && object && float(object->mesh.primitiveCount) < MostTriangles * part * part;
}

HullCover::HullCover()
    : cover(1e-6f, IsWorthIt) {} // before everything, but not before the near plane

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
