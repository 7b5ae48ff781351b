/*
 * Leads the program from its start to its exit code. RunProgram goes through stages that can each
 * end it: the check for a second copy, the content, the video settings, the splash, the window,
 * the device, the intro and the video memory; only then come the sounds and the game. Most checks
 * end in Refuse, which shows the reason and returns false, so they can return its result directly.
 * Window, sounds, device and game are locals, so the order of their declarations also decides the
 * order in which they go.
 */
#include "app/entry.h"

#include "app/command_line.h"
#include "app/game_app.h"
#include "app/loading_screen.h"
#include "app/main_window.h"
#include "app/system_check.h"
#include "app/unseen_surroundings.h"
#include "app/video/play_video.h"
#include "engine/core/ini_cache.h"
#include "engine/core/string_table.h"
#include "engine/core/text.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "engine/sound/sound_system.h"
#include "game/input/input_system.h"
#include "game/players_folder.h"
#include "mainmenu/video_modes.h"
#include "platform/background.h"
#include "platform/files.h"
#include "platform/system.h"
#include "platform/window.h"

#include <optional>
#include <tuple>

namespace {

constexpr int EndedInOrder = 0, CouldNotStart = 1;

constexpr const char* IntroVideos[] = {
    "Resources\\Video\\Kesta_Eng.avi",
    "Resources\\Video\\Veldhorn.avi",
    "Resources\\Video\\OL_Intro_full_indeo_v2_sfx.avi",
};

// ---- What the last player chose

// For players whose settings name a size that no screen has.
constexpr std::pair<int, int> usualSizes[] = {{1024, 768}, {800, 600}, {640, 480}};

struct VideoSettings {
    int width = 1024, height = 768;
    int refreshRate = 0; // 0: whatever suits the screen
    int colourDepth = 32;
    int fullscreen = 1;
};

// The program's own settings hold the screen that the last player had whose profile is gone.
VideoSettings ReadVideoSettings() {
    const std::string profile = ReadLastProfile();
    VideoSettings settings;
    // The profile's file is read last, so its value wins where both files name one: 800 here and
    // 1024 there gives 1024.
    for (const std::string& file : {std::string("./Settings.ini"),
                                    ReadPlayersFolder("ProfilesDirectory") + profile + "\\Settings.ini"}) {
        IniGetInt(settings.width, file, "Video", "ScreenWidth");
        IniGetInt(settings.height, file, "Video", "ScreenHeight");
        IniGetInt(settings.refreshRate, file, "Video", "ScreenRefreshRate");
        IniGetInt(settings.colourDepth, file, "Video", "ScreenBackBufferDepth");
        IniGetInt(settings.fullscreen, file, "Video", "Fullscreen");
    }
    // Every round tests the size left by the one before, so the first that fits stays. If 1600 by
    // 1200 doesn't fit, 1024 by 768 is tried next, then 800 by 600; 640 by 480 is taken without a
    // further test.
    for (const auto& usual : usualSizes)
        if (!FitsOnScreen(settings.width, settings.height))
            std::tie(settings.width, settings.height) = usual;
    CutToShape(settings.width, settings.height);
    return settings;
}

// ---- Before the first picture

bool Refuse(const std::string& text) {
    // RunProgram hides the cursor early, and the player needs it to close the message.
    ShowCursor(true);
    MessageBox(text, "Error");
    return false;
}

// A program that was started in a foreign folder finds nothing, and would say so for every single text.
bool FindContent() {
    // Gathers all names first, so that one message tells everything that is missing.
    std::string missing;
    for (const char* file : {"english.lng", "tarn.ini", "MainMenu.ini", "World.n5c"})
        if (!File(file, "rb"))
            missing += std::string(missing.empty() ? "" : ", ") + file;
    for (const char* folder : {"Fonts", "FX", "Resources"})
        if (!FolderExists(folder))
            missing += std::string(missing.empty() ? "" : ", ") + folder;
    // No name contains a comma, so a comma means at least two: "Fonts is missing", but "Fonts, FX
    // are missing".
    const char* const be = missing.find(',') == missing.npos ? " is" : " are";
    return missing.empty() ||
           Refuse(missing + be + " missing. Start the game in the folder that holds its files.");
}

// Nothing stands above the splash, so what the check has to say comes first.
bool CheckAndShowSplash() {
    if (!SystemCheck())
        return false;
    // A local, so the splash lasts through the half second below and goes with the return, before
    // the game's window is made.
    const SplashWindow splash("Resources/StartImage.bmp", "DEMO 0.12");
    SleepMilliseconds(500);
    return true;
}

// Holds the device for as long as the game runs. A failed start doesn't throw but leaves usable
// false, so the owner must ask IsUsable before drawing. The destructor runs after a failed start
// too, and DevReleaseDevice has to cope with that.
class GraphicsDevice {
public:
    GraphicsDevice(const Window& window, const VideoSettings& video)
        : usable(Start(window, video)) {}
    ~GraphicsDevice() {
        DevReleaseDevice();
        // RunProgram calls InitThreadTextureOptions late, so after an early return this runs
        // without it.
        FreeThreadTextureOptions();
    }
    // A copy would release the device a second time.
    GraphicsDevice(const GraphicsDevice&) = delete;
    GraphicsDevice& operator=(const GraphicsDevice&) = delete;

