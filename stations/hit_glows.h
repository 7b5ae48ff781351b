#pragma once

#include "effects/sheath.h"

#include <array>

// A force field that lights up where shots hit it, and fades within seconds.
class HitGlows {
public:
    void Load(const std::string& settings); // on any thread; until then there is lightning alone
    // One that is next to another lights that one up again. Without a normal it faces away from the middle.
    void Add(const N5mVector& place, const N5mVector& normal);
    void Update(float time);
    void Render(float size); // metres across; with the world matrix of what it protects
    int Count() const { return count; }

private:
    struct Glow {
        N5mVector place, normal;
        float strength = 0;
    };
    static constexpr int Most = 40;

    std::unique_ptr<Sheath::Prototype> type;
    std::unique_ptr<PullEffect> field;
    std::array<Glow, Most> glows;
    int count = 0;
};
