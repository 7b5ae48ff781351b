/*
 * Writes small ini files and checks the ship type that the prototype makes of them. The arcade
 * settings are the base for those of the arcade player, while the simulator starts from defaults.
 * Values that are absent, incomplete or out of range are replaced or left out, and the rest is
 * still read.
 */
#include "objects/flight/ship_prototype.h"
#include "platform/files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

namespace {

// A type of ship from the texts of its files. Each needs a folder of its own: ini files are read once.
std::unique_ptr<DynamicShip::Prototype> MakeType(const std::string& folder,
                                                 const std::map<std::string, std::string>& files) {
    // A file left by an earlier run would be read as part of the type.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    for (const auto& [name, text] : files)
        WriteWholeFile(folder + "/" + name, text);
    return std::make_unique<DynamicShip::Prototype>(N5String(folder + "/ship.ini"));
}

// One component is enough to tell a tensor that was read, 5 in these tests, from one worked out
// from the mass.
float Inertia(const FlightSettings& settings) { return settings.inertia.x.x; }

} // namespace

TEST(ShipType, ReadsWhatItsFilesSay) {
    const auto type = MakeType(
        "full", {{"ship.ini", "[Ship]\nModel=a.n5t\nLowRes=b.n5t\nPoint0X=1\nPoint0Y=2\nPoint0Z=3\n"
                              "Point1X=4\nPoint1Y=5\nPoint2X=1\nPoint2Y=1\nPoint2Z=1\n"},
                 {"arcade.ini", "[Ship]\nMass=10\nRollPower=3\nEngineUpMaxThrust=7\nEngineLeftDelay=2\n"
                                "InertiaTensorX=5\nInertiaTensorY=6\nInertiaTensorZ=7\n"
                                "[LiftDrag]\nlda0=180 1 2\nlda1=1 3\nlda2=1 1 1\n"},
                 {"arcade-player.ini", "[Ship]\nMass=20\nInertiaTensorX=5\nInertiaTensorY=6\n"
                                       "EngineUpMaxThrust=-8\n"},
                 {"simulator.ini", "[Ship]\nPlaneTurnPower=0.25\n"}});
    EXPECT_EQ(type->modelPath, "full/a.n5t");
    EXPECT_EQ(type->lowDetailPath, "full/b.n5t");
    // Point1 has no Z, so the complete Point2 after it is not reached.
    EXPECT_EQ(type->collisionPoints.Count(), 1u) << "a point without its Z ends the list";
    EXPECT_EQ(type->planeTurnPower, 0.25f);

    const FlightSettings &arcade = type->arcade, &player = type->arcadePlayer, &simulator = type->simulator;
    EXPECT_EQ(Inertia(arcade), 5);
    // The player's file lacks the Z of the tensor, so its X and Y are dropped, and the arcade
    // tensor is not used either. The mass decides instead: 160 times 20 is 3200.
    EXPECT_EQ(Inertia(player), 3200) << "three values or none";
    // Without a Mass of its own the simulator has 1, which gives 160 and not the 1600 of the
    // arcade mass.
    EXPECT_EQ(Inertia(simulator), 160) << "it has the mass of nobody else";
    EXPECT_EQ(player.rollPower, 3);
    EXPECT_EQ(arcade.engines[EngineUp].maximum, 7);
    EXPECT_EQ(player.engines[EngineUp].maximum, 0) << "below zero there is nothing";
    EXPECT_EQ(player.engines[EngineLeft].delay, 2);
    // This is the default, as the 7 from the arcade file does not reach the simulator.
    EXPECT_EQ(simulator.engines[EngineUp].maximum, 1);
    // The entry lda1 has two values instead of three and ends the list before lda2. The 180
    // degrees of lda0 are kept as radians.
    ASSERT_EQ(arcade.liftDrag.Count(), 1u);
    EXPECT_NEAR(arcade.liftDrag[0].angle, M_PI, 1e-5);
    EXPECT_EQ(player.liftDrag.Count(), 1u);
    EXPECT_EQ(simulator.liftDrag.Count(), 0u);
}

TEST(ShipType, NeedsNoFile) {
    const auto type =
        MakeType("sparse", {{"arcade.ini", "[Ship]\nMass=0\nInertiaTensorX=5\nInertiaTensorY=5\n"
                                           "InertiaTensorZ=5\n"}});
    EXPECT_EQ(type->modelPath, "");
    EXPECT_EQ(type->collisionPoints.Count(), 0u);
    EXPECT_EQ(type->arcade.mass, 1) << "nothing flies without a mass";
    // Here the arcade tensor is copied as it is, whereas a player's file with a mass of its own
    // had it worked out anew.
    EXPECT_EQ(Inertia(type->arcadePlayer), 5) << "without a file of his own the player flies like the others";
}
