/*
 * Draws a row of arrows from near the middle of the screen towards the cursor, more of them the
 * further out it is. The constructor loads the two textures and reads the measures that Draw uses.
 */
#include "hudmenus/steering_arrows.h"

#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "game/input/mouse_settings.h"
#include "game/profile.h"
#include "game/running_game.h"

#include <algorithm>
#include <cmath>

SteeringArrows::SteeringArrows(RunningGame& game)
    : game(game)
    , quads("Hud") {
    const DeviceScope scope("Hud");
    arrow = LoadTextureFile("Resources\\HudElements\\arrow.tga");
    lastArrow = LoadTextureFile("Resources\\HudElements\\arrow_red.tga");
    IniGetInt(most, game.settingsPath, "SETTINGS", "HudMaxNumberArrows");
    IniGetFloat(radius, game.settingsPath, "SETTINGS", "HudArrowsRotateRadius");
    IniGetFloat(size, game.settingsPath, "SETTINGS", "HudSmallArrowLength");
    IniGetFloat(step, game.settingsPath, "SETTINGS", "HudLenBetweenArrow");
}

SteeringArrows::~SteeringArrows() {
    DevReleaseTexture(arrow);
    DevReleaseTexture(lastArrow);
}

void SteeringArrows::Draw(float cursorX, float cursorY) {
    // From 0..100 to -1..1; dividing by the aspect gives both axes one unit, so length and angle
    // come out true.
    const float x = (cursorX - 50) * 0.02f, down = (cursorY - 50) * 0.02f, y = down / ScreenQuads::Aspect;
    // Within about 7 per cent of the middle nothing is drawn, which also keeps length above zero
    // for the division below.
    if (x * x + down * down <= 0.02f || mouseSettings.hudMode == 0 || SteersByJoystick(game))
        return;
    const float length = std::hypot(x, y);
    // With most = 3, a length of 0.5 gives 2 arrows and 0.75 gives 3.
    const int count = std::min(most, static_cast<int>(length * static_cast<float>(most + 1)));
    for (int i = 0; i < count; ++i) {
        const float away = (radius + step * static_cast<float>(i)) * 0.01f / length;
        quads.Add({0.5f + x * away, 0.5f + y * away * ScreenQuads::Aspect, size * 0.01f, size * 0.01f,
                   std::atan2(y, x)});
        quads.Draw(i == count - 1 ? lastArrow : arrow);
    }
}
