#pragma once

#include "engine/gui/window.h"

// Moves a window away from its place and back, in a third of a second.
class MenuSlide {
public:
    MenuSlide(N5wWindow& window, const N5wPoint& way); // in percent of the parent

    void Toggle() { direction = position < 1 ? 1 : -1; }
    void Step(float seconds);

private:
    N5wWindow& window;
    const N5wRectangle home;
    const N5wPoint way;
    float position = 0; // 0: at home, 1: away
    int direction = 0;
};
