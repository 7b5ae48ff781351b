#include "effects/explosion_element.h"

#include "effects/effect_scene.h"
#include "effects/near_far_split.h"
#include "engine/application/application.h"

ExplosionElement::ExplosionElement(const char* name, std::uint32_t priority, std::uint32_t mask,
                                   const TVector<double>& position, float lifetime)
    : N5aTask(name, priority, mask)
    , position(position)
    , lifetime(lifetime) {}

// Asteroids are drawn by their field, near ones too, and hide what is behind them there.
void ExplosionElement::PlaceIn(bool room) {
    const EffectScene* scene = EffectScene::Get();
    localSpace = room;
    if (room)
        renderMask = RoomMask;
    else if (!scene || !scene->IsAsteroidField())
        renderMask = SplitMask;
}

void ExplosionElement::Update() {
    Advance(manager->clock.frameTime);
    if (IsOver())
        flags |= Deleting;
}

N5mVector ExplosionElement::GetPosition() const {
    if (localSpace || renderMask == RoomWorldMask)
        return position.ToFloat();
    return EffectScene::FindViewer().value_or(EffectScene::Viewer()).ToScene(position);
}

bool ExplosionElement::IsInHalf(const N5mMatrix& view) const {
    if (renderMask != SplitMask)
        return true;
    N5mMatrix back;
    const N5mVector fromCamera = GetPosition() - N5mMatrix::Inverse(back, view).t;
    const bool near = fromCamera.LengthSquared() <= nearFarSplit.radius * nearFarSplit.radius;
    return near == nearFarSplit.inner;
}
