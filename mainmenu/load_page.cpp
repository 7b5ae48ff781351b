/*
 * Lists the saved games, shows picture and details of the selected one, and loads or deletes it.
 * In the planet test the same list holds the places of the world, and the chosen one is written as
 * a script that starts like a save. Details and buttons go by the list's selection, so they are
 * brought up to date after it changes. The load itself isn't done here: Start ends the present
 * game and leaves requests in the running game's state.
 */
#include "mainmenu/load_page.h"

#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/render/texture_format.h"
#include "engine/script/exception.h"
#include "game/running_game.h"
#include "game/save_picture.h"
#include "mainmenu/save_list.h"
#include "objects/flight/dynamic_ship.h"
#include "platform/files.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/player_ship_script.h"
#include "world/world.h"

namespace {

constexpr DWORD DetailColour = DevMakeColor(14, 252, 235, 255);
constexpr const char* PlanetTestScript = ".\\SavedGames\\PlanetTest.n5c";

// One line for each part that is known. A save without a base gets the text for being on board as
// its last line, so the result is never without a line for where the player is, as long as that
// text exists.
std::string DescribePlace(const SaveEntry& save) {
    std::string place;
    for (const std::string& part :
         {save.system, save.planet, save.base.empty() ? Localise("menu_load_on_board") : save.base})
        if (!part.empty())
            place += place.empty() ? part : "\n" + part;
    return place;
}

// The place must be an entry that FillPlaceList made from this same world, since its indices are
// used as they are. LoadSave starts nothing when this returns false.
bool WritePlanetTest(const dmWorld& world, const SaveEntry& place) {
    const dmLocation& location = world.systems[place.systemIndex].locations[place.locationIndex];
    CreateFolder("SavedGames");
    return WriteWholeFile(PlanetTestScript, MakePlayerShipScript(location));
}

} // namespace

LoadPage::LoadPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "LoadMenu", "load game") {
    build.AddFrame("ramka_");
    frame = build.AddFrame("ramka0_");
    for (int i = 0; i < 5; ++i) {
        const bool title = i == 0 || i == 2;
        details[i] = build.AddText(Numbered("text%d_", i), "", title ? MenuWhite : DetailColour);
        details[i]->vertical = N5wAlign::Start;
    }
    build.AddStreaks();
    build.AddPanel("streak_button0", "streak_button0_");
    const auto buttons = build.AddButtonRow(
        {{MenuCommand::LeaveLoadPage}, {MenuCommand::DeleteSave}, {MenuCommand::LoadSave}});
    // These indices follow the order of the commands in the row above, so a button moved there
    // must be moved here too.
    deleteButton = buttons[1];
    loadButton = buttons[2];
    // Both questions are put together when they are asked for, not now: they need the selection of
    // that moment, and the list is made only further down.
    const auto askToDelete = [this] {
        return saves->GetSelection() < 0 ? "" : Localise("menu_load_delete_question");
    };
    const auto askToLoad = [this] {
        const std::string loss = this->menu.FindLossAtEnd();
        return loss.empty() ? "" : loss + "\n" + Localise("menu_load_question");
    };
    deleteButton->question = {details[4], askToDelete, MenuKey::Delete};
    loadButton->question = {details[4], askToLoad, MenuKey::End};
    saves = build.AddList<LoadGameListBox>("List_box_", MenuCommand::SelectSave, MenuCommand::ClickLoad);

    nothingSaved = build.AddText("nothing_saved_", "nothing_saved_text", DetailColour);

    // One texture serves all saves. It is handed to GetSaveScreenshot for whichever save is
    // selected, and is released with the page.
    DevCreateTexture(SavePictureSize, SavePictureSize, 1, TextureA8R8G8B8, pictureTexture);
    constexpr float edge = 0.5f / SavePictureSize; // without it the opposite side shines through
    // The vertical edges are given bottom up, like those from MenuLayout::GetTextureRectangle.
    picture = new N5wTextureText(0, "ScreenShot", build.layout.GetPlace("screenShot_"),
                                 {edge, 1 - edge, 1 - edge, edge}, pictureTexture);
    picture->Hide();
    window->AddChild(picture);

    int loadSort = 0;
    IniGetInt(loadSort, game.settingsPath, "Settings", "LoadSort");
    textSavesLast = loadSort != 0;
}

