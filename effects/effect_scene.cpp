/*
 * Holds the one scene that the game provides, and works out how loud and from which side a sound
 * is heard.
 */
#include "effects/effect_scene.h"

#include <algorithm>

namespace {

std::unique_ptr<EffectScene> current;

} // namespace

EffectScene* EffectScene::Get() { return current.get(); }
void EffectScene::Set(std::unique_ptr<EffectScene> scene) { current = std::move(scene); }

HeardSound HearSound(const N5mVector& fromListener, float minDistance, float maxDistance) {
    const float distance = fromListener.Length();
    // So near there is no useful direction, and at the listener himself the pan would divide by
    // zero.
    if (distance < 0.01f)
        return {1, 0};
    const float pan = 0.1f * fromListener.x / distance;
    if (distance > maxDistance)
        return {0, pan};
    // With distances of 10 and 110, a sound at 60 has volume 1 - 50 / 100 = 0.5.
    return {1 - std::max(0.0f, distance - minDistance) / (maxDistance - minDistance), pan};
}
