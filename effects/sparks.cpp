/*
 * A burst draws its random velocities once, in its constructor; after that only its age changes,
 * and Collect works out from it where the streaks are. Sparks is the task around such a burst:
 * Update moves the place along with the surface and removes the task when the burst is over,
 * Render brings the streaks into the viewer's scene.
 */
#include "effects/sparks.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Most fly off in a ring round the normal that leans towards where the shot came from; a few scatter, down to
// the surface.
SparkBurst::SparkBurst(const Kind& kind, const N5mVector& from, const N5mVector& normal,
                       const N5mVector& fall)
    : kind(kind)
    , fall(fall) {
    constexpr float pi = std::numbers::pi_v<float>;
    // Rounding can push the product of two unit vectors past 1, where acos gives no number.
    const float height = std::clamp(normal.DotWith(from), -1.0f, 1.0f), slant = std::acos(height);
    const N5mVector level = from - normal * height;
    // A shot straight along the normal has no level part, so that any direction on the surface
    // will do.
    const N5mVector aside = level.Length() > 0.001f ? Normalized(level) : FrameOn(normal).x;
    N5mVector across;
    normal.Cross(across, aside);
    const float least = (pi / 2 - slant) / 2, most = (pi / 2 + slant) / 2;
    for (N5mVector& streak : streaks) {
        // From 0 to 2 half turns; 0 and 2 point to the shooter's side, 1 away from it.
        const float turn = 2 * RandomFraction(), beyond = 1 - std::abs(turn - 1); // 1 on the other side
        // The fifth power keeps most streaks near the ring: 0.5 becomes 0.03. With a slant of 60
        // degrees the ring leans 75 towards the shooter and 15 on the other side; the scatter
        // reaches 15 and 75 there, so both end at 90, on the surface.
        const float scatter = std::pow(SignedRandom(), 5.0f) * std::lerp(least, most, beyond);
        const float lean = most - slant * beyond + scatter;
        const N5mVector way = aside * std::cos(turn * pi) + across * std::sin(turn * pi);
        streak = (normal * std::cos(lean) + way * std::sin(lean)) * (kind.speed * (0.5f + RandomFraction()));
    }
}

bool SparkBurst::Advance(float time) {
    age += time;
    return age <= kind.duration;
}

void SparkBurst::Collect(std::vector<Streak>& seen) const {
    const float brightness = std::sqrt(std::max(1 - age / kind.duration, 0.0f));
    // Worked out from the start instead of summed up, so the path doesn't depend on the frame
    // rate. The streak points along the present velocity and bends down as it falls.
    for (const N5mVector& way : streaks)
        seen.push_back(
            {way * age + fall * (age * age / 2), (way + fall * age) * kind.length, kind.width, brightness});
}

namespace {

// Down is towards the origin of the world, so it differs from place to place.
N5mVector FallAt(const TVector<double>& position) {
    TVector<double> up;
    return TVector<double>::GetNormalized(up, position).ToFloat() * -9.8f;
}

} // namespace

Sparks::Sparks(const TVector<double>& position, const N5mVector& normal, const N5mVector& toShooter,
               const N5mVector& velocity)
    : N5aTask("Sparks", 0, 1)
    , position(position)
    , velocity(velocity)
    , burst({0.375f, 20, 0.6f, 0.14f}, toShooter, normal, FallAt(position)) {}

void Sparks::Update() {
    const float time = manager->clock.frameTime;
    position += Widen(velocity * time);
    if (!burst.Advance(time))
        flags = Deleting;
}

void Sparks::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    // The streaks are offsets along the world's axes; the viewer's turn brings them into the
    // scene, where the place becomes the translation.
    N5mMatrix place = viewer.turn;
    place.t = viewer.ToScene(position);
    const WorldPlace placed(place);
    std::vector<Streak> seen;
    burst.Collect(seen);
    pen.Draw(seen, {1, 0.8f, 0.5f, 1});
}
