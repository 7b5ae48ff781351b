// What the picture of space costs at 1024 x 768, pass by pass, beside nothing but a cleared screen.
// Milliseconds of all processors together: on a machine without a graphics card they share the work. Run it
// in the game's folder.

#include "app/game_app.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "universe/sky.h"
#include "universe/star_system.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/world.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <vector>

namespace {

constexpr int Frames = 40;

// The angle and the 4 : 3 shape repeat those of the camera and the views in main. They have to
// change together, or the passes would be drawn through different lenses.
N5mMatrix Lens(double nearPlane, double farPlane) {
    N5mMatrix projection;
    return N5mMatrix::PerspectiveFov(projection, 1.0472, 4. / 3, nearPlane, farPlane);
}

// All of it is drawn when a pixel of it is read.
void Finish() {
    // Reading the target back makes the processor wait for the drawing. The copy must have the
    // size and format of the target, which main creates as 1024 x 768 with eight bits a channel,
    // and must lie in system memory. GetRenderTarget adds a reference, hence the Release of both.
    IDirect3DDevice9& device = *DevGetDevice();
    IDirect3DSurface9 *target = nullptr, *copy = nullptr;
    device.GetRenderTarget(0, &target);
    device.CreateOffscreenPlainSurface(1024, 768, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &copy, nullptr);
    device.GetRenderTargetData(target, copy);
    copy->Release();
    target->Release();
}

// Seconds of this thread, which feeds the others.
double BusyHere() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

double Busy() { return double(std::clock()) / CLOCKS_PER_SEC; } // seconds of all threads

// Milliseconds for one frame, from the best of four rounds of 40 frames. Finish before the clock
// starts keeps earlier drawing out of the round, and Finish at the end brings in what is still
// queued. A round of 0.8 seconds gives 0.8 / 40 * 1000 = 20 ms.
double Measure(const std::function<void()>& draw) {
    double best = 1e9;
    for (int round = 0; round < 4; ++round) {
        Finish();
        const double start = Busy();
        for (int frame = 0; frame < Frames; ++frame) {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            draw();
            DevEndScene();
        }
        Finish();
        best = std::min(best, Busy() - start);
    }
    return best / Frames * 1000;
}

} // namespace

