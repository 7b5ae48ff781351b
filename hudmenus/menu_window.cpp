/*
 * Holds what the windows of the ship's menu share, and the drawers that slide out of the way. A
 * drawer's command turns its slide, and Refresh then moves it picture by picture.
 */
#include "hudmenus/menu_window.h"

#include "game/running_game.h"
#include "hudmenus/flight_menu.h"

MenuWindow::MenuWindow(FlightMenu& menu, const char* section)
    : menu(menu)
    , game(menu.game)
    , frame(AddMenuFrame(menu.kit, section, HudMenuFile))
    , build(menu.kit, MenuLayout(section, HudMenuFile), *frame) {
    build.font = game.font.get();
}

void MenuWindow::SetShown(bool on) {
    if (on != IsShown())
        on ? frame->Show() : frame->Hide();
}

MenuDrawer::MenuDrawer(FlightMenu& menu, const char* section, int toggleCommand)
    : MenuWindow(menu, section)
    , toggleCommand(toggleCommand)
    , slide(*frame) {
    // Away is home moved down by the layout's distance; the size stays the same.
    N5wRectangle home = frame->GetRectangle(), away = home;
    const float way = build.layout.GetHeight("animation_", "move");
    away.top += way;
    away.bottom += way;
    slide.SetWay(home, away);
    handle = build.AddButton("Button_close_open_", {toggleCommand});
}

bool MenuDrawer::OnCommand(int command) {
    if (command != toggleCommand)
        return false;
    if (!menu.IsLocked())
        slide.Turn();
    return true;
}

void MenuDrawer::Refresh(float seconds) {
    const float position = slide.position;
    // While locked, the slide steps from position 0 with no time passing. Its own position is put
    // back afterwards, so the lock doesn't change it.
    if (menu.IsLocked())
        slide.position = 0;
    slide.Step(menu.IsLocked() ? 0 : seconds);
    if (menu.IsLocked())
        slide.position = position;
}
