/*
 * Lists the pilots' folders and lets the player choose, create or delete one and set its
 * difficulty. The disk is the source: after a creation or deletion the list is read again, and
 * ShowDifficulty rereads the selected pilot's difficulty. It also sets nameLeft and
 * difficultyBefore, which tell later calls whether a name was typed since and what difficulty to
 * restore. Choosing a pilot loads his settings, then tells all pages.
 */
#include "mainmenu/profile_page.h"

#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/core/text.h"
#include "game/players_folder.h"
#include "game/running_game.h"
#include "mainmenu/double_click_list.h"
#include "mainmenu/video_modes.h"
#include "platform/files.h"

#include <algorithm>

namespace {

constexpr DWORD LabelColour = DevMakeColor(14, 252, 235, 255);

// A profile's name is that of its folder, wherever the saves lie. One that begins with a dot is hidden.
bool IsProfileName(const std::string& name) {
    // Names are typed by the player and end up in paths, so separators and colons are refused. The
    // last test wants one character besides dots and spaces, which also turns down an empty name.
    return StaysInFolder(name) && name.find_first_of("\\/:") == std::string::npos && !name.starts_with('.') &&
           name.find_first_not_of(". ") != std::string::npos;
}

// The folders that players see, the one used last first.
std::vector<std::string> FindProfiles(const std::string& savesFolder) {
    constexpr std::uint32_t unseen = FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_HIDDEN | FILE_ATTRIBUTE_SYSTEM;
    std::vector<FoundFile> folders;
    for (FoundFile& found : FindFiles(savesFolder + "*.*")) {
        if (!(found.attributes & FILE_ATTRIBUTE_DIRECTORY) || (found.attributes & unseen))
            continue;
        // Each folder goes before the first one that is not newer. Write times 5, 9, 7 give 5,
        // then 9 5, then 9 7 5.
        const auto place = std::find_if(folders.begin(), folders.end(), [&](const FoundFile& other) {
            return other.lastWrite <= found.lastWrite;
        });
        folders.insert(place, std::move(found));
    }
    std::vector<std::string> names;
    for (const FoundFile& folder : folders)
        names.push_back(folder.name);
    return names;
}

} // namespace

ProfilePage::ProfilePage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "LoadMenu", "profile_menu") {
    build.AddFrame("ramka_");
    build.AddBackgrounds(1);
    for (int i = 0; i < 3; ++i)
        build.AddText(Numbered("text%d_", i), Numbered("text%d_text", i), LabelColour);
    build.AddStreaks();
    build.AddPanel("streak_button0", "streak_button0_");
    const auto buttons = build.AddButtonRow(
        {{MenuCommand::ExitFromProfiles}, {MenuCommand::DeleteProfile}, {MenuCommand::ChooseProfile}});
    exitButton = buttons[0];
    deleteButton = buttons[1];
    // Kept because UpdateProfileButtons builds the button's text from it anew each time; adding to
    // the shown text would pile up question marks.
    deleteCaption = deleteButton->GetText();
    chooseButton = buttons[2];
    profiles = build.AddList<DoubleClickListBox>("List_box_", MenuCommand::SelectProfile,
                                                 MenuCommand::ChooseProfile);
    difficulty = std::make_unique<ArrowSelector>(build, "el0_", MenuCommand::PreviousDifficulty);
    explanation = build.AddText("explanation_");
    nameBox = build.AddEditBox("edit_box_");
    createButton = build.AddButton("Button_create_", {MenuCommand::CreateProfile});
    window->usesEnter = true;
    window->line = nameBox;
    question = build.AddText("question_");
    const auto findQuestion = [this] {
        return FillIn(Localise("menu_profile_delete_question"), GetChosenInSentence());
    };
    deleteButton->question = {question, findQuestion, MenuKey::Delete};

    // The menu can open on this page without OpenProfilesPage, so it must be filled from the
    // start.
    FillProfileList();
    SelectProfile(game.profile.name);
    UpdateProfileButtons();
}