int main() {
    if (DevCreateDevice(nullptr, 1024, 768, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72) != S_OK) {
        std::puts("no graphics device");
        return 1;
    }
    InitThreadTextureOptions();
    SetThreadTextureOptions(TextureFileLevels | TextureQualityFull);
    {
        // The block ends the life of the game and the ship before the texture options and the
        // device are released below.
        GameApp game;
        game.camera.fieldOfView = 1.0472;
        game.world = std::make_unique<dmWorld>(*game.vm);
        game.world->Load("World.n5c");
        game.physicsSolver = std::make_unique<ArcadeSolver>();
        const double start = Busy();
        game.deepSpace = MakeDeepSpace();
        game.deepSpace->LoadTextures();
        game.sun = MakeSun();
        game.flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
        game.starSystem = MakeStarSystem(game, *game.world->FindLocationSystem("Alba"));
        std::printf("loading sky and system: %.0f ms\n", (Busy() - start) * 1000);
        const auto ship = std::make_unique<ShipTarn>(game);
        // Only borrowed: the unique_ptr owns the ship and, being declared after game, destroys it
        // first. That is why the pointer is cleared at the end of the block.
        game.playerShip = ship.get();

        // Kilometres from here on, as the views take them, while the ship is placed in metres.
        const TVector<double> harbour = game.world->FindObject("Harbour")->CentrePosition() * 0.001;
        ship->SetPosition(harbour * 1000);
        // UpdateLight has to come first, because the direction is read from game.light straight
        // after. It points from the sun to the scene, so the sun itself lies the opposite way.
        game.UpdateLight();
        game.sun->SetDirection(-game.light.sunDirection);
        struct Look {
            const char* name;
            TVector<double> target;
        };
        // Points in kilometres, in the same coordinates as harbour; the empty one is the origin,
        // the centre of the planet.
        const Look looks[] = {{"the giant", {-150000, 30000, 270000}},
                              {"the sun", Widen(-game.light.sunDirection) * 1e6},
                              {"the horizon", {6000, -1500, 3000}},
                              {"straight down", {}}};
        // The cost of a frame that is only cleared, taken off the single passes below but not off
        // the last figure.
        const double empty = Measure([] {});
        std::printf("clearing: %.2f ms\n", empty);
        for (const Look& look : looks) {
            N5mMatrix view;
            // The eye is at zero and the target is relative to harbour; the place itself travels
            // separately in the View. Subtracting in double before ToFloat keeps digits that would
            // be lost at these distances.
            N5mMatrix::LookAt(view, {}, (look.target - harbour).ToFloat(), {0, 1, 0});
            const N5mMatrix lens = Lens(1, 1000);
            const TarnLocation::View bodies{
                harbour, view, game.camera.fieldOfView, 4. / 3, TarnLocation::View::BodiesOnly, true},
                everything{harbour, view, game.camera.fieldOfView, 4. / 3, {}, true};
            const auto sky = [&] { game.deepSpace->Render(view, lens, 1); };
            const auto system = [&] {
                game.starSystem->PreRender(bodies);
                game.starSystem->Render(bodies);
            };
            const auto sun = [&] {
                game.sun->Render(view, lens);
                game.sun->UpdateOcclusion();
                game.sun->RenderGlare(1);
            };
            const auto flares = [&] {
                game.flares->SetCamera(view, lens);
                game.flares->Accumulate(lens);
                game.flares->Render(view, lens, 1);
            };
            // The order matters for the picture: the sky lies behind the bodies, and glare and
            // flares go over them. Occlusion and Accumulate are left out here, so this figure
            // isn't the sum of the others.
            const auto all = [&] {
                game.starSystem->PreRender(everything);
                sky();
                game.sun->Render(view, lens);
                game.flares->SetCamera(view, lens);
                game.starSystem->Render(everything);
                game.sun->RenderGlare(1);
                game.flares->Render(view, lens, 1);
            };
            std::printf("%-14s sky %.2f, bodies %.2f, sun %.2f, stars and lamps %.2f; together %.2f ms\n",
                        look.name, Measure(sky) - empty, Measure(system) - empty, Measure(sun) - empty,
                        Measure(flares) - empty, Measure(all));
        }

        // A dive to the landing site at 2 kilometres a second, and at 200 metres a second near the ground.
        const dmLocation::BasePoint& site = *game.world->FindLocation("Terna")->GetBasePoint(0);
        game.starSystem->PrepareSurfaceAt(harbour); // as a new game does
        double height = 110, sum = 0;
        struct Frame {
            double time, height; // milliseconds of the main thread, kilometres
        };
        std::vector<Frame> frames;
        while (height > 0.05) {
            // 2 km a second at 60 frames a second down to 3 km, then 0.2 km. That makes about 3200
            // frames for the first part and 900 for the second.
            const double step = height > 3 ? 2.0 / 60 : 0.2 / 60;
            height -= step;
            // The latitude moves with the height, by 0.011 at 110 km, so the path slants towards
            // the site and meets it at the ground.
            const TVector<double> up =
                SphericalPosition{site.Latitude + height * 1e-4, site.Longitude, 1}.ToPoint();
            // The radius of the ground under the camera, in kilometres. SurfaceDistance is asked
            // at 6010 km from the centre; if it finds 2000 m to the surface, the ground is at
            // 6008. Adding height to it keeps the camera above the terrain rather than above a
            // smooth ball.
            const double ground = 6010 - game.starSystem->SurfaceDistance(up * 6010000, nullptr) * 0.001;
            N5mMatrix view;
            N5mMatrix::LookAt(view, {}, N5mVector{0.4f, 0.3f, -0.3f} - up.ToFloat() * 0.3f, up.ToFloat());
            const TarnLocation::View look{
                up * (ground + height), view, game.camera.fieldOfView, 4. / 3, {}, true};
            const double begin = Busy(), beginHere = BusyHere();
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            game.starSystem->PreRender(look);
            game.deepSpace->Render(view, Lens(1, 1000), 1);
            game.starSystem->Render(look);
            DevEndScene();
            // Read before Finish, so that it holds what the main thread spent on preparing and
            // issuing the frame; the sum for all threads is taken after Finish and includes the
            // drawing.
            frames.push_back({(BusyHere() - beginHere) * 1000, height});
            Finish();
            sum += Busy() - begin;
        }
        std::printf("the way down: %.1f ms a frame\n", sum / static_cast<double>(frames.size()) * 1000);
        // Slowest first. The loop below reads eight entries without a check, which the thousands
        // of frames of the dive cover.
        std::ranges::sort(frames, std::ranges::greater(), &Frame::time);
        for (std::size_t i = 0; i < 8; ++i)
            std::printf("slow: %.1f ms of the main thread, at %.2f km\n", frames[i].time, frames[i].height);
        game.playerShip = nullptr;
        game.starSystem.reset();
    }
    FreeThreadTextureOptions();
    DevReleaseDevice();
}
