#include "effects/effect_scene.h"

namespace {

std::unique_ptr<EffectScene> current;

} // namespace

EffectScene* EffectScene::Get() { return current.get(); }
void EffectScene::Set(std::unique_ptr<EffectScene> scene) { current = std::move(scene); }
