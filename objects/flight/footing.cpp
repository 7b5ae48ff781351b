#include "objects/flight/footing.h"

#include "objects/flight/dynamic_ship.h"
#include "objects/physics/body_frame.h"

#include <limits>
#include <vector>

namespace {

// A place of the ship and what is below it, in the ship's own frame.
struct Footing {
    N5mVector point, ground;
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
            footings.push_back(
                {point, ToBody(ship.GetOrientation(), (hit.point - ship.GetPosition()).ToFloat())});
    }
    return footings;
}

N5mVector GetNormalUp(const N5mVector& a, const N5mVector& b, const N5mVector& c) {
    const N5mVector normal = WithLength(Cross(b - a, c - a), 1);
    return normal.y < 0 ? -normal : normal;
}

} // namespace

bool FindTiltOnGround(DynamicShip& ship, N5mVector& tilt) {
    const std::vector<Footing> footings = FindFootings(ship);
    float lowest = std::numeric_limits<float>::infinity();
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
                if (height >= lowest)
                    continue;
                lowest = height;
                tilt = Cross(GetNormalUp(a->ground, b->ground, c->ground),
                             GetNormalUp(a->point, b->point, c->point));
            }
    return std::isfinite(lowest);
}
