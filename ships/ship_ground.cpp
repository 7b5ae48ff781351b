#include "engine/render/node.h"
#include "engine/script/vm.h"
#include "objects/artificial_object.h"
#include "objects/asteroid_surfaces.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/object_reference.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/model_tests.h"
#include "objects/physics/sphere_tests.h"
#include "objects/physics/turning_ground.h"
#include "ships/ship_events.h"
#include "ships/ship_parts.h"
#include "stations/station_kinds.h"
#include "world/ship.h"

#include <cmath>
#include <utility>

// Where a ship stands, and how others meet it.

// ---- Up

static const AsteroidSurfaces* GetAsteroids(const GameScene& game) {
    return game.starSystem ? game.starSystem->GetAsteroids() : nullptr;
}

N5mVector Ship::GetLocalUp() const {
    return GetAsteroids(game) ? N5mVector{0, 0, 1} : ComputerizedShip::GetLocalUp();
}

N5mVector Ship::GetWayUp() const {
    Collidable* ground = nullptr;
    if (GetAsteroids(game))
        game.starSystem->SurfaceDistance(GetPosition(), &ground);
    auto* const turning = dynamic_cast<TurningGround*>(ground);
    TurningGround::Turn asteroid;
    if (!turning || !turning->FindTurn(GetPosition(), 0, asteroid))
        return GetLocalUp();
    const N5mVector away = (GetPosition() - asteroid.middle).ToFloat();
    return away.Length() > 0 ? WithLength(away, 1) : GetLocalUp();
}

float Ship::GetSinkingSpeed() const { return -GetVelocity().DotWith(GetWayUp()); }

// Of the slope around a place, as three points of it say. The trace finds the ground that lies below a place
// so far aside. Without ground there it is the way up.
template <class Trace>
static N5mVector GetSlopeNormal(const N5mVector& up, Trace trace) {
    constexpr float apart = 5; // metres
    const N5mVector across =
        WithLength(Cross(up, std::abs(up.x) < 0.9f ? N5mVector{1, 0, 0} : N5mVector{0, 1, 0}), apart);
    const N5mVector corners[] = {across, Cross(up, across), -across};
    TVector<double> ground[3];
    for (int i = 0; i < 3; ++i)
        if (!trace(Widen(corners[i]), ground[i]))
            return up;
    const N5mVector normal =
        WithLength(Cross((ground[1] - ground[0]).ToFloat(), (ground[2] - ground[0]).ToFloat()), 1);
    return normal.DotWith(up) < 0 ? -normal : normal;
}

namespace {

struct AsteroidBelow {
    Collidable* field = nullptr; // none: there is no asteroid
    N5mVector up{};              // away from its middle
    float height = 0;            // metres
};

constexpr double Above = 50; // metres: who stands beside a steep edge may be below it

// The one that a place is so near to, also in a ring.
AsteroidBelow FindAsteroidBelow(const TVector<double>& place, float near) {
    for (std::uint32_t i = 0; i < Collidable::CollidableArray.Count(); ++i) {
        Collidable* const field = Collidable::CollidableArray[i];
        auto* const turning = dynamic_cast<TurningGround*>(field);
        TurningGround::Turn asteroid;
        RayHit hit;
        if (!turning || !turning->FindTurn(place, 0, asteroid))
            continue;
        const N5mVector up = WithLength((place - asteroid.middle).ToFloat(), 1);
        if (!field->TestSegment(place + Widen(up) * Above, asteroid.middle, hit, AllCollisionKinds))
            continue;
        const auto height = static_cast<float>((hit.point - place).Length());
        if (height < near)
            return {field, up, height};
    }
    return {};
}

} // namespace

N5mVector Ship::GetUpVector() const {
    constexpr float near = 500; // metres above an asteroid
    if ((GetAsteroids(game) ? altitude : beltDistance) >= near)
        return GetLocalUp();
    const AsteroidBelow asteroid = FindAsteroidBelow(GetPosition(), near);
    if (!asteroid.field)
        return GetLocalUp();
    constexpr double step = 10; // metres: what lies deeper is beyond an edge
    const TVector<double> up = Widen(asteroid.up), start = GetPosition() + up * Above,
                          way = up * -(Above + 2 * asteroid.height + step);
    const auto trace = [&](const TVector<double>& aside, TVector<double>& ground) {
        RayHit hit;
        const bool isThere =
            asteroid.field->TestSegment(start + aside, start + aside + way, hit, AllCollisionKinds);
        ground = hit.point;
        return isThere;
    };
    const float far = asteroid.height / near;
    return GetSlopeNormal(asteroid.up, trace) * (1 - far) + asteroid.up * far;
}

