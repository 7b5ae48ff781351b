/*
 * Checks the picture that moves on a thread of its own while the main thread loads. Resume starts
 * it in one of its modes and Suspend ends it; in between, the game's loadingLock keeps the threads
 * from using the device at once. The tunnel and the screen effect mostly record what they are
 * asked for. ShowUntil looks at these records under the same lock, until a condition holds or 20
 * seconds have passed.
 */
#include "app/loading_screen.h"

#include "effects/screen_effect.h"
#include "platform/clock.h"
#include "tests/app/running_game.h"
#include "universe/hyperjump_tunnel.h"

#include <atomic>

namespace {

// Both write down who asked for what; they are asked under the game's lock.
struct NotedTunnel : TubeEffect {
    void Update() override {}
    void Draw() override {
        ++pictures;
        DevGetDevice()->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF00FF00, 1, 0);
        // Stays true once a picture was drawn on the thread that made the tunnel, which is the
        // main one.
        drawnHere = drawnHere || std::this_thread::get_id() == mainThread;
    }
    IDirect3DTexture9* GetDistortion() override { return nullptr; }
    void Reset() override {}

    const std::thread::id mainThread = std::this_thread::get_id();
    // Atomic because the main thread also reads it without the lock, while the loading screen may
    // still be drawing.
    std::atomic<int> pictures = 0;
    std::atomic<bool> drawnHere = false;
};

struct NotedEffect : ScreenEffect {
    void begin() override { calls += "begin "; }
    void end(float amount, bool, bool) override {
        calls += "end ";
        amounts.push_back(amount);
    }
    void Recompose(float, bool distorted) override { calls += distorted ? "distorted " : "plain "; }
    void ClearCapture(DWORD) override {}
    void Straighten(float) override {}
    void DrawToSceneTexture(IDirect3DTexture9*) override { calls += "distortion "; }
    void SetEmbmParams(const EmbmParameters& parameters) override { matrix = parameters; }
    const DrawCallback* BeginDepthPass(float, float) override { return nullptr; }
    void EndDepthPass() override {}
    void DrawBlur(int) override {}
    IDirect3DTexture9* GetPicture() override { return nullptr; }
    IDirect3DTexture9* GetNextPicture() override { return nullptr; }
    IDirect3DTexture9* GetSceneTexture() override { return nullptr; }

    // Neither this nor the members below are atomic, so they are read under the lock or after
    // Suspend.
    std::string calls;
    std::vector<float> amounts;
    EmbmParameters matrix;
};

class LoadingScreens : public WholeGame {
protected:
    void SetUp() override {
        WholeGame::SetUp();
        game->loadingScreen = std::make_unique<LoadingScreen>(*game);
        // These two take the places that Tunnel and Effect cast back to the noting types, so a
        // test must not put others there.
        game->hyperjumpTunnel = std::make_unique<NotedTunnel>();
        game->screenEffect = std::make_unique<NotedEffect>();
    }
    LoadingScreen& Screen() { return *game->loadingScreen; }
    NotedTunnel& Tunnel() { return static_cast<NotedTunnel&>(*game->hyperjumpTunnel); }
    NotedEffect& Effect() { return static_cast<NotedEffect&>(*game->screenEffect); }

    // Shows it until the condition holds, which is asked between two pictures. Gives the seconds that it
    // took.
    double ShowUntil(LoadingScreen::Mode mode, const std::function<bool(double seconds)>& condition) {
        const double start = ClockSeconds();
        Screen().Resume(mode);
        // The lock is released before each sleep, which gives the other thread its chance to draw.
        // The limit turns a picture that never comes into a failed expectation instead of an
        // endless wait.
        for (bool shown = false; !shown && ClockSeconds() < start + 20; SleepMilliseconds(5)) {
            const std::lock_guard lock(game->loadingLock);
            shown = condition(ClockSeconds() - start);
        }
        Screen().Suspend();
        return ClockSeconds() - start;
    }
};

} // namespace

// The main thread uses the device all the time, as it does while it loads.
TEST_F(LoadingScreens, MoveThePictureWhileTheMainThreadWorks) {
    // Suspending a screen that is not running has to be allowed.
    Screen().Suspend();
    Screen().Resume(LoadingScreen::Hyperjump);
    Screen().Resume(LoadingScreen::FadeToBlack); // too late
    for (const double end = ClockSeconds() + 20; Tunnel().pictures < 3 && ClockSeconds() < end;) {
        IDirect3DTexture9* texture = nullptr;
        DevCreateTexture(64, 64, 1, TextureA8R8G8B8, texture);
        // Held from the beginning to the end of the scene, so that no picture of the other thread
        // falls in between.
        const std::lock_guard lock(game->loadingLock);
        DevBeginScene();
        DevSetTexture(texture, 0);
        DrawRectangle(0, 0, 64, 64);
        DevSetTexture(nullptr, 0);
        DevEndScene();
        DevReleaseTexture(texture);
    }
    Screen().Suspend();
    EXPECT_FALSE(Screen().IsRunning());
    const int pictures = Tunnel().pictures;
    EXPECT_GE(pictures, 3);
    EXPECT_FALSE(Tunnel().drawnHere);
    // Had the fade taken over from the running tunnel, it would have left calls here.
    EXPECT_EQ(Effect().calls, "");

    // Leaves a thread that had gone on enough time to give itself away by another picture.
    SleepMilliseconds(150);
    EXPECT_EQ(Tunnel().pictures, pictures); // nothing moves any more
    ShowUntil(LoadingScreen::Hyperjump, [&](double) { return Tunnel().pictures > pictures; });
    EXPECT_GT(Tunnel().pictures, pictures);
}

TEST_F(LoadingScreens, FadeToBlackInTenthsOfASecond) {
    const double seconds =
        ShowUntil(LoadingScreen::FadeToBlack, [&](double) { return Effect().amounts.size() >= 3; });
    EXPECT_TRUE(Effect().calls.starts_with("begin end begin end "));
    // At most one step for each tenth of a second, so three amounts need at least 0.3 seconds.
    EXPECT_LE(double(Effect().amounts.size()), seconds * 10);
    EXPECT_NEAR(Effect().amounts.at(0), 0.0431f, 0.0001f);
}

TEST_F(LoadingScreens, TurnTheLastPicture) {
    const EmbmParameters& matrix = Effect().matrix;
    // A turned matrix holds strength times cosine and strength times sine in its first row. The
    // length of that row is therefore the strength, whatever the angle: 0.6 and 0.8 give 1.
    const auto strength = [&] { return std::hypot(matrix.bem00, matrix.bem01); };
    ShowUntil(LoadingScreen::RotatingFade,
              [&](double seconds) { return seconds > 1.2 && strength() > 0.99f; });
    EXPECT_TRUE(Effect().calls.starts_with("distortion distorted "));
    EXPECT_NEAR(strength(), 1, 1e-4);
    // Not zero, so the picture really is turned. With the opposite sign in the other row this is a
    // rotation and not a shear.
    EXPECT_NE(matrix.bem01, 0);
    EXPECT_EQ(matrix.bem10, -matrix.bem01);
}
