/*
 * Builds the options page and remembers from which page it was opened, so that leaving returns to
 * the main page or to the escape page.
 */
#include "mainmenu/options_page.h"

OptionsPage::OptionsPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "OptionsMenu", "options") {
    build.AddPanel("OptionsMenu", "static_panel_", "Texture_name");
    build.AddStreaks();
    videoButton = build.AddButtonColumn(6, MenuCommand::OpenVideoPage, "Texture_hid").front();
}

bool OptionsPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenOptionsPage:
        OpenFrom(Menu::Page::Main);
        return true;
    case MenuCommand::OpenOptionsPageOverGame:
        OpenFrom(Menu::Page::Escape);
        return true;
    case MenuCommand::LeaveOptionsPage:
        menu.Open(backPage);
        return true;
    default:
        return false;
    }
}

void OptionsPage::OpenFrom(Menu::Page page) {
    // The physics page comes back with menu.Open, not through here, so this keeps its value for
    // the whole visit.
    backPage = page;
    videoButton->SetStateBit(N5wgWindow::Disabled, menu.IsOverGame()); // a game keeps its screen
    menu.Open(Menu::Page::Options);
}
