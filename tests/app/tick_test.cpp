/*
 * Drives the WholeGame fixture and checks what a frame does, in which order and for what length of
 * time. The tests set a state, such as a pause, a frame time, a lost device or a closed room, and
 * call Tick, Render or EnterInteriorScene. Then they read the log, the solver's steps, the samples
 * of the sound device or what a local double noted. Such doubles are written in the test that
 * needs them and hung into the game there.
 */
#include "effects/environment_cube_map.h"
#include "mission/scenario_music.h"
#include "objects/inner_object.h"
#include "people/characters.h"
#include "people/conference.h"
#include "people/dialog.h"
#include "platform/clock.h"
#include "tests/app/running_game.h"
#include "tests/sound/fixtures.h"
#include "world/location.h"

namespace {

// Seconds that a solver was asked for, as a text: floats that went through the same sums are equal.
std::string Joined(const std::vector<float>& steps) {
    std::string text;
    // to_string rounds to six decimals before the cut to four characters, so 0.049999997 still
    // reads 0.05. This holds for times below 10 seconds.
    for (float step : steps)
        text += std::to_string(step).substr(0, 4) + " ";
    return text;
}

} // namespace

TEST_F(WholeGame, StepsInTheirOrder) {
    struct Phone : PlayerClient {
        Phone(GameApp& game, CharactersEnum& people, Log& log)
            : PlayerClient(game, people)
            , log(log) {}
        void Update() override { log.push_back("phone"); }
        Log& log;
    };
    struct Exchange : ATS {
        explicit Exchange(Log& log)
            : log(log) {}
        void Update() override { log.push_back("exchange"); }
        Log& log;
    };
    CharactersEnum people(*game);
    game->phone = std::make_unique<Phone>(*game, people, log);
    game->exchange = std::make_unique<Exchange>(log);
    // Counts the frames in which scripts ran: each time the coroutine goes on it adds one and
    // yields.
    game->vm->RunString(
        "frames = 0; coroutine autorun Count() { while (1) { frames = frames + 1; yield; } }");
    const auto frames = [&] { return game->vm->GetGlobalTable().Member("frames").GetNumber(); };

    Tick(); // the first one draws the surroundings' first face
    const double before = frames();
    // Simulation first, then drawing. Ships come twice, since the cockpit between the two passes
    // keeps NotedScenario from joining them into one word.
    EXPECT_EQ(Tick(), (Log{"phone", "tasks", "exchange", "scenario", "sky", "star system", "ships", "cockpit",
                           "ships", "overlay", "location ends", "pager"}));
    EXPECT_EQ(frames(), before + 1);

    // A pause leaves out the simulation and the scripts but still draws; a skipped frame, below,
    // does the simulation without drawing; a request to quit leaves nothing of either.
    game->SetPause(true);
    EXPECT_EQ(Tick(),
              (Log{"sky", "star system", "ships", "cockpit", "ships", "overlay", "location ends", "pager"}));
    EXPECT_EQ(frames(), before + 1);

    game->SetPause(false);
    game->framesToSkip = 1;
    EXPECT_EQ(Tick(), (Log{"phone", "tasks", "exchange", "scenario"}));

    game->requests.quit = true;
    EXPECT_EQ(Tick(), Log{});
}

// Else all ships would leap ahead by what a frame lasts at most.
TEST_F(WholeGame, GoesOnWhereItWasPaused) {
    constexpr float frame = 0.01f;
    Tick();
    // Tick works with the time that it finds here, so a value set by hand counts. After 100
    // milliseconds of pause the time must still be near 0.01 and not 0.1.
    game->clock.frameTime = frame;
    game->SetPause(true);
    Tick();
    SleepMilliseconds(100);
    game->SetPause(false);
    Tick();
    EXPECT_NEAR(game->clock.frameTime, frame, 0.001f);
}

TEST_F(WholeGame, StepsPhysicsInBearableParts) {
    // 0.25 is cut into two steps of 0.1 and the rest of 0.05; 0.1 is a single step with no empty
    // one after it.
    const struct {
        float frame;
        const char* steps;
    } cases[] = {{0.02f, "0.02 "}, {0.1f, "0.10 "}, {0.25f, "0.10 0.10 0.05 "}};
    for (const auto& [frame, steps] : cases) {
        PhysicsSteps().clear();
        game->clock.frameTime = frame;
        Tick();
        EXPECT_EQ(Joined(PhysicsSteps()), steps) << frame;
    }
}

TEST_F(WholeGame, LeavesRoomForSpeechBesideItsMusic) {
    game->music = std::make_unique<ScenarioMusic>("silent.ini", "Music", false);
    WriteWave("steady.wav", Steady(2, 0.5));
    N5sSoundBuffer engine({"steady.wav", SOUND_ENGINES, SOUND_WHOLE}),
        speech({"steady.wav", SOUND_SPEECH, SOUND_WHOLE});
    // Silent, so that it can't add to what is heard: the drop has to come from the engine alone.
    speech.SetVolume(0);
    const auto hear = [&] {
        Tick();
        Render(sounds.Device(), 300); // volumes glide
        return Render(sounds.Device(), 300).back();
    };
    engine.Play(true);
    const float alone = hear();
    speech.Play(true);
    SleepMilliseconds(250);
    // More than a fifth has to go: 0.3 alone must come down below 0.24.
    EXPECT_LT(hear(), 0.8f * alone);
}

