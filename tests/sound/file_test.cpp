/*
 * Writes wave and Ogg files, reads them back and compares the samples, read in one piece, in small
 * steps and from the middle. Sizes and positions are in bytes, two for each sample. A read that
 * gives less than it was asked for marks the end, and ReadAll relies on that for play lists, too.
 * What can't be played must give no reader, and damaged files must not bring one down.
 */
#include "engine/sound/sound_file.h"
#include "tests/sound/fixtures.h"
#include "tests/support/mangler.h"

#include <random>

namespace {

// The step is in bytes and has to be even. If the size is a multiple of it, one more read follows,
// which gives 0 bytes and ends the loop.
std::vector<std::int16_t> ReadAll(N5sMusicFile& file, DWORD step) {
    std::vector<std::int16_t> samples;
    for (DWORD read = step; read == step;) {
        std::vector<std::int16_t> part(step / 2);
        EXPECT_EQ(file.Read(reinterpret_cast<BYTE*>(part.data()), step, read), S_OK);
        samples.insert(samples.end(), part.begin(), part.begin() + read / 2);
    }
    return samples;
}

double LargestDifference(const std::vector<std::int16_t>& a, const std::vector<std::int16_t>& b) {
    // Different lengths count as a difference beyond any tolerance used here.
    double largest = a.size() == b.size() ? 0 : 1e9;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        largest = std::max(largest, std::abs(double(a[i]) - b[i]));
    return largest;
}

// Names the same files again and again.
struct PlayList : N5sMultiMusicFile::CallBack {
    std::vector<std::string> names;
    std::size_t next = 0;
    bool GetNextFile(std::string& name) override {
        // Behind the last name it leaves the caller's name as it is.
        if (next < names.size())
            name = names[next++];
        return true;
    }
};

} // namespace

TEST(SoundFile, DeliversEverySampleFromAnywhere) {
    const std::vector<std::int16_t> samples = Tone(2, 441);
    WriteWave("tone.wav", samples);
    WriteOgg("Tone.OGG", samples);
    // A wave has to come back exactly; Vorbis is lossy, so it may be off by 700 of 32767.
    for (const auto& [name, tolerance] : {std::pair("tone.wav", 0.0), {"Tone.OGG", 700.0}}) {
        SCOPED_TRACE(name);
        const std::unique_ptr<N5sMusicFile> file = OpenSoundFile(name);
        ASSERT_NE(file, nullptr);
        EXPECT_EQ(file->GetSize(), std::int64_t(samples.size() * 2));
        EXPECT_EQ(file->GetFormat().nAvgBytesPerSec, MixRate * 2);
        const std::vector<std::int16_t> whole = ReadAll(*file, 1 << 20);
        EXPECT_LE(LargestDifference(whole, samples), tolerance);
        EXPECT_EQ(file->Tell(), file->GetSize());

        EXPECT_EQ(file->Rewind(), S_OK);
        // 3002 bytes are 1501 samples, so the steps fall on no round block size and the last one
        // is short.
        EXPECT_EQ(LargestDifference(ReadAll(*file, 3002), whole), 0) << "in small steps";
        EXPECT_EQ(file->Seek(100000), S_OK);
        EXPECT_EQ(file->Tell(), 100000);
        // Byte 100000 is sample 50000.
        EXPECT_EQ(LargestDifference(ReadAll(*file, 1 << 20), {whole.begin() + 50000, whole.end()}), 0);
    }
}

TEST(SoundFile, RefusesWhatItCannotPlay) {
    std::ofstream("noise.wav") << std::string(5000, 'n');
    std::ofstream("noise.ogg") << std::string(5000, 'n');
    WriteWave("wide.wav", Tone(0.1, 441));
    std::fstream("wide.wav", std::ios::in | std::ios::out | std::ios::binary).seekp(34).put(24); // bits
    for (const char* name : {"missing.wav", "wide.wav", "noise.wav", "noise.ogg", "tone.mp3", ".ogg", ""})
        EXPECT_EQ(OpenSoundFile(name), nullptr) << name;
}

TEST(SoundFile, PlayListsGoOnWithoutAGap) {
    WriteWave("one.wav", std::vector<std::int16_t>(100, 1));
    WriteWave("two.wav", std::vector<std::int16_t>(50, 2));
    WriteWave("empty.wav", {});
    N5sMultiMusicFile file;
    PlayList list;
    list.names = {"two.wav", "one.wav", "empty.wav", "empty.wav"};
    file.AddCallBack(&list);
    ASSERT_EQ(file.Open("one.wav"), S_OK);
    std::vector<std::int16_t> expected(100, 1);
    expected.insert(expected.end(), 50, 2);
    expected.insert(expected.end(), 100, 1);
    // All 500 bytes must come from one read of 1000. If a read ended with its file, it would give
    // 200 bytes, and ReadAll would take that for the end.
    EXPECT_EQ(ReadAll(file, 1000), expected);
    EXPECT_EQ(file.GetSize(), 500);
    // The first empty file is the third name; the fourth is never asked for.
    EXPECT_EQ(list.next, 3u) << "an empty file ends the list";
}

TEST(SoundFile, SurvivesDamage) {
    std::mt19937 random(1);
    std::vector<std::int16_t> noise(3000);
    for (std::int16_t& sample : noise)
        sample = std::int16_t(random() % 20000);
    WriteWave("noise.wav", noise);
    WriteOgg("noise.ogg", noise);
    for (const char* name : {"noise.wav", "noise.ogg"}) {
        MangleFile(name, [](const std::string& path) {
            const std::unique_ptr<N5sMusicFile> file = MakeSoundFile(path);
            if (FAILED(file->Open(path)))
                return;
            std::vector<BYTE> bytes(10000);
            DWORD read = 0;
            // The limit of ten keeps a damaged file that never seems to end from holding up the
            // test.
            for (int i = 0; i < 10 && SUCCEEDED(file->Read(bytes.data(), DWORD(bytes.size()), read)) && read;
                 ++i) {
            }
            // The results don't matter: seeking and reading just have to come back, even after a
            // read that failed.
            file->Seek(file->GetSize() / 2);
            file->Read(bytes.data(), DWORD(bytes.size()), read);
        });
    }
}
