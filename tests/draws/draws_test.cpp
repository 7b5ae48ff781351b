#include "tests/draws/tour.h"

#include <cstdlib>
#include <iterator>
#include <set>
#include <sstream>

namespace {

constexpr const char* List = CONTENT_FOLDER "/files/Resources/Draws.txt";

using Lines = std::set<std::string>;

Lines ReadKinds(const std::string& text) {
    Lines lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        if (!line.empty() && line[0] != ';')
            lines.insert(line);
    return lines;
}

std::string GetComment(const std::string& text) {
    std::size_t end = 0;
    while (end < text.size() && text[end] == ';')
        end = text.find('\n', end) + 1;
    return text.substr(0, end);
}

Lines Without(const Lines& lines, const Lines& others) {
    Lines rest;
    std::ranges::set_difference(lines, others, std::inserter(rest, rest.end()));
    return rest;
}

std::string Join(const Lines& lines) {
    std::string text;
    for (const std::string& line : lines)
        text += line + "\n";
    return text;
}

} // namespace

// As on a new machine, which draws all that the list has and whose shaders the game still has. What else the
// game draws is missing in the list. TARN_RECORD=1 writes it anew.
//
// Which models are just then seen in haze, with a silhouette, or in a frame without the screen effect,
// depends on how fast the machine is. Kinds stay in the list as long as their shaders do: after a change to
// the shader of all models, record twice, the second time bound to one processor.
TEST(Draws, AreAllListed) {
    LayOutGame();
    std::filesystem::remove("game/ShaderCache"); // other tests' one
    for (const auto& [side, pixels] : {std::pair{"ScreenWidth", "640"}, {"ScreenHeight", "480"}})
        WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", side, pixels);
    std::filesystem::remove("Draws.txt");
    setenv("TARN_DRAWS", std::filesystem::absolute("Draws.txt").c_str(), 1);
    EXPECT_EQ(PlayTarn(
                  [](Player& player) {
                      player.WaitUntil([] { return Pilot::Game().menu != nullptr; });
                      Pilot::Game().clock.fixedStepMode = true;
                      for (const Stop& stop : tour::Stops) {
                          SCOPED_TRACE(stop.name);
                          stop.show(player);
                      }
                  },
                  {.again = true}),
              0);
    unsetenv("TARN_DRAWS");
    const std::string list = ReadWholeFile(List).value_or("");
    const Lines listed = ReadKinds(list), drawn = ReadKinds(ReadWholeFile("Draws.txt").value_or(""));
    if (std::getenv("TARN_RECORD")) {
        WriteWholeFile(List, GetComment(list) + Join(drawn));
        return;
    }
    const char* const help = "TARN_RECORD=1 ./test draws lists them anew";
    EXPECT_EQ(Join(Without(drawn, listed)), "") << "these are missing; " << help;
    EXPECT_EQ(Join(Without(listed, drawn)), "") << "the game has no such shaders any more; " << help;
}
