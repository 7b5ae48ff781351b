#pragma once

#include <algorithm>
#include <array>
#include <string>

// How high the mountains of a moon are. One picture of craters is repeated on its land in three sizes, in the
// same shape; the folder's "planet.ini" gives the smallest ones (see MountainSurface).
struct MountainRelief {
    MountainRelief(const std::string& folder, double halfRound); // metres along the equator

    double width, amplitude; // metres
    struct Layer {
        double repeats; // on half a round
        double height;  // metres from its lowest place to its highest
    };
    std::array<Layer, 3> layers; // the largest first

    double GetHeight() const { return layers[0].height + layers[1].height + layers[2].height; }

    // Towards the poles a map is stretched. There the picture lies as it is seen from above, and where both
    // meet there are no craters, in a belt that is as wide as they are large.
    struct Place {
        double u, v;     // on half a round
        double fromBelt; // see GetPart
    };
    // From a place on the map, and the way round the globe from -1 to 1.
    static Place Find(double u, double v, double around);
    // How much of a layer there is, 0 to 1.
    static double GetPart(const Place& place, const Layer& layer) {
        return std::min(place.fromBelt * layer.repeats, 1.0);
    }
};
