#pragma once

#include "mainmenu/page.h"

#include <array>

class dmWorld;
class LoadGameListBox;

// The player's saved games. Started with "planet", the program lists all places of the world instead, to fly
// there at once.
class LoadPage final : public MenuPage {
public:
    LoadPage(Menu& menu, MenuKit& kit);
    ~LoadPage() override;
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::LeaveLoadPage; }
    void OnFrame(float seconds) override;
    void OnKeyUp(int scanCode) override;

private:
    void OpenFrom(Menu::Page page);
    void FillSaveList();
    void FillPlaceList();

    void UpdateButtons();
    void ShowDetails();
    void ClearDetails();
    void LoadSave();
    void LoadNewest();
    void Start(const std::string& script);
    void DeleteSave();

    LoadGameListBox* saves;
    N5wButtonWithText *deleteButton, *loadButton;
    N5wText* nothingSaved;
    N5wTextureText *frame, *picture;
    IDirect3DTexture9* pictureTexture = nullptr;
    std::array<N5wText*, 5> details; // a title and what it tells, twice; and a question
    Menu::Page backPage = Menu::Page::Main;
    bool textSavesLast = false;
    std::unique_ptr<dmWorld> world; // for the list of places
};
