/*
 * Collects the lamps once, when the room is built, and draws them again as the source of a halo.
 * The list points into the room's scene and owns none of the nodes.
 */
#include "interiors/bar_room.h"

#include "engine/render/device.h"
#include "game/running_game.h"

BarAnimation::BarAnimation(const Plan& plan)
    : InteriorRoom(plan) {
    if (scene.firstRoot)
        FindLamps(*scene.firstRoot);
}

void BarAnimation::FindLamps(N5tNode& node) {
    if (node.name.View().find("_svet") != std::string_view::npos) {
        lamps.push_back(&node);
        return;
    }
    for (N5tNode* child = node.firstChild; child; child = child->next)
        FindLamps(*child);
}

void BarAnimation::DrawScene(DWORD flags, DrawExtra extra) {
    InteriorRoom::DrawScene(flags, extra);
    // A room can be drawn by several calls; the halo comes with the transparent one.
    const bool isLast = extra.callback == &TransparentMaterialCallback;
    if (isLast && !lamps.empty() && !game.details.IsEnabled(Details::Bloom))
        Glow::RenderGlowable(*this, 1);
}

void BarAnimation::RenderGlowSource() {
    for (N5tNode* lamp : lamps) {
        DevPushWorldMatrix(ComputeNodeWorldTransform(lamp->parent), 1);
        lamp->Draw();
        DevPopWorldMatrix();
    }
}
