#include "effects/sparks.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

#include <cmath>

namespace {

constexpr float Duration = 0.45f;             // seconds
constexpr float Speed = 40;                   // metres per second
constexpr float Width = 0.6f, Length = 0.07f; // metres; seconds of its way

// Corners of all streaks: across, along, and the number.
const MeshData& Streaks(unsigned count) {
    return GetSharedMesh(
        {"Sparks", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLELIST, 2 * count, 1, [] {
             std::vector<float> vertices;
             for (int streak = 0; streak < 20; ++streak)
                 for (const auto& [x, y] : {std::pair{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}})
                     vertices.insert(vertices.end(),
                                     {float(x) - 0.5f, float(y), float(streak), float(x), float(y)});
             return vertices;
         }});
}

} // namespace

Sparks::Sparks(const TVector<double>& position, const N5mVector& normal, const N5mVector& toShooter,
               const N5mVector& velocity)
    : N5aTask("Sparks", 0, 1)
    , effect(LoadEffect("Sparks"))
    , texture(LoadEffectTexture("Resources\\iskra.tga"))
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
    if (!effect)
        return;
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix place = viewer.turn;
    place.t = viewer.ToScene(position);
    const WorldPlace placed(place);
    D3DXVECTOR4 starts[Count], ways[Count];
    for (unsigned i = 0; i < Count; ++i) {
        const N5mVector at = streaks[i] * age + fall * (age * age / 2),
                        way = (streaks[i] + fall * age) * Length;
        starts[i] = {at.x, at.y, at.z, Width};
        ways[i] = {way.x, way.y, way.z, 0};
    }
    effect->SetVectorArray("Starts", starts, Count);
    effect->SetVectorArray("Ways", ways, Count);
    effect->SetFloat("Brightness", std::sqrt(std::max(1 - age / Duration, 0.0f)));
    effect->SetTexture("SparkTexture", texture);
    DrawWithEffect(effect.get(), Streaks(Count));
}