LoadPage::~LoadPage() { DevReleaseTexture(pictureTexture); }

bool LoadPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenLoadPage:
        OpenFrom(Menu::Page::Main);
        return true;
    case MenuCommand::OpenLoadPageOverGame:
        if (game.WaitForSaves()) // else the news stands on the page that he sees
            OpenFrom(Menu::Page::Escape);
        return true;
    case MenuCommand::LeaveLoadPage:
        menu.Open(backPage);
        return true;
    case MenuCommand::SelectSave:
        ShowDetails();
        UpdateButtons();
        return true;
    case MenuCommand::ClickLoad: // by a double click on a row
        loadButton->Click();
        return true;
    case MenuCommand::LoadSave:
        LoadSave();
        return true;
    case MenuCommand::LoadNewestSave:
        LoadNewest();
        return true;
    case MenuCommand::DeleteSave:
        DeleteSave();
        return true;
    default:
        return false;
    }
}

void LoadPage::OnFrame(float seconds) {
    saves->scrollBar->speed = seconds;
    // The world is loaded once, in the first frame of the planet test, whether or not the page is
    // shown. From then on the pointer also tells LoadSave that the entries are places and not
    // files.
    if (menu.loadPageMode == Menu::PlanetTest && !world) {
        world = std::make_unique<dmWorld>(*game.vm);
        world->Load("World.n5c");
    }
    if (!IsShown())
        return;
    // When the selection is lost, the details of the former save must go as well. The test of the
    // picture keeps this from being repeated in each frame.
    if (saves->GetSelection() < 0 && picture->IsVisible())
        ClearDetails();
    UpdateButtons();
}

void LoadPage::UpdateButtons() {
    const SaveEntry* const save = saves->GetSelectedSave();
    // A place has no file to delete, so the planet test turns this button off. A damaged save can
    // still be deleted, but not loaded.
    deleteButton->SetStateBit(N5wgWindow::Disabled, !save || menu.loadPageMode != Menu::SavedGames);
    loadButton->SetStateBit(N5wgWindow::Disabled, !save || save->damaged);
    const bool isAsked = deleteButton->IsAsking() || loadButton->IsAsking();
    for (N5wText* line : {details[2], details[3]}) // the question stands in the room of the place
        isAsked ? line->Hide() : line->Show();
}

void LoadPage::OnKeyUp(int scanCode) {
    if (scanCode == MenuKey::Delete && IsShown())
        deleteButton->Click();
}

// The given page is where LeaveLoadPage goes back to. With an empty list the selection is -1,
// which leaves the details empty and both buttons disabled.
void LoadPage::OpenFrom(Menu::Page page) {
    FillSaveList();
    saves->SelectAndShow(saves->GetCount() > 0 ? 0 : -1); // the newest: most go on with it
    ShowDetails();
    UpdateButtons();
    backPage = page;
    menu.Open(Menu::Page::Load);
}

// ---- The list

void LoadPage::FillSaveList() {
    saves->ClearSaves();
    ClearDetails();
    if (menu.loadPageMode == Menu::PlanetTest)
        FillPlaceList();
    else {
        // The folder is searched only after this wait, so that a save still under way is not
        // missed.
        game.WaitForSaves();
        for (SaveEntry& save : FindSaves(game.profile.GetFolder(), textSavesLast))
            saves->AddSave(std::move(save));
    }
    const bool empty = saves->GetCount() == 0;
    empty ? nothingSaved->Show() : nothingSaved->Hide();
    empty ? saves->Hide() : saves->Show();
}

