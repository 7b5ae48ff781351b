/*
 * Keeps the objects of one location, updates its virtual objects at their own intervals and
 * converts points between locations. Adding an object hands its ownership to the location and sets
 * its link back. Removing it clears the link and returns the ownership to the caller.
 */
#include "world/location.h"

#include "world/interior.h"
#include "world/location_object.h"
#include "world/selection.h"
#include "world/virtual_object.h"
#include "world/world.h"

dmLocation::dmLocation(LocationKind kind)
    : kind(kind) {}

dmLocation::~dmLocation() = default;

void dmLocation::Update(double gameTime, float frameTime) {
    for (std::uint32_t i = 0; i < virtualObjects.Count(); ++i) {
        dmLocationVirtualObject& object = virtualObjects[i];
        if (!(gameTime - object.lastUpdate > object.interval))
            continue;
        // The first run gets an elapsed time of 0, so the time before it started isn't counted.
        if (!object.started) {
            object.started = true;
            object.lastUpdate = gameTime;
        }
        const double elapsed = gameTime - object.lastUpdate;
        object.lastUpdate = gameTime;
        object.Update(elapsed, frameTime);
    }
}

N5mVector dmLocation::GetOrigin() const { return Origin * 1000.0f; }

N5mMatrix dmLocation::GetRotation() const {
    constexpr float radians = 0.017453292f;
    N5mMatrix x, y, z;
    return x.RotationX(Rotation.x * radians) * y.RotationY(Rotation.y * radians) *
           z.RotationZ(Rotation.z * radians);
}

// Goes through the system's axes: turn by the other rotation, shift by the difference of the
// origins, turn back by this rotation. Without rotations, x = 100 m seen from an origin at 5 km is
// 100 + 5000 - 2000 = 3100 m from one at 2 km.
TVector<double> dmLocation::ConvertFrom(const dmLocation& other, const TVector<double>& point) const {
    N5mMatrix back;
    N5mMatrix::Inverse(back, GetRotation());
    TVector<double> inSystem, place;
    point.TransformPoint(inSystem, other.GetRotation());
    return (inSystem + Widen(other.GetOrigin()) - Widen(GetOrigin())).TransformPoint(place, back);
}

dmLocationObject* dmLocation::FindObject(std::string_view name) const { return objects.Find(name); }

dmLocationObject* dmLocation::AddObject(std::unique_ptr<dmLocationObject> added) {
    dmLocationObject& object = objects.Add(std::move(added));
    object.location = this;
    return &object;
}

std::unique_ptr<dmLocationObject> dmLocation::RemoveObject(dmLocationObject* object) {
    const int index = objects.IndexOf(object);
    return index < 0 ? nullptr : RemoveObjectAt(static_cast<std::uint32_t>(index));
}

// The index must be valid; RemoveObject checks that for its callers.
std::unique_ptr<dmLocationObject> dmLocation::RemoveObjectAt(std::uint32_t index) {
    std::unique_ptr<dmLocationObject> object = objects.RemoveAt(index);
    // The caller may keep the record alive, so its destructor can't be relied on to drop the
    // selection now.
    if (world && object.get() == GetSelectedWorldObject())
        SelectWorldObject(nullptr);
    object->location = nullptr;
    return object;
}

dmLocationVirtualObject* dmLocation::FindVirtualObject(std::string_view name) const {
    return virtualObjects.Find(name);
}

dmLocationVirtualObject* dmLocation::AddVirtualObject(std::unique_ptr<dmLocationVirtualObject> added) {
    dmLocationVirtualObject& object = virtualObjects.Add(std::move(added));
    object.location = this;
    return &object;
}

std::unique_ptr<dmLocationVirtualObject> dmLocation::RemoveVirtualObject(dmLocationVirtualObject* object) {
    const int index = virtualObjects.IndexOf(object);
    if (index < 0)
        return nullptr;
    std::unique_ptr<dmLocationVirtualObject> removed =
        virtualObjects.RemoveAt(static_cast<std::uint32_t>(index));
    removed->location = nullptr;
    return removed;
}

// Only the objects in the rooms go. The rooms and the items on sale stay.
void dmLocation::RemoveRoomObjects() {
    for (dmLocationObject& object : objects)
        if (auto* interior = dynamic_cast<dmInterior*>(&object))
            for (dmInteriorRoom& room : interior->rooms)
                room.objects.Clear();
}
