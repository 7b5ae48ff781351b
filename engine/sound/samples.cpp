/*
 * Decodes a sound file into memory, then copies it into a device buffer of just that size. When
 * there are no samples or the device refuses them, it asks for a short silent buffer instead, and
 * the format and size returned are those of the last request.
 */
#include "engine/sound/samples.h"

namespace {

// Reads to the end instead of trusting the size: a damaged file may claim any.
std::vector<BYTE> ReadAll(N5sMusicFile& file) {
    constexpr DWORD Step = 1 << 18;
    std::vector<BYTE> bytes;
    for (DWORD read = Step; read > 0;) {
        const std::size_t old = bytes.size();
        bytes.resize(old + Step);
        // A failed read drops its own step but keeps the ones before it.
        if (FAILED(file.Read(&bytes[old], Step, read)))
            read = 0;
        bytes.resize(old + read);
    }
    return bytes;
}

WAVEFORMATEX SilenceFormat() { return {WAVE_FORMAT_PCM, 1, 22050, 22050, 1, 8, 0}; }

} // namespace

SoundSamples LoadSamples(IDirectSound8& device, N5sMusicFile* file, DWORD capabilities) {
    const std::vector<BYTE> bytes = file ? ReadAll(*file) : std::vector<BYTE>();
    DSBUFFERDESC description{capabilities, DWORD(bytes.size()), file ? file->GetFormat() : SilenceFormat()};
    SoundSamples samples;
    if (bytes.empty() || FAILED(device.CreateSoundBuffer(description, samples.buffer))) {
        description.wfxFormat = SilenceFormat();
        // A tenth of a second: 22050 / 10 = 2205 bytes.
        description.dwBufferBytes = description.wfxFormat.nAvgBytesPerSec / 10;
        device.CreateSoundBuffer(description, samples.buffer);
    } else {
        samples.buffer->Write(0, bytes);
    }
    samples.format = description.wfxFormat;
    samples.size = description.dwBufferBytes;
    return samples;
}
