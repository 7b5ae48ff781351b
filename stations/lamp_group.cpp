/*
 * Holds a group of lights in the flare manager for one object and makes it anew when needed. Show
 * must succeed in a frame before Set is called, as it creates the handles and gives the group its
 * matrices.
 */
#include "stations/lamp_group.h"

#include "engine/render/device.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"

void LampGroup::Release() {
    // A group that belongs to an earlier manager is just forgotten; the present one doesn't know
    // it.
    if (group && game.flares && game.flares->number == manager)
        game.flares->DestroyLightGroup(group);
    group = nullptr;
    lamps.clear();
}

bool LampGroup::Show(int count) {
    if (!game.flares || count <= 0)
        return false;
    FlareManager& flares = *game.flares;
    // A new manager or another number of lamps makes the old handles useless.
    if (!group || manager != flares.number || lamps.size() != static_cast<std::size_t>(count)) {
        Release();
        manager = flares.number;
        group = flares.CreateLightGroup(static_cast<unsigned>(count), false);
        for (int i = 0; group && i < count; ++i)
            lamps.push_back(flares.AddLight(group, {}, false));
        if (!group)
            return false;
    }
    N5mMatrix world, view, projection;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    flares.ShowGroup(group, true);
    // The world matrix is included because lamps are placed in the object's frame.
    flares.SetGroupMatrix(group, world * view, projection);
    return true;
}

void LampGroup::Set(int lamp, bool shines, const N5mVector& place, float distance, int effect,
                    float farthest) {
    // It falls evenly with distance: 3500 of 7000 metres give 0.5. Beyond the farthest it is
    // negative, and the lamp goes out.
    const float brightness = 1 - distance / farthest;
    FlareManager::LightHandle* const handle = lamps[static_cast<std::size_t>(lamp)];
    shines &= brightness > 1.0f / 256;
    if (shines)
        game.flares->SetLight(handle, {place, brightness, effect});
    game.flares->EnableLight(handle, shines);
}

float MeasureDistance(const TVector<double>& position, const N5mQuaternion& orientation,
                      const N5mVector& place, const TVector<double>& viewer) {
    // Narrowed to float only after the subtraction, so that large coordinates don't cost
    // precision.
    return static_cast<float>((position + Widen(ToWorld(orientation, place)) - viewer).Length());
}
