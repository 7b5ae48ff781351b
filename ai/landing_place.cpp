/*
 * Finds a spot where a ship can set down on or beside an object by casting rays along the local
 * vertical. A Search fixes three perpendicular axes at the object once; its two searches then try
 * places given as metres along side and ahead. Both rely on IsFree, which compares the height in
 * the middle with those on two rings around it. The object itself is tried first, the ground
 * around it only if that yields nothing, and the result is empty if both fail.
 */
#include "ai/landing_place.h"

#include "objects/artificial_object.h"
#include "objects/asteroid_surfaces.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "ships/ship.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Points away from the centre of the asteroid on which the target is placed, else away from the
// origin of the location.
N5mVector GetUpAt(const Ship& ship, const LiveObject& target) {
    const auto* const placed = dynamic_cast<const ArtificialObject*>(&target);
    const TarnLocation* const location = ship.game.starSystem.get();
    const AsteroidSurfaces* const field = location ? location->GetAsteroids() : nullptr;
    AsteroidSurfaces::Asteroid rock;
    const bool isOnRock = placed && field && field->FindAsteroid(placed->GetAsteroidIndex(), rock);
    return WithLength((target.GetPosition() - (isOnRock ? rock.centre : TVector<double>())).ToFloat(), 1);
}

namespace {

constexpr float Reach = 200; // metres above and below the object

class Search {
public:
    // The helper axis changes from y to z once up lies within about 26 degrees of y: the cross
    // product of nearly parallel vectors would have hardly any length to scale.
    Search(Ship& ship, const LiveObject& target)
        : ship(ship)
        , target(target)
        , up(GetUpAt(ship, target))
        , side(WithLength(Cross(up, std::abs(up.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1}), 1))
        , ahead(Cross(side, up)) {}

    // The middle of all places on it that are even.
    std::optional<LandingPlace> FindPad() const {
        // At most 26 by 26 places, and up to 17 rays for each.
        constexpr float step = 12, farthest = 150;
        const float end = std::min(target.GetRadius(), farthest);
        float x = 0, y = 0, count = 0;
        for (float across = -end; across <= end; across += step)
            for (float along = -end; along <= end; along += step)
                if (IsFree(across, along, true)) {
                    x += across;
                    y += along;
                    ++count;
                }
        // Tested again because the mean of separate even patches can fall between them: two alike
        // at -60 and 60 give 0. The count comes first, else this would divide by zero.
        if (count == 0 || !IsFree(x / count, y / count, true))
            return std::nullopt;
        return MakePlace(x / count, y / count);
    }

    // A spiral, farther and farther away.
    std::optional<LandingPlace> FindGround() const {
        // Each step goes 6.25 m outward and an eighth of a turn round, so a full turn adds 50 m;
        // the last place tried is 297.5 m away.
        constexpr float nearest = 60, farthest = 300, step = 6.25f, turn = std::numbers::pi_v<float> / 4;
        float angle = 0;
        for (float away = nearest; away < farthest; away += step, angle += turn)
            if (const float x = std::sin(angle) * away, y = std::cos(angle) * away; IsFree(x, y, false))
                return MakePlace(x, y);
        return std::nullopt;
    }

private:
    // Metres above the object; nothing where something else lies below, or nothing at all.
    std::optional<float> FindHeight(float x, float y, bool onTarget) const {
        const TVector<double> place = target.GetPosition() + Widen(side * x + ahead * y);
        RayHit hit;
        if (!Collidable::RayCastAll(place + Widen(up * Reach), place - Widen(up * Reach), hit, &ship,
                                    AllCollisionKinds))
            return std::nullopt;
        const auto* const met = dynamic_cast<const LiveObject*>(hit.collidable);
        // Anything hit that is no LiveObject becomes null, which is what the search on the ground
        // wants. Another object in the way rules the place out for both searches.
        if (met != (onTarget ? &target : nullptr))
            return std::nullopt;
        return (hit.point - place).ToFloat().DotWith(up);
    }

    // Even and with nothing on it, as far as the wings reach and a little farther.
    bool IsFree(float x, float y, bool onTarget) const {
        constexpr float margin = 5, steepest = 0.3f;
        constexpr int directions = 8;
        const std::optional<float> middle = FindHeight(x, y, onTarget);
        if (!middle)
            return false;
        const float edge = ship.GetRadius() + margin;
        for (const float away : {edge, edge / 2})
            for (int i = 0; i < directions; ++i) {
                const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / directions;
                const std::optional<float> height =
                    FindHeight(x + std::sin(angle) * away, y + std::cos(angle) * away, onTarget);
                // The tolerance grows with the distance: for an edge of 25 m it is 7.5 m on the
                // outer ring and 3.75 m on the inner one.
                if (!height || std::abs(*height - *middle) > steepest * away)
                    return false;
            }
        return true;
    }

    LandingPlace MakePlace(float x, float y) const {
        // Ground counts before the object. The argument of value_or is worked out in any case, so
        // both rays are cast.
        const float height = FindHeight(x, y, false).value_or(FindHeight(x, y, true).value_or(0));
        return {target.GetPosition() + Widen(side * x + ahead * y + up * height), up};
    }

    Ship& ship;
    const LiveObject& target;
    // Initialised in this order: side is made from up, and ahead from both.
    const N5mVector up, side, ahead;
};

} // namespace

std::optional<LandingPlace> FindLandingPlace(Ship& ship, const LiveObject& target) {
    const Search search(ship, target);
    const std::optional<LandingPlace> pad = search.FindPad();
    return pad ? pad : search.FindGround();
}
