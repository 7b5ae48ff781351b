/*
 * Builds the start page and answers the commands that begin a game, end one or quit. Starting and
 * quitting are only requests on the game object. Both ways out of a running game first wait for
 * its saves, and the player stays where he is when that fails.
 */
#include "mainmenu/main_page.h"

#include "game/running_game.h"
#include "platform/files.h"

namespace {

constexpr const char* NewGameScript = ".\\Missions\\Saves\\NewSingleGame.n5c";
constexpr std::size_t MultiplayerButton = 2;

} // namespace

MainPage::MainPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "MainMenu", "main menu") {
    build.AddPanel("MainMenu", "static_panel_", "Texture_name");
    const int count = build.layout.Has("button6_text") ? 7 : 6; // not every layout has one for other pilots
    const auto buttons = build.AddButtonColumn(count, MenuCommand::NewGame, "Texture_prs", {-0.03f, 0.001f});
    // The last button quits, whether the column has six or seven.
    buttons.back()->command = MenuCommand::Exit;
    buttons[MultiplayerButton]->state = N5wgWindow::Disabled;
    build.AddStreaks();
}

bool MainPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::NewGame:
        StartNewGame();
        return true;
    case MenuCommand::EndGame:
        if (!game.WaitForSaves()) // he reads it, and still has the game that he wanted to keep
            return true;
        menu.EndGame();
        // The menu is no longer over a game when the main page appears.
        menu.Open(Menu::Page::Main);
        return true;
    case MenuCommand::Exit:
        game.requests.quit = true;
        return true;
    case MenuCommand::ExitFromGame:
        if (!game.WaitForSaves())
            return true;
        game.requests.quit = true;
        menu.EndGame();
        return true;
    default:
        return false;
    }
}

void MainPage::StartNewGame() {
    // Without the script no request is raised, and the menu simply stays.
    if (!FileExists(NewGameScript))
        return;
    game.requests.startScript = NewGameScript;
    game.requests.leaveMenu = game.requests.startWorld = true;
}
