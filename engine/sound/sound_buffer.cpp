/*
 * Plays a sound from a device buffer that is loaded whole, duplicated from a shared one, or
 * refilled as a stream. Streamed sounds and those with SOUND_EVENTS get a thread that waits for
 * the device's notices, refills the stream and calls the listeners under the system's
 * listenersLock. What a pause has put off is kept in waiting, which Start, Stop and Resume consult
 * before they touch the device. The 3D setters work on the same device buffer.
 */
#include "engine/sound/sound_buffer.h"
#include "engine/sound/samples.h"
#include "engine/sound/sound_stream.h"
#include "engine/sound/sound_system.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

namespace {

constexpr std::int64_t LargestWhole = 204800; // bytes; longer files are streamed

N5sSystem& RunningSystem() {
    if (!N5sSystem::Get())
        throw N5sException("a sound needs the sound system");
    return *N5sSystem::Get();
}

DWORD Capabilities(int flags) {
    DWORD capabilities = 0;
    if (flags & SOUND_3D)
        capabilities |= DSBCAPS_CTRL3D | DSBCAPS_MUTE3DATMAXDISTANCE;
    if (flags & SOUND_ECHO)
        capabilities |= DSBCAPS_CTRLFX;
    return capabilities;
}

} // namespace

// The device counts in hundredths of a decibel, from 0 down to -10000. The fourth root shapes the
// curve: 1 gives 0, 0.0625 has the root 0.5 and gives -5000, and 0 gives -10000.
LONG ToDeviceVolume(float volume) {
    return LONG(-10000 * (1 - std::pow(std::clamp(volume, 0.0f, 1.0f), 0.25f)));
}

// Shared by the sound and its thread, so that the events outlive a sound that is deleted on that
// thread. deleted has to stay set, because TellListeners and Run both test it.
struct N5sSoundBuffer::Notices {
    Event deleted{Event::Manual};
    Event stopped;
    Event quarterPlayed;
};

N5sSoundBuffer::N5sSoundBuffer(const SoundParameters& parameters)
    : system(RunningSystem())
    , category(parameters.category)
    , flags(parameters.flags) {
    Load(parameters.fileName);
    // SetEcho raises both delays to 1, so StopDevice has valid ones before the owner sets an echo.
    if (flags & SOUND_ECHO)
        SetEcho(0, 0, 0, 0);
    // A stream needs the thread even without listeners, since Refill is called there.
    if (stream || (flags & SOUND_EVENTS))
        StartThread();
    ApplyVolume();
    system.Add(*this);
}

N5sSoundBuffer::~N5sSoundBuffer() {
    // The thread must end before the members that it uses are destroyed.
    system.Remove(*this);
    if (notices)
        EndThread();
    // A place that somebody still holds keeps the device's buffer.
    device->SetNotificationPositions({});
    device->Stop();
}

void N5sSoundBuffer::Load(const std::string& fileName) {
    if (flags & SOUND_POOLED) {
        original = system.Share(fileName);
        format = original->format;
        size = original->size;
        device = system.device.DuplicateSoundBuffer(*original->buffer, Capabilities(flags));
        return;
    }
    std::unique_ptr<N5sMusicFile> file;
    if (flags & SOUND_PLAYLIST) {
        file = std::make_unique<N5sMultiMusicFile>();
        // A playlist that can't be opened becomes a null file, for which LoadWhole gets silence.
        if (FAILED(file->Open(fileName)))
            file.reset();
    } else {
        file = OpenSoundFile(fileName);
    }
    // SOUND_WHOLE lifts the limit on size, but SOUND_STREAMED and SOUND_PLAYLIST still lead to a
    // stream.
    const bool isLong = file && file->GetSize() > LargestWhole && !(flags & SOUND_WHOLE);
    if (file && (isLong || (flags & (SOUND_STREAMED | SOUND_PLAYLIST)))) {
        format = file->GetFormat();
        size = file->GetSize();
        stream = SoundStream::Open(system.device, std::move(file), Capabilities(flags));
    }
    if (stream)
        device = stream->Device();
    else
        LoadWhole(file.get());
}

void N5sSoundBuffer::LoadWhole(N5sMusicFile* file) {
    const SoundSamples samples = LoadSamples(system.device, file, Capabilities(flags));
    device = samples.buffer;
    format = samples.format;
    size = samples.size;
}

void N5sSoundBuffer::StartThread() {
    notices = std::make_shared<Notices>();
    std::vector<DSBPOSITIONNOTIFY> positions;
    if (stream)
        positions = stream->Quarters(notices->quarterPlayed);
    positions.push_back({DSBPN_OFFSETSTOP, &notices->stopped});
    device->SetNotificationPositions(std::move(positions));
    thread = std::thread([this, notices = notices] { Run(notices); });
}

