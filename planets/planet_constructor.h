#pragma once

#include "engine/core/octave_noise.h"

#include <string>

// The land that a planet's number stands for, and what its folder's "planet.ini" says of all of it. Polar
// angles are measured from the north pole; a round begins at +X and goes towards +Z. All are radians.
class PlanetConstructor {
public:
    PlanetConstructor(const std::string& folder, int seed);

    double HeightAt(double polar, double azimuth) const;    // metres, from 0 to 1.11 times the amplitude
    double CoarseField(double polar, double azimuth) const; // from 0 to 10: wide regions

    double GetAmplitude() const { return amplitude; }   // metres
    double GetWaterLevel() const { return waterLevel; } // in the same heights

private:
    struct Layer {
        double across, along; // cells of the noise round the globe, and from pole to pole
        double persistence, factor;
        int octaves;
    };
    double Sample(const Layer& layer, double polar, double azimuth) const; // from 0 to 1

    NoiseTable noiseTable;
    double amplitude, waterLevel;
};