// ---- On a planet or an asteroid

bool Ship::StandsOnGround() const {
    if (!HasCollidable() || !GetDescription() || !GetDescription()->location)
        return false;
    const auto* object = dynamic_cast<const LiveObject*>(GetCollidable());
    const auto* building = dynamic_cast<const ArtificialObject*>(object);
    return !object || (building && building->IsOnGround());
}

void Ship::LandAsSaved() {
    dmShip* const record = IsPlayer() ? nullptr : GetShipRecord();
    if (!record || !record->location || (!record->OnGround && record->StandsOn.IsEmpty()))
        return;
    const N5String floating = std::exchange(record->StandsOn, {});
    if (record->OnGround) {
        PlaceOnGround();
        return SetRecordOnGround(false);
    }
    const dmLocationObject* const site = record->location->FindObject(floating.View());
    auto* const below = site ? dynamic_cast<Collidable*>(FindObjectByDescription(*site)) : nullptr;
    if (!below)
        return;
    parts->gear.PutDown();
    SetCollidable(below); // it has no weight there that would press it on
}

static N5mVector FindSlope(TarnLocation& location, const TVector<double>& above, const TVector<double>& up) {
    constexpr float steepest = 0.6f; // as a cosine: what is steeper is the edge of a roof
    const N5mVector level = up.ToFloat();
    const N5mVector slope = GetSlopeNormal(level, [&](const TVector<double>& aside, TVector<double>& ground) {
        ground = above + aside - up * location.TraceObjects(above + aside, nullptr);
        return true;
    });
    return slope.DotWith(level) > steepest ? slope : level;
}

// As somebody stands on a slope who flew with this orientation: on his gear, and looking the same way as far
// as that is possible. Whoever stands nearly so already stays as he is.
static N5mQuaternion StandOn(const N5mVector& slope, const N5mQuaternion& orientation) {
    constexpr float steady = 0.9f, upright = 0.99f; // as cosines
    const N5mVector nose = ToWorld(orientation, {0, 0, 1}), back = ToWorld(orientation, {0, 1, 0});
    if (back.DotWith(slope) > steady)
        return orientation;
    const float rise = nose.DotWith(slope);
    const N5mVector way = std::abs(rise) < upright ? nose : back * -rise;
    const N5mVector ahead = WithLength(way - slope * way.DotWith(slope), 1);
    return N5mQuaternion().FromMatrix({Cross(slope, ahead), slope, ahead, {}}).NormalizeInPlace();
}

void Ship::PlaceOnGround() {
    const dmLocationObject* record = GetDescription();
    if (!record || !record->OnGround || !record->location || !game.starSystem)
        return;
    WaitForLoad(); // which gives it its feet
    // Asteroids turn by the world's time, which is saved, too: it is still where it stood.
    constexpr float beside = 50; // metres
    if (Collidable* const asteroids = FindAsteroidBelow(GetPosition(), beside).field) {
        parts->gear.PutDown();
        return SetCollidable(asteroids);
    }
    if (record->location->kind != LocationKind::Planet)
        return;
    parts->gear.PutDown();
    constexpr double highest = 10000; // metres: higher than any mountain
    TVector<double> up;
    TVector<double>::GetNormalized(up, GetPosition());
    TVector<double> start = up * (record->location->GetRadius() + highest);
    // It comes down onto whatever stands there. One that was saved may have had a roof over it, and begins
    // close above the place where it stood.
    constexpr double closeAbove = 1;
    if (record->Altitude > 0 && record->Altitude < highest) {
        start =
            start - up * (game.starSystem->SurfaceDistance(start, nullptr) - record->Altitude - closeAbove);
    } else {
        SetOrientation(StandOn(FindSlope(*game.starSystem, start, up), GetOrientation()));
    }
    // Its lowest point touches the ground, as when it has landed by itself: a saved game lifts nobody.
    constexpr double gap = 0.02, withoutPoints = 5; // metres
    const TArray<N5mVector>& points = GetCollisionPoints();
    Collidable* ground = nullptr;
    double fall = game.starSystem->TraceObjects(start, &ground) - (points.IsEmpty() ? withoutPoints : 0);
    for (const N5mVector& point : points) {
        Collidable* below = nullptr;
        const double distance =
            game.starSystem->TraceObjects(start + Widen(ToWorld(GetOrientation(), point)), &below);
        if (distance >= fall)
            continue;
        fall = distance;
        ground = below;
    }
    SetPosition(start - up * (fall - gap));
    parts->air.MeasureHeight();
    SetCollidable(ground);
}

