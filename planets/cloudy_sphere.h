#pragma once

#include "engine/core/vector.h"
#include "engine/render/height_map.h"
#include "engine/render/texture_holder.h"

#include <array>
#include <string>

// Where a planet's clouds are, and what they look like from different heights. The planet's folder holds
//
//   clouds00.tga               where they are, as alpha; without it there are none
//   clouds01.tga clouds02.tga  their slopes, with their heights as alpha: from far away, and near by
//   CloudsHM.bmp               how high they swell near by: the further red is from its middle, the higher
//
// and its "planet.ini"
//
//   CloudsTiling=4             how often clouds00 is repeated on half the globe, in both directions
//   CloudsPoleAngle=0.25       the part of the way from pole to pole that has none, at either end
//   CloudsPoleEdge=0.03        and the one beside it in which they thin out
class CloudySphere {
public:
    CloudySphere(const std::string& folder, double radius); // kilometres

    explicit operator bool() const { return pictures[0] != nullptr; }
    IDirect3DTexture9* GetPicture(std::size_t number) const { return pictures[number].get(); }
    // Of clouds00 and clouds01, as red. Between its points a picture of 8 bits has steps, which would be
    // seen as a grid from the ground.
    IDirect3DTexture9* GetHeights(std::size_t number) const { return smooth[number].get(); }

    struct Place {
        double u, v; // on clouds00
        double part; // that the poles leave of them, 0 to 1
    };
    Place Find(const TVector<double>& direction) const;
    double GetPeriod() const { return tiling; } // of u, round half the globe

    // The layers of details, from large to small: clouds01 twice, then clouds02.
    using Layers = std::array<double, 4>;
    Layers GetRepeats() const;                // on clouds00
    Layers GetWeights(double height) const;   // for an eye in so many kilometres
    static float GetSteepness(double height); // of the slopes that it sees

    static constexpr double Sharpness = 4, Grain = 1.4; // of their edges; of details, beside where they are
    double GetDensity(const Place& place) const;        // near by, 0 to 1
    double GetSwelling(const Place& place) const;       // from 0 to 1

private:
    struct Field : HeightMap {
        double At(double u, double v) const; // it goes on at its edges
    };

    const double scale; // of the planet, beside the usual one
    int tiling;
    double poleAngle, poleEdge;
    std::array<TextureHolder, 3> pictures;
    std::array<Field, 3> heights;
    std::array<TextureHolder, 2> smooth;
    Field relief;
};
