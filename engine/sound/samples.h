#pragma once

#include "engine/sound/sound_file.h"

// A whole file's samples in a buffer of the device.
struct SoundSamples {
    std::shared_ptr<IDirectSoundBuffer8> buffer;
    WAVEFORMATEX format;
    std::int64_t size = 0;
};

// Without a file, or when its format can't be played: a moment of silence.
SoundSamples LoadSamples(IDirectSound8& device, N5sMusicFile* file, DWORD capabilities);
