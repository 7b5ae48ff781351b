/*
 * Gathers what stands before distant lights while a picture is drawn, then tells how much light is
 * left in a direction. Puffs are kept as circles on a plane at a distance of 1, so that a
 * direction divided by its z can be compared with them. Each obstacle takes its part of what the
 * others leave. Without a veil the adders do nothing and the light is whole.
 */
#include "effects/smoke_veil.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

void SmokeVeil::AddPuff(const N5mVector& place, float width, float opacity) {
    // Behind the eye, or beside it, the division by z has no meaning.
    if (current && place.z > 0)
        current->puffs.push_back(
            {place.x / place.z, place.y / place.z, width / 2 / place.z, opacity, place.z});
}

void SmokeVeil::AddMist(float opacity) {
    if (current)
        current->mist += opacity;
}

void SmokeVeil::AddSheet(Opacity opacity) {
    if (current)
        current->sheets.push_back(std::move(opacity));
}

float SmokeVeil::GetClear(const N5mVector& towards) {
    return current ? (1 - std::min(current->mist, 1.0f)) *
                         current->GetClear(towards, std::numeric_limits<float>::infinity())
                   : 1;
}

float SmokeVeil::GetClearBefore(const N5mVector& lamp) {
    constexpr float seenInMist = 250; // metres, as ships are
    const float distance = lamp.Length();
    // Mist of 1 leaves a lamp 250 metres away about 0.37 of its light.
    return current ? std::exp(-current->mist * distance / seenInMist) * current->GetClear(lamp, distance) : 1;
}

float SmokeVeil::GetClear(const N5mVector& towards, float distance) const {
    if (towards.z <= 0)
        return 1;
    const float x = towards.x / towards.z, y = towards.y / towards.z;
    float left = 1;
    for (const Puff& puff : puffs) {
        const float right = x - puff.x, up = y - puff.y;
        const float inside = 1 - (right * right + up * up) / (puff.radius * puff.radius);
        // Who flies through it is hidden little by little.
        const float before = (distance - puff.distance) / (puff.radius * puff.distance);
        // A puff 20 metres wide, 100 metres ahead, has a radius of 0.1 here and counts fully from
        // 110 metres on; a lamp at 105 metres gets half of its opacity. Infinity gives the full
        // part, too.
        if (inside > 0 && before > 0)
            left *= 1 - puff.opacity * inside * inside * std::min(before, 1.0f);
    }
    for (const Opacity& sheet : sheets)
        left *= 1 - sheet(towards, distance);
    return left;
}
