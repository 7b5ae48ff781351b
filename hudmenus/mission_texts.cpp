/*
 * Draws numbered tasks with their states into a window, in two groups with a heading between them.
 * OnDraw tries ever smaller gaps. The same layout code runs once to measure and once to write, so
 * both agree on the heights. Task lines that find no room even without gaps are left out.
 */
#include "hudmenus/mission_texts.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/gui/text_lines.h"
#include "engine/gui/text_place.h"

#include <algorithm>

MissionTexts::MissionTexts(const N5wRectangle& place, N5fFont* font)
    : N5wgWindow(0, "MissionTexts", place)
    , font(font) {}

// Heights are parts of the screen.

void MissionTexts::OnDraw() {
    N5wgWindow::OnDraw();
    DevApplyStagePreset(0);
    const float room = GetRectangle().Height() * 0.01f;
    for (const float gap : {0.02f, 0.01f, 0.0f})
        if (gap == 0 || LayOut(gap, Measure) <= room) {
            LayOut(gap, Write);
            return;
        }
}

// An empty list counts as all primary, so neither the heading nor the second group comes up.
float MissionTexts::LayOut(float gap, Mode mode) const {
    float y = LayOutGroup(true, 0, gap, mode);
    if (std::ranges::all_of(tasks, &Task::primary))
        return y;
    if (mode == Write) {
        const N5wPoint place = N5wToTextPlace(GetScreenPosition());
        font->DrawText(place.x, place.y + y + gap, 0xFFFFFFFF, Localise("hud_missions_secondary"));
    }
    return LayOutGroup(false, y + 2 * gap + font->GetHeight(), gap, mode);
}

// Numbers start at 1 in each group. y grows in both modes, also past lines that aren't written,
// and the gap after the last task is part of the result.
float MissionTexts::LayOutGroup(bool primary, float y, float gap, Mode mode) const {
    constexpr float textPart = 0.7f, statePart = 0.8f; // of the width
    const float width = GetRectangle().Width() * 0.01f, room = GetRectangle().Height() * 0.01f;
    const N5wPoint place = N5wToTextPlace(GetScreenPosition());
    int number = 0;
    for (const Task& task : tasks) {
        if (task.primary != primary)
            continue;
        // In a window 40 wide, which is 0.4 of the screen, text breaks at 0.28 and states start at
        // 0.32.
        const auto lines = N5wBreakLines(std::to_string(++number) + ". " + task.text, width * textPart,
                                         [&](char letter) { return font->GetCharWidth(letter); });
        if (mode == Write && y + font->GetHeight() <= room)
            font->DrawText(place.x + width * statePart, place.y + y, task.colour, task.state);
        for (const N5wTextLine& line : lines) {
            if (mode == Write && y + font->GetHeight() <= room)
                font->DrawText(place.x, place.y + y, task.colour, line.text);
            y += font->GetHeight();
        }
        y += gap;
    }
    return y;
}
