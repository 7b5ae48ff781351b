#pragma once

#include "hudmenus/captions.h"

#include <array>

// Where the arrows stand that lead to what isn't seen: at the border of the screen, where a straight line
// from the middle meets it. From what may not be covered they give way inwards, or along the border where
// they would come too near to the sight.
class ArrowRing {
public:
    // Of an arrow, and how far from the middle it stands; parts of the screen, as all that follows.
    ArrowRing(float size, float border)
        : size(size)
        , border(border) {}

    // What may not be covered, and the middle, into which no arrow gives way.
    void Avoid(const std::vector<CaptionPlace>& covers, const CaptionPlace& middle);

    struct Point {
        float x, y; // from the middle of the screen
    };
    Point Find(float x, float y) const; // for what lies in that direction

    const float size;

private:
    static constexpr int Count = 96;
    // A part of the ring where arrows may stand, between two where they may not. Of these it serves the
    // halves next to it, so that nobody's arrow is lost, and their order stays.
    struct Stretch {
        float begin, length, before, after; // in steps
    };

    float FindReach(float angle, float wanted) const; // 0 without a free place
    float GetBorder(float angle) const;
    void FindStretches();
    void Smooth();
    float Shift(float step) const;

    const float border;
    std::vector<CaptionPlace> avoided;
    CaptionPlace middle{};
    std::array<float, Count> reach{}; // in each direction; 0 where nothing is free
    std::vector<Stretch> stretches;   // none: all is free, or nothing
};
