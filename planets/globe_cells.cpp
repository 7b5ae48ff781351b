/*
 * Divides a globe into rings of equal height and each ring into whole columns, so that a place
 * always finds the same cell. Find and FindRound turn places into cells, WayTo turns cells back
 * into directions, and SeedOf gives a cell its number for scattering. All of them rest on
 * CountColumns, so a change there moves the cells everywhere.
 */
#include "planets/globe_cells.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// The remainder of a negative column is negative: of 12 columns, -1 stays -1 and becomes 11 only
// by the addition.
static int Wrap(int column, int columns) { return (column % columns + columns) % columns; }

GlobeCells::GlobeCells(double size, double radius)
    : size(size)
    , radius(radius)
    , rings(static_cast<int>(std::numbers::pi * radius / size) + 1) {}

double GlobeCells::GetLength(int ring) const {
    return 2 * std::numbers::pi * radius * std::sin((ring + 0.5) * size / radius);
}

// Rounded down, so cells are rather too wide than too narrow: a length of 628 at a size of 10
// gives 62 columns of 10.13. At least one is left at the poles, as others divide by this.
int GlobeCells::CountColumns(int ring) const { return std::max(static_cast<int>(GetLength(ring) / size), 1); }

double GlobeCells::GetWidth(int ring) const { return GetLength(ring) / CountColumns(ring); }

TVector<double> GlobeCells::WayTo(const Cell& cell, double toNorth, double toEast) const {
    const double latitude = (cell.first + toNorth) * size / radius - std::numbers::pi / 2,
                 longitude = (cell.second + toEast) / CountColumns(cell.first) * 2 * std::numbers::pi;
    return {std::cos(latitude) * std::cos(longitude), std::sin(latitude),
            std::cos(latitude) * std::sin(longitude)};
}

// Below 0 on the far side.
int GlobeCells::FindColumn(int ring, const TVector<double>& place) const {
    // Rounding down, not towards 0, keeps the columns on both sides of longitude 0 apart: -0.5
    // belongs to -1. Callers have to wrap the result.
    return static_cast<int>(
        std::floor(std::atan2(place.z, place.x) / 2 / std::numbers::pi * CountColumns(ring)));
}

GlobeCells::Cell GlobeCells::Find(const TVector<double>& place) const {
    // Rounding may bring the quotient just above 1, for which asin has no answer. The place may
    // have any length but 0.
    const double latitude = std::asin(std::clamp(place.y / place.Length(), -1.0, 1.0));
    const int ring = static_cast<int>((latitude + std::numbers::pi / 2) * radius / size);
    return {ring, Wrap(FindColumn(ring, place), CountColumns(ring))};
}

std::vector<GlobeCells::Cell> GlobeCells::FindRound(const TVector<double>& place, int reach) const {
    const TVector<double> towards = place * (1 / place.Length());
    const double farthest = reach * size / radius, round = std::hypot(towards.x, towards.z);
    const int middle = Find(place).first;
    std::vector<std::pair<double, Cell>> found; // by their distance
    for (int ring = std::max(middle - reach, 0); ring <= std::min(middle + reach, rings - 1); ++ring) {
        // How far the circle reaches along the ring. Round a pole that is all of it.
        const double latitude = (ring + 0.5) * size / radius - std::numbers::pi / 2,
                     cosine = (std::cos(farthest) - std::sin(latitude) * towards.y) /
                              std::max(std::cos(latitude) * round, 1e-12),
                     part = std::acos(std::clamp(cosine, -1.0, 1.0)) / 2 / std::numbers::pi;
        // The part comes from the spherical law of cosines. One more column on each side makes up
        // for rounding down; the distance below sorts out those too far away.
        const int columns = CountColumns(ring), aside = static_cast<int>(part * columns) + 1,
                  first = FindColumn(ring, place) - aside;
        // No more than the whole ring, or cells would be found twice: with 5 columns and 3 aside,
        // 7 would be visited.
        for (int column = first; column < first + std::min(2 * aside + 1, columns); ++column) {
            const Cell cell{ring, Wrap(column, columns)};
            const double away = (WayTo(cell, 0.5, 0.5) - towards).Length();
            if (away <= farthest)
                found.emplace_back(away, cell);
        }
    }
    // Equal distances are ordered by ring and column, so the result doesn't depend on chance.
    std::ranges::sort(found);
    std::vector<Cell> cells;
    cells.reserve(found.size());
    for (const auto& [away, cell] : found)
        cells.push_back(cell);
    return cells;
}

std::uint32_t GlobeCells::SeedOf(const Cell& cell) {
    std::uint32_t seed = static_cast<std::uint32_t>(cell.second) * 0x9E3779B1u ^
                         static_cast<std::uint32_t>(cell.first) * 0x85EBCA77u;
    seed = (seed ^ seed >> 15) * 0x2C1B3C6Du;
    seed = (seed ^ seed >> 12) * 0x297A2D39u;
    return seed ^ seed >> 15;
}
