#pragma once

#include "engine/core/matrix.h"
#include "engine/core/vector.h"
#include "objects/game_scene.h"
#include "platform/threads.h"
#include "platform/types.h"

#include <deque>
#include <future>
#include <memory>
#include <string>
#include <string_view>

class ActionBindings;
class PhysicsSolver;
class ATS;
class Console;
class DeepSpace;
class dmLocationObject;
class dmWorld;
class EndGameScreenTask;
class EnvironmentCubeMap;
class FlareManager;
class HUD;
class InnerObject;
class Interior;
class InteriorMenu;
class LoadingIndicator;
class LoadingScreen;
class Menu;
class N5fFont;
class N5InputSystem;
class N5nSession;
class N5nTaskManager;
class N5sSoundBuffer;
class N5wSystem;
class OnBoardComputer;
class PlayerClient;
class PointSiluettes;
class Scenario;
class ScenarioMusic;
class ScreenShotMaker;
class SoundBuffersPoolManager;
class StaticObject;
class Subtitles;
class Sun;
class TubeEffect;
class WideScreen;
class Window;
struct DrawExtra;
struct ShipView;

// The game object: everything of a running program but the sound system, the localised texts and the graphics
// device, which are there before it and after it. It lives from the start of the program to its end; games
// begin and end inside it. While the main menu exists nothing of a game runs.
//
// Subsystems reach each other through it. What isn't there is null: the world and all that belongs to a game
// while the menu is up, the menu during a game.
//
// Nobody starts, saves or ends a game from within a frame: they ask for it (see "Requests"), and the next
// frame serves it at a place where nothing of the game is at work.
class GameApp : public GameScene {
public:
    explicit GameApp(Window& window);
    GameApp(); // with nothing in it, for tests of what needs a game object around it
    ~GameApp() override;
    static GameApp* Get(); // null while there is none

    // ---- The frame

    void Tick();
    void Render();
    void UpdateCamera();
    void PlaceEye(); // works out where the camera is in the world and in the star system
    void AutoSelectTarget();

    // The input system's handler; the context is the game object.
    static int OnInputEvent(std::uint32_t type, std::int32_t index, float value, void* game);
    // What a key is bound to; see actions.cpp.
    static void OnAction(int action, std::uint32_t flags, float value, int extra, void* game);
    N5wSystem* SelectActiveGuiSystem(); // the GUI that gets the input now; null when the ship gets it
    bool KeysFlyShip() const;           // whether the mouse steers, too, or points
    bool KeysTurnRoom() const;          // no window over it takes them

    // Draw the ships for one pass of a location's or a planet's renderer. Passes 1 to 3 share them out; with
    // effects, ships near the eye are left to a second call without.
    void RenderShipsForPass(int pass, const ShipView& view, bool withEffects, DWORD flags, DrawExtra extra);
    void RenderShipStencilForPass(int pass, const ShipView& view);
    void RenderEnvironmentFace(int face);
    void RenderEnvironment(); // all six
    void UpdateSunFlare();
    void ReloadSkyboxTextures();

    // A place in the world as the player's ship sees it: the space in which a location is drawn.
    N5mVector ToPlayerShipSpace(double x, double y, double z) const;

    // ---- Requests, served and cleared by the frame

    struct Requests {
        bool quit = false;
        bool leaveMenu = false;   // with the settings that the menu changed
        bool startWorld = false;  // with startScript
        bool rebuildMenu = false; // for another screen size; opens on the same page
        bool resetDevice = false; // with the present parameters of the device layer
        bool returnToMenu = false;
        bool showMissionTasks = false;
        bool screenshot = false;
        bool environmentMap = false; // to be drawn anew, all six faces
        bool finishInteriorTransition = false;
    } requests;
    std::string startScript; // the mission or saved game that runs after the world's script
    std::string queuedVideo; // played between two frames
    std::string pendingGate; // the gate through which the player leaves the location

    enum SaveFormat { SaveAsText = 0, SaveAsBinary = 1, SaveAsConfigured = 2 };
    struct PendingSave {
        std::string name; // empty: nothing is to be saved
        std::string comment;
        SaveFormat format = SaveAsConfigured;
        bool ignoreInMenu = false;
    } pendingSave;

    void RequestReturnToMainMenu() { requests.returnToMenu = true; }
    void QueueVideo(const char* name) { queuedVideo = name; }

    // ---- Games. For the frame, which calls them at the right moment.

