/*
 * Writes a centred row of captioned figures over the flight while the player's ship takes part in
 * a race of the running mission. Write looks up the mission and the race on each call; without a
 * race or a game font it drops the large font and gives nothing. Otherwise ListFigures turns the
 * race's news into names and values, which stand in equal columns, the value below its name. The
 * texts go to the caller's ShadedTexts, which keeps a pointer to the large font, so they must be
 * drawn before a later call drops it.
 */
#include "hudmenus/race_board.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/races.h"
#include "objects/scenario.h"
#include "player/ship_tarn.h"
#include "windows/menu_kit.h"

#include <cstdio>
#include <string>
#include <vector>

namespace {

constexpr DWORD FigureColour = DevMakeColor(255, 255, 255, 255),
                FigureNameColour = DevMakeColor(170, 235, 240, 255),
                GoColour = DevMakeColor(90, 255, 70, 255);

struct Figure {
    const char* name; // an identifier of the string table
    std::string value;
    DWORD colour = FigureColour;
};

std::string FormatPart(int number, int all) { return std::to_string(number) + " / " + std::to_string(all); }

// Below two seconds the word for the start stands in place of the clock. After that the fraction
// is cut: 125.7 becomes 125 and reads 2:05. Minutes have no upper bound, so an hour reads 60:00.
Figure GetTime(double seconds) {
    constexpr double start = 2;
    if (seconds < start)
        return {"hud_race_time", Localise("hud_race_go"), GoColour};
    char text[32];
    const int whole = static_cast<int>(seconds);
    std::snprintf(text, sizeof text, "%d:%02d", whole / 60, whole % 60);
    return {"hud_race_time", text};
}

// The place is left out for a lone racer and the lap for a race of one lap, so the row has two to
// four figures.
std::vector<Figure> ListFigures(const RaceNews& news) {
    std::vector<Figure> figures;
    if (news.racers > 1)
        figures.push_back({"hud_race_place", FormatPart(news.place, news.racers)});
    figures.push_back(GetTime(news.time));
    figures.push_back({"hud_race_flag", FormatPart(news.gate, news.gates)});
    if (news.laps > 1)
        figures.push_back({"hud_race_lap", FormatPart(news.lap, news.laps)});
    return figures;
}

} // namespace

RaceBoard::RaceBoard(RunningGame& game)
    : game(game) {}
// It stands here because the unique_ptr needs the complete font type to delete it.
RaceBoard::~RaceBoard() = default;

std::optional<CaptionPlace> RaceBoard::Write(SightLayout::Point middle, ShadedTexts& texts) {
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    const QualificationRace* const race = mission ? FindRaceOf(*mission, *game.playerShip) : nullptr;
    if (!race || !game.font) {
        figures.reset();
        return {};
    }
    if (!figures) {
        figures = std::make_unique<N5fFont>();
        LoadMenuFont(*figures, "MainMenu");
    }
    constexpr float column = 0.09f;
    const std::vector<Figure> shown = ListFigures(race->GetNews());
    // The point is the middle of the row, while x is the middle of a column. Four columns are 0.36
    // wide, so the first is centred 0.135 to the left of the point and the last 0.135 to the
    // right.
    const float width = column * static_cast<float>(shown.size()), below = middle.y + game.font->GetHeight();
    float x = middle.x - (width - column) / 2;
    for (const auto& [name, value, colour] : shown) {
        texts.Write(x - game.font->GetTextWidth(Localise(name)) / 2, middle.y, FigureNameColour,
                    Localise(name));
        texts.Write(x - figures->GetTextWidth(value) / 2, below, colour, value, figures.get());
        x += column;
    }
    return CaptionPlace{middle.x - width / 2, middle.y, width, below + figures->GetHeight() - middle.y};
}
