/*
 * Makes the land of a planet from a seed: the constructor fills one noise table and reads the
 * heights' limits, and both fields sample that table through Sample, so the same seed and folder
 * give the same land.
 */
#include "planets/planet_constructor.h"

#include "planets/globe.h"

#include <algorithm>
#include <cmath>
#include <numbers>

PlanetConstructor::PlanetConstructor(const std::string& folder, int seed) {
    BuildNoiseTable(noiseTable, static_cast<std::uint32_t>(seed));
    constexpr double highestLand = 100000; // metres
    amplitude = ReadPlanetNumber(folder, "amplitude", 10000);
    // Written as a negation so that NaN, which fails every comparison, gets the default too.
    if (!(amplitude > 0 && amplitude <= highestLand))
        amplitude = 10000;
    waterLevel = ReadPlanetNumber(folder, "waterl", 5000);
    if (!(std::abs(waterLevel) <= highestLand))
        waterLevel = 5000;
}

// Half of it is what lies a round further on: so it ends where it begins.
double PlanetConstructor::Sample(const Layer& layer, double polar, double azimuth) const {
    constexpr double round = 6.2831852, perRound = 0.15915494580678602, perHalf = 0.31830989161357204;
    azimuth -= std::floor(azimuth / round) * round;
    const double u = azimuth * perRound, v = polar * perHalf;
    const auto noise = [&](double x) {
        return OctaveNoise(noiseTable, layer.across * x, layer.along * v, layer.persistence, layer.factor,
                           layer.octaves);
    };
    // At both ends of the round this is noise(1), so there is no seam. Noise from -1 to 1 becomes
    // 0 to 1.
    return std::clamp((u * noise(u) + (1 - u) * noise(u + 1) + 1) / 2, 0.0, 1.0);
}

double PlanetConstructor::HeightAt(double polar, double azimuth) const {
    constexpr Layer continents{6, 3, 10.0 / 17, 3, 5}, hills{40000, 20000, 0.5, 3, 5};
    const double land = Sample(continents, polar, azimuth), rough = Sample(hills, polar, azimuth);
    // At the shore the ground is flat.
    const double above = (land * amplitude - waterLevel) / (amplitude * 0.125);
    // With the defaults, hills grow from 100 to 1100 metres while the land rises from 5612.5 to
    // 5637.5.
    const double inland = std::clamp((above - 0.49) * 50, 0.0, 1.0);
    return amplitude * (land + rough * (0.01 + 0.1 * inland));
}

double PlanetConstructor::CoarseField(double polar, double azimuth) const {
    constexpr Layer regions{8, 4, 1 / std::numbers::sqrt2, 2, 4};
    // Gives 0 to 10.
    return 10 * Sample(regions, polar, azimuth);
}
