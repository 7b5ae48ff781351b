// What the ground of a planet costs from some heights, for each part of its picture: milliseconds of all
// processors together, of the quickest of some rounds, so that it can be measured on a busy machine, too. The
// same is seen on every run. Started in the game's folder, with the width of the picture, a folder to save
// pictures in (or "") and a place's name for that one alone.

#include "app/game_app.h"
#include "effects/smoke_veil.h"
#include "engine/core/spherical.h"
#include "engine/render/device.h"
#include "engine/render/effect.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "objects/location.h"
#include "objects/physics/physics_solver.h"
#include "player/ship_tarn.h"
#include "tests/support/picture.h"
#include "universe/sky.h"
#include "universe/star_system.h"
#include "world/location_system.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <numbers>
#include <string>

namespace {

struct Look {
    const char* name;
    double latitude, longitude; // degrees
    double height;              // metres over the ground
    double down;                // degrees below the horizontal
    double heading = 0;         // degrees from the north to the east
};
constexpr Look looks[] = {
    {"forest", 12, 80, 100, 4},
    {"forest floor", 12.03, 80, 20, 0},
    {"mountains", 30, 330, 1500, 5},
    {"sea", 12, 95, 300, 10, 270},
    {"ice", 72, 20, 800, 8},
    {"5 km", 12, 80, 5000, 25},
    {"12 km", 12, 80, 12000, 40},
    {"20 km", 12, 80, 20000, 88},
    {"30 km", 12, 80, 30000, 20},
    {"40 km", 12, 80, 40000, 88},
    {"52 km", 12, 80, 52000, 45},
    {"65 km", 12, 80, 65000, 60},
    {"coast 20 km", 12, 82.6, 20000, 60, 90},
    {"coast 30 km", 12, 82.6, 30000, 88},
    {"coast 1 km", 12, 82.6, 1000, 15, 0},
    {"peaks", 30, 330, 9000, 20},
    {"90 km", 12, 80, 90000, 50},
    {"dusk", -42, 100, 700, 3, 90},
    {"peaks down", 30, 330, 17000, 85},
    {"night", -42, 112, 1200, 10, 90},
};

// 60 degrees, the same as main() gives to the game's camera, and the same 4 to 3 as in See(). If
// they differed, sky and ground would not fit together.
N5mMatrix Lens() {
    N5mMatrix projection;
    return N5mMatrix::PerspectiveFov(projection, 1.0472, 4. / 3, 1, 1000);
}

// std::clock() counts the processor time of the whole process, with the threads of a software
// renderer, and not the time that passes.
double Busy() { return double(std::clock()) / CLOCKS_PER_SEC * 1000; }

// All of it is drawn when a pixel of it is read.
void Finish() { ReadPicture(DevGetDevice()); }

double Measure(const std::function<void()>& draw) {
    constexpr int rounds = 6, frames = 8;
    double best = 1e9;
    for (int round = 0; round < rounds; ++round) {
        // Drawing still under way from before must not count for this round. The second Finish()
        // does count, but is shared by eight frames.
        Finish();
        const double start = Busy();
        for (int frame = 0; frame < frames; ++frame) {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
            draw();
            DevEndScene();
        }
        Finish();
        best = std::min(best, (Busy() - start) / frames);
    }
    return best;
}

// A direction of length 1 from the planet's centre, with y towards the north pole: latitude 0 and
// longitude 0 give (1, 0, 0). Latitudes over 90 simply go on beyond the pole, which Place() makes
// use of.
TVector<double> WayTo(double latitude, double longitude) {
    constexpr double degree = std::numbers::pi / 180;
    const double around = std::cos(latitude * degree);
    return {around * std::cos(longitude * degree), std::sin(latitude * degree),
            around * std::sin(longitude * degree)};
}

// Place() has to come before the drawing methods: it sets the camera, view and starlight that they
// use. The game is only referred to and has to outlive the scene.
class Scene {
public:
    explicit Scene(GameApp& game)
        : game(game) {}

