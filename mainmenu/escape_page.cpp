/*
 * Offers the choices over a running game: going back, saving, ending and leaving. Its text line
 * serves both the question before a loss and the news about saving.
 */
#include "mainmenu/escape_page.h"

#include "engine/core/string_table.h"
#include "game/running_game.h"

namespace {

// Places in the column, whose commands count up from BackToGame: 4864 + 1 is SaveGame, + 4 is
// EndGame, + 5 is ExitFromGame.
constexpr std::size_t SaveButton = 1, EndButton = 4, ExitButton = 5;

} // namespace

EscapePage::EscapePage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "EscapeMenu", "escape") {
    build.AddStreaks();
    buttons = build.AddButtonColumn(6, MenuCommand::BackToGame, "Texture_hid");
    message = build.AddText("message_");
    if (!build.layout.HasElement("message_")) // else nobody could read the question
        return;
    // Put together anew at each call, so it names what would be lost at that moment; with no loss
    // it is empty.
    const auto findQuestion = [this] {
        const std::string loss = this->menu.FindLossAtEnd();
        return loss.empty() ? "" : loss + "\n" + Localise("menu_escape_question");
    };
    for (const std::size_t ending : {EndButton, ExitButton})
        buttons[ending]->question = {message, findQuestion, MenuKey::End};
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

// Goes through the button so that closing the window meets the same question as a click.
void EscapePage::OnWindowClosed() { buttons[ExitButton]->Click(); }

// What several play together can't be saved.
void EscapePage::OnFrame(float) {
    buttons[SaveButton]->SetStateBit(N5wgWindow::Disabled, !game.CanSave() || game.multiplayer.session);
}

void EscapePage::OnGameSaved(bool saved, const char* news) {
    // Takes the place of the text set when saving began, also after a failure.
    message->SetText(news);
    if (saved)
        kit.sounds.save.Play();
}
