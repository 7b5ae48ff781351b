#pragma once

#include <cstdint>

// Random whole numbers from 0 to 32767. The game's formulas divide by these limits and its seeded layouts
// (asteroids, forests, clouds) must look the same on every machine, so the C library's generator is not used.
class Random {
public:
    static constexpr int Max = 32767;

    explicit Random(std::uint32_t seed = 1)
        : state(seed) {}

    int Next() {
        state = state * 214013u + 2531011u;
        return static_cast<int>((state >> 16) & 0x7FFF);
    }

private:
    std::uint32_t state;
};

// The general generator: a state for each thread, seeded apart.
int RandomNumber();

// Starts the calling thread's general generator anew, for tests and measurements.
void SeedRandom(std::uint32_t seed);

// RandomNumber spread evenly over 0..1, both ends included.
inline float RandomFraction() { return static_cast<float>(RandomNumber()) / Random::Max; }