    void StartWorld();
    void ReturnToMainMenu();
    // Through the pending gate, or to where the player's record has been moved; into an object there, and in
    // another type of ship, when they are named.
    void ChangeLocation(std::string_view arriveIn = {}, std::string_view shipType = {});
    void EnterLocation(); // makes the place, its sky and the player's ship
    void CreatePlayerShip();
    void RecreatePlayerShip(); // from its record, which has become another ship's
    void WaitForModels();      // until no object is being loaded
    // Name and comment may be null. As a text, it can be read too: beside the saved game lies its script.
    // It is written while the game goes on, and the player is told when it is on the disk.
    void SaveGame(bool automatic, bool quick, const char* name, const char* comment, SaveFormat format);
    double savedAt = 0; // on the game's clock
    // Whoever looks for the files waits for them. False when one couldn't be written; the player knows then.
    bool WaitForSaves();
    bool CanSave() const;
    bool IsInFilm() const; // whose end a saved game would never reach
    void PlayRefusal();    // what the player wants can't be done now

    // ---- Pause and input

    void SetPause(bool on);
    bool IsPaused() const { return paused; }
    void ReleaseHeldActions(); // and the triggers of the player's weapons
    bool showsHudHelp = false; // while its key is held
    void SetMousePosition(float x, float y);
    void SimulateLeftClick();
    void SimulateRightClick();

    // ---- Interiors

    Interior* GetCurrentInterior() const; // the one that the player is in or docked at
    void SetInnerObjectByName(std::string_view name);
    void ReleaseInnerObjectOf(const dmLocationObject& record); // it is no place to be in any more
    void BeginInteriorTransition(const char* room, bool restore, bool parameter);
    void FinishInteriorTransition(); // in the next frame
    void LeaveSpaceScene();
    void CollectLocationObjects(); // ships that were only there to be seen go
    bool EnterInteriorScene();     // after the start of a game and each change of location; true in a room

    // ---- Cut scenes. While the bars are shown nobody saves or steers.

    void ShowLetterbox();
    void HideLetterbox();
    bool IsCutScene() const { return cutScene; }

    // ---- How deep the player looks into the ground, 0 to 3

    void SetNextViewMode();
    void SetPreviousViewMode();
    int geoViewMode = 0;
    bool geoViewChanged = false;

    // ---- The player's profile: a folder with settings and saved games

    std::string GetProfileFolder() const; // ends in a separator
    std::string GetProfileSettingsPath() const;
    void LoadProfileSettings(); // puts them into force

    int GetDifficulty() const;
    void ApplyDifficulty();

    enum Detail {
        FlareDetail = 0,
        EffectDetail = 1, // of the whole picture: without it there is neither focus nor bloom
        AtmosphereDetail = 2,
        ObjectShadowDetail = 3,
        FocusDetail = 4,
        BloomDetail = 5,
        ForestShadowDetail = 6,
        FaceDetail = 7,
        CloudDetail = 8,
    };
    bool IsDetailAllowed(unsigned type) const; // by the graphics card's memory
    bool IsDetailEnabled(unsigned type) const; // and wanted
    void SetDetailEnabled(unsigned type, bool on);
    bool ShowsScreenEffects() const override { return IsDetailEnabled(EffectDetail); }
    unsigned GetDetailLevel(unsigned position, unsigned maximum) const; // two bits
    void SetDetailLevel(unsigned position, unsigned level);
    void LoadStarFields(); // applies the details to a running game

    std::string savesFolder; // ends in a separator
    std::string profileName;
    float gamma = 1;
    bool use3dSounds = true;
    std::uint32_t supportDetail = ~0u;
    int primaryInput = 0; // 0 mouse, 1 joystick
    bool useForceFeedback = false;

    // ---- Settings of the program

    SaveFormat saveFormat = SaveAsConfigured; // of what missions save
    float modelDetailFactor = 0.007f;
    float bloomKernelSize = 6;
    float bloomStrength = 0.75f;
    int mayShowCloudsIn128Mb = 0;
    int mayLoadSpace = 0;
    int withoutLandscape = 0;

    // ---- What lives as long as the program

    Window* window = nullptr;
    RecursiveMutex loadingLock; // whoever draws while the loading screen may be drawing too takes it
    std::unique_ptr<LoadingScreen> loadingScreen;
    std::unique_ptr<LoadingIndicator> loadingIndicator;
    std::unique_ptr<ActionBindings> actionBindings;
    std::unique_ptr<N5InputSystem> inputSystem;
    std::unique_ptr<SoundBuffersPoolManager> soundPool;
    std::unique_ptr<ScenarioMusic> music;
    std::unique_ptr<EndGameScreenTask> endGameScreen;
    std::unique_ptr<WideScreen> wideScreen;
    std::unique_ptr<Subtitles> subtitles;
    std::unique_ptr<Menu> menu;
    std::unique_ptr<HUD> hud; // made for the first game and kept
    std::unique_ptr<N5fFont> font;

