#pragma once

#include "platform/files.h"
#include "platform/sound.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// Reads the samples of one sound file, from a position that each read moves on. One thread at a time.
class N5sMusicFile {
public:
    virtual ~N5sMusicFile() = default;

    virtual HRESULT Open(const std::string& fileName) = 0; // E_FAIL when it can't be played
    virtual void Close() = 0;

    // Fewer bytes than asked for come only at the end of the samples.
    virtual HRESULT Read(BYTE* destination, DWORD size, DWORD& read) = 0;
    virtual HRESULT Seek(std::int64_t offset) = 0; // bytes of samples, as all sizes and positions here
    HRESULT Rewind() { return Seek(0); }

    virtual std::int64_t Tell() const = 0;
    std::int64_t GetSize() const { return size; } // of several files: of all so far
    const WAVEFORMATEX& GetFormat() const { return format; }

protected:
    WAVEFORMATEX format;
    std::int64_t size = 0;
};

// A reader for the file, by the ending of its name; null for all but ".wav" and ".ogg".
std::unique_ptr<N5sMusicFile> MakeSoundFile(const std::string& fileName);

// The same, opened; null and a line in the log when it can't be played.
std::unique_ptr<N5sMusicFile> OpenSoundFile(const std::string& fileName);

// Several files as one stream: whenever one is through, the listeners are asked for the next.
class N5sMultiMusicFile final : public N5sMusicFile {
public:
    class CallBack {
    public:
        virtual ~CallBack() = default;
        // Writes the name of the next file, on the thread that reads. True ends the asking; without any name
        // the stream ends.
        virtual bool GetNextFile(std::string& fileName) = 0;
    };
    void AddCallBack(CallBack* listener);

    HRESULT Open(const std::string& fileName) override;
    void Close() override;
    HRESULT Read(BYTE* destination, DWORD size, DWORD& read) override;
    HRESULT Seek(std::int64_t offset) override; // within the file that is being read
    std::int64_t Tell() const override;

private:
    std::string NextFile();

    std::unique_ptr<N5sMusicFile> current;
    std::mutex listenersLock;
    std::vector<CallBack*> listeners;
};
