/*
 * Makes one object of a location from its script table. ReadLocationObject creates it by its Type,
 * fills the common state, and then works in a fixed order: Place settles latitude, longitude and
 * altitude, Turn uses the first two to find the horizon, and the type record is looked up by the
 * model before ReadObjectParameters reads what belongs to the kind. Mistakes are noted on the way,
 * and the object is returned all the same.
 */
#include "engine/core/matrix.h"
#include "world/equipment.h"
#include "world/location.h"
#include "world/object_types.h"
#include "world/position.h"
#include "world/readers.h"
#include "world/saved_state.h"
#include "world/visit_records.h"

namespace {

// A BaseName decides alone: when no point has that name the result is null, even if the table has
// a Point as well.
dmLocation::BasePoint* FindBasePoint(const N5cHandle& table, const dmLocation& location) {
    N5String name;
    if (ReadOptional(table, "BaseName", name)) {
        for (std::uint32_t i = 0; i < location.GetBasePointCount(); ++i)
            if (location.GetBasePoint(i)->Name == name)
                return location.GetBasePoint(i);
        return nullptr;
    }
    // Read as unsigned, an index of -1 becomes 4294967295 and fails the comparison, so the one
    // check covers both ends.
    unsigned index;
    return ReadOptional(table, "Point", index) && index < location.GetBasePointCount()
               ? location.GetBasePoint(index)
               : nullptr;
}

// An offset from a point over the ground: x and z are level, y goes up.
TVector<double> TurnToHorizon(const TVector<double>& offset, const TVector<double>& point) {
    const TVector<double> up = point * (1 / point.Length());
    TVector<double> x, side{0, 0, 1};
    // Where up.y is 0.9999 or more, the cross product with the y axis is close to zero and gives
    // no direction, so (0, 0, 1) serves instead.
    if (up.y < 0.9999) {
        up.Cross(side, {0, 1, 0});
        TVector<double>::GetNormalized(side, side);
    }
    up.Cross(x, side);
    return x * offset.x + up * offset.y + side * offset.z;
}

SphericalPosition PlaceAtBasePoint(const N5cHandle& table, const dmLocation& location,
                                   const dmLocation::BasePoint& base) {
    // Distances count from the centre: a radius of 6000 and an altitude of 10 give 6010. The
    // additions below are in the units of these fields, so the angles are taken as radians and
    // aren't converted.
    SphericalPosition at{base.Latitude, base.Longitude, location.GetRadius() + base.Altitude};
    double addition = 0;
    if (ReadOptional(table, "LatitudeAddition", addition))
        at.Latitude += addition;
    if (ReadOptional(table, "LongitudeAddition", addition))
        at.Longitude += addition;
    if (ReadOptional(table, "AltitudeAddition", addition))
        at.distance += addition;
    TVector<double> point = at.ToPoint(), offset;
    ReadOptional(table, "Coordinates", offset);
    // Within a distance of 1 from the centre there is no useful horizon, and TurnToHorizon would
    // divide by almost nothing, so the offset is added along the plain axes.
    point += point.LengthSquared() > 1 ? TurnToHorizon(offset, point) : offset;
    return SphericalPosition::FromPoint(point);
}

// Scripts count altitudes from the planet's ground, or from the centre of a location without one. What they
// leave out comes from a base point.
void Place(const N5cHandle& table, const dmLocation& location, dmLocationObject& object) {
    const bool hasAltitude = static_cast<bool>(FindMember(table, "Altitude"));
    // One missing coordinate is enough to need a base point, which then supplies both angles, even
    // one that the table gives. A given altitude is kept.
    if (!hasAltitude || !FindMember(table, "Latitude") || !FindMember(table, "Longitude")) {
        object.basePoint = FindBasePoint(table, location);
        if (object.basePoint) {
            const SphericalPosition place = PlaceAtBasePoint(table, location, *object.basePoint);
            object.Latitude = place.Latitude;
            object.Longitude = place.Longitude;
            if (!hasAltitude)
                object.Altitude = place.distance - location.GetRadius();
        } else {
            NoteMistake("it has neither a place nor a base point");
        }
    }
    // Altitude now becomes a distance from the centre, unless the object is on the ground. With a
    // radius of 6000 a base point's 6010 was stored as 10 above and is 6010 again here.
    if (!object.OnGround)
        object.Altitude += location.GetRadius();
}

// Rotations are given relative to the horizon, with z up.
N5mQuaternion TurnToHorizon(const N5mQuaternion& rotation, double latitude, double longitude) {
    const N5mVector up = SphericalPosition{latitude, longitude, 1}.ToPoint().ToFloat();
    N5mMatrix turned;
    N5mQuaternion orientation;
    return orientation.FromMatrix(rotation.ToMatrix(turned) * HorizonFrame(up)).NormalizeInPlace();
}

void Turn(const N5cHandle& table, dmLocationObject& object) {
    if (FindMember(table, "Orientation"))
        return;
    N5mVector angles;
    ReadOptional(table, "Rotation", angles);
    N5mQuaternion rotation;
    rotation.SetEulerXYZ(angles * 0.017453292f).NormalizeInPlace();
    object.Orientation = TurnToHorizon(rotation, object.Latitude, object.Longitude);
}

// None for those that are a model, or nothing that is seen.
EquipmentKind GetNeededType(ObjectKind kind) {
    switch (kind) {
    case ObjectKind::Station:
        return EquipmentKind::Station;
    case ObjectKind::Port:
        return EquipmentKind::Port;
    case ObjectKind::Ship:
        return EquipmentKind::Ship;
    case ObjectKind::SpaceMine:
        return EquipmentKind::SpaceMine;
    case ObjectKind::GroundMateriel:
        return EquipmentKind::GroundMateriel;
    default:
        return EquipmentKind::None;
    }
}

void NoteWrongModel(const dmLocationObject& object) {
    const EquipmentKind needed = GetNeededType(object.kind);
    if (needed == EquipmentKind::None || (object.typeRecord && object.typeRecord->kind == needed))
        return;
    // An unknown model gives 'is no equipment'; one that is known but of another kind also gets
    // the type that was needed.
    NoteMistake("its model '" + std::string(object.Model) + "' is no equipment" +
                (object.typeRecord ? " of the type '" + std::string(ObjectTypeName(object.kind)) + "'" : ""));
    BeingRead::NoteUnknown();
}

} // namespace

