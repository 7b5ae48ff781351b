/*
 * Sends up eleven puffs above the place in about a second, then stays until 30 seconds have
 * passed, as it holds the scene's smoke for that long. Without air or a scene it only counts and
 * goes.
 */
#include "effects/land_explosion.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

namespace {

constexpr int Puffs = 11;
constexpr double SmokeLasts = 30; // seconds

} // namespace

LandExplosion::LandExplosion(const TVector<double>& position, bool inAtmosphere)
    : N5aTask("LandExplosion", 1, 1)
    , position(position)
    , inAtmosphere(inAtmosphere) {}

LandExplosion::~LandExplosion() {
    if (holdsSmoke && EffectScene::Get())
        EffectScene::Get()->ReleaseSmoke();
}

void LandExplosion::OnAdded() {
    holdsSmoke = inAtmosphere && EffectScene::Get();
    if (holdsSmoke)
        EffectScene::Get()->HoldSmoke();
    startTime = manager->clock.gameTime;
}

void LandExplosion::Update() {
    const double time = manager->clock.gameTime - startTime;
    if (puffs == Puffs) {
        if (!holdsSmoke || time > SmokeLasts)
            flags |= Deleting;
        return;
    }
    // At most one puff for each Update: the first after 0.1 seconds, puff n once n / 10 seconds
    // are over.
    if (puffs == 0 ? time <= 0.1 : puffs >= 10 * time)
        return;
    if (holdsSmoke) {
        // From black to white while climbing from 50 to 150 metres; puff 5 has grey 127 at 100
        // metres.
        const DWORD grey = DWORD(puffs * 255 / 10);
        TVector<double> up;
        TVector<double>::GetNormalized(up, position);
        EffectScene::Get()->AddSmoke((position + up * (10.0 * puffs + 50)).ToFloat(),
                                     grey | grey << 8 | grey << 16 | 0xFF000000, 90);
    }
    ++puffs;
}
