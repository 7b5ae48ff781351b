/*
 * Packs lights and matrices into the registers of the vertex shaders, and keeps the lights of a
 * group in such an order that those that are on fill the places below active. Add and Enable keep
 * that order by swapping lights across the border. Points and handles are swapped together, so the
 * index in a handle goes on naming the same light.
 */
#include "universe/light_groups.h"

#include <algorithm>
#include <utility>

// Behind the last effect the shaders would take places of lights for the size of a sprite.
Register PackLight(const FlareManager::LightPoint& point) {
    // Effect 3 with size 5 becomes 3.5. The limit of 9.99 keeps the size's part below 1, so that
    // it can't spill into the effect's number.
    const int effect = std::clamp(point.effect, 0, EffectCapacity - 1);
    return {point.position.x, point.position.y, point.position.z,
            static_cast<float>(effect) + std::clamp(point.size, 0.0f, 9.99f) * 0.1f};
}

std::array<Register, 4> PackClipMatrix(const N5mMatrix& view, const N5mMatrix& projection) {
    // A perspective projection needs only these four numbers beside the 1 that takes the depth
    // over into the last column. So that column is the depth itself.
    const float p11 = projection.x.x, p22 = projection.y.y, p33 = projection.z.z, p43 = projection.t.z;
    const Register depth{view.x.z, view.y.z, view.z.z, view.t.z};
    return {{{p11 * view.x.x, p11 * view.y.x, p11 * view.z.x, p11 * view.t.x},
             {p22 * view.x.y, p22 * view.y.y, p22 * view.z.y, p22 * view.t.y},
             {p33 * depth[0], p33 * depth[1], p33 * depth[2], p33 * depth[3] + p43},
             depth}};
}

FlareManager::LightHandle* FlareManager::LightGroup::Add(const LightPoint& point, bool enabled) {
    // A new light starts behind the border, as one that is off, and Enable then brings it to the
    // front. The handle is owned here, and its address stays the same when the vectors grow or
    // swap.
    points.push_back(PackLight(point));
    handles.push_back(
        std::make_unique<LightHandle>(LightHandle{this, static_cast<unsigned>(handles.size())}));
    LightHandle* handle = handles.back().get();
    if (enabled)
        Enable(*handle, true);
    return handle;
}

bool FlareManager::LightGroup::Enable(const LightHandle& light, bool on) {
    const bool before = light.index < active;
    // active++ names the first light that is off, --active the last one that is on. After the swap
    // the border lies on the other side of this light.
    if (on && !before)
        Swap(light.index, active++);
    else if (!on && before)
        Swap(light.index, --active);
    return before;
}

void FlareManager::LightGroup::Swap(unsigned a, unsigned b) {
    std::swap(points[a], points[b]);
    std::swap(handles[a], handles[b]);
    handles[a]->index = a;
    handles[b]->index = b;
}
