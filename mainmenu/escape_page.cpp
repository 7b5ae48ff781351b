#include "mainmenu/escape_page.h"

#include "app/game_app.h"

namespace {

constexpr std::size_t SaveButton = 1;

} // namespace

EscapePage::EscapePage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "EscapeMenu", "escape") {
    build.AddStreaks();
    buttons = build.AddButtonColumn(6, MenuCommand::BackToGame, "Texture_hid");
    message = build.AddText("message_");
}

bool EscapePage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::BackToGame:
        game.requests.leaveMenu = true;
        return true;
    case MenuCommand::SaveGame:
        message->SetText("");
        game.SaveGame(false, false, nullptr, nullptr, GameApp::SaveAsConfigured);
        return true;
    default:
        return false;
    }
}

// What several play together can't be saved.
void EscapePage::OnFrame(float) {
    buttons[SaveButton]->SetStateBit(N5wgWindow::Disabled, !game.CanSave() || game.session);
}

void EscapePage::OnGameSaved(bool saved, const char* news) {
    message->SetText(news);
    if (saved)
        kit.sounds.save.Play();
}

void EscapePage::OnKeyDown(int scanCode) {
    if (scanCode == MenuKey::Escape && IsShown())
        menu.Send(MenuCommand::BackToGame);
}
