#pragma once

#include "platform/types.h"
#include "platform/window.h"

#include <cstdint>
#include <memory>
#include <string>

class IDirect3DDevice9;

// A video that can't be played.
struct N5hError {
    HRESULT result;
};

constexpr LONG EC_COMPLETE = 1;

// Plays one video file with its sound. It draws by itself; the caller waits for messages meanwhile and leaves
// the device alone.
class N5VideoPlayer {
public:
    // Throws N5hError when nothing in the file can be played. Whenever there is an event to fetch, the window
    // gets the message, with the instance data as its second parameter.
    N5VideoPlayer(const std::string& fileName, Window& notifyWindow, std::uint32_t notifyMessage,
                  std::intptr_t instanceData);
    ~N5VideoPlayer();
    N5VideoPlayer(const N5VideoPlayer&) = delete;
    N5VideoPlayer& operator=(const N5VideoPlayer&) = delete;

    // Before Play: shows it in the device's window, as large as it fits.
    void SetOwnerWindow(IDirect3DDevice9& device);
    void SetVolume(LONG volume); // hundredths of a decibel, -10000..0
    void Play();

    // The next event, 0 when there is none. EC_COMPLETE comes once, after the last picture and sound.
    LONG GetEvent();

    void Release(); // ends it at once; the player is not used afterwards

private:
    struct Playback;
    std::unique_ptr<Playback> playback;
};
