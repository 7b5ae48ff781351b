#pragma once

#include <optional>
#include <string>

class IDirect3DDevice9;
class N5InputSystem;
class Window;

// Shows a video in the window until it ends or the player presses Escape or Space. One that can't be played
// is passed over. Returns the exit code when the program was ended meanwhile.
//
// An input system that holds the keyboard must be given: what is pressed during the video stays there.
std::optional<int> PlayVideo(const std::string& fileName, Window& window, IDirect3DDevice9& device,
                             N5InputSystem* input = nullptr);
