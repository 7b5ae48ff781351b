#pragma once

#include "mainmenu/arrow_selector.h"
#include "mainmenu/page.h"

class DoubleClickListBox;

// Who plays? A profile is a folder with the player's settings and saved games.
class ProfilePage final : public MenuPage {
public:
    ProfilePage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    void OnFrame(float seconds) override;
    void OnKeyUp(int scanCode) override;
    int GetWayBack() const override { return hasWayBack ? int(MenuCommand::ExitFromProfiles) : 0; }

private:
    void SetWayBack(bool leadsBack);
    void FillProfileList();
    void SelectProfile(const std::string& name); // none when it isn't listed
    void UpdateProfileButtons();
    std::string GetTypedName() const;
    bool HasJustTyped() const;                  // a name, after he chose a row
    bool HasNewName() const;                    // nobody in the list has it
    int FindRow(const std::string& name) const; // -1 when it isn't listed
    std::string GetChosenInSentence() const;
    std::string GetSettingsOfChosen() const;
    void ShowDifficulty();
    void ChangeDifficulty(int chosen) const; // of the selected pilot

    void ChooseProfile();
    void CreateProfile();
    void DeleteProfile();

    bool hasWayBack = false; // to the main page; without a pilot there is none
    N5wButtonWithText *exitButton, *deleteButton, *chooseButton, *createButton;
    DoubleClickListBox* profiles;
    std::unique_ptr<ArrowSelector> difficulty;
    N5wEditBox* nameBox;
    N5wText *question, *explanation;
    int difficultyBefore = 0; // of the selected pilot, when he was selected
    std::string nameLeft;     // half typed, when a row was chosen
    std::string deleteCaption;
    bool isKnown = false; // the new pilot, who was there already
};
