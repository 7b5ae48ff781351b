#include "engine/core/random.h"
#include "tests/games/beginner.h"

namespace {

float GetSetting(const char* name, float usual) {
    const char* const text = std::getenv(name);
    return text ? std::strtof(text, nullptr) : usual;
}

} // namespace

// With the keys and the mouse, from "New game" on. Each mission is saved and loaded in its middle. TARN_SEED
// and TARN_STEP (seconds of a frame) play it differently, TARN_WATCH=1 tells of it.
TEST(Missions, AreWonByABeginner) {
    const Boxes boxes;
    const auto seed = static_cast<unsigned>(GetSetting("TARN_SEED", 1));
    SeedRandom(seed);
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        pilot.StartNewGame();
        Beginner beginner(player, GetSetting("TARN_STEP", 0.07f), seed);
        player.WaitUntil([&] { return !beginner.GetTitle().empty() && pilot.Ship().IsLoaded(); });
        for (const char* mission : {"Mission 1", "Mission 2", "Mission 3", "Mission 4"}) {
            SCOPED_TRACE(mission);
            ASSERT_TRUE(beginner.GetTitle().starts_with(mission)) << beginner.GetTitle();
            beginner.Play(25);
            beginner.SaveAndLoad();
            ASSERT_TRUE(beginner.GetTitle().starts_with(mission)) << beginner.GetTitle();
            beginner.Play(600);
            ASSERT_FALSE(beginner.HasLost());
        }
    });
    EXPECT_EQ(boxes.said, "");
}
