#pragma once

#include "game/multiplayer.h"
#include "game/profile.h"
#include "game/requests.h"
#include "objects/game_scene.h"

#include <memory>
#include <string>
#include <string_view>

class ActionBindings;
class ATS;
class EndGameScreenTask;
class HUD;
class HudMenu;
class Interior;
class InteriorMenu;
class N5fFont;
class N5InputSystem;
class N5wSystem;
class OnBoardComputer;
class PlayerClient;
class ScenarioMusic;
class ShipTarn;
class Subtitles;

// What the story, the player's seat, the displays, the rooms and scripts may ask of the game in which they
// are. The program (app/game_app.h) is one.
class RunningGame : public GameScene {
public:
    RunningGame();
    ~RunningGame() override;
    static RunningGame* Get(); // null while there is none

    PlayerProfile profile;
    MultiplayerState multiplayer;
    Requests requests;
    void RequestReturnToMainMenu() { requests.returnToMenu = true; }
    void QueueVideo(const char* name) { requests.video = name; }

    bool inGame = false;
    bool newStarSystem = false; // until its first frame is drawn
    unsigned framesToSkip = 0;  // the game runs, but nothing is drawn
    bool capturingSavePicture = false;

    // ---- The player

    ShipTarn* playerShip = nullptr; // one of the tasks
    DynamicShip* GetPlayer() const override;
    virtual void RecreatePlayerShip() = 0; // from its record, which has become another ship's
    // Through the gate that was asked for, or to where the player's record has been moved; into an object
    // there when it is named.
    virtual void ChangeLocation(std::string_view arriveIn = {}) = 0;
    virtual Interior* GetCurrentInterior() const = 0; // the one that the player is in or docked at

    std::unique_ptr<OnBoardComputer> onBoardComputer;
    std::unique_ptr<ATS> exchange;
    std::unique_ptr<PlayerClient> phone;
    virtual void OnCallEnded() = 0; // his ship has waited with what it has to say

    // ---- His hands

    std::unique_ptr<ActionBindings> actionBindings;
    std::unique_ptr<N5InputSystem> inputSystem;
    virtual void Act(int action) = 0;      // as if he had pressed its key
    virtual void ReleaseHeldActions() = 0; // and the triggers of his weapons
    virtual N5wSystem*
    SelectActiveGuiSystem() = 0;           // the GUI that gets the input now; null when the ship gets it
    virtual bool KeysTurnRoom() const = 0; // no window over it takes them
    virtual void SetMousePosition(float x, float y) = 0;
    virtual void SimulateLeftClick() = 0;
    virtual void SimulateRightClick() = 0;

    virtual void SetPause(bool on) = 0;
    bool IsPaused() const { return paused; }

    // ---- What he sees and hears

    std::unique_ptr<N5fFont> font;
    std::unique_ptr<HUD> hud; // made for the first game and kept
    std::unique_ptr<HudMenu> hudMenu;
    SilhouetteMarker* GetMarker() const override;
    std::unique_ptr<InteriorMenu> interiorMenu;
    std::unique_ptr<Subtitles> subtitles;
    std::unique_ptr<ScenarioMusic> music;
    std::unique_ptr<EndGameScreenTask> endGameScreen;
    bool showsHudHelp = false;      // while its key is held
    virtual void FadeToBlack() = 0; // behind the loading screen

    // Cut scenes. While the bars are shown nobody saves or steers.
    virtual void ShowLetterbox() = 0;
    virtual void HideLetterbox() = 0;
    bool IsCutScene() const { return cutScene; }

    // Films: every frame becomes a picture.
    struct Film {
        bool active = false;
        int frame = -1;
        float frameLength = 0.01f;   // seconds
        std::string folder;          // ends in a separator
        bool recordsMission = false; // its films
    } film;
    bool IsFilmed() const override { return film.active; }
    virtual void StartFilmRecording() = 0;
    virtual void StopFilmRecording() = 0;

    SaveFormat saveFormat = SaveAsConfigured; // of what missions save

    // ---- For the menus

    // It is written while the game goes on, and the player is told when it is on the disk.
    virtual void SaveGame(const SaveOrder& order) = 0;
    virtual bool CanSave() const = 0;
    double savedAt = 0; // on the game's clock
    // Whoever looks for the files waits for them. False when one couldn't be written; the player knows then.
    virtual bool WaitForSaves() = 0;
    virtual void ReturnToMainMenu() = 0;
    virtual void LoadProfileSettings() = 0; // puts them into force
    // A session, closed at first. Either call ends the one before.
    virtual void MakeSession() = 0;
    virtual void DeleteSession() = 0;

protected:
    bool paused = false;
    bool cutScene = false;
};