bool ProfilePage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenProfilesPage:
        SetWayBack(true);
        // Emptied before SelectProfile, which stores the typed name in nameLeft.
        nameBox->SetText("");
        FillProfileList();
        SelectProfile(game.profile.name);
        menu.Open(Menu::Page::Profiles);
        return true;
    case MenuCommand::ExitFromProfiles:
        // This page turns ExitFromGame down, so it reaches the main page, which waits for saves
        // and quits.
        if (hasWayBack)
            menu.Open(Menu::Page::Main);
        else
            menu.Send(MenuCommand::ExitFromGame);
        return true;
    case MenuCommand::DeleteProfile:
        DeleteProfile();
        return true;
    case MenuCommand::ChooseProfile:
        ChooseProfile();
        return true;
    case MenuCommand::CreateProfile:
        CreateProfile();
        return true;
    case MenuCommand::SelectProfile:
        ShowDifficulty();
        return true;
    default:
        if (!difficulty->OnArrow(command))
            return false;
        // An arrow changes the selected pilot's file at once. With a new name typed, or nobody
        // selected, the choice waits for CreateProfile.
        if (profiles->GetSelection() >= 0 && !HasNewName())
            ChangeDifficulty(difficulty->GetIndex());
        return true;
    }
}

void ProfilePage::OnFrame(float seconds) {
    profiles->scrollBar->speed = seconds;
    explanation->SetText(Localise(Numbered("menu_difficulty_hint%d", difficulty->GetIndex())));
    UpdateProfileButtons();
}

// Enter makes the pilot whose name has just been typed, and then lets him fly.
void ProfilePage::OnKeyUp(int scanCode) {
    // Key-ups reach hidden pages too.
    if (!IsShown() || !N5wIsEnterKey(scanCode))
        return;
    // After CreateProfile the box is empty, so the next Enter chooses the new pilot.
    HasJustTyped() ? CreateProfile() : ChooseProfile();
}

void ProfilePage::SetWayBack(bool leadsBack) {
    hasWayBack = leadsBack;
    exitButton->SetText(Localise(leadsBack ? "menu_back" : "menu_main_exit"));
}

void ProfilePage::UpdateProfileButtons() {
    const bool selected = profiles->GetSelection() >= 0;
    deleteButton->SetStateBit(N5wgWindow::Disabled, !selected);
    chooseButton->SetStateBit(N5wgWindow::Disabled, !selected);
    createButton->SetStateBit(N5wgWindow::Disabled, !IsProfileName(GetTypedName()));
    // While the button asks, this text belongs to its question and must not be overwritten. A
    // layout without the question element gets a question mark on the button instead.
    if (!deleteButton->IsAsking()) {
        const char* const text = isKnown ? "menu_profile_known" : "menu_profile_difficulty_of";
        question->SetText(selected && !HasNewName() ? FillIn(Localise(text), GetChosenInSentence()) : "");
    }
    const bool asksItself = deleteButton->IsAsking() && !build.layout.HasElement("question_");
    deleteButton->SetText(deleteCaption + (asksItself ? "?" : ""));
}

