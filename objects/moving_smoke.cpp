#include "objects/moving_smoke.h"

#include "effects/drawing.h"
#include "engine/core/ini_cache.h"
#include "objects/game_scene.h"
#include "stations/smoke.h"

#include <memory>

namespace {

std::unique_ptr<Smoke> smoke;
int users = 0;

} // namespace

Smoke* AcquireMovingSmoke(GameScene& game) {
    if (users++ == 0) {
        std::string texture;
        IniGetString(texture, game.settingsPath, "MovingSmoke", "Texture");
        smoke = std::make_unique<Smoke>(game, LoadEffectTexture(texture.c_str()));
    }
    return smoke.get();
}

void ReleaseMovingSmoke() {
    if (users > 0 && --users == 0)
        smoke.reset();
}
