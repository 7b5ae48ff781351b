#pragma once

#include <memory>
#include <string>

class IDirect3DTexture9;
class ScreenEffect;

// The way between two star systems: the last picture of space whirls away in a flash, and a tunnel comes up
// behind it. The loading screen draws it from its own thread, under the game's loading lock.
class TubeEffect {
public:
    virtual ~TubeEffect() = default;

    virtual void Update() = 0; // before each picture: it has a clock of its own
    virtual void Draw() = 0;
    virtual void Reset() = 0;                            // the jump is over
    virtual IDirect3DTexture9* GetDistortion() = 0;      // a whirl, for the effect that bends the picture
    virtual double GetShortestJump() const { return 0; } // seconds that it should be seen
};

// From the section "HyperJump" of the settings. Without a screen effect there is no flash.
std::unique_ptr<TubeEffect> MakeTubeEffect(const std::string& settings,
                                           const std::unique_ptr<ScreenEffect>& screenEffect);
