/*
 * Checks who receives a key, what a pause silences, and how the views of the ground follow one
 * another. A key enters through GameApp::OnInputEvent, and each receiver appends its name to one
 * shared log, which thus shows who heard it and in which order. SelectActiveGuiSystem has to
 * decide by the same state: open window, room and steering mouse.
 */
#include "engine/gui/system.h"
#include "game/input/action_bindings.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "objects/physics/collidable.h"
#include "tests/app/running_game.h"

namespace {

// A GUI that writes down what it gets, and passes keys on.
struct NotedSystem : N5wSystem {
    NotedSystem(Log& log, const char* name)
        : N5wSystem(nullptr, {0, 100, 0, 100})
        , log(log)
        , name(name) {
        // The lambda captures nothing and finds its system in the last argument. It returns 1 for
        // a pressed key, which then goes on to the actions; the room menu further down returns 0,
        // and its key goes no further.
        inputCallback = [](std::uint32_t type, std::int32_t, float, void* system) {
            auto& self = *static_cast<NotedSystem*>(system);
            self.log.push_back(self.name);
            return int(type == KeyDown);
        };
    }
    Log& log;
    const char* name;
};

struct NotedHudMenu : HudMenu {
    explicit NotedHudMenu(Log& log)
        : system(log, "cockpit windows") {}
    bool IsMenuActive() const override { return windowOpen; }
    void Draw() override {}
    void ShowMissionTasks() override {}
    N5wSystem* GetSystem() override { return &system; }
    std::vector<N5wRectangle> FindDrawers() const override { return {}; }

    bool windowOpen = false;
    NotedSystem system;
};

struct NotedRooms : Interior {
    bool IsRoomActive() const override { return active; }
    void EnterRoomByName(const char* name, bool, bool) override { entered = name; }
    bool active = true;
    std::string entered;
};

} // namespace

TEST_F(WholeGame, GivesInputToWhoHasIt) {
    game->actionBindings->SetActionCallback(
        [](int, std::uint32_t, float, int, void* log) { static_cast<Log*>(log)->push_back("actions"); },
        &log);
    game->hud = std::make_unique<PlainHud>();
    // The game owns the menu from the next line on. The plain pointer stays valid for the whole
    // test and serves to open and close the window.
    auto* menu = new NotedHudMenu(log);
    game->hudMenu.reset(menu);
    game->interiorMenu = std::make_unique<InteriorMenu>(*game);
    // Static because the lambda below captures nothing and has no other way to the log. It is
    // assigned separately, so that a repeated run gets its own log.
    static Log* heard;
    heard = &log;
    game->interiorMenu->GetSystem()->inputCallback = [](std::uint32_t, std::int32_t, float, void*) {
        heard->push_back("room menu");
        return 0;
    };
    NotedRooms rooms;

    // A mouse that does not steer gives input to the cockpit windows just as an open window does.
    // An open window also goes before a room, so the last case does not reach the room menu.
    const struct {
        const char* name;
        bool windowOpen, inRoom, mouseSteers;
        Log heard;
        N5wSystem* active;
    } cases[] = {
        {"flight", false, false, true, {"actions"}, nullptr},
        {"flight with a cursor", false, false, false, {"cockpit windows", "actions"}, &menu->system},
        {"a cockpit window", true, false, true, {"cockpit windows", "actions"}, &menu->system},
        {"a room", false, true, true, {"room menu"}, game->interiorMenu->GetSystem()},
        {"a cockpit window in a room", true, true, false, {"cockpit windows", "actions"}, &menu->system},
    };
    for (const auto& now : cases) {
        menu->windowOpen = now.windowOpen;
        game->innerObject = now.inRoom ? &rooms : nullptr;
        ship->mouseSteering = now.mouseSteers;

        log.clear();
        constexpr int space = 57;
        GameApp::OnInputEvent(KeyDown, space, 0, game.get());
        EXPECT_EQ(log, now.heard) << now.name;
        game->SelectActiveGuiSystem();
        EXPECT_EQ(N5wGetActiveSystem(), now.active) << now.name;
    }
    // The rooms are local and end before the game does, so it must not keep pointing at them.
    game->innerObject = nullptr;
    N5wSetActiveSystem(nullptr);
}

TEST_F(WholeGame, PausesVoicesInRoomsOnly) {
    NotedRooms rooms;
    N5sSoundBuffer voice({"voice.wav", SOUND_SPEECH, 0});
    // Outside a room the voice plays on through the pause. In a room it stops, and must go on once
    // the pause is over.
    for (const bool inRoom : {false, true}) {
        game->innerObject = inRoom ? &rooms : nullptr;
        voice.Play(true);
        game->SetPause(true);
        EXPECT_EQ(voice.IsPlaying(), !inRoom);
        EXPECT_EQ(log.back(), "weapons stop");
        game->SetPause(false);
        EXPECT_TRUE(voice.IsPlaying());
    }
    game->innerObject = nullptr;
}

TEST_F(WholeGame, StepsThroughTheViewsOfTheGround) {
    // The modes run from 0 up to and including the number of levels and then start again: with 3
    // levels, 3 is followed by 0 and 0 is preceded by 3. A single level leaves just 0 and 1 to
    // alternate.
    const struct {
        int levels, from, next, previous;
    } cases[] = {{3, 0, 1, 3}, {3, 3, 0, 2}, {1, 1, 0, 0}, {1, 0, 1, 1}};
    for (const auto& [levels, from, next, previous] : cases) {
        Location().detailLevel = levels;
        game->groundView.mode = from;
        game->SetNextViewMode();
        EXPECT_EQ(game->groundView.mode, next) << from << " of " << levels;
        game->groundView.mode = from;
        game->SetPreviousViewMode();
        EXPECT_EQ(game->groundView.mode, previous) << from << " of " << levels;
    }
}
