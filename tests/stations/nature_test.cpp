/*
 * Writes a small ini file and reads its plants back through ReadNatureObject, to pin down which
 * entries are taken and at what heights they may stand.
 */
#include "stations/nature_objects.h"

#include "platform/files.h"

#include <gtest/gtest.h>

TEST(Nature, StandsWhereItsDescriptionLetsIt) {
    ASSERT_TRUE(File("nature.ini", "wb")
                    .Write("[Trees]\nPinetype=heightObject\nPinedensity=0.4\nPineMinHeight=10\n"
                           "PineMaxHeight=20\nMosstype=object\nFerntype=HeightObject\n"));
    const auto pine = ReadNatureObject("nature.ini", "Trees", "Pine");
    ASSERT_TRUE(pine);
    EXPECT_FLOAT_EQ(pine->density, 0.4f);
    // Both limits are shut out: between 10 and 20, 15 passes while 10 and 20 themselves don't.
    for (const auto& [height, accepted] : {std::pair{10.0f, false}, {15.0f, true}, {20.0f, false}})
        EXPECT_EQ(pine->Accepts({0, 0, height}), accepted) << height;
    const auto moss = ReadNatureObject("nature.ini", "Trees", "Moss");
    ASSERT_TRUE(moss);
    EXPECT_TRUE(moss->density == 0 && moss->Accepts({}));
    EXPECT_FALSE(ReadNatureObject("nature.ini", "Trees", "Fern")) << "letter case counts";
    EXPECT_FALSE(ReadNatureObject("nature.ini", "Trees", "Oak"));
}
