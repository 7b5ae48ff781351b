#pragma once

#include "engine/sound/sound_buffer.h"

#include <atomic>
#include <memory>
#include <string>
#include <string_view>

// A line that somebody speaks, from its beginning on. It is over at once without a sound system.
class Voice : N5sSoundBuffer::Events {
public:
    explicit Voice(const std::string& file);
    ~Voice() override;
    Voice(const Voice&) = delete;
    Voice& operator=(const Voice&) = delete;

    bool HasEnded() const { return ended; }
    float GetLength() const { return sound ? sound->GetLength() : 0; } // seconds

private:
    void OnStop(N5sSoundBuffer&) override { ended = true; }

    std::unique_ptr<N5sSoundBuffer> sound;
    std::atomic<bool> ended = false;
};

// The file itself, or one that stands for all that are missing, with a line in "sound.txt" that says which,
// in quotes when a room wants them.
std::string FindVoiceFile(std::string_view file, const char* quote = "");
