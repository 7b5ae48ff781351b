#pragma once

#include <memory>
#include <string>

class GameApp;
class N5wSystem;

// The game's front end. While it exists the game draws it every frame and does nothing else. It starts and
// ends nothing by itself: it fills members of the game object and raises requests there.
class Menu {
public:
    virtual ~Menu() = default;

    virtual void Frame() = 0;                        // updates and draws, within a scene
    virtual bool IsWaitingForKey() const = 0;        // it reads the devices itself, to bind a key
    virtual bool IsMultiplayerMenuShown() const = 0; // then the session outlives the game
    virtual N5wSystem* GetSystem() = 0;

    // Set by the program's command line.
    enum LoadPage { SavedGames = 0, PlanetTest = 1, StartSave = 2 } loadPage = SavedGames;
    std::string saveToStart;
};

// On which page it opens.
enum MenuStart { MenuMain = 0, MenuEscape = 1, MenuMultiplayer = 2, MenuOptions = 4, MenuProfiles = 8 };

// The message is for the multiplayer page. Null when there is no menu in this program.
std::unique_ptr<Menu> MakeMenu(GameApp& game, MenuStart start, const char* message = nullptr);
