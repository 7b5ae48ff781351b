/*
 * Checks that each film goes into a numbered folder of its own with one photo for each frame, and
 * that a small copy of the screen leaves the screen as it was.
 */
#include "app/screen_shot_maker.h"
#include "tests/app/running_game.h"

#include <filesystem>

TEST_F(WholeGame, RecordsFilmsIntoFoldersOfTheirOwn) {
    std::filesystem::remove_all(ResolvePath("ScreenShots"));
    game->film.frameLength = 0.04f;
    for (const std::string folder : {"ScreenShots/Film0000/", "ScreenShots/Film0001/"}) {
        game->StartFilmRecording();
        Tick();
        game->StartFilmRecording(); // goes on with the same one
        Tick();
        game->SetPause(true); // a message, perhaps
        game->SetPause(false);
        Tick();
        EXPECT_EQ(game->clock.frameTime, 0.04f);
        game->StopFilmRecording();
        game->StopFilmRecording();
        Tick();
        // Three of the four ticks fall within the recording; the one after the stop must not add a
        // picture.
        EXPECT_EQ(FindFiles(folder + "*.*").size(), 3u) << folder;
        EXPECT_TRUE(FileExists(folder + "photo0000.bmp")) << folder;
        EXPECT_FALSE(game->clock.fixedStepMode);
    }

    std::filesystem::remove_all(ResolvePath("ScreenShots"));
    // A file of this name stands where the folder would have to be made, so the recording cannot
    // begin.
    WriteWholeFile("ScreenShots", "no folder");
    game->StartFilmRecording();
    EXPECT_FALSE(game->film.active);
    DeleteFile("ScreenShots");
}

class LargerScreen : public Drawing {
protected:
    LargerScreen()
        : Drawing(256, 192) {}
};

TEST_F(LargerScreen, IsKeptAsASmallPictureForSaves) {
    ScreenShotMaker maker;
    for (const DWORD green : {0xFFu, 0x80u}) {
        maker.Capture([=] { DevClear(ClearTarget, DevMakeColor(0, green, 0, 255)); });
        void* bits = nullptr;
        UINT pitch = 0;
        ASSERT_EQ(DevLockTexture(maker.GetPicture(), 0, bits, pitch), S_OK);
        // Rows lie pitch bytes apart, which may be more than their pixels need. So the row is
        // reached in bytes and the column in pixels, ending at the last pixel of 128 by 128.
        const auto* last = reinterpret_cast<const D3DCOLOR*>(static_cast<char*>(bits) + 127 * pitch) + 127;
        EXPECT_EQ(*last, 0xFF000000 | green << 8);
        DevUnlockTexture(maker.GetPicture(), 0);
    }
    EXPECT_EQ(Read().At(0, 0), 0u); // the screen keeps its own
}
