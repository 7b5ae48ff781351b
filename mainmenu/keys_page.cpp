/*
 * Shows what is bound to each action and takes one new input after a cell was clicked. The click
 * shows the question and begins a capture; OnFrameDrawn then polls it frame by frame until an
 * input is bound or Escape gives up. Changes are made in the game's ActionBindings, which are
 * saved on ConfirmKeys and loaded again on opening and cancelling. The list holds no live view of
 * them, so it is filled anew whenever they are replaced as a whole.
 */
#include "mainmenu/keys_page.h"

#include "engine/core/string_table.h"
#include "engine/gui/system.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "game/running_game.h"
#include "platform/clock.h"

namespace {

// Keeps the focus when it closes: the release of the key that was chosen must not reach the page. Then the
// page gets the keys again.
class GetKeyWindow final : public N5wExpertWindow {
public:
    using N5wExpertWindow::N5wExpertWindow;
    int OnKeyUp(int, int) override {
        if (!IsVisible())
            N5wSetFocus(GetParent());
        return 1;
    }
};

} // namespace

KeysPage::KeysPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "ControlsKeysMenu", "control_keys") {
    build.AddSettingsLook("ControlsKeysMenu");
    build.AddButtonRow({{MenuCommand::CancelKeys, &kit.sounds.cancel},
                        {MenuCommand::ResetKeys, &kit.sounds.reset},
                        {MenuCommand::ConfirmKeys, &kit.sounds.ok}});
    build.AddLabels(3);
    build.font = &kit.listFont;
    keys = new KeysListBox(build, build.GetListLook("List_box_"), *game.actionBindings,
                           [this](int action, bool isForJoystick) { AskForInput(action, isForJoystick); });
    MenuBuilder::Outline(*keys);
    window->AddChild(keys);
    losers = build.AddText("loser_", "", MenuSelectedColour);
    MakeQuestion();
}

// The question starts hidden because its visibility is the page's whole state of waiting:
// IsWaitingForKey asks for nothing else.
void KeysPage::MakeQuestion() {
    question = new GetKeyWindow(0, "GetKeyWindow", build.layout.GetPlace("window_"), MenuWhite,
                                build.GetTexture("window_texture"));
    question->Hide();
    window->AddChild(question);
    MenuBuilder inside(kit, "control_keys", *question);
    questionText = inside.AddText("window_text_");
    keyFormat = Localise(build.layout.GetText("window_text_text"));
    joystickFormat = Localise(build.layout.GetText("window_text_joystick")); // not every layout has one
}

bool KeysPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenKeysPage:
        ReloadKeyBindings();
        question->Hide();
        menu.Open(Menu::Page::Keys);
        return true;
    case MenuCommand::ResetKeys:
        game.actionBindings->SetDefaults();
        ShowBindings();
        return true;
    case MenuCommand::ConfirmKeys:
        game.actionBindings->Save();
        menu.Open(Menu::Page::Controls);
        return true;
    case MenuCommand::CancelKeys:
        ReloadKeyBindings(); // a game goes on with the keys that it had
        menu.Open(Menu::Page::Controls);
        return true;
    default:
        return false;
    }
}

void KeysPage::ReloadKeyBindings() {
    game.actionBindings->Load();
    ShowBindings();
}

void KeysPage::ShowBindings() {
    keys->Fill();
    losers->SetText("");
}

// An action without a title leaves its place in the text empty. Where the layout has no text for
// the joystick, its cells ask with the one for keys.
void KeysPage::AskForInput(int action, bool isForJoystick) {
    const char* title = game.actionBindings->GetActionTitle(action);
    const std::string& format = isForJoystick && !joystickFormat.empty() ? joystickFormat : keyFormat;
    questionText->SetText(FillIn(format, title ? title : ""));
    losers->SetText("");
    question->Show();
    game.actionBindings->BeginAxisCapture();
}

void KeysPage::OnFrameDrawn() {
    CaptureRecord input;
    if (!IsWaitingForKey() || !game.actionBindings->PollCapture(input))
        return;
    N5wSystem* const system = menu.GetSystem();
    if (input.mouseEvent == 0 && system->IsDoubleClick(N5wSystem::LeftButton, system->GetHoverWindow(),
                                                       system->GetCursorPosition(), TickCount()))
        return; // he has clicked the cell twice, and answers nothing yet
    // Escape is tested before any binding, so it can't be given to an action here. Otherwise key,
    // mouse and joystick are tried in this order, and the first that the list accepts ends the
    // search. If none is accepted, the question stays open and the next frame polls again.
    if (input.scanCode == MenuKey::Escape)
        keys->ForgetClicks();
    else if (!keys->BindKey(input.scanCode) && !keys->BindMouseEvent(input.mouseEvent, input.negative) &&
             !keys->BindJoystickEvent(input.joystickEvent, input.negative, input.joystickType))
        return;
    else if (!keys->GetLosers().empty())
        losers->SetText(FillIn(Localise("menu_keys_loser"), keys->GetLosers()));
    question->Hide();
    // A negative scan code means that no key was pressed, so it must be ruled out before it serves
    // as an index. While the key is still held, the hidden question keeps the focus and hands it
    // back in OnKeyUp.
    if (input.scanCode < 0 || !game.inputSystem->GetHeld().keys[static_cast<std::size_t>(input.scanCode)])
        N5wSetFocus(window); // no release is still to come
    // Started from the beginning even if the sound of the last binding is still playing.
    kit.sounds.keyBound.Stop();
    kit.sounds.keyBound.Rewind();
    kit.sounds.keyBound.Play();
}
