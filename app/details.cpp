/*
 * Keeps the player's detail choices in the bits of supportDetail: one-bit switches and two-bit
 * levels share a single 32-bit word, and each setter changes its own bits only. The card's memory
 * is asked whenever a switch is read, so a refusal never alters the stored choice. LoadStarFields
 * turns the choices into things: it makes or drops the flares and the screen effect, and picks the
 * model factor.
 */
#include "app/game_app.h"
#include "effects/screen_effect.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "universe/sky.h"

#include <algorithm>

// How much there is to see. The player chooses; the graphics card's memory may say no.

namespace {

constexpr unsigned ModelDetailPosition = 13;

// The shift comes before the comparison and drops fractions: 199.9 megabytes count as 199 and are
// too few.
bool HasMuchVideoMemory() { return DevGetVideoMemory() >> 20 >= 200; } // megabytes

// sFar and sNear are divisors, so the settings must keep them away from zero. The starting values
// give 1, -1, 0.5 and 0.5.
DofParameters ReadDofParameters(const std::string& settings) {
    float sFar = 0.5f, sNear = -0.5f, rFar = 0.5f, rNear = 0.5f;
    IniGetFloat(sFar, settings, "DOF", "sFar");
    IniGetFloat(sNear, settings, "DOF", "sNear");
    IniGetFloat(rFar, settings, "DOF", "rFar");
    IniGetFloat(rNear, settings, "DOF", "rNear");
    return {rFar / sFar, rNear / sNear, rFar, rNear};
}

// Its first picture blends with the one before, which must be black.
void StartScreenEffect(GameApp& game) {
    game.screenEffect = MakeScreenEffect(game.settingsPath);
    if (!game.screenEffect)
        return;
    // ResetDevice takes the same lock, so no reset can fall between the begin and the end of this
    // scene.
    const std::lock_guard lock(game.loadingLock);
    DevBeginScene();
    ScreenEffect::SetDofParams(ReadDofParameters(game.settingsPath));
    game.screenEffect->begin();
    DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
    // The 1 says that the picture is wholly new, as GetNewPart does in frame.cpp, so nothing older
    // shines through.
    game.screenEffect->end(1, false);
    DevEndScene();
}

} // namespace

bool GameApp::IsDetailAllowed(unsigned type) const {
    switch (type) {
    case ForestShadowDetail:
        return HasMuchVideoMemory();
    case CloudDetail:
        return mayShowCloudsIn128Mb != 0 || HasMuchVideoMemory();
    default:
        return true;
    }
}

bool GameApp::IsDetailEnabled(unsigned type) const {
    // The range is tested first, since shifting 32 bits by 32 or more is undefined.
    return type < 32 && IsDetailAllowed(type) && (supportDetail >> type & 1) != 0;
}

void GameApp::SetDetailEnabled(unsigned type, bool on) {
    if (type >= 32)
        return;
    // Clears the bit, then sets it again if wanted: type 3 switched on clears bit 3 and puts in 8.
    supportDetail = (supportDetail & ~(1u << type)) | std::uint32_t(on) << type;
}

// A level takes the two bits at position and position + 1. A stored 3 with a maximum of 2 reads as
// 2, while the word keeps its 3.
unsigned GameApp::GetDetailLevel(unsigned position, unsigned maximum) const {
    return position < 32 ? std::min(supportDetail >> position & 3, maximum) : 0;
}

void GameApp::SetDetailLevel(unsigned position, unsigned level) {
    if (position >= 32)
        return;
    // The level must be 0 to 3, as it isn't masked here: 4 at position 13 would land in bit 15,
    // which belongs to something else.
    supportDetail = (supportDetail & ~(3u << position)) | level << position;
}

void GameApp::LoadStarFields() {
    if (!IsDetailEnabled(FlareDetail))
        flares.reset();
    else if (!flares)
        flares = MakeFlareManager(settingsPath, "STARSFLARES", "STARS");

    if (!IsDetailEnabled(EffectDetail))
        screenEffect.reset();
    else if (!screenEffect)
        StartScreenEffect(*this);

    // One entry for each value that two bits can hold; levels 2 and 3 share a factor.
    constexpr float modelDetailFactors[] = {0.008f, 0.0065f, 0.005f, 0.005f};
    modelDetailFactor = modelDetailFactors[GetDetailLevel(ModelDetailPosition, 3)];
}
