/*
 * Builds and drives a game without a window for script tests. SetUp writes the ship files and
 * calls Begin, which loads the world and enters a location; End and TearDown take it down again. A
 * test then alternates Run, Pass and Get or Check, which share the game's script machine, so
 * globals set in one call are there in the next. The text from Save can be given to Begin after
 * End to go on from a saved game.
 */
#pragma once

#include "engine/script/parser.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "mission/running_scenario.h"
#include "objects/artificial_object_list.h"
#include "scriptapi/scenario_value.h"
#include "tests/player/seat.h"
#include "world/location_system.h"
#include "world/track.h"

#include <filesystem>

// What Get returns when a script asks for a member that isn't there.
constexpr char NoMember[] = "invalid index operation";

// A running game without a picture: small_world.n5c, the player in his ship, and a mission whose scripts the
// tests write.
class SmallWorld : public testing::Test {
protected:
    // A location reduced to a sphere round the origin with a list of objects. It holds its record
    // by reference, so the world must outlive it.
    struct Place : TarnLocation {
        Place(GameApp& game, dmLocation& description)
            : description(description)
            , objects(game) {}
        dmLocation* GetDescription() const override { return &description; }
        ArtificialObjectList* GetObjects() override { return &objects; }
        // The record has metres; this is a thousandth of them.
        float Radius() const override { return static_cast<float>(description.GetRadius() / 1000); }
        float SurfaceDistance(const TVector<double>& position, Collidable**) override {
            return static_cast<float>(position.Length() - description.GetRadius());
        }
        dmLocation& description;
        ArtificialObjectList objects;
    };

    void SetUp() override {
        // SetUp runs for each test but the kinds of weapon are kept for the whole process, so the
        // static registers this one once.
        static const bool registered = [] {
            RegisterWeaponKind(
                {"SilentGun", []() -> std::unique_ptr<Weapon> { return std::make_unique<SilentGun>(); }});
            return true;
        }();
        ASSERT_TRUE(registered);
        for (const char* type : {"fighter.ini", "barge.ini"})
            ASSERT_TRUE(
                File(type, "wb")
                    .Write(std::string_view(
                        "[WeaponPorts]\nPort1Type=primary\nPort2Type=primary\nPort3Type=secondary\n")));
        Begin();
    }
    void TearDown() override { End(); }

    // The order matters: the scenario is registered with the script machine before Load runs
    // scripts that may use it, and Enter needs the loaded records. An empty text means a new game.
    // Call End first if a game is running.
    void Begin(const std::string& savedGame = "") {
        game = std::make_unique<GameApp>();
        game->world = std::make_unique<dmWorld>(*game->vm);
        auto running = std::make_unique<RunningScenario>(*game);
        mission = &running->mission;
        RegisterScenario(*game->vm, *mission);
        game->scenario = std::move(running);
        const std::string script = savedGame.empty() ? "" : "saved.n5c";
        if (!savedGame.empty()) {
            ASSERT_TRUE(File("saved.n5c", "wb").Write(savedGame));
        }
        game->world->Load(TEST_DATA "/small_world.n5c", script);
        Enter("Terna");
    }
    void End() {
        // The game is already gone when a test has called End itself, and TearDown calls it again.
        if (!game)
            return;
        LeavePlace();
        game.reset();
    }

    void LeavePlace() {
        // The ship is one of the game's tasks, so this pointer is cleared before the tasks are
        // deleted.
        game->playerShip = nullptr;
        game->DeleteAllTasks();
        game->starSystem.reset();
    }
    void Enter(const char* location) {
        // The new solver knows no objects, so a test that needs the ship in it has to add the ship
        // after each Enter.
        game->physicsSolver = std::make_unique<ArcadeSolver>();
        game->starSystem = std::make_unique<Place>(*game, *game->world->FindLocation(location));
        if (dmLocationObject* record = game->world->FindObject("PlayerShip")) {
            auto* ship = new ShipTarn(*game);
            game->playerShip = ship;
            // From here on the game owns the ship.
            game->AddTask(ship);
            ship->SetSynchronous(true);
            ship->InitFromDescription(record);
        }
        game->scenario->OnWorldChange();
    }

    // Three flags, each 1000 metres before the other.
    void AddTrack(int rings = 2) {
        auto track = std::make_unique<dmTrack>();
        track->Name = "Course";
        track->Altitude = 20000;
        // The middle flag lies 800 metres aside, so the course bends there and its first leg is
        // about 1281 metres long.
        for (const float x : {0.0f, 1000.0f, 2000.0f})
            track->Flags.Add({{x, x == 1000 ? 800.0f : 0, 0}, 300, rings, 0.1f, "red", 0.1f});
        mission->objects.Create(*game->world->FindLocation("Terna")->AddObject(std::move(track)));
    }

    void Pass(double time, float frame = 0.05f) {
        // Does whole frames until the time is reached. 0.05f is slightly more than 0.05, so
        // Pass(0.1) makes two frames and Pass(1) twenty.
        for (double passed = 0; passed < time; passed += static_cast<double>(frame)) {
            game->WaitForModels();
            game->clock.frameTime = frame;
            game->N5aApplication::Tick(seconds += static_cast<double>(frame));
            // Set again after Tick, so that the solver, the scenario and the scripts work with the
            // chosen frame whatever Tick has made of it.
            game->clock.frameTime = frame;
            game->physicsSolver->Step(frame);
            game->scenario->Update();
            game->vm->Update();
        }
    }

    void Run(const std::string& text) {
        // Errors of the parser fail the test here. An N5cException passes through to Get, which
        // returns its message as the value.
        try {
            game->vm->RunString(text);
        } catch (const N5cParser::Exception& error) {
            ADD_FAILURE() << error.message << " in " << text;
        }
    }
    // The value as a text; what went wrong for an expression that fails.
    std::string Get(const std::string& expression) {
        try {
            // The text may hold several statements: "1; l.period = 5" becomes "result = 1;
            // l.period = 5;", which lets an assignment be tested. The nil first clears the value
            // of an earlier call.
            Run("result = nil; result = " + expression + ";");
        } catch (const N5cException& error) {
            return error.message.CharPtr();
        }
        const N5cHandle value = game->vm->GetGlobalTable().Member("result");
        // Adding 0.0 turns a rounded -0 into 0, so the text never reads "-0".
        if (const N5cVector* vector = GetScriptVector(value))
            return N5String::Format("%.0f %.0f %.0f", std::round(vector->vector.x) + 0.0,
                                    std::round(vector->vector.y) + 0.0, std::round(vector->vector.z) + 0.0)
                .CharPtr();
        return IsNil(value.Get()) ? "nil" : value.GetString().CharPtr();
    }

    struct Case {
        const char* expression;
        const char* expected;
    };
    template <std::size_t Count>
    void Check(const Case (&cases)[Count]) {
        // The rows run in order in the same game, so a row sees what the ones before it have
        // changed.
        for (const auto& [expression, expected] : cases)
            EXPECT_EQ(Get(expression), expected) << expression;
    }

    std::string Save() {
        Storage storage;
        game->world->Save(storage);
        game->scenario->WriteSave(storage);
        return storage.Text();
    }

    std::unique_ptr<GameApp> game;
    // Points into the scenario that the game owns, so it is valid from Begin to the next End.
    Mission* mission = nullptr;
    // Goes on across End and Begin, so time doesn't run backwards for a loaded game.
    double seconds = 0;
};