// A listener may delete the sound on the sound's own thread, which can't wait for itself.
void N5sSoundBuffer::EndThread() {
    // Set first: it wakes Run from its wait, without which join would not return.
    notices->deleted.Set();
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach();
    else
        thread.join();
}

// The parameter hides the member of the same name, so the loop can still test deleted when the
// sound itself is gone. Event 0 needs no branch, as the loop's condition ends the thread.
void N5sSoundBuffer::Run(std::shared_ptr<Notices> notices) {
    Event* const events[] = {&notices->deleted, &notices->stopped, &notices->quarterPlayed};
    while (!notices->deleted.Wait(0)) {
        const int event = WaitForAny(events);
        if (event == 1)
            TellListeners(*notices);
        else if (event == 2)
            stream->Refill();
    }
}

// Once a listener has deleted the sound, nothing of it may be touched.
void N5sSoundBuffer::TellListeners(Notices& notices) {
    // This copy keeps the mutex alive until guard has released it, even if a listener destroys the
    // sound.
    const std::shared_ptr<std::recursive_mutex> lock = system.listenersLock;
    std::unique_lock guard(*lock, std::defer_lock);
    // Its holder may be a listener that deletes this very sound and waits for this thread.
    while (!guard.try_lock()) {
        if (notices.deleted.Wait(1))
            return;
    }
    // Walks a copy, because OnStop may add or remove listeners; the mutex is recursive, so it can
    // do so on this thread.
    for (Events* listener : std::vector<Events*>(listeners)) {
        if (std::find(listeners.begin(), listeners.end(), listener) == listeners.end())
            continue; // one before it removed it
        listener->OnStop(*this);
        if (notices.deleted.Wait(0))
            return;
    }
}

void N5sSoundBuffer::Play(bool loop) {
    if (!system.IsPaused() || (flags & SOUND_DURING_PAUSE))
        return Start(loop);
    if (waiting != Waiting::No || IsHeard())
        return; // it plays, as far as its owner knows
    waiting = Waiting::ToStart;
    loops = loop;
}

void N5sSoundBuffer::Start(bool loop) {
    // The wish is cleared even if the sound is already heard and nothing else happens.
    const bool goesOn = std::exchange(waiting, Waiting::No) == Waiting::ToGoOn;
    if (IsHeard())
        return;
    // A paused sound goes on the way it began: after Pause of a looping one, Play(false) still
    // loops.
    loops = goesOn ? loops : loop;
    loop = loops;
    if (stream)
        stream->SetLooping(loop);
    // A stream's buffer goes round on the device even for a sound that plays once; SetLooping
    // tells the stream which it is.
    device->Play(loop || stream ? DSBPLAY_LOOPING : 0);
}

void N5sSoundBuffer::Stop() {
    if (std::exchange(waiting, Waiting::No) == Waiting::ToGoOn) {
        // It has been silent for a while, but its listeners don't know yet that it stays so.
        if (notices)
            notices->stopped.Set();
    } else {
        StopDevice(true);
    }
}

void N5sSoundBuffer::StopDevice(bool told) {
    // After five echoes there is nothing left to hear.
    if (flags & SOUND_ECHO)
        device->StopSoftly(DWORD(5 * std::max(echo.fLeftDelay, echo.fRightDelay)), told);
    else
        device->Stop(told);
}

void N5sSoundBuffer::Pause() {
    if (!IsHeard())
        return;
    waiting = Waiting::ToGoOn;
    // Listeners aren't told, for a pause is no end. If Stop follows, it sets the stopped event
    // itself.
    StopDevice(false);
}

void N5sSoundBuffer::Resume() {
    if (waiting != Waiting::ToGoOn)
        return;
    if (system.IsPaused() && !(flags & SOUND_DURING_PAUSE))
        waiting = Waiting::ToStart; // with the others
    else
        Start(loops);
}

void N5sSoundBuffer::Rewind() { SetPosition(0); }

bool N5sSoundBuffer::IsPlaying() const { return device->GetStatus() & DSBSTATUS_PLAYING; }

// Unlike one that plays, but only lets its echo ring out.
bool N5sSoundBuffer::IsHeard() const {
    return (device->GetStatus() & (DSBSTATUS_PLAYING | DSBSTATUS_RINGINGOUT)) == DSBSTATUS_PLAYING;
}

void N5sSoundBuffer::SetVolume(float newVolume) {
    volume = newVolume;
    ApplyVolume();
}

void N5sSoundBuffer::ApplyVolume() {
    // The volumes are multiplied before the curve is applied: 0.5 * 0.5 = 0.25 gives about -2929.
    device->SetVolume(ToDeviceVolume(system.GetAudibleVolume(category, flags) * volume));
}

