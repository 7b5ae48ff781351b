/*
 * Shows the global physics mode and flags in two selectors and a check box, and writes them back.
 * Opening fills the controls from the current settings, and resetting changes just the controls.
 * Nothing takes effect or reaches the profile's settings file before the player confirms.
 * Cancelling needs no undoing, as the next opening fills the page anew.
 */
#include "mainmenu/physics_page.h"

#include "game/profile.h"
#include "game/running_game.h"
#include "objects/physics_settings.h"
#include "platform/files.h"

PhysicsPage::PhysicsPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "PhysicsMenu", "physic") {
    build.AddSettingsLook("PhysicsMenu");
    build.AddButtonRow({{MenuCommand::CancelPhysics, &kit.sounds.cancel},
                        {MenuCommand::ConfirmPhysics, &kit.sounds.ok},
                        {MenuCommand::ResetPhysics}});
    build.AddNamedRows(3);
    flightModel = std::make_unique<ArrowSelector>(build, "el0_", MenuCommand::FirstPhysicsArrow);
    // Each selector has two commands, one per arrow, so this one's begin two further on.
    levelling = std::make_unique<ArrowSelector>(build, "el1_", MenuCommand::FirstPhysicsArrow + 2);
    holdLevel = build.AddCheckBox("CheckBox0_", MenuCommand::PhysicsCheckBox);
}

bool PhysicsPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenPhysicsPage:
        FillPhysicsPage();
        menu.Open(Menu::Page::Physics);
        return true;
    case MenuCommand::ResetPhysics:
        ResetPhysicsPage();
        return true;
    case MenuCommand::ConfirmPhysics:
        SavePhysicsSettings();
        menu.Open(Menu::Page::Options);
        return true;
    case MenuCommand::CancelPhysics:
        menu.Open(Menu::Page::Options);
        return true;
    default:
        return flightModel->OnArrow(command) || levelling->OnArrow(command);
    }
}

void PhysicsPage::FillPhysicsPage() {
    const std::uint8_t flags = GetGlobalPhysicsFlags();
    // Arcade wins over the flags: FilterVelocity may still be set from an earlier choice, but does
    // not show.
    flightModel->Select(GetGlobalPhysicsMode() == PhysicsMode::Arcade ? Arcade
                        : flags & FilterVelocity                      ? BrakedSimulator
                                                                      : Simulator);
    levelling->Select(flags & LevelWings ? Everywhere : flags & LevelWingsInAir ? InAir : NoLevelling);
    holdLevel->SetOn(flags & HoldLevel);
}

void PhysicsPage::ResetPhysicsPage() {
    flightModel->Select(Arcade);
    levelling->Select(InAir);
    holdLevel->SetOn(true);
}

void PhysicsPage::SavePhysicsSettings() {
    // Starting from the current flags keeps the bits that this page does not show.
    std::uint8_t flags = GetGlobalPhysicsFlags();
    const auto set = [&](PhysicsFlag flag, bool on) {
        flags = static_cast<std::uint8_t>(on ? flags | flag : flags & ~flag);
    };
    const int model = flightModel->GetIndex(), level = levelling->GetIndex();
    if (model != Arcade) // which has no use for it
        set(FilterVelocity, model == BrakedSimulator);
    set(LevelWings, level == Everywhere);
    // With Everywhere the LevelWingsInAir bit stays as it was, since LevelWings is tested first
    // when the page is filled. InAir clears LevelWings and sets LevelWingsInAir; NoLevelling
    // clears both.
    if (level != Everywhere)
        set(LevelWingsInAir, level == InAir);
    set(HoldLevel, holdLevel->IsOn());
    SetGlobalPhysicsMode(model == Arcade ? PhysicsMode::Arcade : PhysicsMode::Simulator);
    SetGlobalPhysicsFlags(flags);

    const std::string file = game.profile.GetSettingsPath();
    WriteProfileString(file, "Physics", "Physics", std::to_string(static_cast<int>(GetGlobalPhysicsMode())));
    // The flags go through PhysicsFlagsToFile, so the number in the file need not be the one in
    // memory.
    WriteProfileString(file, "Physics", "PhysicsFlags", std::to_string(PhysicsFlagsToFile(flags)));
}
