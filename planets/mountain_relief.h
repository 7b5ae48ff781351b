#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

// How high the mountains of a moon are. One picture of craters is repeated on its land in three sizes, in the
// same shape; the folder's "planet.ini" gives the smallest ones (see MountainSurface).
struct MountainRelief {
    MountainRelief(const std::string& folder, double halfRound); // metres along the equator

    double width, amplitude; // metres
    struct Layer {
        double repeats; // on half a round
        double height;  // metres from its lowest place to its highest
        double border;  // see Place: a sine of the latitude
    };
    std::array<Layer, 3> layers; // the largest first

    double GetHeight() const { return layers[0].height + layers[1].height + layers[2].height; }

    // Towards the poles a map is stretched. There the picture lies as it is seen from above, and where both
    // meet there are no craters, in a belt that is as wide as they are large. Each layer has a border of its
    // own: the others go on across its belt.
    struct Place {
        double u, v; // on half a round
        double fromAboveU, fromAboveV;
        double sine; // of its latitude, always above 0
    };
    // From a place on the map, and the way round the globe from -1 to 1.
    static Place Find(double u, double v, double around);
    // How much of a layer there is, 0 to 1.
    static double GetPart(const Place& place, const Layer& layer) {
        constexpr double sharpness = 2.2; // as in "psh\\mountains.psh"
        return std::min(std::abs(place.sine - layer.border) * sharpness * layer.repeats, 1.0);
    }
};
