#pragma once

#include "engine/gui/drawn_window.h"

#include <string>
#include <vector>

class N5fFont;

// The tasks of a mission with their states, the main ones first. Long ones have several lines. When there is
// little room they move together.
class MissionTexts final : public N5wgWindow {
public:
    MissionTexts(const N5wRectangle& place, N5fFont* font);

    struct Task {
        std::string text, state;
        bool primary;
        DWORD colour;
    };
    std::vector<Task> tasks;

    void OnDraw() override;

private:
    enum Mode { Measure, Write };
    float LayOut(float gap, Mode mode) const;                             // gives the height
    float LayOutGroup(bool primary, float y, float gap, Mode mode) const; // gives the end

    N5fFont* const font;
};
