/*
 * Has ffmpeg make a short film in the working directory and runs it through MediaFile, which
 * collects pictures and sound, and through N5VideoPlayer, which shows them in a window and posts a
 * message at the end. Colours, times and counts follow from the known content of the film. Other
 * cases feed in files that are damaged, altered or no film at all.
 */
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/video.h"
#include "platform/video/media_file.h"
#include "tests/platform/canvas.h"
#include "tests/support/mangler.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// One second red, one second blue, with a tone of 441 Hz all the time.
std::string MakeVideo(const std::string& size = "64x48") {
    // Both colours last one second at 25 pictures per second, which makes 50 pictures; the sound
    // is recorded at 22050 Hz, so that opening it at 44100 Hz has to convert it.
    const std::string command = "ffmpeg -loglevel error -y -f lavfi -i color=red:s=" + size +
                                ":r=25:d=1 -f lavfi -i color=blue:s=" + size +
                                ":r=25:d=1 -f lavfi -i sine=441:d=2:r=22050 "
                                "-filter_complex [0][1]concat -c:v mpeg4 -q:v 2 -c:a pcm_s16le film.avi";
    EXPECT_EQ(std::system(command.c_str()), 0);
    return "film.avi";
}

// The order of the members is that of the bytes in a drawn pixel, which Middle relies on when it
// fills them by position.
struct Colour {
    int blue, green, red;
};

Colour Middle(const MediaFile::Picture& picture) {
    std::vector<BYTE> pixels(picture.Width() * picture.Height() * 4);
    picture.Draw(pixels.data(), picture.Width() * 4);
    // Rows are packed without a gap here. For 64x48 the index is (24 * 64 + 32) * 4 = 6272.
    const BYTE* pixel = &pixels[(picture.Height() / 2 * picture.Width() + picture.Width() / 2) * 4];
    return {pixel[0], pixel[1], pixel[2]};
}

} // namespace

TEST(Video, ReadsPicturesAndSoundToTheEnd) {
    MediaFile file;
    ASSERT_EQ(file.Open(MakeVideo(), 44100), S_OK);
    while (file.Decode()) {
    }
    ASSERT_EQ(file.pictures.size(), 50u);
    for (std::size_t i = 0; i < file.pictures.size(); ++i) {
        const Colour colour = Middle(file.pictures[i]);
        EXPECT_NEAR(file.pictures[i].time, i / 25.0, 0.01);
        EXPECT_GT(i < 25 ? colour.red : colour.blue, 200) << i;
        EXPECT_LT(i < 25 ? colour.blue : colour.red, 50) << i;
    }
    // Sound is interleaved in two channels, so half its size is the number of moments: 2 s * 44100
    // = 88200.
    EXPECT_NEAR(file.sound.size() / 2.0, 2 * 44100, 100);
    int crossings = 0;
    // Steps through one channel and counts the rises through zero, one for each wave of the tone:
    // 882 in two seconds.
    for (std::size_t i = 2; i < file.sound.size(); i += 2)
        crossings += file.sound[i - 2] < 0 && file.sound[i] >= 0;
    EXPECT_NEAR(crossings, 2 * 441, 3);
}

TEST(Video, PicturesOfAnyWidthFillTheirRowsAndNoMore) {
    for (const char* const size : {"54x48", "58x48"}) { // six and ten pixels more than whole blocks
        SCOPED_TRACE(size);
        MediaFile file;
        ASSERT_EQ(file.Open(MakeVideo(size), 44100), S_OK);
        // Open alone has to supply the first picture, as nothing is decoded here.
        const MediaFile::Picture& picture = file.pictures.front();
        const int pitch = picture.RowWidth() * 4;
        const std::ptrdiff_t bytes = std::ptrdiff_t(pitch) * picture.Height();
        // The 64 bytes behind the picture are filled with 7 and must still hold it after drawing.
        std::vector<BYTE> pixels(std::size_t(bytes) + 64, 7);
        picture.Draw(pixels.data(), pitch);
        // Red is the third byte of a pixel: for a width of 54 this is byte 214, in pixel 53 of the
        // first row.
        EXPECT_GT(pixels[std::size_t(picture.Width()) * 4 - 2], 200) << "the last one's red";
        EXPECT_EQ(std::count(pixels.begin() + bytes, pixels.end(), 7), 64);
    }
}

