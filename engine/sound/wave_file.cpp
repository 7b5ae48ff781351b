/*
 * Streams the sound data of a wave file: Open takes the format and the place of the data chunk
 * from the first 4096 bytes, then Read and Seek work with offsets that count from the first byte
 * of sound.
 */
#include "engine/sound/wave_file.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>

namespace {

constexpr std::size_t FormatPlace = 20, FormatSize = 16;
constexpr std::size_t LongestHead = 4096;

} // namespace

HRESULT N5sWaveFile::Open(const std::string& fileName) {
    Close();
    file = File(fileName, "rb");
    std::array<char, LongestHead> bytes{};
    const std::string_view head(bytes.data(), file ? file.Read(bytes.data(), bytes.size()) : 0);
    const std::size_t data = head.find("data");
    if (data == head.npos || data + 8 > head.size() || data < FormatPlace) {
        Close();
        return E_FAIL;
    }
    std::memcpy(static_cast<void*>(&format), &bytes[FormatPlace], FormatSize);
    if (!IsPlayable(format)) {
        Close();
        return E_FAIL;
    }
    format.nAvgBytesPerSec = format.nSamplesPerSec * format.nBlockAlign;

    DWORD said;
    std::memcpy(&said, &bytes[data + 4], sizeof said);
    start = std::int64_t(data) + 8;
    // The header may promise more than the file holds, so the smaller size counts.
    size = std::min<std::int64_t>(said, file.Size() - start);
    // Only whole blocks are kept: with blocks of 4 bytes, 1003 bytes become 1000.
    size -= size % format.nBlockAlign;
    return Seek(0);
}

void N5sWaveFile::Close() {
    file = File();
    size = position = 0;
}

HRESULT N5sWaveFile::Read(BYTE* destination, DWORD wanted, DWORD& read) {
    // With 100 bytes left, a request for 4096 reads 100; at the end it reads 0 and still returns
    // S_OK.
    const std::size_t count = std::size_t(std::min<std::int64_t>(wanted, size - position));
    read = DWORD(count > 0 ? file.Read(destination, count) : 0);
    position += read;
    return read == count ? S_OK : E_FAIL;
}

HRESULT N5sWaveFile::Seek(std::int64_t offset) {
    position = std::clamp<std::int64_t>(offset, 0, size);
    return file && file.Seek(start + position) ? S_OK : E_FAIL;
}