// Of all that happens there: explosions, shots, ships and whatever else has a place.
TEST_F(WholeGame, HearsTheOutsideOnlyWhereItIsSeen) {
    struct Bar : InnerObject {
        void Render() override {}
        int UpdatePendingRoom() override { return 0; }
        bool IsRoomActive() const override { return isClosed; }
        void Leave() override {}
        bool isClosed = true;
    } bar;
    WriteWave("steady.wav", Steady(2, 0.5));
    N5sSoundBuffer shot({"steady.wav", SOUND_EFFECTS, SOUND_WHOLE | SOUND_PAN});
    shot.Play(true);
    const auto hear = [&] {
        game->Render();
        Render(sounds.Device(), 300); // volumes glide
        return Render(sounds.Device(), 300).back();
    };
    EXPECT_GT(hear(), 0.1f);
    game->innerObject = &bar;
    EXPECT_EQ(hear(), 0);
    bar.isClosed = false; // at a port's guns
    EXPECT_GT(hear(), 0.1f);
    // bar dies with the test's body, before TearDown frees the game, so the game mustn't keep its
    // address.
    game->innerObject = nullptr;
}

// It would glitter for some seconds in that of the last place, whose sun may stand elsewhere.
TEST_F(WholeGame, ShowsTheNextPlaceInItsOwnLight) {
    struct Place : NotedLocation {
        Place(GameApp& game, Log& log)
            : NotedLocation(log)
            , game(game) {}
        // Notes the light in force at the moment of the call: EnterInteriorScene has to take over
        // the new place's sun before it prepares the surface.
        void PrepareSurfaceAt(const TVector<double>&) override { light = game.light.sunDirection; }
        GameApp& game;
        N5mVector light;
    };
    game->sun = MakeSun("");
    auto place = std::make_unique<Place>(*game, log);
    place->sunLight.direction = {1, 0, 0};
    // Refers into the Place itself, which stays where it is when the pointer to it is moved.
    const N5mVector& light = place->light;
    game->starSystem = std::move(place);
    game->EnterInteriorScene();
    EXPECT_EQ(light.x, 1);
}

// The player flies on between them, perhaps into a neighbouring location: then the face begins again.
TEST_F(WholeGame, ReflectsBothHalvesOfAFaceFromOneSpot) {
    struct Place : NotedLocation {
        using NotedLocation::NotedLocation;
        void PreRender(const View& view) override { Note(1, view); }
        void Render(const View& view) override { Note(2, view); }
        void Note(int half, const View& view) {
            if (view.mode != View::BodiesOnly)
                return;
            halves.push_back(half);
            spots.push_back(view.camera.x);
        }
        dmLocation* GetDescription() const override { return here; }
        dmLocation* here = nullptr;
        std::vector<int> halves;
        std::vector<double> spots;
    };
    dmPlanet neighbour;
    game->environmentMap = MakeEnvironmentCubeMap(16);
    game->starSystem = std::make_unique<Place>(log);
    Place& place = static_cast<Place&>(*game->starSystem);
    // A frame draws one half at most, and the ship is 1000 further on each time. After three
    // halves the location changes: the third, a first half, is dropped and its face begun anew,
    // hence 1, 2, 1, 1, 2 and equal spots within each finished pair.
    for (int kilometres = 0; place.halves.size() < 5; ++kilometres) {
        place.here = place.halves.size() < 3 ? nullptr : &neighbour;
        ship->SetPosition({kilometres * 1000.0, 0, 0});
        Tick();
    }
    EXPECT_EQ(place.halves, (std::vector{1, 2, 1, 1, 2}));
    EXPECT_EQ(place.spots[1], place.spots[0]);
    EXPECT_NE(place.spots[3], place.spots[2]);
    EXPECT_EQ(place.spots[4], place.spots[3]);
}

TEST_F(WholeGame, ComesBackWithALostDevice) {
    struct Target : DeviceObjects {
        explicit Target(Log& log)
            : log(log) {}
        void ReleaseDeviceObjects() override { log.push_back("released"); }
        void RestoreDeviceObjects() override { log.push_back("restored"); }
        Log& log;
    } target(log);
    struct Surroundings : EnvironmentCubeMap {
        N5mMatrix BeginFace(int) override { return ++faces, N5mMatrix(); }
        N5mMatrix ContinueFace() override { return {}; }
        void EndFace() override {}
        void Finish() override {}
        IDirect3DCubeTexture9* GetTexture() const override { return nullptr; }
        int faces = 0;
    };
    game->environmentMap = std::make_unique<Surroundings>();
    int& faces = static_cast<Surroundings&>(*game->environmentMap).faces;
    const auto begin = [this] { return Log{log.begin(), log.begin() + 3}; };

    // The frame that meets the loss still runs through; the recovery comes at the beginning of the
    // next one.
    ForceDeviceLoss();
    Tick();
    EXPECT_EQ(begin(), (Log{"tasks", "scenario", "sky"})); // drawn, though nobody sees it
    EXPECT_LE(faces, 1);
    Tick();
    // Device objects are released and restored before the location is. The cube's six faces are
    // then drawn again within this one frame, where the frame before began one at most.
    EXPECT_EQ(begin(), (Log{"released", "restored", "location restored"}));
    EXPECT_GE(faces, 6);
    EXPECT_TRUE(game->deviceWasReset);
    EXPECT_EQ(DevCheckDevice(), DeviceUsable);
}
