#pragma once

#include "effects/flares.h"

#include <memory>
#include <string>

// What stands in the sky behind everything else. It turns with the camera and never comes nearer.

class DeepSpace {
public:
    virtual ~DeepSpace() = default;

    virtual void LoadTextures() = 0; // until then Render draws nothing
    virtual void ReleaseTextures() = 0;
    virtual void Render(const N5mMatrix& view, const N5mMatrix& projection, float brightness) = 0;
};

// A star system names its file. Those that name none have the default.
constexpr char DefaultDeepSpace[] = "Resources\\DeepSpace\\default.ini";
std::unique_ptr<DeepSpace> MakeDeepSpace(const std::string& path = DefaultDeepSpace,
                                         const char* section = "DEEPSPACE");

constexpr char DefaultSun[] = "Resources\\SunFlares\\default.ini";
std::unique_ptr<Sun> MakeSun(const std::string& path = DefaultSun);

// From two sections of the settings.
std::unique_ptr<FlareManager> MakeFlareManager(const std::string& settingsPath, const char* effects,
                                               const char* stars);
