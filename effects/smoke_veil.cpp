#include "effects/smoke_veil.h"

#include <utility>

void SmokeVeil::AddPuff(const N5mVector& place, float width, float opacity) {
    if (current && place.z > 0)
        current->puffs.push_back({place.x / place.z, place.y / place.z, width / 2 / place.z, opacity});
}

void SmokeVeil::AddMist(float opacity) {
    if (current)
        current->clear *= 1 - opacity;
}

void SmokeVeil::AddSheet(Opacity opacity) {
    if (current)
        current->sheets.push_back(std::move(opacity));
}

float SmokeVeil::GetClear(const N5mVector& towards) {
    if (!current || towards.z <= 0)
        return 1;
    const float x = towards.x / towards.z, y = towards.y / towards.z;
    float clear = current->clear;
    for (const Puff& puff : current->puffs) {
        const float right = x - puff.x, up = y - puff.y;
        const float inside = 1 - (right * right + up * up) / (puff.radius * puff.radius);
        if (inside > 0)
            clear *= 1 - puff.opacity * inside * inside;
    }
    for (const Opacity& sheet : current->sheets)
        clear *= 1 - sheet(towards);
    return clear;
}