std::unique_ptr<dmLocationObject> ReadLocationObject(dmWorld& world, const N5cHandle& table,
                                                     const dmLocation& location, const N5String& name) {
    const BeingRead reading("object", name);
    N5String type;
    ReadOptional(table, "Type", type);
    std::unique_ptr<dmLocationObject> object = dmLocationObject::CreateByKind(ObjectKindOf(type));
    if (!object)
        object = std::make_unique<dmLocationObject>();

    object->Name = name;
    ReadOptional(table, "Name", object->Name); // the table's key has to be another one when it is there twice
    object->Brand = object->Name;
    StateReader reader(&world, table);
    VisitObject(*object, reader, object->Model, object->Altitude);
    Place(table, location, *object);
    Turn(table, *object);

    double selected = 0;
    if (ReadOptional(table, "Selected", selected) && selected != 0)
        object->SetSelected();
    if (ReadOptional(table, "SelectedBold", selected) && selected != 0)
        object->SetSelectedBold();
    // The gates of the world stay as they are; those that missions make are saved.
    object->NeedSave = object->kind != ObjectKind::Gate;
    ReadOptional(table, "NeedSave", object->NeedSave);

    // Needs the model read above, and has to come before ReadObjectParameters, whose reader is
    // given the record. It may be null, which NoteWrongModel allows for.
    object->typeRecord = world.FindEquipment(object->Model);
    NoteWrongModel(*object);
    object->ApplyTypeRecord();
    ReadObjectParameters(world, table, location, *object);
    return object;
}
