// What effects cost: a fight of 20 explosions and 40 burning engines, and each effect alone, at 1024 x 768.
// Software renderers draw in several threads, so two figures are given for a frame: the time of the drawing
// thread alone, and that of all threads together. Run it in the game's folder.

#include "effects/engine_fire.h"
#include "effects/flame_particles.h"
#include "effects/mega_explosion.h"
#include "effects/near_far_split.h"
#include "effects/prepare_effects.h"
#include "effects/screen_effect.h"
#include "effects/traces.h"
#include "effects/water_surface.h"
#include "engine/application/application.h"
#include "engine/render/model_cache.h"
#include "engine/render/texture_loading.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <memory>
#include <vector>

namespace {

// Finish() copies the render target into a surface of this size, and Direct3D demands that both
// are equal in size and format. The device is therefore made with the same numbers.
constexpr UINT width = 1024, height = 768;
constexpr float frameTime = 1 / 60.0f;
constexpr int frames = 90;
constexpr int warming =
    70; // software renderers take memory for each of their pictures when they first need it

double Milliseconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// Waits until everything is drawn.
void Finish() {
    // Reading the target back into system memory cannot end before its drawing has. The copy is
    // made anew for each frame; that cost is part of the empty picture, too, and so drops out of
    // the differences that Tell() prints.
    IDirect3DSurface9 *target = nullptr, *copy = nullptr;
    DevGetDevice()->GetRenderTarget(0, &target);
    DevGetDevice()->CreateOffscreenPlainSurface(width, height, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &copy,
                                                nullptr);
    DevGetDevice()->GetRenderTargetData(target, copy);
    copy->Release();
    target->Release();
}

// In milliseconds: of the drawing thread, of the process with all its threads, and by the clock on
// the wall.
struct Cost {
    double thread, all, wall;
};

// Of the middle frame.
Cost Measure(const std::function<void()>& draw) {
    std::vector<Cost> costs;
    // The frames below zero are drawn in full and then thrown away. An effect that moves on with
    // each draw is therefore already 70 steps further when the first frame counts.
    for (int frame = -warming; frame < frames; ++frame) {
        const Cost start{Milliseconds(CLOCK_THREAD_CPUTIME_ID), Milliseconds(CLOCK_PROCESS_CPUTIME_ID),
                         Milliseconds(CLOCK_MONOTONIC)};
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth, 0);
        // Stages and matrices are set for each frame, since draw() may leave others behind, as the
        // sea does with its view.
        DevApplyStagePreset(0);
        N5mMatrix projection;
        DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1, 4. / 3, 1, 5000), 1);
        DevSetTransform(TransformView, {});
        DevSetTransform(TransformWorld, {});
        draw();
        DevEndScene();
        // Inside the timed span, so that the work of the renderer's other threads is counted with
        // the frame that caused it.
        Finish();
        if (frame < 0)
            continue;
        costs.push_back({Milliseconds(CLOCK_THREAD_CPUTIME_ID) - start.thread,
                         Milliseconds(CLOCK_PROCESS_CPUTIME_ID) - start.all,
                         Milliseconds(CLOCK_MONOTONIC) - start.wall});
    }
    // Sorts the frames as far as needed by one part and takes number 45 of 90. Each part has its
    // own order, so the three figures may come from three different frames.
    const auto middle = [&](double Cost::*part) {
        std::ranges::nth_element(costs, costs.begin() + frames / 2, {}, part);
        return costs[frames / 2].*part;
    };
    return {middle(&Cost::thread), middle(&Cost::all), middle(&Cost::wall)};
}

// The cost of an empty picture, which Tell() subtracts. It is zero until main() measures it, so
// that has to happen before the first Tell(). Small effects can come out slightly below zero.
Cost nothing;

void Tell(const char* what, const std::function<void()>& draw) {
    const Cost cost = Measure(draw);
    std::printf("%-44s drawing thread %6.2f ms, all threads %6.2f ms, clock %6.2f ms\n", what,
                cost.thread - nothing.thread, cost.all - nothing.all, cost.wall - nothing.wall);
}

