/*
 * Keeps a fixed number of grains in the world and turns them into streaks anew in each frame.
 * Update drops grains that fell behind or are too far away and puts them ahead again; Render only
 * draws the list. Since the list is emptied first, an early return means that nothing is seen.
 */
#include "effects/space_dust.h"

#include "effects/effect_scene.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float Reach = 300;  // metres
constexpr float Slowest = 10; // metres per second, as the next two
constexpr float Fading = 500, Gone = 800;
constexpr float Exposure = 0.03f;     // seconds of its way that a grain shows
constexpr float Shortest = 0.6f;      // metres
constexpr float BreadthAfar = 0.008f; // for each metre away, so that they are still seen

// Somewhere ahead, beside the way.
N5mVector PlaceAhead(const N5mVector& ahead) {
    // Z serves as the helper axis unless the way is nearly parallel to it, where the cross product
    // would vanish.
    const N5mVector across =
        Normalized(Cross(std::abs(ahead.z) < 0.9f ? N5mVector{0, 0, 1} : N5mVector{1, 0, 0}, ahead));
    const float angle = RandomFraction() * 2 * std::numbers::pi_v<float>;
    const N5mVector beside = across * std::cos(angle) + Cross(ahead, across) * std::sin(angle);
    // 60 to 300 metres ahead and 8 to 88 beside, so at most 313 away: within the 330 at which
    // Update would move the grain again.
    return ahead * (Reach * (0.2f + 0.8f * RandomFraction())) + beside * (8 + 80 * RandomFraction());
}

} // namespace

void SpaceDust::Update() {
    streaks.clear();
    const auto viewer = EffectScene::FindViewer();
    if (!viewer || !viewer->looksOut || EffectScene::Get()->IsInAir(viewer->position))
        return;
    const float speed = viewer->velocity.Length();
    if (speed < Slowest || speed >= Gone)
        return;
    // Full from 100 to 500 metres per second; half at 50 and at 650.
    const float strength = std::min({speed / 100, (Gone - speed) / (Gone - Fading), 1.0f});
    const N5mVector ahead = viewer->velocity * (1 / speed);
    N5mVector way = ahead * std::max(speed * Exposure, Shortest);
    way.TransformDirection(way, viewer->turn);
    for (TVector<double>& grain : grains) {
        N5mVector away = (grain - viewer->position).ToFloat();
        if (away.Length() > Reach * 1.1f || away.DotWith(ahead) < 0) {
            away = PlaceAhead(ahead);
            grain = viewer->position + Widen(away);
        }
        const float distance = away.Length(), near = std::clamp(1 - distance / Reach, 0.0f, 1.0f);
        // At 225 metres a grain is 1.9 metres broad and, by the root of 0.25, half as bright as
        // the strength allows. Beyond 300 it is black, so that new grains don't pop up.
        streaks.push_back(
            {viewer->ToScene(grain), way, 0.1f + BreadthAfar * distance, std::sqrt(near) * strength});
    }
}

void SpaceDust::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    pen.Draw(streaks, {0.9f, 1, 1.2f, 1});
}
