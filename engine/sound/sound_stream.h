#pragma once

#include "engine/sound/sound_file.h"

#include <memory>
#include <mutex>

// Keeps a looping ring of the device filled from a file that is too long for it.
class SoundStream {
public:
    // Null when the file's format can't be played.
    static std::unique_ptr<SoundStream> Open(IDirectSound8& device, std::unique_ptr<N5sMusicFile> file,
                                             DWORD capabilities);

    const std::shared_ptr<IDirectSoundBuffer8>& Device() const { return device; }
    N5sMusicFile* GetFile() const { return file.get(); }

    // Where to wake whoever calls Refill: at each quarter of the ring.
    std::vector<DSBPOSITIONNOTIFY> Quarters(Event& event) const;

    void SetLooping(bool newLooping); // before it plays

    // Replaces what was heard by what comes next. Stops and rewinds when all has been heard.
    void Refill();

    // In bytes from the file's start.
    std::int64_t GetPosition();
    void SetPosition(std::int64_t position);

private:
    SoundStream(std::unique_ptr<N5sMusicFile> file, std::shared_ptr<IDirectSoundBuffer8> device, DWORD size);
    void CountPlayed();
    void Fill(DWORD offset, DWORD size);
    void Begin(std::int64_t position);

    const std::unique_ptr<N5sMusicFile> file;
    const std::shared_ptr<IDirectSoundBuffer8> device;
    const DWORD size; // of the ring, as all positions in bytes

    std::mutex lock;
    std::vector<BYTE> scratch;
    DWORD writePosition = 0;
    DWORD lastCursor = 0;
    std::int64_t played = 0;
    bool fileEnded = false;
    std::atomic<bool> looping = false;
};
