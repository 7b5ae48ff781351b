/*
 * Plays a short film on game objects and checks where it puts them, when it ends and what scripts
 * hear of it. The fixture writes the film's files, starts a clock with fixed steps of half a
 * second and installs a script handler that keeps count of the stop events. Play() hands a new
 * film to the game as a task, and Tick() runs the tasks and then the script machine, so that
 * posted events reach the handler.
 */
#include "engine/script/vm.h"
#include "objects/object_animation.h"
#include "tests/objects/bodies.h"
#include "tests/objects/film_files.h"
#include "world/location_object.h"

#include <gtest/gtest.h>

namespace {

struct Film : testing::Test {
    Film() {
        WriteFilm();
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.5f;
        ship.InitFromDescription(&record);
        // The handler keeps the film and its bound stop() in globals, so that scripts can still
        // use both after the film itself is deleted.
        game.vm->RunString(
            "stops = 0; film = 0; kept = 0; same = 0; on event(e: 'type' => 'ObjectFilmStoped') {"
            "    stops = stops + 1; film = e.film; kept = film.stop; same = (film == e.film); }");
    }
    ObjectAnimation* Play(const char* camera = nullptr, LiveObject* carrier = nullptr) {
        TArray<ObjectAnimation::Object> objects;
        objects.Add({"Ship", &ship});
        objects.Add({"Undescribed", &undescribed});
        // A name without an object must do no harm.
        objects.Add({"Nobody", nullptr});
        auto* film =
            new ObjectAnimation("film.N5A", "film.n5t", objects, {{100, 0, 0}, quarter, carrier}, camera);
        game.AddTask(film);
        return film;
    }
    void Tick(int count) {
        for (int i = 0; i < count; ++i) {
            // The qualified call runs the base's Tick() and not an override in GameApp. The time
            // passed comes from the fixed step, not from the 0.
            game.N5aApplication::Tick(0);
            game.vm->Update();
        }
    }
    double Number(const char* name) { return game.vm->Variable(name).GetNumber(); }

    GameApp game;
    dmLocationObject record;
    Box ship{game}, undescribed{game};
    const N5mQuaternion quarter = N5mQuaternion().SetAxisAngle({1, 0, 0}, 3.14159265 / 2); // +Z looks down
};

} // namespace

TEST_F(Film, TakesObjectsAlong) {
    const WeakReference<ObjectAnimation> film = Play();
    EXPECT_NEAR(ship.GetPosition().x, 100, 1e-4); // at once
    EXPECT_FALSE(ship.IsPhysicsEnabled());
    EXPECT_FALSE(undescribed.IsPhysicsEnabled());
    // Nine ticks show the film at 4 seconds, not 4.5: the first one still shows its start. The
    // ship flies a metre a second along the film's +Z, which the quarter turn points down, so it
    // is at y = -4.
    Tick(9);
    EXPECT_NEAR((ship.GetPosition() - TVector<double>{100, -4, 0}).Length(), 0, 1e-3);
    N5mVector ahead;
    ship.GetOrientation().RotateVector(ahead, {0, 0, 1});
    EXPECT_NEAR(std::abs(ahead.x), 1, 1e-4);
    EXPECT_EQ(undescribed.GetPosition(), TVector<double>());
    EXPECT_EQ(Number("stops"), 0);
    // 21 ticks in all are more than the 8 seconds need. The film has then deleted itself, told the
    // scripts once and given physics back to the ship.
    Tick(12);
    EXPECT_EQ(film.Get(), nullptr);
    EXPECT_EQ(Number("stops"), 1);
    EXPECT_EQ(Number("same"), 1);
    EXPECT_TRUE(ship.IsPhysicsEnabled());
}

TEST_F(Film, IsStoppedByScripts) {
    const WeakReference<ObjectAnimation> film = Play();
    film->PostFilmStopped();
    game.vm->Update();
    game.vm->RunString("film.stop(); same = (film == 5);");
    EXPECT_EQ(Number("same"), 0);
    game.vm->Update();
    EXPECT_EQ(Number("stops"), 2); // it is there until the next tick
    Tick(1);
    EXPECT_EQ(film.Get(), nullptr);
    // Both ways to stop a film that is gone are called. Neither may fail or send another event.
    game.vm->RunString("kept(); film.stop();");
    Tick(1);
    EXPECT_EQ(Number("stops"), 2);

    game.vm->RunString("first = film;");
    Play()->PostFilmStopped();
    Tick(1);
    Tick(1);
    // 10 means that the film equals itself and not the first one. 11 would mix the two up, and 0
    // would mean that a film that is over no longer equals itself.
    game.vm->RunString("same = (film == film) * 10 + (film == first);");
    EXPECT_EQ(Number("same"), 10) << "two films that are over are still two";
}

TEST_F(Film, HasACamera) {
    EXPECT_EQ(FindObjectAnimationWithCamera(), nullptr);
    Play();
    Box carrier(game);
    carrier.SetPosition({0, 0, 50});
    carrier.SetOrientation(N5mQuaternion().SetAxisAngle({0, 0, 1}, 3.14159265 / 2)); // +X looks up
    auto* film = Play("front", &carrier);
    Play("front");
    EXPECT_EQ(FindObjectAnimationWithCamera(), film);
    // The film's place (100, 0, 0) is relative to the carrier. Its quarter turn about Z makes that
    // (0, 100, 0), and its own position adds the 50.
    EXPECT_NEAR((film->GetWorldPosition() - TVector<double>{0, 100, 50}).Length(), 0, 1e-3);
    N5mVector ahead;
    film->GetWorldOrientation().RotateVector(ahead, {0, 0, 1}); // down in the film, aside on the carrier
    EXPECT_NEAR(ahead.x, 1, 1e-4);
}

TEST_F(Film, EndsAtOnceWithoutItsFiles) {
    TArray<ObjectAnimation::Object> objects;
    objects.Add({"Ship", &ship});
    game.AddTask(new ObjectAnimation("none.N5A", "none.n5t", objects, {}, "front"));
    Tick(2);
    EXPECT_EQ(Number("stops"), 1);
    EXPECT_TRUE(ship.IsPhysicsEnabled());
    EXPECT_EQ(AllCollection<ObjectAnimation>::Array.Count(), 0u);
}
