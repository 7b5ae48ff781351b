#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// Smooth noise from a table. Planets are made of it: the same seed gives the same land on every machine.

// Whole numbers, each the difference of two that came before.
class SubtractiveRandom {
public:
    explicit SubtractiveRandom(std::uint32_t seed) { Seed(seed); }

    void Seed(std::uint32_t seed);
    std::int32_t Next(); // without its sign; only the lowest number of all keeps it

private:
    void Step();

    std::array<std::uint32_t, 55> words;
    std::size_t index = 0;
};

// The values at the corners of a lattice, from -1 to 1. It repeats itself after so many cells in a row, and
// each row begins some cells further in the same table.
struct NoiseTable {
    static constexpr int Size = 5731, Row = 57;
    struct Cell {
        double corner, right, upper, upperRight;
    };
    std::array<Cell, Size> cells;
};

void BuildNoiseTable(NoiseTable& table, std::uint32_t seed);

// So many layers of noise over each other. Each is as much lower than the one before as the persistence says,
// and as much finer as the factor says.
double OctaveNoise(const NoiseTable& table, double x, double y, double persistence, double frequencyFactor,
                   int octaves);
