/*
 * Makes repeatable noise: a seed fills the random generator, its numbers fill a table, and
 * OctaveNoise blends table values at growing or shrinking scales. The same seed gives the same
 * table.
 */
#include "engine/core/octave_noise.h"

void SubtractiveRandom::Seed(std::uint32_t seed) {
    constexpr std::uint32_t start = 0x0BABABAB;
    std::uint32_t a = seed ^ start, b = start;
    for (std::uint32_t& word : words) {
        // Taken before a is overwritten. The first word is the same for every seed; the steps
        // below spread the seed's influence through the words.
        const std::uint32_t difference = a - b;
        word = a = b;
        b = difference;
    }
    index = 0;
    for (int i = 0; i < 220; ++i)
        Step();
}

void SubtractiveRandom::Step() {
    index = (index + 1) % words.size();
    words[index] -= words[(index + 1) % words.size()];
}

std::int32_t SubtractiveRandom::Next() {
    Step();
    const std::uint32_t word = words[index];
    // The absolute value, except that 0x80000000 has none in 32 bits and stays negative.
    // BuildNoiseTable therefore goes back to unsigned before it takes the remainder, which keeps
    // its values from -1 to about 0.998.
    return static_cast<std::int32_t>(word >> 31 ? 0 - word : word);
}

void BuildNoiseTable(NoiseTable& table, std::uint32_t seed) {
    constexpr double step = 0.002f; // as a float has it
    SubtractiveRandom random(seed);
    std::array<double, NoiseTable::Size> values;
    for (double& value : values)
        value = static_cast<std::uint32_t>(random.Next()) % 1000 * step - 1;
    const auto at = [&](int index) { return values[static_cast<std::size_t>(index % NoiseTable::Size)]; };
    // Each cell holds its four corners, so OctaveNoise needs one lookup per octave. Indexes past
    // the end wrap to the start.
    for (int i = 0; i < NoiseTable::Size; ++i)
        table.cells[static_cast<std::size_t>(i)] = {at(i), at(i + 1), at(i + NoiseTable::Row),
                                                    at(i + NoiseTable::Row + 1)};
}

double OctaveNoise(const NoiseTable& table, double x, double y, double persistence, double frequencyFactor,
                   int octaves) {
    double sum = 0, height = 1, frequency = 1;
    for (int i = 0; i < octaves; ++i) {
        const double across = x * frequency, along = y * frequency;
        const auto column = static_cast<std::int64_t>(across), row = static_cast<std::int64_t>(along);
        const double u = across - static_cast<double>(column), v = along - static_cast<double>(row);
        const std::int64_t place = (column + NoiseTable::Row * row) % NoiseTable::Size;
        // The remainder of a negative number is negative or 0: -1 becomes the last cell.
        const NoiseTable::Cell& cell =
            table.cells[static_cast<std::size_t>(place < 0 ? place + NoiseTable::Size : place)];
        // Blends across by u, then along by v. The sum isn't scaled back: three octaves with a
        // persistence of 0.5 have a total height of 1.75.
        sum += height * ((u * cell.right + (1 - u) * cell.corner) * (1 - v) +
                         (u * cell.upperRight + (1 - u) * cell.upper) * v);
        height *= persistence;
        frequency *= frequencyFactor;
    }
    return sum;
}
