#pragma once

#include "effects/drawing.h"

#include <array>

// A force field that lights up where shots hit it, and fades within seconds.
class HitGlows {
public:
    void Add(const N5mVector& place); // one that is next to another lights that one up again
    void Update(float time);
    void Render(float size); // metres, with the world matrix of what it protects
    int Count() const { return count; }

private:
    struct Glow {
        N5mVector place;
        float strength = 0;
    };
    static constexpr int Most = 40;

    std::array<Glow, Most> glows;
    int count = 0;
};
