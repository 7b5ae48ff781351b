/*
 * Plays a video in a message loop of its own, which holds up the caller until the end. PlayVideo
 * sets up the player and the key listener, then WaitForEnd takes turns between keys, window
 * messages and short sleeps. Keys arrive through the input system if there is one, otherwise as
 * window messages. Only a quit message yields an exit code; a finished, skipped, closed or
 * unplayable video gives an empty result.
 */
#include "app/video/play_video.h"

#include "engine/core/ini_cache.h"
#include "engine/sound/sound_buffer.h"
#include "game/input/input_system.h"
#include "game/players_folder.h"
#include "game/profile.h"
#include "platform/clock.h"
#include "platform/log.h"
#include "platform/video.h"
#include "platform/window.h"

namespace {

constexpr std::uint32_t VideoNews = WM_USER;

// Listens in place of the game.
class SkipKeys {
public:
    explicit SkipKeys(N5InputSystem* input)
        : input(input) {
        // The handler that was there is kept and put back by the destructor. As the input system
        // holds a pointer to this object meanwhile, it can't be copied.
        if (input)
            previous = input->SetEventCallback({OnEvent, this});
    }
    ~SkipKeys() {
        if (input)
            input->SetEventCallback(previous);
    }
    SkipKeys(const SkipKeys&) = delete;
    SkipKeys& operator=(const SkipKeys&) = delete;

    void OnMessage(const Message& message) {
        constexpr std::uintptr_t Escape = 27, Space = 32;
        // Here the keys are virtual key codes, while OnEvent gets keyboard scan codes, hence the
        // different numbers for the same two keys.
        if (!input && message.code == WM_KEYDOWN && (message.first == Escape || message.first == Space))
            pressed = true;
    }
    bool Pressed() {
        // Reading the events is what calls OnEvent, so it has to come before the flag is looked
        // at.
        if (input)
            input->ReadEvents();
        return pressed;
    }

private:
    static int OnEvent(std::uint32_t type, std::int32_t index, float, void* keys) {
        constexpr std::int32_t Escape = 1, Space = 57;
        if (type == KeyDown && (index == Escape || index == Space))
            static_cast<SkipKeys*>(keys)->pressed = true;
        return 0;
    }

    N5InputSystem* input;
    InputEventHandler previous;
    bool pressed = false;
};

// As loud as the last player wants his music. The intro comes before the sound system, so the file is asked.
LONG ReadVolume() {
    const std::string file = ReadPlayersFolder("ProfilesDirectory") + ReadLastProfile() + "\\Settings.ini";
    float volume = 1;
    for (const VolumeSetting& setting : volumeSettings) {
        float part = setting.defaultValue;
        IniGetFloat(part, file, "Sound", setting.key);
        // Only the settings of category 0 and of music count, and they multiply: 0.5 and 0.8 give
        // 0.4.
        if (setting.category == 0 || setting.category == SOUND_MUSIC)
            volume *= part;
    }
    return ToDeviceVolume(volume);
}

std::optional<int> WaitForEnd(N5VideoPlayer& player, SkipKeys& keys, const Window& window) {
    while (!keys.Pressed()) {
        for (Message message; PeekMessage(message);) {
            // The message has left the queue, so its exit code must go back to the caller or it
            // would be lost.
            if (message.code == WM_QUIT)
                return static_cast<int>(message.first);
            if (message.code == VideoNews && player.GetEvent() == EC_COMPLETE)
                return std::nullopt;
            if (message.code == WM_ACTIVATE) // behind another window it is silent, like all other sounds
                player.SetVolume(message.first == 1 ? ReadVolume() : DSBVOLUME_MIN);
            keys.OnMessage(message);
            DispatchMessage(message);
            // Looked at after dispatching, which may have destroyed the window. In that case the
            // loop goes on, so that a quit message can still be picked up.
            if (message.code == WM_CLOSE && window) // it asks first, between two frames
                return std::nullopt;
        }
        SleepMilliseconds(5);
    }
    return std::nullopt;
}

} // namespace

std::optional<int> PlayVideo(const std::string& fileName, Window& window, IDirect3DDevice9& device,
                             N5InputSystem* input) {
    try {
        N5VideoPlayer player(fileName, window, VideoNews, 0);
        // Made after the player: if that one throws, the game's handler was never replaced.
        SkipKeys keys(input);
        player.SetOwnerWindow(device);
        // Set before Play, so that nothing is heard at the wrong loudness.
        player.SetVolume(window.IsActive() ? ReadVolume() : DSBVOLUME_MIN);
        player.Play();
        return WaitForEnd(player, keys, window);
    } catch (const N5hError& error) {
        Log("The video %s can't be played: %x", fileName.c_str(), unsigned(error.result));
        return std::nullopt;
    }
}