// Over the whole picture, 150 to 450 metres away.
N5mVector Place(int number) {
    // The remainders scatter the numbers without chance, so each run has the same places. Number 0
    // is at (-120, -90, 150); number 1 gives the remainders 37, 22 and 9 and is at (102, 42, 240).
    return {float(number * 37 % 41 - 20) * 6, float(number * 53 % 31 - 15) * 6,
            150 + float(number * 71 % 31) * 10};
}

class Fight {
public:
    Fight() {
        application.settingsPath = "tarn.ini";
        // Each tick moves the fight on by a sixtieth of a second, however long the drawing took,
        // so slow and fast machines draw the same.
        application.clock.fixedStepMode = true;
        application.clock.fixedStep = frameTime;
        BaseFire::Prototype::Fire nozzle{{-2, 0, -6}, {0, 0, -1}, {2.5f, 2.5f, 14}, {}};
        PhotonFire::Prototype prototype("none.ini", "", "");
        prototype.fires = {nozzle, nozzle};
        // The same nozzle twice, 2 to the left and 2 to the right of the middle.
        prototype.fires[1].offset.x = 2;
        for (int i = 0; i < 40; ++i) {
            fires.push_back(std::make_unique<PhotonFire>());
            fires.back()->Init(prototype, false, nullptr);
            fires.back()->SetIntensity(2);
            trails.push_back(std::make_unique<InversionTrace>(LoadEffectTexture("Resources\\trace.tga")));
            // Two seconds of flight in advance, from 240 behind the place to 2 behind it.
            // DrawTrails() adds no points, so the whole length has to be there before.
            for (int step = 0; step < 120; ++step) {
                trails.back()->AddPoint(Widen(Place(i) + N5mVector{float(step - 120) * 2, 0, 0}), 1);
                trails.back()->Update(frameTime);
            }
            rows.push_back(
                std::make_unique<FlatInversionTrace>(LoadEffectTexture("Resources\\trace_point.tga")));
            for (int step = 0; step < 600; ++step) { // as long as they are seen
                rows.back()->AddPoint(Widen(Place(i) + N5mVector{0, 0, float(600 - step) * 3}), 1);
                rows.back()->Update(frameTime);
            }
        }
    }

    // To be called before the first measurement; otherwise the first effects drawn would bear the
    // cost of what is made here.
    void Prepare() {
        const double start = Milliseconds(CLOCK_PROCESS_CPUTIME_ID);
        DevBeginScene();
        PrepareEffects(application);
        DevEndScene();
        std::printf("making everything ready: %.0f ms\n", Milliseconds(CLOCK_PROCESS_CPUTIME_ID) - start);
    }
    void StepExplosions(unsigned kind, int count) {
        // A quarter of the count starts once a second. With 20 that is five at a time, and since
        // they last four seconds, 20 burn at once after the fourth start. The old value of frame
        // is tested, so the first call after Clear() starts some at once.
        if (frame++ % 60 == 0)
            for (int i = 0; i < count / 4; ++i) // they last four seconds
                MegaExplosion::Start(application, Widen(Place(next++)), 15, {}, kind);
        application.Tick(0);
        nearFarSplit = {1e6f, true};
        application.RenderTasks({}, {}, 0, 17);
    }
    // The following steps use a count of 0 and add none. With the 70 frames of warming, the
    // explosion is measured from a little over one second of its age to about two and a half.
    void ExplodeNearBy() {
        frame = 1;
        MegaExplosion::Start(application, {0, 0, 60}, 25, {}, 1);
    }
    void DrawFires() {
        for (std::size_t i = 0; i < fires.size(); ++i) {
            // Not read below: it works through its making and its lifetime, so it needs a name and
            // has to live until Render() is done. The ship is turned first and then moved to its
            // place.
            const WorldPlace place(N5mMatrix().RotationY(double(i)) * TranslationMatrix(Place(int(i))));
            fires[i]->Update(frameTime);
            fires[i]->Render();
        }
    }
    // Without Update(), so the trails do not age and each frame draws the same ones. The rows of
    // points below are treated alike.
    void DrawTrails() {
        for (auto& trail : trails)
            trail->Render();
    }
    void DrawRowsOfPoints() {
        for (auto& row : rows)
            row->Render();
    }
    // Takes away the explosions of one measurement before the next. The places go on counting, so
    // the next explosions are elsewhere.
    void Clear() {
        application.DeleteAllTasks();
        frame = 0;
    }

private:
    // Declared first, so it is made before the effects and destroyed after them.
    N5aApplication application;
    std::vector<std::unique_ptr<PhotonFire>> fires;
    std::vector<std::unique_ptr<InversionTrace>> trails;
    std::vector<std::unique_ptr<FlatInversionTrace>> rows;
    int frame = 0, next = 0;
};

