#pragma once

#include "engine/core/vector.h"

#include <functional>
#include <vector>

// What smoke, steam and clouds leave of the lights that are drawn last, over everything: the sun's glare, the
// flares of stars, lamps and flashes. Those who draw them tell the veil of the picture that is being drawn,
// if it has one.
class SmokeVeil {
public:
    SmokeVeil() { current = this; }
    ~SmokeVeil() { current = nullptr; }
    SmokeVeil(const SmokeVeil&) = delete;
    SmokeVeil& operator=(const SmokeVeil&) = delete;

    // A soft round puff, as the eye sees it, with the opacity of its middle.
    static void AddPuff(const N5mVector& place, float width, float opacity);
    // Round the eye, which sees lamps in it some hundred metres away. Very dense mist has more than 1.
    static void AddMist(float opacity);
    // Something with gaps all round, before a light that is so many metres away. It is asked until the
    // picture is finished.
    using Opacity = std::function<float(const N5mVector& towards, float distance)>;
    static void AddSheet(Opacity opacity);
    // How much light from far away comes through, 0 to 1. The direction is the eye's, too.
    static float GetClear(const N5mVector& towards);
    static float GetClearBefore(const N5mVector& lamp); // the same for one that is there

private:
    struct Puff {
        float x, y, radius; // at a distance of 1
        float opacity;
        float distance;
    };
    float GetClear(const N5mVector& towards, float distance) const; // without mist
    std::vector<Puff> puffs;
    std::vector<Opacity> sheets;
    float mist = 0;

    static inline SmokeVeil* current = nullptr;
};
