/*
 * Streams a file through a ring that the device plays round and round. Refill adds what the cursor
 * has covered to played, then overwrites that part with the file's next samples. Begin starts
 * afresh from a given position and serves seeking, a change of looping and the end of the sound.
 * SetLooping, Refill, GetPosition and SetPosition take the lock; CountPlayed and Begin leave that
 * to their callers.
 */
#include "engine/sound/sound_stream.h"

#include <algorithm>

namespace {

constexpr DWORD LargestRing = 204800;

} // namespace

std::unique_ptr<SoundStream> SoundStream::Open(IDirectSound8& device, std::unique_ptr<N5sMusicFile> file,
                                               DWORD capabilities) {
    const WAVEFORMATEX format = file->GetFormat();
    DWORD size = DWORD(std::min<std::int64_t>(file->GetSize(), LargestRing));
    // Whole sample frames only: with 6 bytes a frame, 204800 becomes 204798.
    size -= size % format.nBlockAlign;
    std::shared_ptr<IDirectSoundBuffer8> ring;
    if (FAILED(device.CreateSoundBuffer({capabilities, size, format}, ring)))
        return nullptr;
    return std::unique_ptr<SoundStream>(new SoundStream(std::move(file), std::move(ring), size));
}

SoundStream::SoundStream(std::unique_ptr<N5sMusicFile> file, std::shared_ptr<IDirectSoundBuffer8> device,
                         DWORD size)
    : file(std::move(file))
    , device(std::move(device))
    , size(size) {
    Fill(0, size);
}

std::vector<DSBPOSITIONNOTIFY> SoundStream::Quarters(Event& event) const {
    std::vector<DSBPOSITIONNOTIFY> quarters;
    // The last byte of each quarter: 51199, 102399, 153599 and 204799 for a ring of 204800.
    for (DWORD k = 1; k <= 4; ++k)
        quarters.push_back({size * k / 4 - 1, &event});
    return quarters;
}

// Writes the file's next samples into the ring; behind the file's end come its first again, or silence.
void SoundStream::Fill(DWORD offset, DWORD count) {
    scratch.assign(count, file->GetFormat().wBitsPerSample == 8 ? 0x80 : 0);
    for (DWORD filled = 0; filled < count && !fileEnded;) {
        DWORD read = 0;
        const bool failed = FAILED(file->Read(&scratch[filled], count - filled, read));
        filled += read;
        if (filled == count)
            break;
        // When Tell is 0 the file gave nothing, and rewinding it would keep this loop going for
        // ever.
        const bool goesOn = looping && !failed && file->Tell() > 0 && SUCCEEDED(file->Rewind());
        fileEnded = !goesOn;
    }
    device->Write(offset, scratch);
}

// What the ring holds already was read for the other way to end. A list of files goes on by itself.
void SoundStream::SetLooping(bool newLooping) {
    const std::lock_guard guard(lock);
    if (looping.exchange(newLooping) == newLooping || dynamic_cast<N5sMultiMusicFile*>(file.get()))
        return;
    CountPlayed();
    Begin(played % std::max<std::int64_t>(file->GetSize(), 1));
}

void SoundStream::CountPlayed() {
    const DWORD cursor = device->GetCurrentPosition();
    // Adding size covers a cursor that has wrapped: from 200000 to 5000 in a ring of 204800 makes
    // 9800. A full round between two calls would go uncounted.
    played += (cursor + size - lastCursor) % size;
    lastCursor = cursor;
}

void SoundStream::Refill() {
    const std::lock_guard guard(lock);
    CountPlayed();
    if (fileEnded && played >= file->GetSize()) {
        if (!device->GetStatus()) // paused just now: rewound, it would be heard again
            return;
        device->Stop();
        Begin(0);
        return;
    }
    // If the cursor has wrapped, this call fills only up to the ring's end, and the next one goes
    // on from 0.
    const DWORD end = lastCursor < writePosition ? size : lastCursor;
    if (end == writePosition)
        return;
    Fill(writePosition, end - writePosition);
    writePosition = end % size;
}

void SoundStream::Begin(std::int64_t position) {
    file->Seek(position);
    fileEnded = false;
    writePosition = lastCursor = 0;
    played = position;
    Fill(0, size);
    device->SetCurrentPosition(0);
}

std::int64_t SoundStream::GetPosition() {
    const std::lock_guard guard(lock);
    CountPlayed();
    const std::int64_t whole = std::max<std::int64_t>(file->GetSize(), 1);
    // played grows on through repeats and through the silence behind the end, hence the remainder
    // or the limit.
    return looping ? played % whole : std::min(played, whole);
}

void SoundStream::SetPosition(std::int64_t position) {
    const std::lock_guard guard(lock);
    const std::int64_t align = file->GetFormat().nBlockAlign;
    Begin(std::clamp<std::int64_t>(position / align * align, 0, file->GetSize()));
}
