/*
 * Shows the lines of Authors.txt in a rolling list and leads back to the main page.
 */
#include "mainmenu/credits_page.h"

CreditsPage::CreditsPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "AuthorsMenu", "author") {
    build.AddSettingsLook("Authorsenu");
    build.AddButton("Button_", {MenuCommand::LeaveCreditsPage, &kit.sounds.cancel});
    authors =
        new AuthorsListBox(build.layout.GetPlace("List_box_"), build.GetListLook("List_box_"), "Authors.txt");
    build.SetScrollBarSounds(*authors->scrollBar);
    MenuBuilder::Outline(*authors);
    window->AddChild(authors);
}

bool CreditsPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenCreditsPage:
        // Needed at each opening: a roll that is through doesn't start again by itself, and one
        // left halfway would go on from there.
        authors->Restart();
        menu.Open(Menu::Page::Credits);
        return true;
    case MenuCommand::LeaveCreditsPage:
        menu.Open(Menu::Page::Main);
        return true;
    default:
        return false;
    }
}
