/*
 * Runs the game with a foreign layout and checks that its windows still hold their elements. The
 * layout is written first, then PlayTarn hands a player to the look function, which visits the
 * drawers, three windows, the phone's answers and a harbour shop in turn. Each visit waits, takes
 * a picture and, except for the answers, counts what is visible. The counts are lower bounds, so a
 * window may hold more.
 */
#include "game/hud.h"
#include "game/menu_commands.h"
#include "tests/hudmenus/other_layout.h"
#include "tests/interiors/harbour.h"
#include "tests/support/pilot.h"

#include <functional>

namespace {

// All that is seen of a window lies in it. Returns how much that is.
int CountElements(const N5wWindow& window) {
    constexpr float edge = 0.5f; // pixels are cut
    const N5wRectangle& whole = window.GetRectangle();
    int count = 0;
    for (const N5wWindow* element = window.GetFirstChild(); element; element = element->GetNext()) {
        const N5wRectangle& place = element->GetRectangle();
        // Elements that lie wholly to the left of the window count as put away, not as misplaced.
        // Places are relative to the window, hence the comparison with its width and height below.
        if (!element->IsVisible() || place.right < -edge)
            continue;
        ++count;
        EXPECT_TRUE(place.left > -edge && place.top > -edge && place.right < whole.Width() + edge &&
                    place.bottom < whole.Height() + edge)
            << window.GetName() << ", " << element->GetName() << " " << count;
    }
    return count;
}

int CountElements(N5wSystem& system, const std::string& name) {
    const N5wExpertWindow* const window = FindControl<N5wExpertWindow>(
        &system, [&](const N5wExpertWindow& each) { return each.GetName() == name; });
    // An ASSERT cannot be used in a function that returns a value. The 0 returned for a missing
    // window lets the caller's lower bound fail as well.
    EXPECT_TRUE(window) << name;
    return window ? CountElements(*window) : 0;
}

} // namespace

TEST(OtherLayout, HoldsWhatBelongsIntoItsWindows) {
    LayOutOtherWindows();
    const auto look = [](Player& player) {
        Begin(player);
        HudMenu& menu = *GameApp::Get()->hudMenu;
        N5wSystem& system = *menu.GetSystem();
        Hands(player).Press(Action::AutoMouseMode);
        player.Wait(3);
        player.Photograph("other_drawers.png");
        const std::pair<const char*, int> drawers[] = {
            {"select_items_menu", 8},     {"info_menu", 20},
            {"automatic_pilot_menu", 5},  {"service_menus_menu", 4},
            {"weapons_primary_menu", 25}, {"bottom_panel", 14}};
        for (const auto& [name, least] : drawers)
            EXPECT_GE(CountElements(system, name), least) << name;
        const struct {
            const char* name;
            int least, open, close;
        } windows[] = {{"Player_Menu", 14, HudCommand::OpenInfo, HudCommand::CloseInfo},
                       {"Map_menu", 10, HudCommand::OpenMap, HudCommand::CloseMap},
                       {"phone_communication_menu", 6, HudCommand::OpenPhone, HudCommand::ClosePhone}};
        for (const auto& [name, least, open, close] : windows) {
            menu.Send(open);
            player.Wait(2);
            player.Photograph(std::string("other_") + name + ".png");
            EXPECT_GE(CountElements(system, name), least) << name;
            // Closed again before the next one opens, so that each picture shows one window.
            menu.Send(close);
        }
        TheGame().vm->RunString("scenario.Mara.dial(scenario.Player);");
        // The call is answered by a script in its own time, so the test waits for more than one
        // answer instead of a fixed while.
        player.WaitUntil([] { return TheGame().phone->GetAnswers().size() > 1; });
        menu.Send(HudCommand::OpenPhone);
        player.Wait(3);
        player.Photograph("other_answers.png");
        menu.Send(HudCommand::ClosePhone);
        (new Harbour(TheGame()))->GoToRoom(2, 1, true);
        // The shop's menu is shown only once the room has been reached.
        WaitForRoom(player, "Harbour_Shop");
        TheGame().interiorMenu->Show();
        player.Wait(3);
        player.Photograph("other_shop.png");
        // The shop belongs to the interior menu's own window system, not to the one of the HUD
        // used above.
        EXPECT_GE(CountElements(*TheGame().interiorMenu->GetSystem(), "Shop_Menu"), 25);
    };
    EXPECT_EQ(PlayTarn(look, {.again = true}), 0);
}
