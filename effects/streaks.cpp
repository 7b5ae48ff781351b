#include "effects/streaks.h"

#include <algorithm>
#include <utility>

namespace {

constexpr unsigned Batch = 20; // streaks in one draw

// Corners of all streaks: across, along, and the number.
const MeshData& Quads() {
    return GetSharedMesh(
        {"Streaks", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLELIST, 2 * Batch, 1, [] {
             std::vector<float> vertices;
             for (unsigned streak = 0; streak < Batch; ++streak)
                 for (const auto& [x, y] : {std::pair{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}})
                     vertices.insert(vertices.end(),
                                     {float(x) - 0.5f, float(y), float(streak), float(x), float(y)});
             return vertices;
         }});
}

} // namespace

StreakPen::StreakPen(const char* texture)
    : effect(LoadEffect("Streaks"))
    , texture(LoadEffectTexture(texture)) {}

void StreakPen::Draw(const std::vector<Streak>& streaks, const D3DXVECTOR4& colour) const {
    if (!effect)
        return;
    effect->SetVector("Colour", colour);
    effect->SetTexture("StreakTexture", texture);
    D3DXVECTOR4 starts[Batch], ways[Batch];
    for (std::size_t first = 0; first < streaks.size(); first += Batch) {
        const unsigned count = unsigned(std::min<std::size_t>(Batch, streaks.size() - first));
        for (unsigned i = 0; i < count; ++i) {
            const Streak& streak = streaks[first + i];
            starts[i] = {streak.start.x, streak.start.y, streak.start.z, streak.width};
            ways[i] = {streak.way.x, streak.way.y, streak.way.z, streak.brightness};
        }
        effect->SetVectorArray("Starts", starts, count);
        effect->SetVectorArray("Ways", ways, count);
        DrawWithEffect(effect.get(), Quads(), 2 * count);
    }
}
