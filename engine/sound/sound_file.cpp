/*
 * Chooses a reader for a sound file by the ending of its name, and strings several files into one
 * stream. Read draws on the current reader; when that one runs dry it is closed, the listeners are
 * asked for a name, and Open puts the next reader in its place. Only the list of listeners has a
 * lock, so Open, Read, Seek and Close must not overlap.
 */
#include "engine/sound/sound_file.h"
#include "engine/sound/ogg_file.h"
#include "engine/sound/wave_file.h"
#include "platform/log.h"

#include <algorithm>
#include <cctype>

std::unique_ptr<N5sMusicFile> MakeSoundFile(const std::string& fileName) {
    if (fileName.size() <= 4)
        return nullptr;
    std::string ending = fileName.substr(fileName.size() - 4);
    std::transform(ending.begin(), ending.end(), ending.begin(),
                   [](unsigned char c) { return std::tolower(c); });
    if (ending == ".wav")
        return std::make_unique<N5sWaveFile>();
    if (ending == ".ogg")
        return std::make_unique<N5sOggFile>();
    return nullptr;
}

std::unique_ptr<N5sMusicFile> OpenSoundFile(const std::string& fileName) {
    std::unique_ptr<N5sMusicFile> file = MakeSoundFile(fileName);
    if (file && SUCCEEDED(file->Open(fileName)))
        return file;
    Log("Sound \"%s\" can't be played", fileName.c_str());
    return nullptr;
}

void N5sMultiMusicFile::AddCallBack(CallBack* listener) {
    const std::lock_guard guard(listenersLock);
    listeners.push_back(listener);
}

HRESULT N5sMultiMusicFile::Open(const std::string& fileName) {
    std::unique_ptr<N5sMusicFile> file = OpenSoundFile(fileName);
    if (!file)
        return E_FAIL;
    // The device plays all of them at one rate.
    const WAVEFORMATEX& own = file->GetFormat();
    // size is 0 until samples have been taken in, so the first file sets the format and later ones
    // have to match it.
    if (size > 0 && (own.nChannels != format.nChannels || own.nSamplesPerSec != format.nSamplesPerSec ||
                     own.wBitsPerSample != format.wBitsPerSample)) {
        Log("Sound \"%s\" has another format than the first one of its list and is left out",
            fileName.c_str());
        return E_FAIL;
    }
    format = own;
    current = std::move(file);
    // Grows with each file, also with one that comes again: 1000 and 500 bytes make 1500.
    size += current->GetSize();
    return S_OK;
}

void N5sMultiMusicFile::Close() { current.reset(); }

// The first listener that returns true settles the name. The lock is held meanwhile, so
// GetNextFile must not call AddCallBack.
std::string N5sMultiMusicFile::NextFile() {
    const std::lock_guard guard(listenersLock);
    std::string name;
    for (CallBack* listener : listeners) {
        if (listener->GetNextFile(name))
            break;
    }
    return name;
}

HRESULT N5sMultiMusicFile::Read(BYTE* destination, DWORD wanted, DWORD& read) {
    read = 0;
    while (current) {
        DWORD got = 0;
        const HRESULT result = current->Read(destination + read, wanted - read, got);
        read += got;
        if (FAILED(result) || read == wanted)
            return result;
        // Has to be asked before Close, after which Tell gives 0 in any case. For a file without
        // samples tries starts at 16, so no name is asked for and the stream ends; otherwise up to
        // 16 names are tried until one opens.
        const bool gaveNothing = current->Tell() == 0;
        Close();
        // An empty file that follows itself would be asked for for ever, and so would one that can't be
        // played.
        constexpr int mostTries = 16;
        for (int tries = gaveNothing ? mostTries : 0; !current && tries < mostTries; ++tries) {
            const std::string next = NextFile();
            if (next.empty())
                break;
            Open(next);
        }
    }
    return S_OK;
}

HRESULT N5sMultiMusicFile::Seek(std::int64_t offset) { return current ? current->Seek(offset) : S_OK; }

std::int64_t N5sMultiMusicFile::Tell() const { return current ? current->Tell() : 0; }
