#include "effects/land_explosion.h"

#include "app/game_app.h"
#include "objects/moving_smoke.h"
#include "stations/smoke.h"

namespace {

constexpr int Puffs = 11;
constexpr double SmokeLasts = 30; // seconds

} // namespace

LandExplosion::LandExplosion(const N5mVector& position, bool inAtmosphere)
    : N5aTask("LandExplosion", 1, 1)
    , position(position)
    , inAtmosphere(inAtmosphere) {}

LandExplosion::~LandExplosion() {
    if (smoke)
        ReleaseMovingSmoke();
}

void LandExplosion::OnAdded() {
    if (GameApp* game = GameApp::Get(); game && inAtmosphere)
        smoke = AcquireMovingSmoke(*game);
    startTime = manager->clock.gameTime;
}

void LandExplosion::Update() {
    const double time = manager->clock.gameTime - startTime;
    if (puffs == Puffs) {
        if (!smoke || time > SmokeLasts)
            flags |= Deleting;
        return;
    }
    if (puffs == 0 ? time <= 0.1 : puffs >= 10 * time)
        return;
    if (smoke) {
        const DWORD grey = DWORD(puffs * 255 / 10);
        smoke->AddParticle(position + N5mVector{0, float(10 * puffs + 50), 0},
                           grey | grey << 8 | grey << 16 | 0xFF000000, 90);
    }
    ++puffs;
}
