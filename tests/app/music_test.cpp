/*
 * Writes waves of one steady level each and an ini file that sorts them into categories, then
 * plays them through a system whose sound the test pulls itself. The last sample heard therefore
 * tells which track plays and how loudly.
 */
#include "engine/sound/sound_system.h"
#include "mission/scenario_music.h"
#include "platform/files.h"
#include "tests/sound/fixtures.h"

namespace {

// Two tracks for the menu that can be told apart, one for battles.
class Music : public testing::Test {
protected:
    void SetUp() override {
        DeleteFile("music.ini");
        const struct {
            const char *name, *category;
            double loudness;
        } tracks[] = {{"one.wav", "Menu", 0.2}, {"two.wav", "Menu", 0.4}, {"three.wav", "Battle", 0.8}};
        // The number goes up only in the last call, so that name and category of a track share it.
        for (int number = 1; const auto& [name, category, loudness] : tracks) {
            WriteWave(name, Steady(5, loudness));
            WriteProfileString("music.ini", "Music", "Name" + std::to_string(number), name);
            WriteProfileString("music.ini", "Music", "Category" + std::to_string(number++), category);
        }
        music = std::make_unique<ScenarioMusic>("music.ini", "Music", false);
    }

    double Hear(float seconds = 0) {
        music->Update(seconds);
        Render(system.Device(), 300); // volumes glide
        return Render(system.Device(), 300).back();
    }

    N5sSystem system{IDirectSound8::Pulled};
    std::unique_ptr<ScenarioMusic> music;
};

} // namespace

TEST_F(Music, NeverPlaysATrackTwiceInARow) {
    EXPECT_EQ(Hear(), 0);
    music->StartTrack("Menu", 0);
    double last = Hear();
    for (int i = 0; i < 4; ++i) {
        music->StartTrack("Menu", 0);
        const double now = Hear();
        // The menu's tracks are heard at 0.2 and 0.4, so two different ones in a row add up to
        // 0.6. The same one twice would give 0.4 or 0.8.
        EXPECT_NEAR(now + last, 0.6, 0.01);
        last = now;
    }
    music->StartTrack("Interlude", 0); // there is none
    EXPECT_NEAR(Hear(), last, 0.01);
}

TEST_F(Music, FadesFromOneTrackToTheNext) {
    music->StartTrack("Battle", 0);
    EXPECT_NEAR(Hear(), 0.8, 0.01);
    music->StartTrack("Menu", 2);
    EXPECT_LT(Hear(0.5f), 0.8);
    // With the half second before, this makes 2.5 seconds, past the end of a fade of 2.
    const double menu = Hear(2);
    EXPECT_LT(menu, 0.41); // the other one has gone

    music->Fade(4, 0.5f);
    const double quieter = Hear(1), half = Hear(4);
    EXPECT_LT(quieter, menu);
    EXPECT_LT(half, quieter);
    EXPECT_GT(half, 0);
    // Volumes out of range count as the nearest limit: -1 silences, and 2 brings back full
    // loudness and no more, even after the fade to half.
    music->SetVolume(-1);
    EXPECT_EQ(Hear(), 0);
    music->SetVolume(2);
    EXPECT_NEAR(Hear(), menu, 0.01);
    music->StopAll();
    EXPECT_EQ(Hear(), 0);
}
