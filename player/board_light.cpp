/*
 * Raises the ambient light to a bluish minimum and sets up light 1 while an object lives, then
 * puts back both from the copy taken at its making.
 */
#include "player/board_light.h"

#include <algorithm>

BoardLight::BoardLight() {
    const D3DCOLORVALUE& dark = before.ambient;
    SetAmbientColor(std::max(dark.r, 0.17f), std::max(dark.g, 0.20f), std::max(dark.b, 0.24f), dark.a);
    SetLightDirection(0, 1, 0.4f, 1);
    SetLightColor(0.10f, 0.40f, 0.46f, 1, 1);
    SetLightEnabled(1, 1);
}

BoardLight::~BoardLight() {
    const N5mVector& towards = before.towards[1];
    const D3DCOLORVALUE &ambient = before.ambient, &second = before.colours[1];
    SetAmbientColor(ambient.r, ambient.g, ambient.b, ambient.a);
    // The copy points towards the light, SetLightDirection takes the opposite, hence the signs.
    SetLightDirection(-towards.x, -towards.y, -towards.z, 1);
    SetLightColor(second.r, second.g, second.b, second.a, 1);
    SetLightEnabled(before.on[1], 1);
}
