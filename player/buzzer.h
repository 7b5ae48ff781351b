#pragma once

#include "engine/sound/sound_buffer.h"

#include <memory>

// A warning that sounds again and again. The shorter the pauses, the more urgent it is.
class Buzzer {
public:
    explicit Buzzer(const char* file)
        : file(file) {}

    void Load(); // nothing without a sound system
    void SetPause(float seconds);
    void Update(float time);

    static constexpr float Silent = -1, Endless = 0;
    static constexpr float Volume = 0.4f;

    bool IsHeard() const { return sound && sound->IsPlaying(); }
    float GetPlayedPart() const; // 0 to 1

private:
    const char* const file;
    std::unique_ptr<N5sSoundBuffer> sound;
    float pause = Silent;
    float silence = 0; // seconds left
    bool sounded = false;
};
