/*
 * Packs each streak into two shader vectors, the start with the width and the way with the
 * brightness, and draws them in batches as numbered squares of two triangles. Without the effect
 * nothing is drawn.
 */
#include "effects/streaks.h"

#include <algorithm>

namespace {

constexpr unsigned StreakBatch = 20; // streaks in one draw

} // namespace

StreakPen::StreakPen(const char* texture)
    : effect(LoadEffect("Streaks"))
    , texture(LoadEffectTexture(texture)) {}

void StreakPen::Draw(const std::vector<Streak>& streaks, const D3DXVECTOR4& colour) const {
    if (!effect)
        return;
    effect->SetVector("Colour", colour);
    effect->SetTexture("StreakTexture", texture);
    D3DXVECTOR4 starts[StreakBatch], ways[StreakBatch];
    // 45 streaks make draws of 20, 20 and 5. The last sends just 5 entries, so what the arrays
    // still hold of the batch before isn't drawn.
    for (std::size_t first = 0; first < streaks.size(); first += StreakBatch) {
        const unsigned count = unsigned(std::min<std::size_t>(StreakBatch, streaks.size() - first));
        for (unsigned i = 0; i < count; ++i) {
            const Streak& streak = streaks[first + i];
            starts[i] = {streak.start.x, streak.start.y, streak.start.z, streak.width};
            ways[i] = {streak.way.x, streak.way.y, streak.way.z, streak.brightness};
        }
        effect->SetVectorArray("Starts", starts, count);
        effect->SetVectorArray("Ways", ways, count);
        DrawWithEffect(effect.get(), GetNumberedSquares(), 2 * count);
    }
}
