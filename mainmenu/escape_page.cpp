#include "mainmenu/escape_page.h"

#include "engine/core/string_table.h"
#include "game/running_game.h"
#include "objects/flight/dynamic_ship.h"

#include <utility>

namespace {

constexpr std::size_t SaveButton = 1, EndButton = 4, ExitButton = 5;

} // namespace

EscapePage::EscapePage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "EscapeMenu", "escape") {
    build.AddStreaks();
    buttons = build.AddButtonColumn(6, MenuCommand::BackToGame, "Texture_hid");
    for (const std::size_t ending : {EndButton, ExitButton}) {
        buttons[ending]->asksFirst = true;
        buttons[ending]->heir = window;
    }
    message = build.AddText("message_");
}

bool EscapePage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::BackToGame:
        game.requests.leaveMenu = true;
        return true;
    case MenuCommand::SaveGame:
        message->SetText(Localise("menu_escape_saving")); // it is written while the picture goes on
        game.SaveGame(false, false, nullptr, nullptr, SaveAsConfigured);
        return true;
    case MenuCommand::EndGame:
    case MenuCommand::ExitFromGame:
        return AsksFirst(command);
    default:
        return false;
    }
}

// Whoever wants to leave all the same clicks once more. Where nobody could read the question, the button
// would only seem dead.
bool EscapePage::AsksFirst(int command) {
    constexpr double little = 60; // seconds
    if (!build.layout.HasElement("message_"))
        return false;
    game.WaitForSaves(); // what is still being written counts
    const bool isLost = game.GetPlayer() && game.GetPlayer()->IsLost();
    if (isLost || game.multiplayer.session || game.clock.gameTime - game.savedAt < little ||
        std::exchange(asked, command) == command)
        return false;
    N5wSetFocus(window); // a second Enter is no answer
    message->SetText(Localise("menu_escape_not_saved"));
    return true;
}

// What several play together can't be saved.
void EscapePage::OnFrame(float) {
    if (!IsShown())
        asked = 0;
    buttons[SaveButton]->SetStateBit(N5wgWindow::Disabled, !game.CanSave() || game.multiplayer.session);
}

void EscapePage::OnGameSaved(bool saved, const char* news) {
    message->SetText(news);
    if (saved)
        kit.sounds.save.Play();
}
