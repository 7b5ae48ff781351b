#pragma once

#include "platform/types.h"

#include <optional>
#include <string>
#include <vector>

class GameApp;

struct VideoSizes {
    UINT width, height;
    std::vector<UINT> rates; // Hz
};

struct VideoEnumeration {
    UINT depth; // bits of a pixel
    std::vector<VideoSizes> sizes;
};

// What the screen offers the game, in the screen's own order: sizes of the shape 4:3.
std::vector<VideoEnumeration> EnumerateVideoModes();

struct VideoMode {
    UINT width, height, refreshRate, depth;
    bool fullscreen;
};
VideoMode GetVideoMode();

// Lets the game bring the mode into force after the frame. False when it is in force already. In a window the
// desktop's depth and refresh rate stay.
bool RequestVideoMode(GameApp& game, const VideoMode& mode);

// What a profile asks for, with the nearest refresh rate that the screen has. Nothing when it can't be.
std::optional<VideoMode> ReadVideoMode(const std::string& profile,
                                       const std::vector<VideoEnumeration>& modes);
void SaveVideoMode(const std::string& profile, const VideoMode& mode);