    void Place(const Look& look) {
        const TVector<double> up = WayTo(look.latitude, look.longitude);
        constexpr double above = 6'100'000, degree = std::numbers::pi / 180;
        // The distance from the centre to the ground in metres, found from a point high above: if
        // the surface is 100,000 below that point, the ground is at 6,000,000.
        const double ground = above - game.starSystem->SurfaceDistance(up * above, nullptr);
        // A quarter circle further along the meridian is exactly the level direction to the north:
        // for latitude 12 it is the way to latitude 102.
        TVector<double> north = WayTo(look.latitude + 90, look.longitude), east;
        north.Cross(east, up);
        // The minus belongs to the order of the cross product above; changing one without the
        // other would mirror the headings.
        const TVector<double> ahead =
            north * std::cos(look.heading * degree) - east * std::sin(look.heading * degree);
        const TVector<double> way = ahead * std::cos(look.down * degree) - up * std::sin(look.down * degree);
        // The view is made as if from the origin, and the place is kept apart in doubles: at
        // 6,000,000 metres a float moves in steps of half a metre. Looking almost straight down,
        // up would be nearly parallel to the view and give no steady upper edge, so the heading
        // takes its part.
        N5mMatrix::LookAt(view, {}, way.ToFloat(), look.down > 80 ? ahead.ToFloat() : up.ToFloat());
        // From metres to kilometres. The ship's position, in the next line, is in metres again, 60
        // of them in front of the camera.
        camera = up * ((ground + look.height) * 0.001);
        game.playerShip->SetPosition(camera * 1000 + way * 60);
        game.camera.matrix = view;
        game.camera.systemPosition = camera;
        // The light's direction leads away from the sun, so by day its product with up is
        // negative. From -0.025 downwards it is full day, at 0 it is 0.8, and from 0.1 upwards it
        // is night.
        const double day = std::clamp(8 * (0.1 - Widen(game.light.sunDirection).DotWith(up)), 0.0, 1.0);
        // At night the stars keep all their light. By day they gain with height: at 30,000 metres
        // a tenth is left, at 90,000 three tenths.
        skyLight = static_cast<float>(1 - day * (1 - look.height / 300'000));
        game.starSystem->PrepareSurfaceAt(camera);
        // Drawn before the measurements, so that what is made at the first sight of a place is not
        // counted. The last of these frames is also the one that main() saves.
        for (int frame = 0; frame < 12; ++frame)
            DrawAll();
    }

    void DrawSolid() { game.starSystem->PreRender(See()); }
    void DrawSky() {
        // The sky's column then shows little more than the noise of the measurement.
        if (game.starSystem->HidesSky())
            return;
        game.deepSpace->Render(view, Lens(), skyLight);
        game.sun->Render(view, Lens());
        game.flares->SetCamera(view, Lens());
    }
    void DrawAround() { game.starSystem->Render(See()); }

    void DrawAll() {
        // The full name calls the base class's own Tick() and passes over whatever GameApp may
        // have in its place. Time moves on here and not in the drawing methods, so the measured
        // frames all show one moment.
        game.N5aApplication::Tick(0);
        game.starSystem->Advance(0.01f);
        game.UpdateLight();
        // After UpdateLight(), so that the sun is seen where the light of this frame comes from.
        game.sun->SetDirection(-game.light.sunDirection);
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        DrawSolid();
        DrawSky();
        DrawAround();
        DevEndScene();
    }

private:
    TarnLocation::View See() const { return {camera, view, game.camera.fieldOfView, 4. / 3, {}, true}; }

    GameApp& game;
    TVector<double> camera; // kilometres
    N5mMatrix view;
    float skyLight = 0; // how much daylight leaves of the stars
};

} // namespace

int main(int count, char** words) {
    const auto width = static_cast<UINT>(count > 1 ? std::atoi(words[1]) : 1024);
    const std::string pictures = count > 2 ? words[2] : "", only = count > 3 ? words[3] : "";
    // Three quarters of the width, to match the 4 to 3 of the projection.
    if (DevCreateDevice(nullptr, width, width * 3 / 4, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72) !=
        S_OK) {
        std::puts("no graphics device");
        return 1;
    }
    InitThreadTextureOptions();
    SetEffectFolder("FX\\N5DI\\");
    SetThreadTextureOptions(TextureFileLevels | TextureQualityFull);
    {
        GameApp game;
        // Fixed steps make the same moment come up on each run, however quick the machine is.
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.3f;
        game.camera.fieldOfView = 1.0472;
        game.world = std::make_unique<dmWorld>(*game.vm);
        game.world->Load("World.n5c");
        game.physicsSolver = std::make_unique<ArcadeSolver>();
        game.deepSpace = MakeDeepSpace();
        game.deepSpace->LoadTextures();
        game.sun = MakeSun();
        game.flares = MakeFlareManager("./tarn.ini", "STARSFLARES", "STARS");
        // Needs the world loaded above, and a system of this name in it, since the result is used
        // without a test.
        game.starSystem = MakeStarSystem(game, *game.world->FindLocationSystem("Alba"));
        const auto ship = std::make_unique<ShipTarn>(game);
        game.playerShip = ship.get();
        Scene scene(game);
        std::printf("%-14s %8s %8s %8s %8s\n", "ms", "ground", "sky", "air", "all");
        for (const Look& look : looks) {
            if (!only.empty() && only != look.name)
                continue;
            scene.Place(look);
            if (!pictures.empty())
                ReadPicture(DevGetDevice()).SavePng(pictures + "/" + look.name + ".png");
            // The parts cannot be drawn alone at their true cost, since the ground covers some of
            // the sky. So each measurement adds one part, and the columns are differences: 10, 12
            // and 20 ms give 10, 2 and 8. Small ones may fall below zero.
            const double ground = Measure([&] { scene.DrawSolid(); });
            const double withSky = Measure([&] {
                scene.DrawSolid();
                scene.DrawSky();
            });
            const double all = Measure([&] {
                scene.DrawSolid();
                scene.DrawSky();
                scene.DrawAround();
            });
            std::printf("%-14s %8.1f %8.1f %8.1f %8.1f\n", look.name, ground, withSky - ground, all - withSky,
                        all);
            // Each row takes a while, and output into a pipe or file would otherwise be held back.
            std::fflush(stdout);
        }
        // The ship was made after the game and is destroyed before it, so the game must not keep
        // the pointer.
        game.playerShip = nullptr;
        game.starSystem.reset();
    }
    FreeThreadTextureOptions();
    DevReleaseDevice();
}
