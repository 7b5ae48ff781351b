#pragma once

#include "engine/gui/window.h"

#include <algorithm>

// Moves a window to and fro between two places, in a third of a second. What is linked to another slide goes
// with it.
class Slide {
public:
    explicit Slide(N5wWindow& window, const Slide* linked = nullptr)
        : window(window)
        , linked(linked) {}

    void SetWay(const N5wRectangle& newFrom, const N5wRectangle& newTo) {
        from = newFrom;
        to = newTo;
        Place();
    }
    void Turn() { direction = position < 1 ? 1 : -1; }

    void Step(float time) {
        constexpr float speed = 3; // ways a second
        position = std::clamp(position + direction * time * speed, 0.f, 1.f);
        Place();
    }

    float position = 0;  // 1: all the way
    float direction = 0; // 1 or -1; 0 until it is moved first

private:
    N5wPoint GetOffset() const { return {(to.left - from.left) * position, (to.top - from.top) * position}; }
    void Place() {
        const N5wPoint own = GetOffset(), more = linked ? linked->GetOffset() : N5wPoint{0, 0};
        const float x = own.x + more.x, y = own.y + more.y;
        window.SetRectangle({from.left + x, from.right + x, from.top + y, from.bottom + y});
    }

    N5wWindow& window;
    const Slide* const linked;
    N5wRectangle from{}, to{};
};
