#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>

class RunningGame;
class MenuPage;
class N5wCursor;
class N5wSystem;
struct GammaTable;
struct MenuKit;

// On which page the menu opens.
enum MenuStart { MenuMain = 0, MenuEscape = 1, MenuMultiplayer = 2, MenuOptions = 4, MenuProfiles = 8 };

// The game's front end. While it exists the game draws it every frame and does nothing else. It starts and
// ends nothing by itself: it fills members of the game object and raises requests there.
//
// Each page is a MenuPage of its own. All controls send their commands to the root window, which asks one
// page after the other whose they are.
class Menu {
public:
    // The message is for the multiplayer page.
    explicit Menu(RunningGame& game, MenuStart start, const char* message = nullptr);
    ~Menu();
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;

    void Frame();                        // updates and draws, within a scene
    bool IsWaitingForKey() const;        // it reads the devices itself, to bind a key
    bool IsMultiplayerMenuShown() const; // then the session outlives the game
    N5wSystem* GetSystem();

    // Set by the program's command line.
    enum LoadPageMode { SavedGames = 0, PlanetTest = 1, StartSave = 2 } loadPageMode = SavedGames;
    std::string saveToStart;

    // ---- For its pages

    enum class Page {
        Main,
        Profiles,
        Load,
        Options,
        Audio,
        Multiplayer,
        Credits,
        Video,
        Controls,
        Keys,
        Graphics,
        Physics,
        Escape, // only in a menu over a running game
        Count,
    };
    void Open(Page page); // in place of the one that is shown
    void GoBack();        // as its button does
    Page GetOpenPage() const { return openPage; }
    void ForEachPage(const std::function<void(MenuPage&)>& action);

    void Send(int command); // as a control would

    // The player closes the window of a game: that is a click on "Exit", which may ask first.
    void ClickExit();

    // A game waits behind the menu. It ends when the player goes back to the main page or loads another.
    bool IsOverGame() const { return overGame; }
    std::string FindLossAtEnd() const; // in words; empty when nothing is lost
    void EndGame();

    RunningGame& game;

private:
    class MainMenu;
    std::unique_ptr<MenuPage>& At(Page page) { return pages[static_cast<std::size_t>(page)]; }
    MenuPage* Find(Page page) const { return pages[static_cast<std::size_t>(page)].get(); }
    void MakePages(MenuStart start);
    void OpenFirstPage(MenuStart start, const char* message);
    void OnCommand(int command);

    bool overGame;
    // The windows use the cursor and the kit, the pages the windows.
    std::unique_ptr<MenuKit> kit;
    std::unique_ptr<N5wCursor> cursor;
    std::unique_ptr<N5wSystem> system;
    std::array<std::unique_ptr<MenuPage>, static_cast<std::size_t>(Page::Count)> pages;
    Page openPage = Page::Main;
    std::unique_ptr<GammaTable> gammaBefore; // comes back with the game that waits
    double lastFrame = 0;                    // seconds on the clock; 0: none yet
};

inline std::unique_ptr<Menu> MakeMenu(RunningGame& game, MenuStart start, const char* message = nullptr) {
    return std::make_unique<Menu>(game, start, message);
}
