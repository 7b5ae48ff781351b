/*
 * In an asteroid field the location's mask is chosen, elsewhere or without a scene the split one.
 */
#include "effects/near_far_split.h"

#include "effects/effect_scene.h"
#include "effects/explosion_element.h"

std::uint32_t ChooseLocationMask() {
    const EffectScene* const scene = EffectScene::Get();
    return scene && scene->IsAsteroidField() ? ExplosionElement::LocationMask : ExplosionElement::SplitMask;
}
