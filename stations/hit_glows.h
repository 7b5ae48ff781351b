#pragma once

#include "effects/sheath.h"

#include <array>

// A force field that lights up where shots hit it, and fades within seconds.
class HitGlows {
public:
    void Load(const std::string& settings); // on any thread; until then there is lightning alone
    void Add(const N5mVector& place);       // one that is next to another lights that one up again
    void Update(float time);
    // With the world matrix of what it protects. Metres: how wide a light is, and how far the field reaches.
    void Render(float size, const N5mVector& reach);
    int Count() const { return count; }

private:
    struct Glow {
        N5mVector place;
        float strength = 0;
    };
    static constexpr int Most = 40;

    std::unique_ptr<Sheath::Prototype> type;
    std::unique_ptr<PullEffect> field;
    std::array<Glow, Most> glows;
    int count = 0;
};
