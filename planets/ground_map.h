#pragma once

#include "planets/spherical.h"

#include <cstdint>
#include <string>
#include <vector>

// How high the ground of a planet is, everywhere, from the pictures in its folder.
class GroundMap {
public:
    explicit GroundMap(const std::string& folder);

    double HeightAt(const SphericalAngles& place) const; // metres above the sea; below 0 under it
    float CoverAt(const SphericalAngles& place) const;   // what grows there: 0 or 1, and in between on edges
    float DetailAt(const SphericalAngles& place) const;  // 0 to 1, from one metre to the next
    double GetHighest() const { return highest; }

private:
    struct Channel {
        int size = 0;
        std::vector<std::uint8_t> values; // the first row is the south pole

        std::uint8_t At(int row, int column) const;
        double Sample(double v, double u) const; // 0 to 1
    };
    struct MapPlace { // v from the south pole to the north, u along half the globe: 0 to 1
        double v, u;
    };
    static MapPlace ToMap(const SphericalAngles& place);
    float SampleDetail(const MapPlace& place) const;

    double amplitude, waterLevel; // metres
    Channel heights, rises, cover, grain;
    double highest = 0;
};