    bool IsUsable() const { return usable; }

private:
    static bool Start(const Window& window, const VideoSettings& video) {
        if (!window)
            return Refuse("The game's window can't be opened");
        // Only a depth of 16 selects the 16-bit format; any other value, 24 included, gets 32
        // bits. The device layer asks whether the picture is windowed, hence the negated flag.
        const HRESULT result =
            DevCreateDevice(window.Handle(), UINT(video.width), UINT(video.height), !video.fullscreen,
                            video.colourDepth == 16 ? TextureR5G6B5 : TextureA8R8G8B8, Depth24Stencil8, 2,
                            UINT(video.refreshRate), 72);
        if (FAILED(result))
            return Refuse(N5String::Format("Video system initialize error (%x)", unsigned(result)).CharPtr());
        // Both shader kinds must reach version 2.0. When they don't, the device already exists,
        // and the destructor releases it.
        return (DevSupportsVertexShader(2, 0) && DevSupportsPixelShader(2, 0)) ||
               Refuse("Sorry, the application can not be run with video-board installed");
    }

    const bool usable;
};

// The exit code when the player has ended the program meanwhile.
std::optional<int> PlayIntro(Window& window) {
    for (const char* video : IntroVideos) {
        if (!FileExists(video)) // whoever is tired of it has taken it away
            continue;
        if (const std::optional<int> quit = PlayVideo(video, window, *DevGetDevice()))
            return quit;
    }
    // Leaves a black picture in place of the last video's final frame while the game is being
    // loaded.
    DevClear(ClearTarget, 0);
    DevPresent();
    return std::nullopt;
}

// ---- The game

void Follow(const CommandLine& wishes, GameApp& game) {
    game.film.recordsMission = wishes.recordFilm;
    game.menu->loadPageMode = wishes.loadPageMode;
    game.menu->saveToStart = wishes.saveToStart;
}

// Messages first; a frame whenever none waits. Returns the exit code.
int RunFrames(GameApp& game, Window& window, const std::function<void()>& afterFrame) {
    for (;;) {
        // Empties the whole queue before the next frame. The quit message is tested here because
        // peeking, unlike GetMessage, doesn't report it by its result; its first parameter is the
        // exit code.
        for (Message message; PeekMessage(message);) {
            if (message.code == WM_QUIT)
                return static_cast<int>(message.first);
            DispatchMessage(message);
        }
        game.Tick();
        const bool isLoading = game.loadingScreen->IsRunning(); // which would draw over it
        // The exchange empties the request, so a video plays once. While the loading screen runs
        // the request isn't touched and waits for a later frame.
        if (const std::string video = isLoading ? "" : std::exchange(game.requests.video, {});
            !video.empty()) {
            game.HandOverSavePicture();
            game.ReleaseHeldActions(); // nobody else hears the keys meanwhile
            if (const auto quit = PlayVideo(video, window, *DevGetDevice(), game.inputSystem.get()))
                return *quit;
        }
        // Calling an empty std::function would throw.
        if (afterFrame)
            afterFrame();
        // This alone doesn't leave the loop: it ends only with the quit message or with an exit
        // code from PlayVideo.
        if (game.requests.quit)
            window.Destroy();
    }
}

int RunGame(Window& window, const std::string& commandLine, const std::function<void()>& afterFrame) {
    // The game is a local of this function, so it is gone before RunProgram lets go of the device
    // and the sounds.
    GameApp game(window);
    game.inputSystem->Acquire();
    Follow(CommandLine(commandLine), game);
    DrawMenuUnseen(game);
    ShowCursor(true);
    return RunFrames(game, window, afterFrame);
}

} // namespace

int RunProgram(const std::string& commandLine, const std::function<void()>& afterFrame) {
    // Must live until the program returns, or a second copy started meanwhile would not notice
    // this one.
    const NamedMutex onlyCopy("Orvanthe_Already_Present");
    if (onlyCopy.AlreadyExists()) {
        MessageBox("Programm already run", "");
        return EndedInOrder;
    }
    if (!FindContent())
        return CouldNotStart;
    KeepMemory();
    StringTable texts;
    texts.Load("english.lng");
    ShowCursor(false);

    const VideoSettings video = ReadVideoSettings();
    // Only a fullscreen start goes through the check and the splash; in a window both are left
    // out.
    if (video.fullscreen && !CheckAndShowSplash())
        return CouldNotStart;
    // Declared before the device, which draws into it, and therefore destroyed after it.
    Window window("The Skyrnfall", video.width, video.height, video.fullscreen, MainWindowProc);
    window.SetIcon("Resources/Icon.bmp");
    std::optional<N5sSystem> sounds; // made after the device, and still there when that goes
    const GraphicsDevice device(window, video);
    if (!device.IsUsable())
        return CouldNotStart;
    if (const std::optional<int> quit = PlayIntro(window))
        return *quit;
    if (!VideoMemoryCheck())
        return CouldNotStart;
    ComeBeforeBusyThreads();
    sounds.emplace();
    sounds->SetSoundEnabled(window.IsActive()); // the player may have left during the intro
    InitThreadTextureOptions();
    return RunGame(window, commandLine, afterFrame);
}