    // ---- What lives as long as a game

    std::unique_ptr<dmWorld> world;
    std::unique_ptr<Scenario> scenario;
    std::unique_ptr<PhysicsSolver> physicsSolver;
    InnerObject* innerObject = nullptr;
    std::unique_ptr<ATS> exchange;
    std::unique_ptr<PlayerClient> phone;
    std::unique_ptr<OnBoardComputer> onBoardComputer;
    std::unique_ptr<InteriorMenu> interiorMenu;
    std::unique_ptr<Console> console;
    std::unique_ptr<DeepSpace> deepSpace;
    std::unique_ptr<Sun> sun;
    std::unique_ptr<FlareManager> flares;
    std::unique_ptr<TubeEffect> hyperjumpTunnel;
    std::unique_ptr<EnvironmentCubeMap> environmentMap;
    std::unique_ptr<PointSiluettes> pointSilhouettes;
    std::unique_ptr<ScreenShotMaker> screenShotMaker;
    std::unique_ptr<N5sSoundBuffer> refusal;

    bool inGame = false;
    std::string skyFile;                         // of deepSpace
    std::string playerObjectName = "PlayerShip"; // in the world description
    int systemIndex = -1;                        // where the player is
    int locationIndex = -1;
    bool newStarSystem = false; // until its first frame is drawn
    double gameClock = 0;       // radians by which the player's location has turned
    bool crowded = false;       // ten or more other ships are near the player's
    unsigned framesToSkip = 0;  // the game runs, but nothing is drawn
    bool deviceWasReset = false;
    bool capturingSavePicture = false;

    // ---- Films: every frame becomes a picture

    struct Film {
        bool active = false;
        int frame = -1;
        float frameLength = 0.01f; // seconds
        std::string folder;        // ends in a separator
    } film;
    bool recordFilm = false; // films of the mission are recorded
    void StartFilmRecording();
    void StopFilmRecording();

    // ---- Other machines

    // What the menu asked for. The type is another thing: it says what the machines have in common.
    enum SessionMode { NoSession = 0, HostSession = 1, JoinSession = 2 } sessionMode = NoSession;
    enum MultiplayerType { SharedWorld = 0, MultiMonitor = 1 };
    int multiplayerType = SharedWorld;
    int serviceProvider = 0;
    std::string playerName;  // for the others, 31 letters at most
    std::string menuMessage; // why the session is over: the next menu opens with it
    std::int32_t playerNumber = 0;
    std::unique_ptr<N5nTaskManager> netManager; // outlives the session
    std::unique_ptr<N5nSession> session;
    bool IsFurtherMonitor() const;
    StaticObject* followedObject = nullptr; // the host's ship, which a further monitor shows

    // ---- The camera. Its matrices are relative to the player's ship, the origins add what they lack.

    N5mMatrix cameraMatrix, frameMatrix, cockpitMatrix, projectionSourceMatrix;
    N5mMatrix hostCameraMatrix, hostProjectionSourceMatrix, monitorMatrix; // of a further monitor
    N5mMatrix eyeTransform;                                    // from the star system into the eye
    TVector<double> cameraOrigin, starSystemOrigin;            // metres, kilometres
    TVector<double> cameraWorldPosition, cameraSystemPosition; // metres, kilometres
    double fieldOfView = 0;                                    // radians

    bool cameraCut = false; // the next picture starts anew instead of gliding on from the last
    float pauseAngle = 0;   // radians by which the player turns the head in a pause
    N5mVector pauseEye;     // beside the ship

    // ---- Light, beside the sun's direction. Directions are those in which it travels, colours have red in
    // the low byte.

    N5mVector skyDirection{0, 0, 1}; // of what a near planet throws back
    bool skyLightOn = false;
    DWORD sunColour = 0, skyColour = 0, sunAmbient = 0, skyAmbient = 0;
    double sunFacing = 0, sunGlare = 0; // how much of the sun is ahead, and how little it dazzles: 0 to 1

private:
    struct SaveNews {
        bool saved;
        const char* text; // its name in the list of texts
    };
    void TellOfSave(const SaveNews& news);
    void TellOfWrittenSaves();
    std::deque<std::shared_future<SaveNews>> savesUnderWay; // the first is written first

    void RegisterScriptLibraries();
    void ReadSettings();
    void OpenFirstMenu();
    void DeleteGame();
    void UpdatePlayerLocationIndex();
    void SettleObjects();

    bool paused = false;
    bool cutScene = false;
};
