#include "effects/sparks.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

#include <algorithm>
#include <cmath>

SparkBurst::SparkBurst(const Kind& kind, const N5mVector& way, const N5mVector& fall)
    : kind(kind)
    , fall(fall) {
    for (N5mVector& streak : streaks)
        streak = Normalized(way + SignedRandomVector()) * (kind.speed * (0.5f + RandomFraction()));
}

bool SparkBurst::Advance(float time) {
    age += time;
    return age <= kind.duration;
}

void SparkBurst::Collect(std::vector<Streak>& seen) const {
    const float brightness = std::sqrt(std::max(1 - age / kind.duration, 0.0f));
    for (const N5mVector& way : streaks)
        seen.push_back(
            {way * age + fall * (age * age / 2), (way + fall * age) * kind.length, kind.width, brightness});
}

namespace {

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
    , burst({0.45f, 40, 0.6f, 0.07f}, normal + toShooter * 0.6f, FallAt(position)) {}

void Sparks::Update() {
    const float time = manager->clock.frameTime;
    position += Widen(velocity * time);
    if (!burst.Advance(time))
        flags = Deleting;
}

void Sparks::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix place = viewer.turn;
    place.t = viewer.ToScene(position);
    const WorldPlace placed(place);
    std::vector<Streak> seen;
    burst.Collect(seen);
    pen.Draw(seen, {1, 0.8f, 0.5f, 1});
}
