/*
 * Answers how high a position is over a planet's land or sea, and where a segment first meets
 * them. Nearly all goes through GetHeightOver, which turns the position back to the map's axes,
 * looks up the height there and raises it to a level if it is lower. TestSegment walks along the
 * segment with it and GetNormal takes slopes from it. SetTurn has to come before the questions, as
 * they use the turn last set.
 */
#include "planets/ground.h"

#include "engine/core/spherical.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Heights count from the sea's radius. With the lowest level of all, the maximum in GetHeightOver
// leaves the bed of the sea as it is.
static constexpr double Sea = 0, NoSea = -std::numeric_limits<double>::infinity();

PlanetGround::PlanetGround(const std::string& folder, double radius, int number, GroundMap::Kind kind)
    : map(folder, radius, kind, number)
    , radius(radius) {}

double PlanetGround::GetAltitude(const TVector<double>& position) const {
    return GetHeightOver(position, Sea);
}

bool PlanetGround::IsSea(const TVector<double>& position) const {
    return map.HeightAt(GroundMap::PlaceOf(ToGround(position))) < Sea;
}

// With 500 metres over the radius and a bed at -300, the result is 500 over the sea but 800
// without it.
double PlanetGround::GetHeightOver(const TVector<double>& position, double level) const {
    return position.Length() - radius - std::max(map.HeightAt(GroundMap::PlaceOf(ToGround(position))), level);
}

TVector<double> PlanetGround::ToGround(const TVector<double>& position) const {
    return turn == 0 ? position : TurnWithGlobe(position, -turn);
}

TVector<double> PlanetGround::FromGround(const TVector<double>& place) const {
    return TurnWithGlobe(place, turn);
}

// Takes the direction as it is, without ToGround, so one from the turned globe has to be turned
// back first.
TVector<double> PlanetGround::OnGround(const TVector<double>& direction) const {
    return direction * (radius + std::max(map.HeightAt(GroundMap::PlaceOf(direction)), 0.0));
}

bool PlanetGround::GetBounds(TVector<double>& centre, double& boundingRadius) const {
    centre = {};
    boundingRadius = radius + map.GetHighest();
    return true;
}

N5mVector PlanetGround::GetNormal(const TVector<double>& position, double level, double step) const {
    const TVector<double> up = position * (1 / position.Length());
    // The helper axis changes within about 8 degrees of the poles, where a cross product with Y
    // would almost vanish.
    TVector<double> east, north;
    (std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0}).Cross(east, up).Normalize();
    up.Cross(north, east);
    // Height over the ground shrinks where the ground rises, so the slope is negative uphill and
    // tilts the normal downhill, as it should be.
    const auto slope = [&](const TVector<double>& way) {
        return (GetHeightOver(position + way * step, level) - GetHeightOver(position - way * step, level)) /
               (2 * step);
    };
    TVector<double> normal = up + east * slope(east) + north * slope(north);
    return normal.Normalize().ToFloat();
}

bool PlanetGround::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                               CollisionKinds kinds) {
    // Water alone isn't enough: it only raises the level for those who ask for the ground, too.
    if (!(kinds & CollidesAsGround))
        return false;
    const double level = kinds & CollidesAsWater ? Sea : NoSea;
    const auto heightAt = [&](const TVector<double>& place) { return GetHeightOver(place, level); };
    const TVector<double> way = end - start;
    const double length = way.Length(), highest = radius + map.GetHighest();
    // The part of the way that is low enough.
    double from = 0, to = 1;
    if (length > 0) {
        // Where the line comes nearest to the centre, as a part of the way; it may lie before the
        // start or beyond the end. If even that is above the highest land, nothing can be hit.
        const double middle = -start.DotWith(way) / (length * length);
        const double apart = (start + way * middle).LengthSquared();
        if (apart > highest * highest)
            return false;
        const double reach = std::sqrt(highest * highest - apart) / length;
        from = std::max(middle - reach, 0.0);
        to = std::min(middle + reach, 1.0);
    }
    // The low part may lie wholly outside the segment: a middle of -0.5 with a reach of 0.3 gives
    // 0 to -0.2. A way that begins under the ground hits nothing, so one can get out.
    if (from > to || heightAt(start + way * from) < 0)
        return false;
    // Hills are met where the way first comes below them.
    constexpr double stride = 40; // metres
    // 1000 metres take 25 steps. Beyond 20480 metres the limit makes the strides longer instead of
    // adding more.
    const int steps = static_cast<int>(std::clamp(std::ceil((to - from) * length / stride), 1.0, 512.0));
    double above = from;
    for (int i = 1; i <= steps; ++i) {
        double below = from + (to - from) * i / steps;
        if (heightAt(start + way * below) >= 0) {
            above = below;
            continue;
        }
        // Halving keeps one end over the ground and one below it. From 40 metres, 24 times leave a
        // few thousandths of a millimetre.
        for (int halving = 0; halving < 24; ++halving) {
            const double middle = (above + below) / 2;
            (heightAt(start + way * middle) < 0 ? below : above) = middle;
        }
        // The upper end is taken, as its height was found to be at least 0, so the point isn't
        // under the ground.
        hit.point = start + way * above;
        // At an edge the slopes on both sides together may lead into the ground.
        constexpr double slope = 4, edge = 0.05; // metres
        hit.normal = GetNormal(hit.point, level, slope);
        if (hit.normal.DotWith(way.ToFloat()) >= 0)
            hit.normal = GetNormal(hit.point, level, edge);
        hit.surfaceVelocity = {};
        hit.collidable = this;
        return true;
    }
    return false;
}
