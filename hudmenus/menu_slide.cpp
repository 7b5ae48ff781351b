/*
 * Moves a window by a share of its way, which Step advances by three ways a second and stops at
 * either end. Each position is reckoned from the stored home, so rounding errors don't add up.
 */
#include "hudmenus/menu_slide.h"

#include <algorithm>

MenuSlide::MenuSlide(N5wWindow& window, const N5wPoint& way)
    : window(window)
    , home(window.GetRectangle())
    , way(way) {}

void MenuSlide::Step(float seconds) {
    constexpr float speed = 3; // ways a second
    if (direction == 0)
        return;
    position = std::clamp(position + static_cast<float>(direction) * seconds * speed, 0.0f, 1.0f);
    if (position == 0 || position == 1)
        direction = 0;
    const float x = way.x * position, y = way.y * position;
    window.SetRectangle({home.left + x, home.right + x, home.top + y, home.bottom + y});
}