// Nothing would ever push it out of a mountain.
void Ship::RiseFromGround() {
    const dmLocationObject* record = GetDescription();
    TarnLocation* const place = game.starSystem.get();
    if (record->OnGround || !place || place->GetDescription() != record->location)
        return;
    Collidable* ground = nullptr;
    if (place->SurfaceDistance(GetPosition(), &ground) < 0 && ground) {
        constexpr double above = 50; // metres
        const double distance = GetPosition().Length();
        // From the centre it comes up far away from the poles and their storms.
        const TVector<double> up = distance > 0 ? GetPosition() * (1 / distance) : TVector<double>{1, 0, 0},
                              level = up * (place->Radius() * 1000.0);
        SetPosition(level - up * (place->SurfaceDistance(level, nullptr) - above));
    }
    parts->air.MeasureHeight();
}

void Ship::OnCollidableChanged() {
    ComputerizedShip::OnCollidableChanged();
    if (!GetDescription() || isReplaced)
        return;
    Collidable* const ground = GetCollidable();
    if (!ground && IsPlayer())
        SetRecordOnGround(false); // or he would be put back there when he leaves a station
    if (auto* port = dynamic_cast<PortBase*>(ground))
        port->AssignParkingPlace(*this);
    const auto* exterior = dynamic_cast<const Exterior*>(ground);
    const bool isManual = exterior && exterior->IsLandingManual();
    const N5cHandle event = MakeShipEvent(!ground    ? "ShipTakeOff"
                                          : isManual ? "ShipLandedManual"
                                                     : "ShipLanded",
                                          *this);
    // Who lies on the hull of a station hasn't arrived there. Who docks isn't attached.
    if (exterior && !isManual)
        event.Member("hull").Set(MakeObjectValue(exterior->GetDescription()));
    else if (const auto* site = dynamic_cast<LiveObject*>(ground))
        AddSite(event, *this, *site);
    else if (const AsteroidSurfaces* field = ground ? GetAsteroids(game) : nullptr)
        TellAsteroid(*field, event);
    N5cVM::Instance()->PostEvent(event);
}

void Ship::TellAsteroid(const AsteroidSurfaces& field, const N5cHandle& event) const {
    double nearest = 0;
    field.ForEachAsteroid([&](int index, const AsteroidSurfaces::Asteroid& asteroid) {
        const double distance = (GetPosition() - asteroid.centre).LengthSquared();
        if (!event.HasMember("asteroid") || distance < nearest) {
            nearest = distance;
            event.Member("asteroid").Set(index);
        }
        return true;
    });
}

// ---- In the way of others. A model without volumes for hits is met at the sphere around it, and a ship that
// has no model yet at a small one.

bool Ship::TestSegment(const TVector<double>& from, const TVector<double>& end, RayHit& hit,
                       CollisionKinds kinds) {
    // As the ship saw the shot come while it flew itself.
    const TVector<double> start = from + Widen(GetVelocity() * hit.duration);
    N5tNode* const model = GetModelNode();
    if (!IsEnabled() || !(kinds & CollidesAsShip) || !IsLoaded())
        return false;
    if (!model) {
        if (!IntersectSegmentSphere(GetPosition(), GetDimensions().Length() / 7, start, end, hit.point,
                                    hit.normal))
            return false;
        hit.collidable = this;
        hit.surfaceVelocity = GetVelocity();
        return true;
    }
    if (!model->collidable)
        return ComputerizedShip::TestSegment(start, end, hit, kinds);
    const float radius = GetRadius(); // a long shot passes many that lie in the box around its way
    if (!IntersectSphereBox(GetPosition(), radius, start, end) ||
        !SegmentHitsSphere(GetPosition(), radius, start, end))
        return false;
    if (!IntersectModel(*this, *model, start, end, hit) || (end - start).DotWith(Widen(hit.normal)) > 0)
        return false;
    hit.collidable = this;
    hit.surfaceVelocity = GetVelocity();
    return true;
}

bool Ship::IsGuestOf(const LiveObject& host) const {
    const auto* const exterior = dynamic_cast<const Exterior*>(&host);
    return dynamic_cast<const LiveObject*>(GetCollidable()) == &host ||
           (exterior && parts->docking.IsWithin(*exterior));
}

// A wing flies close together; with the player it keeps half the usual distance.
float Ship::GetBerth(const LiveObject* steered) const {
    if (GetPhysicalGroup() == NoGroup)
        return 1;
    const auto* ship = dynamic_cast<const Ship*>(steered);
    if (!ship || ship->GetPhysicalGroup() != GetPhysicalGroup())
        return 1;
    return IsPlayer() || ship->IsPlayer() ? 0.5f : 0;
}

MultitargetObject::TargetPoint Ship::GetTargetPoint(int) const { return {GetPosition(), GetRadius()}; }
