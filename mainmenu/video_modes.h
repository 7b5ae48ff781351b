#pragma once

#include "platform/graphics.h"

#include <optional>
#include <string>
#include <vector>

class RunningGame;

struct VideoSizes {
    UINT width, height;
    std::vector<UINT> rates; // Hz
};

struct VideoEnumeration {
    UINT depth; // bits of a pixel
    std::vector<VideoSizes> sizes;
};

// What the screen offers the game, in the screen's own order: sizes of the shape 4:3.
std::vector<VideoEnumeration> EnumerateVideoModes(IDirect3D9& direct3d);

// The place in this list of the rate that comes nearest.
std::size_t FindNearestRate(const std::vector<UINT>& rates, UINT wanted);

struct VideoMode {
    UINT width, height, refreshRate, depth;
    bool fullscreen;
};
VideoMode GetVideoMode();

// The largest size of the game's shape within that which somebody has written into a file.
void CutToShape(int& width, int& height);

// Adds its size to those of its colours.
void OfferVideoMode(std::vector<VideoEnumeration>& modes, const VideoMode& mode);

// Lets the game bring the mode into force after the frame. False when it is in force already. A window has
// the desktop's refresh rate.
bool RequestVideoMode(RunningGame& game, const VideoMode& mode);

// What a profile asks for, as near as the screen comes to its refresh rate; without one the present rate
// stays. Nothing when it can't be.
std::optional<VideoMode> ReadVideoMode(const std::string& profile,
                                       const std::vector<VideoEnumeration>& modes);
void SaveVideoMode(const std::string& profile, const VideoMode& mode);
