/*
 * Holds the lights of a room and puts them into three light slots of the scene. Apply sets the
 * ambient colour and all three; ApplyToPerson then replaces slots 0 and 1 by the pair nearest to
 * somebody. These stay set until the next call, so Apply must run again before things that want
 * the room's own lights.
 */
#include "interiors/room_lights.h"

#include "engine/render/device.h"
#include "engine/render/scene_lights.h"

#include <algorithm>

namespace {

void SetSceneLight(unsigned index, const D3DLIGHT9& light, const N5mVector& direction) {
    const D3DCOLORVALUE& colour = light.Diffuse;
    SetLightColor(colour.r, colour.g, colour.b, colour.a, index);
    SetLightDirection(direction.x, direction.y, direction.z, index);
    SetLightEnabled(1, index);
}

N5mVector DirectionOf(const D3DLIGHT9& light) {
    return {light.Direction.x, light.Direction.y, light.Direction.z};
}

} // namespace

// Directional lights need a direction that isn't zero; the colours stay black until somebody sets
// them.
RoomLights::RoomLights() {
    for (D3DLIGHT9& light : lights) {
        light = {};
        light.Type = D3DLIGHT_DIRECTIONAL;
        light.Direction = {1, 1, 1};
    }
}

// The result points into characterLights and is good only until that vector changes.
const RoomLights::CharacterLight* RoomLights::FindNearest(const N5mVector& place) const {
    const auto nearest = std::ranges::min_element(characterLights, {}, [&](const CharacterLight& light) {
        return (light.position - place).LengthSquared();
    });
    return nearest == characterLights.end() ? nullptr : &*nearest;
}

void RoomLights::Apply(const N5mMatrix& view) const {
    SetAmbientColor(ambient.x, ambient.y, ambient.z, 0);
    SetSceneLight(0, lights[0], DirectionOf(lights[0]));
    SetSceneLight(1, lights[1], DirectionOf(lights[1]));
    // The inverse of the view turns directions from camera space into the world, so light 2 moves
    // with the eye.
    N5mMatrix fromCamera;
    N5mMatrix::Inverse(fromCamera, view);
    N5mVector direction;
    SetSceneLight(2, lights[2], DirectionOf(lights[2]).TransformDirection(direction, fromCamera));
}

void RoomLights::ApplyToPerson(const N5mVector& place) const {
    const CharacterLight* nearest = FindNearest(place);
    if (!nearest)
        return;
    SetSceneLight(0, nearest->Light0, DirectionOf(nearest->Light0));
    SetSceneLight(1, nearest->Light1, DirectionOf(nearest->Light1));
}
