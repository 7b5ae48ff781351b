#pragma once

#include "engine/core/vector.h"
#include "game/running_game.h"
#include "platform/types.h"

#include <deque>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class Console;
class DeepSpace;
class dmLocation;
class dmLocationObject;
class EnvironmentCubeMap;
class LoadingIndicator;
class LoadingScreen;
class Menu;
class N5sSoundBuffer;
class ScreenShotMaker;
class TubeEffect;
class WideScreen;
class Window;
struct SeatSettings;

// The game object: everything of a running program but the sound system, the localised texts and the graphics
// device, which are there before it and after it. It lives from the start of the program to its end; games
// begin and end inside it. While the main menu exists nothing of a game runs.
//
// Subsystems reach each other through it. What isn't there is null: the world and all that belongs to a game
// while the menu is up, the menu during a game.
//
// Nobody starts or ends a game from within a frame: they ask for it (game/requests.h), and the next frame
// serves it.
class GameApp : public RunningGame {
public:
    explicit GameApp(Window& window);
    GameApp(); // with nothing in it, for tests of what needs a game object around it
    ~GameApp() override;
    static GameApp* Get(); // null while there is none

    // ---- The frame

    void Tick();
    void Render();
    void UpdateCamera();
    void AutoSelectTarget();

    // The input system's handler; the context is the game object.
    static int OnInputEvent(std::uint32_t type, std::int32_t index, float value, void* game);
    // What a key is bound to; see actions.cpp.
    static void OnAction(int action, std::uint32_t flags, float value, int extra, void* game);
    void Act(int action) override;
    N5wSystem* SelectActiveGuiSystem() override;
    bool KeysFlyShip() const; // or aim a port's guns; whether the mouse steers, too, or points
    bool KeysTurnRoom() const override;

    void RenderNextEnvironmentPart(); // half a face
    void RenderEnvironment();         // all six
    void ReloadSkyboxTextures();

    // ---- Games. For the frame, which calls them at the right moment.

    void StartWorld();
    void ReturnToMainMenu() override;
    void ChangeLocation(std::string_view arriveIn = {}) override;
    void EnterLocation(const SeatSettings& seat); // makes the place, its sky and the player's ship
    void CreatePlayerShip(const SeatSettings& seat);
    void RecreatePlayerShip() override;
    void WaitForModels(); // until no object is being loaded
    void SaveGame(const SaveOrder& order) override;
    void HandOverSavePicture(); // of the last save. The next tick does it; who keeps that waiting does, too
    bool WaitForSaves() override;
    bool CanSave() const override;
    void MakeSession() override;
    void DeleteSession() override;
    bool IsInFilm() const; // whose end a saved game would never reach
    void PlayRefusal();    // what the player wants can't be done now

    // ---- Pause and input

    void SetPause(bool on) override;
    void ReleaseHeldActions() override;
    void SetMousePosition(float x, float y) override;
    void SimulateLeftClick() override;
    void SimulateRightClick() override;
    void OnCallEnded() override;

    // ---- Interiors

    Interior* GetCurrentInterior() const override;
    bool IsInRoom() const override;
    void SetInnerObjectByName(std::string_view name);
    void ReleaseInnerObjectOf(const dmLocationObject& record) override;
    void FinishInteriorTransition(); // in the next frame
    void LeaveSpaceScene();
    void CollectLocationObjects(); // ships that were only there to be seen go
    void EnterInteriorScene();     // after the start of a game and each change of location

    // ---- What is seen

    void ShowLetterbox() override;
    void HideLetterbox() override;
    void FadeToBlack() override;
    std::optional<FilmPlanes> GetFilmPlanes() const override;
    bool IsSeenFromInside(const LiveObject& ship) const override;
    void StartFilmRecording() override;
    void StopFilmRecording() override;

    // ---- How deep the player looks into the ground, 0 to 3

    void SetNextViewMode();
    void SetPreviousViewMode();

    // ---- What the player has chosen

    void LoadProfileSettings() override;
    void ApplyDifficulty();
    void LoadStarFields(); // applies the details to a running game

    // ---- Settings of the program

    struct Bloom {
        float kernelSize = 6;
        float strength = 0.75f;
    } bloom;

    // ---- What lives as long as the program

    Window* window = nullptr;
    std::unique_ptr<LoadingScreen> loadingScreen;
    std::unique_ptr<LoadingIndicator> loadingIndicator;
    std::unique_ptr<WideScreen> wideScreen;
    std::unique_ptr<Menu> menu;

    // ---- What lives as long as a game

    std::unique_ptr<Console> console;
    std::unique_ptr<DeepSpace> deepSpace;
    std::unique_ptr<TubeEffect> hyperjumpTunnel;
    std::unique_ptr<EnvironmentCubeMap> environmentMap;
    std::unique_ptr<ScreenShotMaker> screenShotMaker;
    std::unique_ptr<N5sSoundBuffer> refusal;

    std::string skyFile; // of deepSpace
    bool deviceWasReset = false;
    bool hearsLate = false; // what the player pressed while he waited for a place

private:
    enum class FacePart { Bodies, Around };
    void RenderEnvironmentFace(int face, FacePart part);
    int nextEnvironmentPart = 0;  // two for each face
    TVector<double> faceSeenFrom; // both of them, in kilometres there
    const dmLocation* facePlace = nullptr;

    struct SaveNews {
        bool saved;
        const char* text; // its name in the list of texts
    };
    void TellOfSave(const SaveNews& news);
    void TellOfWrittenSaves();
    std::deque<std::shared_future<SaveNews>> savesUnderWay;      // the first is written first
    std::optional<std::promise<std::string>> awaitedSavePicture; // by the last of them

    void RegisterScriptLibraries();
    void ReadSettings();
    void OpenFirstMenu();
    void DeleteGame();
    void UpdatePlayerLocationIndex();
    void SettleObjects();
};
