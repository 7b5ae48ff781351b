/*
 * Brings the lens flares, the screen effect and the model detail factor into line with the detail
 * settings. Flares or an effect that already exist are kept, so a repeated call rebuilds neither.
 * A newly made effect runs one black frame at once, under the loading lock.
 */
#include "app/game_app.h"
#include "effects/screen_effect.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "universe/sky.h"

namespace {

constexpr unsigned ModelDetailPosition = 13;

DofParameters ReadDofParameters(const std::string& settings) {
    float sFar = 0.5f, sNear = -0.5f, rFar = 0.5f, rNear = 0.5f;
    IniGetFloat(sFar, settings, "DOF", "sFar");
    IniGetFloat(sNear, settings, "DOF", "sNear");
    IniGetFloat(rFar, settings, "DOF", "rFar");
    IniGetFloat(rNear, settings, "DOF", "rNear");
    // With the defaults this gives 0.5 / 0.5 = 1 and 0.5 / -0.5 = -1, followed by the two plain
    // values 0.5 and 0.5.
    return {rFar / sFar, rNear / sNear, rFar, rNear};
}

// Its first picture blends with the one before, which must be black.
void StartScreenEffect(GameApp& game) {
    game.screenEffect = MakeScreenEffect(game.settingsPath);
    if (!game.screenEffect)
        return;
    const std::lock_guard lock(game.loadingLock);
    DevBeginScene();
    ScreenEffect::SetDofParams(ReadDofParameters(game.settingsPath));
    game.screenEffect->begin();
    DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
    game.screenEffect->end(1, false);
    DevEndScene();
}

} // namespace

void GameApp::LoadStarFields() {
    if (!details.IsEnabled(Details::Flares))
        flares.reset();
    else if (!flares)
        flares = MakeFlareManager(settingsPath, "STARSFLARES", "STARS");

    if (!details.IsEnabled(Details::Effects))
        screenEffect.reset();
    else if (!screenEffect)
        StartScreenEffect(*this);

    constexpr float modelDetailFactors[] = {0.008f, 0.0065f, 0.005f, 0.005f};
    // Levels 2 and 3 share the factor 0.005.
    details.modelFactor = modelDetailFactors[details.GetLevel(ModelDetailPosition, 3)];
}
