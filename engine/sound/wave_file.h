#pragma once

#include "engine/sound/sound_file.h"

class N5sWaveFile final : public N5sMusicFile {
public:
    HRESULT Open(const std::string& fileName) override;
    void Close() override;
    HRESULT Read(BYTE* destination, DWORD size, DWORD& read) override;
    HRESULT Seek(std::int64_t offset) override;
    std::int64_t Tell() const override { return position; }
    std::int64_t GetSize() const override { return size; }
    const WAVEFORMATEX& GetFormat() const override { return format; }

private:
    File file;
    WAVEFORMATEX format;
    std::int64_t start = 0, size = 0, position = 0;
};