// Whoever skips the intro with the space bar has a blank there before he begins.
std::string ProfilePage::GetTypedName() const {
    const std::string& text = nameBox->GetText();
    // For "  Ann " first is 2 and the length 5 - 2 = 3. For blanks alone first is the size, which
    // substr accepts, and the result is empty; npos itself would throw.
    const std::size_t first = std::min(text.find_first_not_of(' '), text.size());
    return text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

// A name counts as typed only if it is valid and differs from what was in the box at the last
// selection.
bool ProfilePage::HasJustTyped() const { return IsProfileName(GetTypedName()) && GetTypedName() != nameLeft; }

bool ProfilePage::HasNewName() const { return HasJustTyped() && FindRow(GetTypedName()) < 0; }

// No longer than a line: a text ends before a word that is wider, and a high one lies over the buttons.
std::string ProfilePage::GetChosenInSentence() const {
    const float room = question->GetRectangle().Width() * 0.009f;
    std::string name = profiles->GetSelectedText();
    if (question->font->GetTextWidth(name) <= room)
        return name;
    // An empty name ends the loop even if the dots alone are too wide.
    while (!name.empty() && question->font->GetTextWidth(name + "...") > room)
        name.pop_back();
    return name + "...";
}

std::string ProfilePage::GetSettingsOfChosen() const {
    return game.profile.savesFolder + profiles->GetSelectedText() + "\\Settings.ini";
}

// Whoever has selected a pilot wants no new one, unless he types on.
void ProfilePage::ShowDifficulty() {
    nameLeft = profiles->GetSelection() >= 0 ? GetTypedName() : "";
    isKnown = false;
    difficultyBefore = 0;
    if (profiles->GetSelection() >= 0)
        IniGetInt(difficultyBefore, GetSettingsOfChosen(), "Game", "Difficulty");
    // A negative number in the file shows as 0, but difficultyBefore keeps it, so it can be
    // written back unchanged.
    difficulty->Select(std::max(difficultyBefore, 0));
}

void ProfilePage::ChangeDifficulty(int chosen) const {
    WriteProfileString(GetSettingsOfChosen(), "Game", "Difficulty", std::to_string(chosen));
}

void ProfilePage::FillProfileList() {
    profiles->Clear();
    for (const std::string& name : FindProfiles(game.profile.savesFolder))
        profiles->AddItem(name);
}

// "pilot" is the Pilot who is there already.
int ProfilePage::FindRow(const std::string& name) const {
    for (int row = 0; row < profiles->GetCount(); ++row)
        if (IsSameWord(profiles->GetItem(row)->text, name))
            return row;
    return -1;
}

void ProfilePage::SelectProfile(const std::string& name) {
    if (const int row = FindRow(name); row >= 0)
        profiles->SelectAndShow(row);
    ShowDifficulty();
}

void ProfilePage::ChooseProfile() {
    // Enter comes here without the button, so its disabled state is not enough.
    if (profiles->GetSelection() < 0)
        return;
    game.profile.name = profiles->GetSelectedText();
    RememberLastProfile(game.profile.name);
    menu.Open(Menu::Page::Main);
    game.LoadProfileSettings();
    menu.ForEachPage([](MenuPage& page) { page.OnProfileChosen(); });
}

// A new pilot keeps the screen as it is, and takes the difficulty that was chosen before he had a name. A
// profile of this name that is there already keeps everything but its difficulty.
void ProfilePage::CreateProfile() {
    const std::string name = GetTypedName();
    if (!IsProfileName(name))
        return;
    // Asked before the list is filled again, when the name would be there in any case.
    const bool isNew = FindRow(name) < 0;
    // The arrows may already have changed the selected pilot's file on the way to the new one. If
    // he had 1 and the player set 2 before typing, he gets 1 back and the new pilot takes 2.
    if (profiles->GetSelection() >= 0 && HasNewName())
        ChangeDifficulty(difficultyBefore);
    CreateFolder(game.profile.savesFolder);
    CreateFolder(game.profile.savesFolder + name);
    const std::string file = game.profile.savesFolder + name + "\\Settings.ini";
    if (!FileExists(file))
        SaveVideoMode(file, GetVideoMode());
    WriteProfileString(file, "Game", "Difficulty", std::to_string(difficulty->GetIndex()));
    FillProfileList();
    nameBox->SetText("");
    SelectProfile(name);
    // Set last, because SelectProfile clears it through ShowDifficulty.
    isKnown = !isNew;
}

// Without its subfolders: a profile that has some stays, emptied of its files.
void ProfilePage::DeleteProfile() {
    const int row = profiles->GetSelection();
    if (row < 0)
        return;
    SaveVideoMode("./Settings.ini", GetVideoMode()); // for a start without any profile
    const std::string folder = game.profile.savesFolder + profiles->GetSelectedText();
    for (const FoundFile& file : FindFiles(folder + "\\*.*"))
        DeleteFile(folder + "\\" + file.name);
    RemoveFolder(folder);
    FillProfileList();
    // The next pilot has moved up into this row: when row 1 of rows 0 to 2 goes, the former row 2
    // is now row 1. After the last row nothing is selected here.
    if (row < profiles->GetCount())
        profiles->SetSelection(row);
    ShowDifficulty();
    // Asks for the folder of the game's current profile, which need not be the one deleted.
    if (!FolderExists(game.profile.GetFolder()))
        SetWayBack(false); // nobody is left to go back as
}
