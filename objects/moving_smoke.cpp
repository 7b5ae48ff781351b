/*
 * Keeps one smoke task alive by counting its users: the first acquire makes it, the release that
 * empties the count removes it.
 */
#include "objects/moving_smoke.h"

#include "effects/drawing.h"
#include "engine/core/ini_cache.h"
#include "objects/game_scene.h"
#include "objects/smoke.h"

namespace {

WeakReference<Smoke> smoke; // one of the tasks
int users = 0;

} // namespace

Smoke* AcquireMovingSmoke(GameScene& game) {
    ++users;
    // Made again if the task went away while users remained.
    if (!smoke.Get()) {
        const std::string texture = IniGetText(game.settingsPath, "MovingSmoke", "Texture");
        auto* made = new Smoke(game, LoadEffectTexture(texture.c_str()));
        smoke = made;
        game.AddTask(made);
    }
    return smoke.Get();
}

void ReleaseMovingSmoke() {
    if (users > 0 && --users == 0 && smoke.Get())
        smoke->manager->RemoveTask(smoke.Get());
}
