#include "effects/sparks.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Duration = 0.45f;             // seconds
constexpr float Speed = 40;                   // metres per second
constexpr float Width = 0.6f, Length = 0.07f; // metres; seconds of its way

} // namespace

Sparks::Sparks(const TVector<double>& position, const N5mVector& normal, const N5mVector& toShooter,
               const N5mVector& velocity)
    : N5aTask("Sparks", 0, 1)
    , position(position)
    , velocity(velocity) {
    TVector<double> down;
    fall = TVector<double>::GetNormalized(down, position).ToFloat() * -9.8f;
    for (N5mVector& streak : streaks)
        streak = Normalized(normal + toShooter * 0.6f + SignedRandomVector()) *
                 (Speed * (0.5f + RandomFraction()));
}

void Sparks::Update() {
    const float time = manager->clock.frameTime;
    position += Widen(velocity * time);
    age += time;
    if (age > Duration)
        flags = Deleting;
}

void Sparks::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix place = viewer.turn;
    place.t = viewer.ToScene(position);
    const WorldPlace placed(place);
    const float brightness = std::sqrt(std::max(1 - age / Duration, 0.0f));
    std::vector<Streak> seen;
    for (const N5mVector& way : streaks)
        seen.push_back({way * age + fall * (age * age / 2), (way + fall * age) * Length, Width, brightness});
    pen.Draw(seen, {1, 0.8f, 0.5f, 1});
}
