/*
 * Carries the light of the star system to the renderer, where light 0 is the sun and light 1 the
 * glow of the sky. UpdateSunFlare asks the star system and keeps the answers in the game; the two
 * setters read them from there, so it has to run first for a frame to show the present light.
 */
#include "app/scene_light.h"

#include "app/game_app.h"
#include "engine/render/scene_lights.h"
#include "universe/location.h"

#include <algorithm>

namespace {

// Index 0 is the lowest byte: of 0x80FF0000, index 2 gives 255 / 255 = 1 and index 3 gives 128 /
// 255, about 0.5.
float Channel(DWORD colour, int index) { return static_cast<float>(colour >> index * 8 & 0xFF) / 255; }

void SetColour(DWORD colour, unsigned light) {
    SetLightColor(Channel(colour, 0), Channel(colour, 1), Channel(colour, 2), Channel(colour, 3), light);
}

void SetDirection(const N5mVector& direction, const N5mMatrix& fromLocation, unsigned light) {
    // A vector of no length points nowhere, so the light keeps the direction it had.
    if (direction.LengthSquared() == 0)
        return;
    N5mVector turned;
    direction.TransformDirection(turned, fromLocation);
    SetLightDirection(turned.x, turned.y, turned.z, light);
}

} // namespace

N5mVector TowardsSun(const GameApp& game) {
    N5mMatrix turn;
    N5mVector towards;
    return (-game.sunDirection).TransformDirection(towards, turn.RotationY(game.gameClock));
}

void SetLightColours(const GameApp& game) {
    SetColour(game.sunColour, 0);
    SetColour(game.skyColour, 1);
    const auto ambient = [&](int index) {
        // Both ambients add up but stop at full light: 0.7 and 0.5 give 1, not 1.2.
        return std::min(Channel(game.sunAmbient, index) + Channel(game.skyAmbient, index), 1.f);
    };
    SetAmbientColor(ambient(0), ambient(1), ambient(2), ambient(3));
}

void SetLightDirections(const GameApp& game, const N5mMatrix& fromLocation) {
    SetDirection(-TowardsSun(game), fromLocation, 0);
    SetDirection(game.skyDirection, fromLocation, 1);
    SetLightEnabled(1, 0);
    SetLightEnabled(game.skyLightOn, 1);
}

void GameApp::UpdateSunFlare() {
    if (!starSystem)
        return;
    TarnLocation::Light light;
    light.direction = sunDirection;
    // The old direction goes in with the request, so it survives if the call leaves it alone.
    starSystem->GetSunLight(light);
    sunDirection = light.direction;
    sunColour = light.colour;
    sunAmbient = light.ambient;

    light = {{0, 0, 1}, 0, 0};
    skyLightOn = starSystem->GetSkyLight(light);
    skyDirection = light.direction;
    skyColour = light.colour;
    skyAmbient = light.ambient;
}
