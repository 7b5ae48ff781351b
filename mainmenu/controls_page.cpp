/*
 * Lets the player edit steering and mouse settings. Opening the page fills its controls from
 * game.profile and mouseSettings, and only confirming writes them back and to the settings file.
 * Cancelling therefore has nothing to undo, and a reset changes just the controls until it is
 * confirmed. OnFrame keeps the progress bars level with the sliders.
 */
#include "mainmenu/controls_page.h"

#include "engine/render/device.h"
#include "game/input/input_system.h"
#include "game/input/mouse_settings.h"
#include "game/running_game.h"
#include "platform/files.h"

namespace {

// Sensitivity runs from 0.1 to 1 along its slider, the safe zone from 0 to 20.
constexpr float LowestSensitivity = 0.1f, LargestSafeZone = 20;
constexpr MouseSettings defaults;

// Position 0.5 gives 0.1 + 0.5 * 0.9 = 0.55, and the next function turns 0.55 back into 0.5. The
// two must stay inverses, or each opening and confirming would shift the setting.
float SensitivityAt(float position) { return LowestSensitivity + position * (1 - LowestSensitivity); }
float PositionOfSensitivity(float value) { return (value - LowestSensitivity) / (1 - LowestSensitivity); }

} // namespace

ControlsPage::ControlsPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "ContolsMenu", "controls") {
    build.AddSettingsLook("ControlsMenu");
    build.AddBackgrounds(6);
    build.AddLabels(5);
    // The index 3 picks the button that opens the keys, so that one has to stay fourth in the row.
    N5wButtonWithText* keysButton = build.AddButtonRow({{MenuCommand::CancelControls, &kit.sounds.cancel},
                                                        {MenuCommand::ResetControls, &kit.sounds.reset},
                                                        {MenuCommand::ConfirmControls, &kit.sounds.ok},
                                                        {MenuCommand::OpenKeysPage}})[3];
    keysButton->SetColor(0, DevMakeColor(0, 255, 255, 255));
    UINT screenWidth = 0, screenHeight = 0;
    DevGetBackBufferSize(screenWidth, screenHeight);
    // One and a half pixels as a part of the screen height, about 0.0014 at 1080. It is worked out
    // once, when the page is built.
    keysButton->textOffset.y = 1.5f / static_cast<float>(screenHeight);

    // A box that goes off sends the next number, so the codes of these three overlap. This page
    // handles none of them: it reads the boxes when the player confirms.
    joystickSteers = build.AddCheckBox("CheckBox0_", MenuCommand::FirstControlsCheckBox);
    forceFeedback = build.AddCheckBox("CheckBox1_", MenuCommand::FirstControlsCheckBox + 1);
    movingSight = build.AddCheckBox("CheckBox2_", MenuCommand::FirstControlsCheckBox + 2);
    sensitivityLevel = build.AddProgressBar("progress_bar0_");
    safeZoneLevel = build.AddProgressBar("progress_bar1_");
    MenuLayout audio("audio"); // all sliders look like those
    sensitivity = build.AddSlider("Scroll_bar0_", &audio);
    safeZone = build.AddSlider("Scroll_bar1_", &audio);
}

bool ControlsPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenControlsPage:
        FillControlsPage();
        menu.Open(Menu::Page::Controls);
        return true;
    case MenuCommand::ResetControls:
        ResetControlsPage();
        return true;
    case MenuCommand::ConfirmControls:
        SaveInputSettings();
        menu.Open(Menu::Page::Options);
        return true;
    case MenuCommand::CancelControls:
        menu.Open(Menu::Page::Options);
        return true;
    default:
        return false;
    }
}

void ControlsPage::OnFrame(float) {
    sensitivityLevel->value = sensitivity->position;
    safeZoneLevel->value = safeZone->position;
}

void ControlsPage::FillControlsPage() {
    // Any other value shows as off, and confirming then stores 0.
    joystickSteers->SetOn(game.profile.primaryInput == 1);
    forceFeedback->SetOn(game.profile.useForceFeedback);
    // The box is the reverse of the number: on means mode 0, off is saved as 1.
    movingSight->SetOn(mouseSettings.hudMode == 0);
    sensitivity->position = PositionOfSensitivity(mouseSettings.sensitivity);
    safeZone->position = mouseSettings.safeZone / LargestSafeZone;
}

void ControlsPage::ResetControlsPage() {
    joystickSteers->SetOn(false);
    forceFeedback->SetOn(false);
    movingSight->SetOn(false);
    // The sliders go back to the defaults of MouseSettings, while the boxes above simply go off.
    sensitivity->position = PositionOfSensitivity(defaults.sensitivity);
    safeZone->position = defaults.safeZone / LargestSafeZone;
}

void ControlsPage::SaveInputSettings() {
    game.profile.primaryInput = joystickSteers->IsOn();
    game.profile.useForceFeedback = forceFeedback->IsOn();
    mouseSettings.hudMode = !movingSight->IsOn();
    mouseSettings.sensitivity = SensitivityAt(sensitivity->position);
    // Without an input system the new value is kept in mouseSettings and the file alone.
    if (game.inputSystem)
        game.inputSystem->SetMouseSensitivity(mouseSettings.sensitivity);
    mouseSettings.safeZone = safeZone->position * LargestSafeZone;

    const std::string file = game.profile.GetSettingsPath();
    ProfileBatch batch(file);
    const auto write = [&](const char* key, auto value) {
        // std::to_string gives a float six decimals: 0.55 is written as 0.550000.
        WriteProfileString(file, "Input", key, std::to_string(value));
    };
    write("PrimaryInput", game.profile.primaryInput);
    write("UseFFB", int(game.profile.useForceFeedback));
    write("MouseSensitivity", mouseSettings.sensitivity);
    write("InputSafeZone", mouseSettings.safeZone);
    write("MouseHudMode", mouseSettings.hudMode);
}
