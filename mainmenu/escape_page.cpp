#include "mainmenu/escape_page.h"

#include "engine/core/string_table.h"
#include "game/running_game.h"
#include "objects/flight/dynamic_ship.h"

namespace {

constexpr std::size_t SaveButton = 1, EndButton = 4, ExitButton = 5;

} // namespace

EscapePage::EscapePage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "EscapeMenu", "escape") {
    build.AddStreaks();
    buttons = build.AddButtonColumn(6, MenuCommand::BackToGame, "Texture_hid");
    message = build.AddText("message_");
    for (const std::size_t ending : {EndButton, ExitButton})
        buttons[ending]->question = {message, [this] { return FindQuestion(); }};
}

bool EscapePage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::BackToGame:
        game.requests.leaveMenu = true;
        return true;
    case MenuCommand::SaveGame:
        message->SetText(Localise("menu_escape_saving")); // it is written while the picture goes on
        game.SaveGame({});
        return true;
    default:
        return false;
    }
}

// Where nobody could read the question, the button would only seem dead.
std::string EscapePage::FindQuestion() const {
    constexpr double little = 60; // seconds
    if (!build.layout.HasElement("message_"))
        return "";
    game.WaitForSaves(); // what is still being written counts
    const bool isLost = game.GetPlayer() && game.GetPlayer()->IsLost();
    const bool isSaved = game.clock.gameTime - game.savedAt < little;
    return isLost || isSaved || game.multiplayer.session ? "" : Localise("menu_escape_not_saved");
}

// What several play together can't be saved.
void EscapePage::OnFrame(float) {
    buttons[SaveButton]->SetStateBit(N5wgWindow::Disabled, !game.CanSave() || game.multiplayer.session);
}

void EscapePage::OnGameSaved(bool saved, const char* news) {
    message->SetText(news);
    if (saved)
        kit.sounds.save.Play();
}
