/*
 * Turns points of a location from vectors or script tables into an AdvPoint and back. A point over
 * a surface keeps a direction on the map and an altitude; GetWorldPosition() works out its vector
 * from the present turn of the ground and the height below it. FromReference() goes the opposite
 * way, so the two must turn by opposite signs and use the same zero height. A point that counts
 * from the centre is held by its position.
 */
#include "ai/adv_point.h"

#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "objects/location.h"
#include "world/location.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char* ReferenceNames[] = {"sea", "center", "landscape"};
constexpr double Degree = M_PI / 180;

// Points over a surface move with it.
N5mVector TurnDirection(const N5mVector& direction, const TarnLocation* location, double way) {
    const dmLocation* const description = location ? location->GetDescription() : nullptr;
    N5mMatrix turn;
    N5mVector turned;
    // Without a location or a description the angle is 0 and the direction stays as it is.
    turn.RotationY(description ? way * description->GetGroundTurn() : 0);
    return direction.TransformDirection(turned, turn);
}

// How far the surface from which altitudes count is from the centre.
double GetZeroHeight(const AdvPoint& point, const N5mVector& direction, TarnLocation& location) {
    const double radius = location.Radius() * 1000.0;
    if (point.reference == AdvPoint::Sea)
        return radius;
    constexpr double above = 10000; // metres: higher than any mountain
    // Measures down from a point above the ground: if the surface is 9200 metres below it, the
    // zero height is the radius plus 800.
    const TVector<double> sky = Widen(direction) * (radius + above);
    return radius + above - location.SurfaceDistance(sky, nullptr);
}

} // namespace

// Only the position is filled in. Save() therefore writes the vector for such a point, not the
// direction and altitude.
AdvPoint AdvPoint::FromVector(const TVector<double>& position) {
    AdvPoint point;
    point.position = position;
    return point;
}

AdvPoint AdvPoint::FromReference(const TVector<double>& position, std::string_view reference,
                                 TarnLocation* location) {
    AdvPoint point = FromVector(position);
    // An unknown name means Center here, but Sea in ReadFromScript().
    point.reference = reference == "landscape" ? Landscape : reference == "sea" ? Sea : Center;
    TVector<double> normal;
    const N5mVector up = TVector<double>::GetNormalized(normal, position).ToFloat();
    const bool countsFromCentre = point.reference == Center || !location;
    point.direction = point.reference == Center ? up : TurnDirection(up, location, -1);
    // Without a location there is no surface to measure, so the altitude is the whole distance
    // from the centre.
    point.altitude = position.Length() - (countsFromCentre ? 0 : GetZeroHeight(point, up, *location));
    return point;
}

AdvPoint AdvPoint::ReadFromScript(const N5cHandle& value) {
    if (const N5cVector* vector = GetScriptVector(value))
        return FromVector(vector->vector);
    const auto number = [&](const char* key, double usual) {
        return value.HasMember(key) ? value.Member(key).GetNumber() : usual;
    };
    const double latitude = number("lat", 0) * Degree, longitude = number("long", 0) * Degree;
    AdvPoint point;
    // The y axis goes through the poles: latitude 90 gives (0, 1, 0), latitude 0 with longitude 90
    // gives (0, 0, 1).
    point.direction = TVector<double>{std::cos(latitude) * std::cos(longitude), std::sin(latitude),
                                      std::cos(latitude) * std::sin(longitude)}
                          .ToFloat();
    point.altitude = number("alt", 1500);
    const N5String name = value.HasMember("ref") ? value.Member("ref").GetString() : N5String();
    point.reference = name == "landscape" ? Landscape : name == "center" ? Center : Sea;
    // Over a surface the position has to wait for GetWorldPosition(), as no location is known
    // here.
    if (point.reference == Center)
        point.position = Widen(point.direction) * point.altitude;
    return point;
}

N5cHandle AdvPoint::WriteToScript() const {
    const double longitude = std::atan2(direction.z, direction.x) / Degree;
    const N5cHandle table = N5cHandle::New<N5cTable>();
    // Rounding can leave y a little above 1, where asin() would give no number.
    table.Member("lat").Set(std::asin(std::clamp<double>(direction.y, -1, 1)) / Degree);
    // atan2() gives -180 to 180, scripts get 0 to 360: -90 is written as 270.
    table.Member("long").Set(longitude < 0 ? longitude + 360 : longitude);
    table.Member("alt").Set(altitude);
    table.Member("ref").Set(ReferenceNames[reference]);
    return table;
}

N5cHandle AdvPoint::Save() const {
    return reference == Center ? N5cHandle::New<N5cVector>(position) : WriteToScript();
}

const TVector<double>& AdvPoint::GetWorldPosition(TarnLocation* location) {
    if (reference != Center && location) {
        const N5mVector up = TurnDirection(direction, location, 1);
        // The result is kept in the point, so the reference that is returned changes with the next
        // call.
        position = Widen(up) * (GetZeroHeight(*this, up, *location) + altitude);
    }
    return position;
}
