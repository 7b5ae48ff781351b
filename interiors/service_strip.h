#pragma once

#include "windows/menu_builder.h"
#include "windows/slide.h"

class RunningGame;

// What the player can look at from inside, too: the map, and his tasks. Its handle pushes it over the edge of
// the screen until only that is seen.
class ServiceStrip {
public:
    enum Command : int { Toggle = 0x10000041, OpenMap = 0x10000055, OpenTasks = 0x10000056 };

    ServiceStrip(RunningGame& game, MenuKit& kit);

    void Show() { frame->Show(); }
    void Hide() { frame->Hide(); }
    void Update(float time);
    bool OnCommand(std::intptr_t command); // false: not one of its own

private:
    void Open(int hudCommand) const;

    RunningGame& game;
    N5wExpertWindow* const frame; // belongs to the menu's page
    MenuBuilder build;
    N5wButtonWithText* tasks;
    std::string tasksCaption; // names a key
    Slide slide;
};
