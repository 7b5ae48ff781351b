#pragma once

#include "engine/core/vector.h"
#include "planets/special_areas.h"
#include "platform/types.h"

#include <cstdint>
#include <string>
#include <vector>

// How high the ground of a planet is, everywhere, from the pictures in its folder: a map of half the globe,
// which the other half repeats, and a picture of bumps that is repeated finer and finer. The picture from
// space draws its coasts with the same two, so they stay where they are when the camera comes down.
class GroundMap {
public:
    enum Kind { Ground, Clouds }; // the latter need no map, and go up and down round their middle
    // The radius in metres. The number stands for the land of a planet that has no map.
    GroundMap(const std::string& folder, double radius, Kind kind = Ground, int number = 0);

    struct Place {
        double u, v;   // 0 to 1: once round half the globe, and from the south pole to the north
        double around; // -1 to 1: all round it
    };
    static Place PlaceOf(const TVector<double>& direction);

    // Metres above the sea, below 0 under it. What is finer than a distance in metres is smoothed.
    double HeightAt(const Place& place, double finest = 0) const;
    double ForestAt(const Place& place) const; // how dense it may be, 0 to 1
    double GetHighest() const { return highest; }
    bool HasBumps() const { return bumps[0].size > 0; }
    double GetMiddle() const; // of ground without a sea; otherwise 0
    const SpecialAreas& GetSpecialAreas() const { return areas; }

private:
    struct Picture {
        int size = 0;
        std::vector<float> values; // the first row is the lowest

        float At(int x, int y) const {
            const auto wrap = [this](int i) { return static_cast<std::size_t>((i % size + size) % size); };
            return values[wrap(y) * static_cast<std::size_t>(size) + wrap(x)];
        }
        double Sample(double u, double v) const; // smooth, without creases
        Picture Halved() const;
    };

    double OwnHeightAt(const Place& place, double finest) const; // as if it had no special areas
    SpecialAreas::Shape AreaAt(const Place& place) const;

    // The bumps of a layer that is repeated so often, from 0 to 1. The nearest level to the wanted fineness
    // is taken.
    double Bump(const Place& place, double repeats, double finest) const;

    const Kind kind;
    const double halfRound; // metres, along the equator
    double amplitude;       // metres
    double shore;           // the sea's height on the map
    bool dry;               // no sea: all of the map is land
    Picture map, forests;
    std::vector<Picture> bumps; // each half as large as the one before
    double highest = 0;
    const SpecialAreas areas;
};
