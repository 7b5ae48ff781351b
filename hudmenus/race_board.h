#pragma once

#include "hudmenus/captions.h"
#include "hudmenus/shaded_texts.h"
#include "hudmenus/sight_layout.h"

#include <memory>
#include <optional>

// What the player wants to know while he races, in large letters: his place, the time and the next gate.
class RaceBoard {
public:
    explicit RaceBoard(RunningGame& game);
    ~RaceBoard();

    // Round a point of the screen. Gives where it stands; nothing when he doesn't race.
    std::optional<CaptionPlace> Write(SightLayout::Point middle, ShadedTexts& texts);

private:
    RunningGame& game;
    std::unique_ptr<N5fFont> figures; // during a race: the screen may have another size at the next one
};
