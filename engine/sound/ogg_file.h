/*
 * Keeps a File together with the decoder that reads from it; positions count decoded bytes, not
 * bytes of the file.
 */
#pragma once

#include "engine/sound/sound_file.h"

#include <vorbis/vorbisfile.h>

// Ogg Vorbis, read as samples of 16 bits.
class N5sOggFile final : public N5sMusicFile {
public:
    N5sOggFile() = default;
    ~N5sOggFile() override { Close(); }

    HRESULT Open(const std::string& fileName) override;
    void Close() override;
    HRESULT Read(BYTE* destination, DWORD size, DWORD& read) override;
    HRESULT Seek(std::int64_t offset) override;
    std::int64_t Tell() const override { return position; }

private:
    bool IsFormatTheSame();

    File file;
    OggVorbis_File decoder{};
    // Set while decoder holds something that ov_clear has to free.
    bool isOpen = false;
    std::int64_t position = 0;
};
