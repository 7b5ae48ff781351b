#include "objects/flight/footing.h"

#include "objects/flight/dynamic_ship.h"
#include "objects/physics/body_frame.h"

#include <limits>
#include <vector>

namespace {

// A place of the ship and what is below it, in the ship's own frame.
struct Footing {
    N5mVector point, ground;
    bool isBuilt = false; // not the ground itself
};

std::vector<Footing> FindFootings(DynamicShip& ship) {
    constexpr float above = 2, deep = 50; // metres
    std::vector<Footing> footings;
    for (const N5mVector& point : ship.GetCollisionPoints()) {
        const auto place = [&](float height) {
            return ship.GetPosition() +
                   Widen(ToWorld(ship.GetOrientation(), point + N5mVector{0, height, 0}));
        };
        RayHit hit;
        if (Collidable::RayCastAll(place(above), place(-deep), hit, &ship, AllCollisionKinds))
            footings.push_back({point,
                                ToBody(ship.GetOrientation(), (hit.point - ship.GetPosition()).ToFloat()),
                                dynamic_cast<LiveObject*>(hit.collidable) != nullptr});
    }
    return footings;
}

N5mVector GetNormalUp(const N5mVector& a, const N5mVector& b, const N5mVector& c) {
    const N5mVector normal = WithLength(Cross(b - a, c - a), 1);
    return normal.y < 0 ? -normal : normal;
}

// How far three points of the ship are from lying flat on the ground below. Slopes may be steep. But who
// stands as steeply on roofs, or with one foot on the ground and one on a beam, only leans there, and has to
// turn upright to slide off.
N5mVector FindTurn(const DynamicShip& ship, const N5mVector& points, const N5mVector& ground, int built) {
    const float steepest = built == 3 ? 0.75f : 0.95f; // as a cosine
    const N5mVector up = ToBody(ship.GetOrientation(), ship.DynamicShip::GetLocalUp());
    const bool leans = built > 0 && ship.HasWeight() && ground.DotWith(up) < steepest;
    return leans ? Cross(up, {0, 1, 0}) : Cross(ground, points);
}

// From the ship's middle down to something built on which it may lie, far below none.
float FindFallOfMiddle(DynamicShip& ship) {
    constexpr float near = 3, steepest = 0.5f; // metres, and a cosine: not beside a wall
    const TVector<double> start = ship.GetPosition();
    const N5mVector below = ToWorld(ship.GetOrientation(), {0, -near, 0});
    RayHit hit;
    if (ship.HasWeight() &&
        Collidable::RayCastAll(start, start + Widen(below), hit, &ship, AllCollisionKinds) &&
        dynamic_cast<LiveObject*>(hit.collidable) && -hit.normal.DotWith(below) > steepest * near)
        return static_cast<float>((hit.point - start).Length());
    return std::numeric_limits<float>::infinity();
}

// How far its middle falls until its feet end that.
float FindFallOfFeet(DynamicShip& ship, const std::vector<Footing>& footings, N5mVector& tilt) {
    constexpr float flatter = 0.2f; // metres: of those that end it at once, the flattest count
    constexpr float none = std::numeric_limits<float>::infinity();
    float lowest = none, first = none;
    for (auto a = footings.begin(); a != footings.end(); ++a)
        for (auto b = a + 1; b != footings.end(); ++b)
            for (auto c = b + 1; c != footings.end(); ++c) {
                const auto area = [](const N5mVector& one, const N5mVector& other) {
                    return one.x * other.z - one.z * other.x;
                };
                const float ofA = area(b->point, c->point), ofB = area(c->point, a->point),
                            ofC = area(a->point, b->point), all = ofA + ofB + ofC;
                if (all == 0 || ofA / all < 0 || ofB / all < 0 || ofC / all < 0)
                    continue;
                const auto fall = [](const Footing& at) { return at.point.y - at.ground.y; };
                const float height = (ofA * fall(*a) + ofB * fall(*b) + ofC * fall(*c)) / all;
                if (height >= first)
                    continue;
                const N5mVector turn = FindTurn(ship, GetNormalUp(a->point, b->point, c->point),
                                                GetNormalUp(a->ground, b->ground, c->ground),
                                                a->isBuilt + b->isBuilt + c->isBuilt);
                if (height + flatter * turn.Length() >= first)
                    continue;
                first = height + flatter * turn.Length();
                lowest = height;
                tilt = turn;
            }
    return lowest;
}

} // namespace

bool FindTiltOnGround(DynamicShip& ship, N5mVector& tilt) {
    const float fall = FindFallOfFeet(ship, FindFootings(ship), tilt), fallOfMiddle = FindFallOfMiddle(ship);
    if (fallOfMiddle < fall)
        tilt = Cross(ToBody(ship.GetOrientation(), ship.DynamicShip::GetLocalUp()), {0, 1, 0});
    return std::isfinite(std::min(fall, fallOfMiddle));
}

bool LiesOnTop(DynamicShip& ship, bool hasSettled) {
    const float fallOfMiddle = FindFallOfMiddle(ship);
    N5mVector tilt;
    return std::isfinite(fallOfMiddle) &&
           (hasSettled || fallOfMiddle < FindFallOfFeet(ship, FindFootings(ship), tilt));
}
