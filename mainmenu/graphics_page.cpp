/*
 * Edits the detail word of the game through five selectors of two bits each and nine switches.
 * Opening the page copies the word into the controls, and confirming copies them back and writes
 * the word to the settings file; cancelling leaves it alone. While the page is shown, FitSwitches
 * runs in each frame and turns off the switches whose detail isn't allowed or lacks the effects it
 * needs.
 */
#include "mainmenu/graphics_page.h"

#include "engine/render/device.h"
#include "game/running_game.h"
#include "platform/files.h"

#include <algorithm>

namespace {

// Places in the detail word, in the order of the page.
constexpr unsigned levelPositions[] = {9, 11, 13, 15, 17}; // of two bits each
// Entry i belongs to the check box numbered i in the layout, so a change of order here would tie
// boxes to the wrong details.
constexpr unsigned details[] = {Details::Atmosphere,    Details::Effects, Details::Flares,
                                Details::ObjectShadows, Details::Focus,   Details::Bloom,
                                Details::ForestShadows, Details::Faces,   Details::Clouds};

// The index of Details::Effects in the table above; the two have to move together.
constexpr std::size_t EffectSwitch = 1;

bool NeedsEffects(unsigned detail) { return detail == Details::Focus || detail == Details::Bloom; }

} // namespace

GraphicsPage::GraphicsPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "GraphicsMenu", "graphics") {
    build.AddSettingsLook("OptionsMenu");
    build.AddButtonRow(
        {{MenuCommand::CancelGraphics, &kit.sounds.cancel}, {MenuCommand::ConfirmGraphics, &kit.sounds.ok}});
    build.AddNamedRows(14);
    // Two commands for each selector: el2_ starts at 4272 + 2 * 2 = 4276.
    for (int i = 0; i < static_cast<int>(std::size(levelPositions)); ++i)
        levels.emplace_back(build, Numbered("el%d_", i), MenuCommand::FirstGraphicsArrow + 2 * i);
    for (int i = 0; i < static_cast<int>(std::size(details)); ++i)
        switches.push_back(
            build.AddCheckBox(Numbered("CheckBox%d_", i), MenuCommand::FirstGraphicsCheckBox + i));
}

bool GraphicsPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenGraphicsPage:
        FillGraphicsPage();
        menu.Open(Menu::Page::Graphics);
        return true;
    case MenuCommand::ConfirmGraphics:
        SaveGraphicsSettings();
        menu.Open(Menu::Page::Options);
        return true;
    case MenuCommand::CancelGraphics:
        menu.Open(Menu::Page::Options);
        return true;
    default:
        // Arrow commands are offered to one selector after the other until one takes it.
        return std::any_of(levels.begin(), levels.end(),
                           [&](ArrowSelector& level) { return level.OnArrow(command); });
    }
}

void GraphicsPage::OnFrame(float) {
    if (IsShown())
        FitSwitches();
}

// A switch that comes back shows what is in force.
void GraphicsPage::FitSwitches() {
    // Read once before the loop: if the loop itself turns the effects off, Focus and Bloom follow
    // in the next frame.
    const bool effects = switches[EffectSwitch]->IsOn();
    for (std::size_t i = 0; i < switches.size(); ++i) {
        N5wCheckBox& box = *switches[i];
        const bool wasDisabled = box.IsDisabled();
        box.SetStateBit(N5wgWindow::Disabled,
                        !game.details.IsAllowed(details[i]) || (NeedsEffects(details[i]) && !effects));
        if (box.IsDisabled())
            box.SetOn(false);
        else if (wasDisabled)
            box.SetOn(game.details.IsEnabled(details[i]));
    }
}

void GraphicsPage::FillGraphicsPage() {
    // Two bits give a level from 0 to 3; the first selector reads bits 9 and 10.
    for (std::size_t i = 0; i < levels.size(); ++i)
        levels[i].Select(static_cast<int>(game.details.GetLevel(levelPositions[i], 2)));
    for (std::size_t i = 0; i < switches.size(); ++i)
        switches[i]->SetOn(game.details.IsEnabled(details[i]));
}

void GraphicsPage::SaveGraphicsSettings() {
    // A selector without entries has no choice to store, so its bits are left as they are.
    for (std::size_t i = 0; i < levels.size(); ++i)
        if (levels[i].GetCount() > 0)
            game.details.SetLevel(levelPositions[i], static_cast<unsigned>(levels[i].GetIndex()));
    // A disabled switch has been set to off by FitSwitches, so its detail is stored as off too.
    for (std::size_t i = 0; i < switches.size(); ++i)
        game.details.SetEnabled(details[i], switches[i]->IsOn());
    // The whole word goes out as one decimal number, with the bits this page doesn't edit.
    WriteProfileString(game.profile.GetSettingsPath(), "Graphics", "SupportDetail",
                       std::to_string(game.details.bits));
}
