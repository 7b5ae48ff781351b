#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "game/saved_file.h"
#include "platform/files.h"
#include "tests/support/settings.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

namespace {

constexpr const char* Path = "suffering.n5c";

// As the game writes them. The world is as much as a game has to say.
std::string MakeSave() {
    const auto compile = [](const std::string& text) {
        return CompileScriptBlock(text, Path, CompileWithDebugLines);
    };
    const std::string save = compile(ReadWholeFile(CONTENT_FOLDER "/files/World.n5c").value()) +
                             compile("var SaveDescription='Whole';") +
                             compile("var ScreenShot=__alloc_blob('screen',65548);");
    return save + MakeStateSum(save);
}

bool IsSound(const std::string& file) { return WriteWholeFile(Path, file) && ReadSavedState(Path); }

bool Holds(const std::string& file, const ScriptCode& state) {
    try {
        return ReadCompiledScript(file, 0).code == state;
    } catch (const N5cException&) {
        return false;
    }
}

std::mt19937 dice(1);
std::size_t Below(std::size_t count) { return dice() % count; }

void ChangeBit(std::string& file) { file[Below(file.size())] ^= static_cast<char>(1 << Below(8)); }
void CutOff(std::string& file) { file.resize(Below(file.size())); }
void SwapSectors(std::string& file) {
    constexpr std::size_t sector = 512;
    const std::size_t count = file.size() / sector, one = Below(count), other = Below(count);
    for (std::size_t i = 0; i < sector; ++i)
        std::swap(file[one * sector + i], file[other * sector + i]);
}

} // namespace

// A disk may do it all to them. Then a game is refused, or is still the one that was saved: its picture alone
// has suffered. TARN_ROUNDS=750 damages so many in each way.
TEST(SavedFile, IsNeverTakenForAnotherGame) {
    const std::string save = MakeSave();
    const ScriptCode state = ReadCompiledScript(save, 0).code;
    ASSERT_TRUE(IsSound(save));
    int refused = 0;
    for (int left = GetTestSetting("TARN_ROUNDS", 50); left > 0; --left)
        for (const auto& ways : std::initializer_list<std::vector<void (*)(std::string&)>>{
                 {ChangeBit}, {CutOff}, {ChangeBit, CutOff}, {SwapSectors}, {SwapSectors, CutOff}}) {
            std::string file = save;
            for (const auto& damage : ways)
                damage(file);
            const bool isSound = IsSound(file);
            refused += !isSound;
            ASSERT_TRUE(!isSound || Holds(file, state)) << "see " << Path;
        }
    EXPECT_GT(refused, 0);
}

TEST(SavedFile, NeedsNoSumWhenSomebodyWroteIt) {
    EXPECT_TRUE(IsSound("x = 1;"));
    EXPECT_TRUE(IsSound(CompileScriptBlock("x = 1;", Path, 0)));
    EXPECT_FALSE(IsSound(""));
}

// The source's name alone takes more room than all games that anybody has saved.
TEST(SavedFile, IsLeftAloneWhenItWouldFillTheMemory) {
    constexpr std::uint32_t size = 300 << 20;
    std::string file = CompileScriptBlock("x = 1;", Path, 0) + "3DI'";
    file.append(reinterpret_cast<const char*>(&size), sizeof size);
    ASSERT_TRUE(WriteWholeFile(Path, file));
    std::filesystem::resize_file(Path, file.size() + size + sizeof size); // zeros take none on the disk
    EXPECT_FALSE(ReadSavedState(Path));
    EXPECT_TRUE(SavedValues(Path, 0).IsDamaged());
    std::filesystem::remove(Path);
}
