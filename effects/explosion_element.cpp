/*
 * Puts one picture of an explosion into its passes, ages it, and turns its stored position into
 * the coordinates it is drawn in. AddTo has to come before the first Render. It settles the mask,
 * the coordinate space and the height that the position methods and IsInHalf read.
 */
#include "effects/explosion_element.h"

#include "effects/effect_scene.h"
#include "effects/near_far_split.h"
#include "engine/application/application.h"

#include <algorithm>

ExplosionElement::ExplosionElement(const char* name, std::uint32_t priority, std::uint32_t mask,
                                   const TVector<double>& position, float lifetime)
    : N5aTask(name, priority, mask)
    , position(position)
    , lifetime(std::max(0.001f, lifetime)) {}

void ExplosionElement::AddTo(N5aApplication& application, bool inRoom) {
    localSpace = inRoom;
    // Of the constructor's masks only DistortionMask makes a difference here. Others, such as a
    // ring's LocationMask, are replaced by RoomMask or SplitMask.
    if (renderMask == DistortionMask)
        renderMask = inRoom ? RoomDistortionMask : DistortionMask;
    else
        renderMask = inRoom ? RoomMask : SplitMask;
    if (const EffectScene* const scene = inRoom ? nullptr : EffectScene::Get())
        height = scene->GetHeight(position);
    application.AddTask(this);
}

void ExplosionElement::Update() {
    Advance(manager->clock.frameTime);
    if (IsOver())
        flags |= Deleting;
}

N5mVector ExplosionElement::GetPosition() const {
    if (localSpace)
        return position.ToFloat();
    return EffectScene::FindViewer().value_or(EffectScene::Viewer()).ToScene(position);
}

N5mVector ExplosionElement::GetPositionOverGround(float room) const {
    // In a room or without a scene the height is still infinite, so the position stays as it is.
    if (height >= room)
        return GetPosition();
    TVector<double> up;
    TVector<double>::GetNormalized(up, position);
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    // At height 2 with room 5 it is raised by 3 metres, away from the origin.
    return viewer.ToScene(position + up * static_cast<double>(room - height));
}

bool ExplosionElement::IsInHalf(const N5mMatrix& view) const {
    if (renderMask != SplitMask)
        return true;
    N5mVector seen;
    return nearFarSplit.Takes(GetPosition().TransformPoint(seen, view));
}