// Goes on where the loop of 200 steps in main() ends, and so keeps pace with the fight's own
// count. Starts fall on 0, 60, 120 and 180 of each 240 frames, and just the first has a remainder
// below 60: five of the 20 are explosions of ships.
int frameOfFight = 200;

void DrawPicture() {
    const auto effect = MakeScreenEffect("tarn.ini");
    effect->strength = 0.75f;
    Tell("the picture, blended", [&] {
        effect->begin();
        effect->end(1, false);
    });
    Tell("the picture, bent", [&] {
        effect->begin();
        effect->ClearCapture(ScreenEffect::NoDistortion | 0x1010); // a little, everywhere
        effect->end(1, true);
    });
    Tell("bloom", [&] { effect->DrawBlur(ScreenEffect::Bloom); });
}

void DrawOthers() {
    FlameParticles flame({0, -20, 100}, {0, 1, 0}, 5, 3, 25, 30);
    flame.intensity = 1;
    // Five seconds, so that the flame is fully grown. It is not updated while it is measured.
    for (int i = 0; i < 300; ++i)
        flame.Update(frameTime, {}, {}, {});
    Tell("a burning hull, 100 metres away", [&] { flame.Render(); });
    WaterSurface water("");
    N5mMatrix eye, projection;
    // Looks down by 0.2 for each 1 ahead. Half the picture's height is tan(0.5) = 0.546, so the
    // horizon lies 0.2 / 0.546 = 0.37 of it above the middle, and the sea fills (1 + 0.37) / 2,
    // about two thirds.
    N5mMatrix::LookAt(eye, {0, 0, 50}, {0, 1, 49.8f}, {0, 0, 1});
    N5mMatrix::PerspectiveFov(projection, 1, 4. / 3, 1, 60000);
    Tell("the sea, over two thirds of the picture", [&] {
        DevSetTransform(TransformView, eye);
        water.Render(eye, projection);
    });
}

} // namespace

int main() {
    if (DevCreateDevice(nullptr, width, height, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 60) != S_OK) {
        std::puts("no graphics device");
        return 1;
    }
    InitThreadTextureOptions();
    SetThreadTextureOptions(TextureFileLevels | TextureQualityFull);
    SetEffectFolder("FX\\N5DI\\");
    {
        // In a block of its own, so that the effects are gone before the caches and the device
        // below are released.
        Fight fight;
        fight.Prepare();
        nothing = Measure([] {});
        std::printf("an empty picture: %.2f, %.2f, %.2f ms; the others without it\n", nothing.thread,
                    nothing.all, nothing.wall);
        Tell("40 ships' engines", [&] { fight.DrawFires(); });
        Tell("40 trails", [&] { fight.DrawTrails(); });
        Tell("40 long trails of points", [&] { fight.DrawRowsOfPoints(); });
        for (const unsigned kind : {2u, 1u}) {
            for (int i = 0; i < 200; ++i)
                fight.StepExplosions(kind, 20);
            Tell(kind == 2 ? "20 explosions of missiles" : "20 explosions of ships",
                 [&] { fight.StepExplosions(kind, 20); });
            fight.Clear();
        }
        fight.ExplodeNearBy();
        Tell("an explosion 60 metres away", [&] { fight.StepExplosions(1, 0); });
        fight.Clear();
        // Brings the fight to its full number of explosions before it is measured.
        for (int i = 0; i < 200; ++i)
            fight.StepExplosions(i % 240 < 60 ? 1 : 2, 20);
        Tell("all of it, five of the explosions of ships", [&] {
            fight.DrawFires();
            fight.DrawTrails();
            fight.StepExplosions(frameOfFight++ % 240 < 60 ? 1 : 2, 20);
        });
        DrawPicture();
        DrawOthers();
    }
    ModelCache::Destroy();
    ReleaseAllEffects();
    FreeThreadTextureOptions();
    DevReleaseDevice();
}
