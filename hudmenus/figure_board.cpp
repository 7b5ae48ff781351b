/*
 * Writes a row of figures round a point of the screen, those of the race first and then the gauges
 * of the mission. The figures are collected anew with each call, and each gets a column of the
 * same width, with its name above in the game's font and its value below in a larger one. That
 * font is loaded with the first figure and given up when there are none.
 */
#include "hudmenus/figure_board.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/races.h"
#include "objects/scenario.h"
#include "player/ship_tarn.h"
#include "windows/menu_kit.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <string>
#include <vector>

namespace {

constexpr DWORD FigureColour = DevMakeColor(255, 255, 255, 255),
                FigureNameColour = DevMakeColor(170, 235, 240, 255),
                GoColour = DevMakeColor(90, 255, 70, 255), WarningColour = DevMakeColor(255, 200, 60, 255),
                AlarmColour = DevMakeColor(255, 80, 50, 255);

struct Figure {
    std::string name, value;
    DWORD colour = FigureColour;
};

std::string FormatPart(int number, int all) { return std::to_string(number) + " / " + std::to_string(all); }

Figure GetTime(double seconds) {
    constexpr double start = 2;
    // The first two seconds show the signal to go instead of the time. After that 125.7 seconds
    // become 2:05.
    if (seconds < start)
        return {Localise("hud_race_time"), Localise("hud_race_go"), GoColour};
    char text[32];
    const int whole = static_cast<int>(seconds);
    std::snprintf(text, sizeof text, "%d:%02d", whole / 60, whole % 60);
    return {Localise("hud_race_time"), text};
}

void AddRace(std::vector<Figure>& figures, const RaceNews& news) {
    // A place says something only among several racers, and a lap only when there are several.
    if (news.racers > 1)
        figures.push_back({Localise("hud_race_place"), FormatPart(news.place, news.racers)});
    figures.push_back(GetTime(news.time));
    figures.push_back({Localise("hud_race_flag"), FormatPart(news.gate, news.gates)});
    if (news.laps > 1)
        figures.push_back({Localise("hud_race_lap"), FormatPart(news.lap, news.laps)});
}

Figure GetGauge(const Mission::Gauge& gauge) {
    // Rounded up, so that a small rest of 0.004 still reads 1 % and not 0 %. The colour goes by
    // the exact part: 0.295 reads 30 % but is already in the colour of alarm.
    const auto percent = static_cast<int>(std::ceil(gauge.part * 100));
    return {std::string(gauge.name), std::to_string(percent) + " %",
            gauge.part < 0.3f   ? AlarmColour
            : gauge.part < 0.6f ? WarningColour
                                : FigureColour};
}

} // namespace

FigureBoard::FigureBoard(RunningGame& game)
    : game(game) {}
FigureBoard::~FigureBoard() = default;

std::optional<CaptionPlace> FigureBoard::Write(SightLayout::Point middle, ShadedTexts& texts) {
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    std::vector<Figure> shown;
    // As soon as there is a mission, the player's ship must exist, too.
    if (const QualificationRace* const race = mission ? FindRaceOf(*mission, *game.playerShip) : nullptr)
        AddRace(shown, race->GetNews());
    if (mission)
        std::ranges::transform(mission->gauges, std::back_inserter(shown), GetGauge);
    if (shown.empty() || !game.font) {
        figures.reset();
        return {};
    }
    if (!figures) {
        figures = std::make_unique<N5fFont>();
        LoadMenuFont(*figures, "MainMenu");
    }
    constexpr float column = 0.09f;
    const float width = column * static_cast<float>(shown.size()), below = middle.y + game.font->GetHeight();
    // The middle of the first column: three columns are 0.27 wide, so round 0.5 they stand at
    // 0.41, 0.5 and 0.59.
    float x = middle.x - (width - column) / 2;
    for (const auto& [name, value, colour] : shown) {
        texts.Write(x - game.font->GetTextWidth(name) / 2, middle.y, FigureNameColour, name);
        texts.Write(x - figures->GetTextWidth(value) / 2, below, colour, value, figures.get());
        x += column;
    }
    // The width is that of the columns, not of the texts, which may reach beyond it.
    return CaptionPlace{middle.x - width / 2, middle.y, width, below + figures->GetHeight() - middle.y};
}
