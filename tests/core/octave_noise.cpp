/*
 * Pins the seeded random sequence and the noise built from a seeded table to known numbers, so a
 * change in arithmetic or in the order of draws shows up.
 */
#include "engine/core/octave_noise.h"

#include <gtest/gtest.h>

// Planets are made of these numbers: others would be other planets.
TEST(OctaveNoise, IsTheSameForASeedEverywhere) {
    SubtractiveRandom random(12);
    for (const std::int32_t number : {2115902687, 246329523, 1869573164, 1623243641})
        EXPECT_EQ(random.Next(), number);
    // The cast wraps -5 to 4294967291. Seeding again must restart the sequence whatever was drawn
    // before.
    random.Seed(static_cast<std::uint32_t>(-5));
    EXPECT_EQ(random.Next(), 1623244704);

    NoiseTable table;
    BuildNoiseTable(table, 12);
    EXPECT_DOUBLE_EQ(OctaveNoise(table, 3, 2, 0.5, 2, 1), -0.4519999739713967) << "a corner of the lattice";
    EXPECT_DOUBLE_EQ(OctaveNoise(table, 10.25, 7.5, 0.5, 3, 4), -0.3119686757599993);
    EXPECT_EQ(OctaveNoise(table, 3, 2, 0.5, 2, 0), 0);
    EXPECT_LE(std::abs(OctaveNoise(table, -1e6, -3, 0.5, 2, 1)), 1) << "beside the lattice";
}
