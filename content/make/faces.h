#pragma once

#include <cstdint>
#include <string_view>

// What makes a face somebody's own. Most are 0 in an ordinary one and go from -1 to 1.
struct Features {
    float age = 0.3f; // 0 to 1
    bool isMan = false;
    float weight = 0, hollow = 0, skull = 0, jaw = 0, chin = 0, cheekbones = 0, browRidge = 0;
    float noseLength = 0, noseWidth = 0, noseHump = 0, noseTip = 0;
    float eyes = 0, eyeTilt = 0, mouth = 0, lips = 0, ears = 0;
    float brows = 0, browHeight = 0, browArch = 0, browTilt = 0;
    float blush = 0, freckles = 0, stubble = 0, gray = 0, paintedLips = 0; // 0 to 1
};

struct HairStyle {
    enum Cut : std::uint8_t { Bald, Crop, Short, Curls, Bob, Long, Bun } cut = Short;
    float volume = 0.006f;          // metres over the skull
    float parting = 0;              // how far to his left, in metres
    float fringe = 0;               // how much of it falls on the forehead, 0 to 1
    float receding = 0;             // 0 to 1
    float length = 0.03f;           // metres
    float beard = 0, moustache = 0; // metres
    float peak = 0;                 // how far its line comes down at the parting, in metres
};

struct Face {
    const char* name = ""; // whose it is
    Features features;
    HairStyle hair;
};
Face FaceOf(std::string_view name); // an ordinary one when nobody has described it
