/*
 * Declares a music file that plays from one wave file, with positions in bytes from the start of
 * its sound data.
 */
#pragma once

#include "engine/sound/sound_file.h"

class N5sWaveFile final : public N5sMusicFile {
public:
    HRESULT Open(const std::string& fileName) override;
    void Close() override;
    HRESULT Read(BYTE* destination, DWORD size, DWORD& read) override;
    HRESULT Seek(std::int64_t offset) override;
    std::int64_t Tell() const override { return position; }

private:
    File file;
    std::int64_t start = 0, position = 0;
};
