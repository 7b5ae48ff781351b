#include "engine/core/matrix.h"
#include "platform/log.h"
#include "world/location.h"
#include "world/object_types.h"
#include "world/position.h"
#include "world/read_values.h"
#include "world/readers.h"
#include "world/world.h"

namespace {

// Where a script puts an object. Angles in degrees; the altitude in metres from the planet's ground, or from
// the centre of a location without one.
struct Placement {
    double latitude = 0;
    double longitude = 0;
    double altitude = 0;
    dmLocation::BasePoint* basePoint = nullptr;
};

dmLocation::BasePoint* FindBasePoint(const N5cHandle& table, const dmLocation& location) {
    N5String name;
    if (ReadOptional(table, "BaseName", name)) {
        for (std::uint32_t i = 0; i < location.GetBasePointCount(); ++i)
            if (location.GetBasePoint(i)->Name == name)
                return location.GetBasePoint(i);
        return nullptr;
    }
    unsigned index;
    return ReadOptional(table, "Point", index) && index < location.GetBasePointCount()
               ? location.GetBasePoint(index)
               : nullptr;
}

// An offset from a point over the ground: x and z are level, y goes up.
TVector<double> TurnToHorizon(const TVector<double>& offset, const TVector<double>& point) {
    const TVector<double> up = point * (1 / point.Length());
    TVector<double> x, side{0, 0, 1};
    if (up.y < 0.9999) {
        up.Cross(side, {0, 1, 0});
        TVector<double>::GetNormalized(side, side);
    }
    up.Cross(x, side);
    return x * offset.x + up * offset.y + side * offset.z;
}

void PlaceAtBasePoint(const N5cHandle& table, const dmLocation& location, Placement& place) {
    const dmLocation::BasePoint& base = *place.basePoint;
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
    point += point.LengthSquared() > 1 ? TurnToHorizon(offset, point) : offset;

    at = SphericalPosition::FromPoint(point);
    place.latitude = at.Latitude * DegreesPerRadian;
    place.longitude = at.Longitude * DegreesPerRadian;
    place.altitude = at.distance - location.GetRadius();
}

Placement ReadPlacement(const N5cHandle& table, const dmLocation& location, const N5String& name) {
    Placement place;
    const bool hasLatitude = ReadOptional(table, "Latitude", place.latitude);
    const bool hasLongitude = ReadOptional(table, "Longitude", place.longitude);
    double altitude;
    const bool hasAltitude = ReadOptional(table, "Altitude", altitude);
    if (!hasLatitude || !hasLongitude || !hasAltitude) {
        place.basePoint = FindBasePoint(table, location);
        if (place.basePoint)
            PlaceAtBasePoint(table, location, place);
        else
            Log("object '%s' has neither a place nor a base point of '%s'", name.CharPtr(),
                location.Name.CharPtr());
    }
    if (hasAltitude)
        place.altitude = altitude;
    return place;
}

// Rotations are given relative to the horizon, with z up.
N5mQuaternion TurnToHorizon(const N5mQuaternion& rotation, double latitude, double longitude) {
    const N5mVector up = SphericalPosition{latitude, longitude, 1}.ToPoint().ToFloat();
    N5mMatrix turned;
    N5mQuaternion orientation;
    return orientation.FromMatrix(rotation.ToMatrix(turned) * HorizonFrame(up)).NormalizeInPlace();
}

N5mQuaternion ReadOrientation(const N5cHandle& table, double latitude, double longitude) {
    N5mQuaternion orientation;
    if (ReadOptional(table, "Orientation", orientation))
        return orientation;
    N5mVector angles;
    ReadOptional(table, "Rotation", angles);
    orientation.SetEulerXYZ(angles * 0.017453292f).NormalizeInPlace();
    return TurnToHorizon(orientation, latitude, longitude);
}

} // namespace

std::unique_ptr<dmLocationObject> ReadLocationObject(dmWorld& world, const N5cHandle& table,
                                                     const dmLocation& location, const N5String& name) {
    N5String type;
    ReadOptional(table, "Type", type);
    std::unique_ptr<dmLocationObject> object = dmLocationObject::CreateByKind(ObjectKindOf(type));
    if (!object)
        object = std::make_unique<dmLocationObject>();

    object->Name = name;
    object->Brand = name;
    ReadOptional(table, "Brand", object->Brand);
    ReadOptional(table, "Text", object->Text);
    double selected = 0;
    if (ReadOptional(table, "Selected", selected) && selected != 0)
        object->SetSelected();
    if (ReadOptional(table, "SelectedBold", selected) && selected != 0)
        object->SetSelectedBold();

    const Placement place = ReadPlacement(table, location, name);
    object->basePoint = place.basePoint;
    ReadOptional(table, "Model", object->Model);
    ReadRequired(table, "OnGround", object->OnGround);
    object->Latitude = place.latitude * RadiansPerDegree;
    object->Longitude = place.longitude * RadiansPerDegree;
    object->Altitude = place.altitude;
    if (!object->OnGround)
        object->Altitude += location.GetRadius();
    object->Orientation = ReadOrientation(table, object->Latitude, object->Longitude);

    ReadOptional(table, "AsteroidIndex", object->AsteroidIndex);
    ReadOptional(table, "Shield", object->Shield);
    // The gates of the world stay as they are; those that missions make are saved.
    object->NeedSave = object->kind != ObjectKind::Gate;
    ReadOptional(table, "NeedSave", object->NeedSave);
    ReadOptional(table, "LoadDistance", object->LoadDistance);
    ReadOptional(table, "ShowInHud", object->ShowInHud);
    ReadOptional(table, "ShowHudType", object->ShowHudType);
    ReadOptional(table, "MapTextureName", object->MapTextureName);
    N5String side;
    ReadOptional(table, "Hostility", side);
    object->Hostility = SideOf(side);

    object->typeRecord = world.FindEquipment(object->Model);
    object->ApplyTypeRecord();
    ReadObjectParameters(world, table, location, *object);
    return object;
}
