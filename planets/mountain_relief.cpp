/*
 * Works out how often and how high the three sizes of craters are from the folder's numbers, and
 * turns a place on the map into the coordinates that GetPart and the polar picture need.
 */
#include "planets/mountain_relief.h"

#include "planets/globe.h"

#include <algorithm>
#include <cmath>
#include <numbers>

MountainRelief::MountainRelief(const std::string& folder, double halfRound) {
    constexpr double timesAcrossWidth = 3, middle = 8, large = 53, lower = 0.8;
    constexpr float usualWidth = 10000;
    width = ReadPlanetNumber(folder, "Width", usualWidth);
    width = width > 0 ? std::clamp(width, 500.0, 1e6) : usualWidth;
    const double needles = width / 6;
    amplitude = std::clamp<double>(ReadPlanetNumber(folder, "Amplitude", 300), 0, needles);
    const double smallest = std::max(std::round(halfRound * timesAcrossWidth / width), 1.0),
                 highest = 0.0016 * halfRound; // else small moons would be nothing but mountains
    const auto layer = [&](double size, double border) {
        // Whole repeats let the picture close round the globe. With 1590 smallest ones, the large
        // layer gets 30; at an amplitude of 300 it would be 0.8 * 300 * 53 = 12720 metres high, if
        // highest didn't cut it.
        const double repeats = std::max(std::round(smallest / size), 1.0);
        return Layer{repeats, std::min(lower * amplitude * smallest / repeats, highest), border};
    };
    layers = {layer(large, 0.707), layer(middle, 0.75), {smallest, std::min(amplitude, highest), 0.67}};
}

MountainRelief::Place MountainRelief::Find(double u, double v, double around) {
    // Dividing by pi measures the distance from the axis in half rounds, like u and v: 0 at a
    // pole, about 0.318 at the equator.
    const double angle = (v - 0.5) * std::numbers::pi, azimuth = around * std::numbers::pi,
                 aside = std::cos(angle) / std::numbers::pi;
    return {u, v, aside * std::cos(azimuth), aside * std::sin(azimuth), std::abs(std::sin(angle))};
}