void N5sSoundBuffer::SetPan(float pan) {
    if (flags & SOUND_PAN)
        device->SetPan(system.Is3DEnabled() ? LONG(10000 * std::clamp(pan, -1.0f, 1.0f)) : 0);
}

void N5sSoundBuffer::VaryPitch() {
    static std::atomic<unsigned> count = 0;
    // Steps by the golden ratio: the first two calls give 0.618 and 0.236, so factors of about
    // 1.012 and 0.974. The remainder keeps the product small enough for a float's precision.
    const float part = std::fmod(0.618034f * float(++count % 1000), 1.0f); // neighbours are far apart
    device->SetFrequency(DWORD(float(format.nSamplesPerSec) * (0.95f + 0.1f * part)));
}

float N5sSoundBuffer::GetLength() const { return float(double(size) / format.nAvgBytesPerSec); }

float N5sSoundBuffer::GetPosition() const {
    const std::int64_t position = stream ? stream->GetPosition() : device->GetCurrentPosition();
    return float(double(position) / format.nAvgBytesPerSec);
}

void N5sSoundBuffer::SetPosition(float seconds) {
    // The last block is the furthest place: with 352800 bytes in blocks of 4, a time beyond the
    // end gives 352796.
    const double last = double(size - format.nBlockAlign);
    const auto position = std::int64_t(std::clamp(double(seconds) * format.nAvgBytesPerSec, 0.0, last));
    if (stream)
        stream->SetPosition(position);
    else
        device->SetCurrentPosition(DWORD(position));
}

void N5sSoundBuffer::SetEcho(float wetDryMix, float feedback, float leftDelay, float rightDelay,
                             bool swapSides) {
    if (!(flags & SOUND_ECHO))
        throw N5sException("an echo for a sound that was made without");
    echo = {wetDryMix, feedback, std::clamp(leftDelay, 1.0f, 2000.0f), std::clamp(rightDelay, 1.0f, 2000.0f),
            swapSides};
    device->SetEcho(echo);
}

void N5sSoundBuffer::AddListener(Events* listener) {
    if (!(flags & SOUND_EVENTS))
        throw N5sException("a listener for a sound that was made without events");
    // TellListeners holds this lock during OnStop, so a call from another thread waits until the
    // listeners are done.
    const std::lock_guard guard(*system.listenersLock);
    listeners.push_back(listener);
}

void N5sSoundBuffer::RemoveListener(Events* listener) {
    if (!(flags & SOUND_EVENTS))
        throw N5sException("a listener of a sound that was made without events");
    const std::lock_guard guard(*system.listenersLock);
    const auto found = std::find(listeners.begin(), listeners.end(), listener);
    // An unknown listener is ignored; one that was added twice stays once.
    if (found != listeners.end())
        listeners.erase(found);
}

N5sMultiMusicFile* N5sSoundBuffer::GetMusicFile() const {
    // Null for a sound loaded whole, and for a stream of a single file.
    return stream ? dynamic_cast<N5sMultiMusicFile*>(stream->GetFile()) : nullptr;
}

// Without SOUND_3D the buffer is null and the setters do nothing to the device.
N5sSound3D::N5sSound3D(const N5sSoundBuffer& sound)
    : buffer(sound.flags & SOUND_3D ? sound.device : nullptr) {}

void N5sSound3D::SetPosition(float x, float y, float z, int apply) {
    if (!RunningSystem().Is3DEnabled()) {
        // Keeps the distance but drops the direction: (3, 4, 0) becomes (0, 0, 5), straight ahead.
        z = std::hypot(x, y, z);
        x = y = 0;
    }
    if (buffer)
        buffer->SetPosition(x, y, z, apply & AtOnce ? DS3D_IMMEDIATE : DS3D_DEFERRED);
}

void N5sSound3D::SetVelocity(float x, float y, float z, int apply) {
    // Without movement there is no Doppler shift.
    if (!RunningSystem().Is3DEnabled())
        x = y = z = 0;
    if (buffer)
        buffer->SetVelocity(x, y, z, apply & AtOnce ? DS3D_IMMEDIATE : DS3D_DEFERRED);
}

void N5sSound3D::SetMinDistance(float distance, int apply) {
    // Deferred settings take effect together, when the device's listener commits them.
    if (buffer)
        buffer->SetMinDistance(distance, apply & AtOnce ? DS3D_IMMEDIATE : DS3D_DEFERRED);
}

void N5sSound3D::SetMaxDistance(float distance, int apply) {
    if (buffer)
        buffer->SetMaxDistance(distance, apply & AtOnce ? DS3D_IMMEDIATE : DS3D_DEFERRED);
}

// Both objects must come from new. On the sound's own thread the destructor detaches it, and
// TellListeners then returns without touching either.
void N5sDestroyBuffer::OnStop(N5sSoundBuffer& buffer) {
    delete &buffer;
    delete this;
}
