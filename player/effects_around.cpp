/*
 * Answers what effects ask about the world, and passes their shaking and smoke on to the running
 * game. The player's ship and the star system are looked up at each call, as either may be absent;
 * the answers then fall back to no viewer, no air or the default height.
 */
#include "player/effects_around.h"

#include "game/running_game.h"
#include "objects/location.h"
#include "objects/moving_smoke.h"
#include "objects/smoke.h"
#include "player/ship_tarn.h"

namespace {

class SceneOfGame final : public EffectScene {
public:
    explicit SceneOfGame(RunningGame& game)
        : game(game) {}

    std::optional<Viewer> GetViewer() const override {
        if (!game.playerShip)
            return std::nullopt;
        Viewer viewer{game.playerShip->GetPosition(), {}, game.playerShip->GetVelocity()};
        // The inverse of the ship's orientation, so turn leads from the world into the ship's
        // frame.
        N5mQuaternion back;
        game.playerShip->GetOrientation().Inverse(back).ToMatrix(viewer.turn);
        viewer.looksOut = game.playerShip->IsCockpitView() && !game.playerShip->IsExploded();
        return viewer;
    }
    void ShakeView(const TVector<double>& position, float radius) override {
        if (game.playerShip)
            game.playerShip->ShakeFromExplosion(position, radius);
    }

    bool IsInAir(const TVector<double>& position) const override {
        return game.starSystem && game.starSystem->AtmosphereDensity(position).Length() > 0.1f;
    }

    // Only a location with a radius and without asteroids has a surface to measure from; elsewhere
    // the base class answers.
    float GetHeight(const TVector<double>& position) const override {
        TarnLocation* const place = game.starSystem.get();
        return place && place->Radius() > 0 && !place->GetAsteroids()
                   ? place->SurfaceDistance(position, nullptr)
                   : EffectScene::GetHeight(position);
    }

    // Has to come before AddSmoke, which finds no smoke otherwise and drops the particle. The
    // reference is weak and doesn't keep the smoke alive, so it is checked for each particle.
    void HoldSmoke() override { smoke = AcquireMovingSmoke(game); }
    void ReleaseSmoke() override { ReleaseMovingSmoke(); }
    void AddSmoke(const N5mVector& place, DWORD colour, float size) override {
        if (Smoke* const shared = smoke.Get())
            shared->AddParticle(place, colour, size);
    }

private:
    // Must outlive the scene, which doesn't own it.
    RunningGame& game;
    WeakReference<Smoke> smoke;
};

} // namespace

std::unique_ptr<EffectScene> MakeEffectScene(RunningGame& game) {
    return std::make_unique<SceneOfGame>(game);
}
