#pragma once

#include "hudmenus/captions.h"
#include "hudmenus/shaded_texts.h"
#include "hudmenus/sight_layout.h"

#include <memory>
#include <optional>

// What the player wants to know all the time, in large letters: his place, the time and the next gate while
// he races, and how much is left of what his mission is about.
class FigureBoard {
public:
    explicit FigureBoard(RunningGame& game);
    ~FigureBoard();

    // Round a point of the screen. Gives where it stands; nothing when there are no figures.
    std::optional<CaptionPlace> Write(SightLayout::Point middle, ShadedTexts& texts);

private:
    RunningGame& game;
    std::unique_ptr<N5fFont> figures; // as long as there are any: the screen may have another size later
};
