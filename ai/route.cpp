#include "ai/route.h"

#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/storms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double InSpace = 10'000, InAir = 15'000,
                 Near = 4000; // metres above, below and from the top of the air

TVector<double> AtHeight(const TVector<double>& position, double height) {
    TVector<double> direction;
    return TVector<double>::GetNormalized(direction, position) * height;
}

} // namespace

N5mVector PassBy(const N5mVector& obstacle, const N5mVector& heading, float angle,
                 const N5mVector& otherwise) {
    const auto beside = [&](const N5mVector& side) { return side - obstacle * side.DotWith(obstacle); };
    constexpr float none = 0.001f; // it lies straight ahead
    const N5mVector side = beside(heading).Length() > none ? beside(heading) : beside(otherwise);
    return obstacle * std::cos(angle) + WithLength(side, std::sin(angle));
}

Route::Route(const TarnLocation* place, const TVector<double>& from, const TVector<double>& to,
             const Traveller& traveller)
    : place(place)
    , from(from)
    , to(to)
    , traveller(traveller) {
    if (!place)
        return;
    top = (place->Radius() + place->AvoidanceMargin()) * 1000.0;
    isBrakedByAir = place->SpaceFactor(AtHeight(to, place->Radius() * 1000.0)) < 1;
    isFarThroughAir = isBrakedByAir && to.Length() < top + InSpace &&
                      (AtHeight(to, from.Length()) - from).Length() > traveller.farthest;
}

Route::Waypoint Route::FindNext() const {
    const bool leadsUp = LeadsUp(), isGoal = !leadsUp && !LeadsOver();
    const TVector<double> next = isGoal ? to : AtHeight(leadsUp ? from : to, top);
    return {next, HeadFor(next), isGoal};
}

// Straight out of the air. To what hangs just above it he has to brake on the way.
bool Route::LeadsUp() const {
    const bool isNear = to.Length() > top && (to - from).Length() < traveller.braking;
    return from.Length() < top - InAir && (to.Length() > top + InSpace || isFarThroughAir) && !isNear;
}

// To the air above the goal, which brakes him on the way down. The less there is of it, the sooner he has to
// do that by himself.
bool Route::LeadsOver() const {
    constexpr double steep = 0.5; // metres aside for each one down, from where the straight way is as good
    const double height = from.Length(), depth = top - to.Length();
    if (!isBrakedByAir || height < top - InAir || (depth <= InAir && !isFarThroughAir))
        return false;
    const double aside = (AtHeight(to, height) - from).Length();
    return (height > top + Near || aside > steep * (height - to.Length())) &&
           (AtHeight(to, top) - from).Length() > traveller.braking - depth;
}

// Along the horizon, and the more steeply up, the deeper he is already. To a place that lies in it the last
// part of the way leads down.
N5mVector Route::HeadFor(const TVector<double>& next) const {
    constexpr double above = 0.05, deep = 10'000, touching = 100; // radians, and metres
    const TVector<double> way = next - from;
    const N5mVector straight = WithLength(way.ToFloat(), 1);
    const double lowest = place ? FindLowest(next) : 0, height = from.Length(), room = height - lowest,
                 distance = way.Length();
    if (lowest <= 0 || room >= distance)
        return straight;
    const double last = std::min(0.05 * lowest, 200'000.0),
                 nearest = std::clamp(-from.DotWith(Widen(straight)), 0.0, std::max(distance - last, 0.0));
    if (room >= 0 && (from + Widen(straight) * nearest).Length() > lowest - touching)
        return straight;
    const double horizon = std::asin(std::min(lowest / height, 1.0)),
                 up = std::clamp(-room / deep, 0.0, 1.0) * std::numbers::pi / 2;
    const auto angle = static_cast<float>(std::min(horizon + above + up, std::numbers::pi));
    const N5mVector down = WithLength(from.ToFloat(), -1);
    if (straight.DotWith(down) <= std::cos(angle)) // it leads up more steeply
        return straight;
    return PassBy(down, straight, angle, traveller.nose);
}

// From the centre: what the way must not lead below, however near the next place is. Over a large planet the
// straight one leads through its clouds. A giant's crush ships, so one comes from above to a place in its
// air, too. 0 where the straight way is good.
double Route::FindLowest(const TVector<double>& next) const {
    constexpr double near = 0.05, far = 200'000; // radians at the centre, and metres
    constexpr double beside = 1, margin = 10;    // degree, and kilometres
    if (traveller.fearsStorms && HasStormsBelow(*place, from, beside) &&
        !HasStormsBelow(*place, next, beside))
        return (place->Radius() + StormHeight + margin) * 1000; // unless he wants into them
    if (next.DotWith(from) < std::cos(near) * next.Length() * from.Length())
        return top;
    if (place->AvoidanceMargin() <= 0 || (isBrakedByAir && next.Length() <= top + Near))
        return 0;
    if ((next - from).Length() > far) // through air it would take minutes
        return top;
    return next.DotWith(from) >= from.LengthSquared() ? 0 : std::min(next.Length(), top);
}

bool Route::IsAboveAir() const {
    const TVector<double> way = to - from;
    const double lowest = std::clamp(-from.DotWith(way) / way.LengthSquared(), 0.0, 1.0);
    return from.Length() < top || (from + way * lowest).Length() >= top;
}