void LoadPage::FillPlaceList() {
    // Before OnFrame has loaded the world there is nothing to go through, and the list stays
    // empty.
    for (std::uint32_t system = 0; world && system < world->systems.Count(); ++system)
        for (std::uint32_t location = 0; location < world->systems[system].locations.Count(); ++location) {
            // The path stays empty; the two indices are what leads back to the location when the
            // place is chosen.
            SaveEntry place;
            place.description = std::string(world->systems[system].Text.View()) + ", " +
                                std::string(world->systems[system].locations[location].Text.View());
            place.systemIndex = static_cast<int>(system);
            place.locationIndex = static_cast<int>(location);
            saves->AddSave(std::move(place));
        }
}

// ---- The selected game

void LoadPage::ShowDetails() {
    ClearDetails();
    const SaveEntry* save = saves->GetSelectedSave();
    if (save && save->damaged)
        return details[3]->SetText(Localise("menu_game_damaged"));
    // The picture is fetched last, once nothing else speaks against showing the save. If it can't
    // be had, the texts are left out too and the details stay cleared.
    if (!save || save->unread || menu.loadPageMode != Menu::SavedGames ||
        !GetSaveScreenshot(save->path, pictureTexture))
        return;
    picture->Show();
    frame->Show();
    details[0]->SetText(Localise("menu_load_mission_title"));
    details[1]->SetText(save->missionName);
    details[2]->SetText(Localise("menu_load_mission_place"));
    details[3]->SetText(DescribePlace(*save));
}

void LoadPage::ClearDetails() {
    picture->Hide();
    frame->Hide();
    for (N5wText* line : details)
        line->SetText("");
}

void LoadPage::LoadSave() {
    const SaveEntry* save = saves->GetSelectedSave();
    // The script for a place is written within this condition, so a failed write ends the attempt
    // while the present game is still untouched.
    if (!save || save->damaged || (world && !WritePlanetTest(*world, *save)))
        return;
    // Only a real save is checked for obstacles; a place has no path that could be looked at.
    const std::string obstacle = world ? "" : FindObstacle(save->path, game.world.get());
    if (!obstacle.empty()) { // the game behind the menu goes on
        ClearDetails();
        return details[3]->SetText(obstacle);
    }
    Start(world ? PlanetTestScript : save->path);
}

// The present game is ended at once, so whatever may still refuse the load has to be checked
// before this call.
void LoadPage::Start(const std::string& script) {
    menu.EndGame();
    game.requests.startScript = script;
    game.requests.leaveMenu = game.requests.startWorld = true;
}

// By a key, from the main page and beside a lost ship. A game that can go on doesn't end by it.
void LoadPage::LoadNewest() {
    const Menu::Page page = menu.GetOpenPage();
    const bool isOver = game.GetPlayer() && game.GetPlayer()->IsLost() && !game.multiplayer.session;
    if (page != Menu::Page::Main && !(page == Menu::Page::Escape && isOver))
        return;
    if (!game.WaitForSaves()) // the news stands on the page that he sees
        return;
    const std::string newest = FindNewestSave(game.profile.GetFolder(), game.world.get());
    // If the newest save has the same content as the game that was refused, starting it would only
    // repeat that, so the list is opened for another choice. The contents are compared, not the
    // names: a file written anew under the old name gets its chance.
    newest.empty() || ReadWholeFile(newest) == game.requests.refusedGame ? OpenFrom(page) : Start(newest);
}

// The picture that lies beside the file stays.
void LoadPage::DeleteSave() {
    const SaveEntry* save = saves->GetSelectedSave();
    if (!save)
        return;
    // Noted before FillSaveList, which empties the list; the entry behind the pointer must not be
    // used after that.
    const int row = saves->GetSelection();
    DeleteFile(save->path);
    FillSaveList();
    // The same row now holds the save that followed. Of five saves, deleting row 1 selects the
    // former row 2; deleting row 4 leaves four, and no new row is selected.
    if (row >= saves->GetCount())
        return;
    saves->SetSelection(row);
    ShowDetails();
}
