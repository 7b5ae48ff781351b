#pragma once

#include "platform/graphics.h"

#include <memory>
#include <string>

// The bar of the loading screen. It knows how long a game takes to load from how long the program took to
// start.
class LoadingIndicator {
public:
    virtual ~LoadingIndicator() = default;

    virtual void StartTiming() = 0;
    virtual void StopTiming() = 0;

    virtual void Setup(IDirect3DTexture9* picture) = 0;
    virtual void NextStep() = 0;
    virtual void Draw() = 0; // within a scene
    virtual void Release() = 0;
};

// Null when there is none in this program.
std::unique_ptr<LoadingIndicator> MakeLoadingIndicator(const std::string& settingsPath);
