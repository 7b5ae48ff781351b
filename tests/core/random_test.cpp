#include "engine/core/random.h"

#include <gtest/gtest.h>

// Layouts stored by seed depend on this very sequence.
TEST(Random, GivesTheKnownSequenceForASeed) {
    Random random(1);
    EXPECT_EQ(random.Next(), 41);
    EXPECT_EQ(random.Next(), 18467);
    EXPECT_EQ(random.Next(), 6334);
}
