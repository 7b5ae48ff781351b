/*
 * Fetches the light of the sun and of a near planet from the location and passes it to the device,
 * as lights 0 and 1. ShineOn fills the fields that the two setters read, so it comes first.
 */
#include "objects/scene_light.h"

#include "engine/render/scene_lights.h"
#include "objects/location.h"

#include <algorithm>

namespace {

// Index 1 takes bits 8 to 15: 0x8000 gives 128 / 255, about 0.5.
float Channel(DWORD colour, int index) { return static_cast<float>(colour >> index * 8 & 0xFF) / 255; }

void SetColour(DWORD colour, unsigned light) {
    SetLightColor(Channel(colour, 0), Channel(colour, 1), Channel(colour, 2), Channel(colour, 3), light);
}

void SetDirection(const N5mVector& direction, const N5mMatrix& fromLocation, unsigned light) {
    // Without a direction the light keeps the one it had.
    if (direction.LengthSquared() == 0)
        return;
    N5mVector turned;
    direction.TransformDirection(turned, fromLocation);
    SetLightDirection(turned.x, turned.y, turned.z, light);
}

} // namespace

void SceneLight::ShineOn(const TarnLocation& location) {
    TarnLocation::Light light;
    light.direction = sunDirection;
    location.GetSunLight(light);
    sunDirection = light.direction;
    sunColour = light.colour;
    sunAmbient = light.ambient;

    // Starts afresh, so that nothing of the sun's light is taken for the planet's.
    light = {{0, 0, 1}, 0, 0};
    skyLightOn = location.GetSkyLight(light);
    skyDirection = light.direction;
    skyColour = light.colour;
    skyAmbient = light.ambient;
}

N5mVector SceneLight::TowardsSun() const {
    N5mMatrix turn;
    N5mVector towards;
    return (-sunDirection).TransformDirection(towards, turn.RotationY(skyTurn));
}

void SceneLight::SetColours() const {
    SetColour(sunColour, 0);
    SetColour(skyColour, 1);
    const auto ambient = [&](int index) {
        // The device has one ambient colour for both, so they are added: 0.7 and 0.5 end at 1.
        return std::min(Channel(sunAmbient, index) + Channel(skyAmbient, index), 1.f);
    };
    SetAmbientColor(ambient(0), ambient(1), ambient(2), ambient(3));
}

void SceneLight::SetDirections(const N5mMatrix& fromLocation) const {
    // TowardsSun points against the light, and the device is given the way it travels.
    SetDirection(-TowardsSun(), fromLocation, 0);
    SetDirection(skyDirection, fromLocation, 1);
    SetLightEnabled(1, 0);
    SetLightEnabled(skyLightOn, 1);
}
