/*
 * Decodes Ogg Vorbis through vorbisfile, which gets its bytes from a File by way of callbacks.
 * Open sets up the decoder and derives the PCM format and the size in bytes. Read and Seek fail
 * until it has succeeded, and both keep position in decoded bytes.
 */
#include "engine/sound/ogg_file.h"

#include <algorithm>

namespace {

std::size_t ReadFile(void* target, std::size_t size, std::size_t count, void* file) {
    // Counts whole items, as fread does; the test for 0 keeps the division defined.
    return size ? static_cast<File*>(file)->Read(target, size * count) / size : 0;
}

int SeekFile(void* file, ogg_int64_t offset, int origin) {
    return static_cast<File*>(file)->Seek(offset, origin) ? 0 : -1;
}

long TellFile(void* file) { return long(static_cast<File*>(file)->Tell()); }

// Without a close callback ov_clear leaves the File alone. Close replaces it afterwards, when the
// decoder no longer reads from it.
constexpr ov_callbacks FileCallbacks{ReadFile, SeekFile, nullptr, TellFile};

} // namespace

HRESULT N5sOggFile::Open(const std::string& fileName) {
    Close();
    file = File(fileName, "rb");
    if (!file || ov_open_callbacks(&file, &decoder, nullptr, 0, FileCallbacks) != 0) {
        // A failed open has already cleaned up the decoder, so isOpen stays false and ov_clear
        // isn't called.
        file = File();
        return E_FAIL;
    }
    isOpen = true;
    const vorbis_info& info = *ov_info(&decoder, -1);
    const ogg_int64_t samples = ov_pcm_total(&decoder, -1);
    if (info.channels < 1 || info.rate < 1 || samples < 0) {
        Close();
        return E_FAIL;
    }
    format.nChannels = WORD(info.channels);
    format.nSamplesPerSec = DWORD(info.rate);
    format.wBitsPerSample = 16;
    format.nBlockAlign = WORD(info.channels * 2);
    format.nAvgBytesPerSec = format.nSamplesPerSec * format.nBlockAlign;
    size = samples * format.nBlockAlign;
    return S_OK;
}

void N5sOggFile::Close() {
    if (isOpen)
        ov_clear(&decoder);
    isOpen = false;
    file = File();
    size = position = 0;
}

// A file may be a chain of several; one that sounds different ends the samples.
bool N5sOggFile::IsFormatTheSame() {
    const vorbis_info* info = ov_info(&decoder, -1);
    return info && info->channels == format.nChannels && DWORD(info->rate) == format.nSamplesPerSec;
}

HRESULT N5sOggFile::Read(BYTE* destination, DWORD wanted, DWORD& read) {
    read = 0;
    if (!isOpen)
        return E_FAIL;
    wanted -= wanted % format.nBlockAlign;
    while (read < wanted) {
        constexpr int LittleEndian = 0, TwoBytes = 2, Signed = 1;
        int part = 0;
        const long got = ov_read(&decoder, reinterpret_cast<char*>(destination + read), int(wanted - read),
                                 LittleEndian, TwoBytes, Signed, &part);
        if (got == OV_HOLE)
            continue; // a damaged page; the next may be good
        if (got < 0)
            return E_FAIL;
        // A block in another format has been written to destination but isn't counted: the caller
        // gets S_OK and fewer bytes.
        if (got == 0 || !IsFormatTheSame())
            break;
        read += DWORD(got);
        position += got;
    }
    return S_OK;
}

HRESULT N5sOggFile::Seek(std::int64_t offset) {
    if (!isOpen)
        return E_FAIL;
    // Rounds down to a whole block: with blocks of 4 bytes, offset 1003 gives sample 250 and
    // position 1000.
    const std::int64_t sample = std::clamp<std::int64_t>(offset, 0, size) / format.nBlockAlign;
    if (ov_pcm_seek(&decoder, sample) != 0)
        return E_FAIL;
    position = sample * format.nBlockAlign;
    return S_OK;
}
