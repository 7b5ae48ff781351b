/*
 * Shows films by script, changes rooms in which the player isn't and lets a film move objects,
 * each time reading the result back through expressions. The tests run one after another on
 * handles such as c, f, r and s, which scripts keep in variables, so a later check builds on what
 * the earlier ones have changed.
 */
#include "objects/object_animation.h"
#include "tests/objects/film_files.h"
#include "tests/scriptapi/small_world.h"
#include "world/station.h"

namespace {

class Films : public SmallWorld {};

TEST_F(Films, AreShownByScripts) {
    Check({{"scenario.inFilm", "0"}, {"scenario.film", "invalid index operation"}});
    // The camera is reached by two paths, c and scenario.film.camera, and both mean the same one:
    // y set through the second makes c.position read 1 5 3.
    Run("scenario.startFilm(); f = scenario.film; c = f.camera; c.position = vector(1, 2, 3); c.fov = 1;"
        "scenario.film.camera.position.y = 5; f.shipVisible = 0;");
    // Entries that begin with 1; give a plain value first, so that a statement can follow it.
    Check({
        {"scenario.inFilm", "1"},
        {"c.position", "1 5 3"},
        {"1; c.fov = vector(1, 2, 3)", "invalid assignment"},
        {"c.fov", "1"},
        {"f.shipVisible", "0"},
        {"1; c.position = 5", "invalid assignment"},
        {"1; scenario.film.camera = 5", "1"},
        {"f.interior.name", "invalid index operation"},
    });
    EXPECT_TRUE(game->IsCutScene());
    EXPECT_EQ(game->playerShip->views.film.position.y, 5);

    // It goes on in another place, where the player has another ship.
    game->scenario->LeaveLocation();
    LeavePlace();
    Enter("Shards");
    Pass(0.1);
    EXPECT_TRUE(game->playerShip->views.ShowsFilm());
    // c was taken before the move and still finds the camera of the film.
    EXPECT_EQ(Get("c.position"), "1 5 3");

    Run("scenario.stopFilm();");
    EXPECT_FALSE(game->IsCutScene());
    // Once the film has stopped, c is refused, while f still answers and shipVisible is back at 1
    // after the 0 set above.
    Check({{"scenario.inFilm", "0"}, {"c.fov", "invalid index operation"}, {"f.shipVisible", "1"}});
}

TEST_F(Films, RoomsFarAwayAreChanged) {
    Run("h = scenario.findObject('Harbour'); r = h.room['Bar']; r.objects.add('Lamp', 'lamp.n5t');"
        "r.objects.Lamp.position = vector(1, 2, 3); r.items.add('Ore', 5);"
        "scenario.enableObjectRoom('Harbour', 'ALL', 0);");
    // The order matters: addRef to an unknown object adds nothing, so Lamp is still the only one
    // and remove(1) points past it, until removeRoomObjects leaves none.
    Check({
        {"r.fullName", "Harbour_Bar"},
        {"r.objects.Lamp.position", "1 2 3"},
        {"r[0].quantity", "5"},
        {"r.fov.name", "Ore"}, // without the player in it
        {"1; r.objects.Lamp.light.diffuse.y = 0.5; result = r.objects.Lamp.light.diffuse.y", "0.5"},
        {"1; r.objects.Lamp.rotation = vector(1, 3, 0); result = r.objects.Lamp.rotation", "1 3 0"},
        {"r.objects.addRef('Copy', 'Nobody'); result = r.objects.count", "1"},
        {"r.objects.remove(1)", "invalid function call"},
        {"scenario.room", "invalid index operation"},
        {"h.room['bar']", "invalid index operation"},
        {"scenario.removeRoomObjects(); result = r.objects.count", "0"},
    });
    EXPECT_EQ(dynamic_cast<dmStation&>(*game->world->FindObject("Harbour")).rooms[0].Enable, 0);
}

// The scout flies 8 metres away from where the film stands.
TEST_F(Films, MoveObjects) {
    WriteFilm();
    // The entry 'Nobody' => 5 is no object, and the film must run all the same.
    Run("stops = 0; on event('type' => 'ObjectFilmStoped') { stops = stops + 1; }"
        "s = scenario.findObject('Scout'); h = scenario.findObject('Harbour');"
        "scenario.objectFilm('film.N5A', 'film.n5t', {'Ship' => s, 'Nobody' => 5}, vector(9000, 0, 0), "
        "matrix(), 'front');");
    // The scout is at the film's place at once, before a frame has passed.
    EXPECT_EQ(Get("s.position"), "9000 0 0");
    EXPECT_TRUE(FindObjectAnimationWithCamera());
    Pass(10);
    // The film's place at 9000 0 0 and the 8 metres of flight give 9000 0 8, and the end is told
    // once.
    Check({{"stops", "1"}, {"s.position", "9000 0 8"}});

    // This time a ship gives the place, so the scout has to be next to the player.
    Run("scenario.objectFilm('film.N5A', 'film.n5t', {'Ship' => s}, scenario.playerShip);");
    Check({{"(s.position - scenario.playerShip.position).length < 1", "1"},
           {"scenario.objectFilm('film.N5A', 'film.n5t', {}, vector(0, 0, 0), 5)",
            "invalid parameter #5 type for scenario.objectFilm (class N5mMatrix expected)"}});
}

} // namespace