TEST(Video, PlaysInTheWindowAndTellsItsEndOnce) {
    Window window("film", 64, 64, false);
    Canvas canvas(window.Handle());
    N5VideoPlayer player(MakeVideo("58x44"), window, WM_USER, 7);
    player.SetOwnerWindow(*canvas.Get());
    player.Play();
    const double begin = ClockSeconds();
    int told = 0;
    bool red = false, blue = false;
    while (told == 0 && ClockSeconds() - begin < 30) {
        Message message;
        while (PeekMessage(message)) {
            if (message.code != WM_USER)
                continue;
            EXPECT_EQ(message.second, 7);
            EXPECT_EQ(player.GetEvent(), EC_COMPLETE);
            ++told;
        }
        const D3DCOLOR colour = canvas.At(Canvas::size - 1, 8);
        // Red counts only before blue and blue only after red, so both being true proves the order
        // as well.
        red |= (colour >> 16) > 200 && !blue;
        blue |= (colour & 255) > 200 && red;
        SleepMilliseconds(20);
    }
    EXPECT_EQ(told, 1);
    EXPECT_TRUE(red && blue);
    // Filling the width of a square, 58x44 covers about 76 % of the height, which leaves the top
    // row black.
    EXPECT_EQ(canvas.At(8, 0), 0u) << "the film keeps its proportions";
    EXPECT_GT(ClockSeconds() - begin, 1.8);
    EXPECT_EQ(player.GetEvent(), 0);
    player.Release();
}

TEST(Video, RefusesWhatItCannotPlay) {
    Window window("film", 64, 48, false);
    std::ofstream("noise.avi") << std::string(5000, 'n');
    // By its content this one is a playlist that names another file.
    std::ofstream("list.avi") << "#EXTM3U\n#EXTINF:2,\nfilm.avi\n";
    for (const char* name : {"missing.avi", "noise.avi", "list.avi"}) {
        SCOPED_TRACE(name);
        EXPECT_THROW(N5VideoPlayer(name, window, WM_USER, 0), N5hError);
    }
}

TEST(Video, IsSilentWhenItsSoundWouldLastForHours) {
    const std::string name = MakeVideo();
    std::string film = ReadWholeFile(name).value_or("");
    // The search begins 60 bytes behind the mark, past the stream header, to find the rate in the
    // sound format that follows. The explicit lengths keep the zero bytes in the strings.
    const std::size_t rate = film.find(std::string("\x22\x56\0\0", 4), film.find("auds") + 60); // 22050
    ASSERT_NE(rate, film.npos);
    // The 44100 samples would now last 44100 / 8 = 5512 seconds, about an hour and a half.
    film.replace(rate, 2, std::string("\x08\0", 2));
    WriteWholeFile(name, film);
    MediaFile file;
    ASSERT_EQ(file.Open(name, 44100), S_OK);
    while (file.Decode() && file.sound.empty()) {
    }
    EXPECT_EQ(file.pictures.size(), 50u);
    EXPECT_TRUE(file.sound.empty());
}

TEST(Video, SurvivesDamagedFiles) {
    MangleFile(
        MakeVideo(),
        [](const std::string& path) {
            MediaFile file;
            if (file.Open(path, 44100) != S_OK)
                return;
            // The limits end a decoding that damage has made endless; the intact film stays below
            // them with 50 pictures and about 176400 samples. Nothing is expected of the result,
            // only that the calls return.
            while (file.Decode() && file.sound.size() < 1000000 && file.pictures.size() < 200) {
            }
        },
        100);
}
