/*
 * Turns calls on buffers and on the sound object into changes of mixer voices; a listed voice
 * changes under the mixer's lock, so the rendering thread meets it between two blocks. A buffer
 * holds one voice, which keeps cursor, volume, place and echo, while the samples may be shared
 * with duplicates. The sound object first learns the output's rate, then makes the mixer for that
 * rate, and last lets the output pull frames from it.
 */
#include "platform/sound.h"
#include "platform/sound/mixer.h"
#include "platform/sound/output.h"

#include <algorithm>
#include <cmath>

using mixer::Mixer;
using mixer::Place;
using mixer::Samples;
using mixer::Voice;

namespace {

constexpr DWORD WantedRate = 44100;

} // namespace

// Decode steps by nBlockAlign but finds the second channel by the sample width, so the two must
// agree: 2 channels of 16 bits need 4. nAvgBytesPerSec and cbSize are not looked at.
bool IsPlayable(const WAVEFORMATEX& format) {
    return format.wFormatTag == WAVE_FORMAT_PCM &&
           (format.wBitsPerSample == 8 || format.wBitsPerSample == 16) && format.nChannels > 0 &&
           format.nBlockAlign == format.nChannels * format.wBitsPerSample / 8 &&
           format.nSamplesPerSec >= 100 && format.nSamplesPerSec <= 200000;
}

IDirectSoundBuffer8::IDirectSoundBuffer8(std::shared_ptr<Mixer> mixer, std::shared_ptr<Voice> newVoice)
    : mixer(std::move(mixer))
    , voice(std::move(newVoice)) {
    // The parameter hides the member and has been moved from, hence this->.
    const std::lock_guard guard(this->mixer->lock);
    this->mixer->voices.push_back(voice);
}

IDirectSoundBuffer8::~IDirectSoundBuffer8() {
    const std::lock_guard guard(mixer->lock);
    voice->Stop(false);
    // A voice cut off in mid-sound stays listed for one more block, in which it fades;
    // Mixer::Render then drops it.
    if (voice->cut)
        voice->abandoned = true;
    else
        std::erase(mixer->voices, voice);
}

void IDirectSoundBuffer8::Play(DWORD flags) {
    const std::lock_guard guard(mixer->lock);
    voice->Start(flags & DSBPLAY_LOOPING);
}

void IDirectSoundBuffer8::Stop(bool told) {
    const std::lock_guard guard(mixer->lock);
    voice->Stop(told);
}

void IDirectSoundBuffer8::StopSoftly(DWORD milliseconds, bool told) {
    const std::lock_guard guard(mixer->lock);
    if (!voice->playing || voice->lastsFor > 0)
        return;
    // Comes before lastsFor is set, because CutOff does nothing during a soft stop.
    voice->CutOff();
    // In frames of the mix: 500 ms at 44100 Hz are 22050. At least 1, since 0 means no soft stop;
    // in 64 bits, since the product can outgrow 32.
    voice->lastsFor = std::max<std::uint64_t>(1, std::uint64_t(milliseconds) * mixer->rate / 1000);
    voice->stopIsTold = told;
}

DWORD IDirectSoundBuffer8::GetStatus() const {
    const std::lock_guard guard(mixer->lock);
    if (!voice->playing)
        return 0;
    return DSBSTATUS_PLAYING | (voice->looping ? DSBSTATUS_LOOPING : 0) |
           (voice->lastsFor > 0 ? DSBSTATUS_RINGINGOUT : 0);
}

DWORD IDirectSoundBuffer8::GetCurrentPosition() const {
    const std::lock_guard guard(mixer->lock);
    return DWORD((voice->position >> 32) * voice->samples->format.nBlockAlign);
}

void IDirectSoundBuffer8::SetCurrentPosition(DWORD offset) {
    const std::lock_guard guard(mixer->lock);
    const Samples& samples = *voice->samples;
    // Rounds down to a whole frame and wraps: with 1000 frames of 4 bytes, offset 4006 is frame
    // 1001 and so becomes 1. Frames() is not 0, because CreateSoundBuffer insists on one frame.
    voice->position = std::uint64_t(offset / samples.format.nBlockAlign % samples.Frames()) << 32;
}

HRESULT IDirectSoundBuffer8::Write(DWORD offset, std::span<const BYTE> samples) {
    const std::lock_guard guard(mixer->lock);
    const std::size_t size = voice->samples->bytes.size();
    // Voice::Write goes round the end once at most, so it may not get more than one ring of bytes.
    if (offset >= size || samples.size() > size)
        return E_INVALIDARG;
    voice->Write(offset, samples);
    return S_OK;
}

void IDirectSoundBuffer8::SetVolume(LONG volume) {
    const std::lock_guard guard(mixer->lock);
    voice->volume = std::clamp(volume, DSBVOLUME_MIN, DSBVOLUME_MAX);
}

void IDirectSoundBuffer8::SetPan(LONG pan) {
    const std::lock_guard guard(mixer->lock);
    voice->pan = std::clamp<LONG>(pan, -10000, 10000);
}

void IDirectSoundBuffer8::SetFrequency(DWORD hertz) {
    const std::lock_guard guard(mixer->lock);
    voice->frequency = std::min<DWORD>(hertz, 200000);
}

void IDirectSoundBuffer8::SetNotificationPositions(std::vector<DSBPOSITIONNOTIFY> positions) {
    const std::lock_guard guard(mixer->lock);
    voice->notifications = std::move(positions);
}

HRESULT IDirectSoundBuffer8::SetEcho(const DSFXEcho& echo) {
    const std::lock_guard guard(mixer->lock);
    if (!voice->echo)
        return E_FAIL;
    voice->echo->Set(echo);
    return S_OK;
}

void IDirectSoundBuffer8::ChangePlace(DWORD apply, const std::function<void(Place&)>& change) {
    const std::lock_guard guard(mixer->lock);
    // Immediate changes go here too, or the next commit would undo them. A deferred change to a
    // voice not yet heard holds that voice back: Mix passes over it until the commit.
    change(voice->nextPlace);
    if (apply == DS3D_IMMEDIATE)
        change(voice->place);
    else if (!voice->playing || voice->justStarted)
        voice->waitsForPlace = true;
}

void IDirectSoundBuffer8::SetPosition(float x, float y, float z, DWORD apply) {
    if (std::isfinite(x) && std::isfinite(y) && std::isfinite(z))
        ChangePlace(apply, [=](Place& place) { place.position = {x, y, z}; });
}

void IDirectSoundBuffer8::SetVelocity(float x, float y, float z, DWORD apply) {
    // A NaN would get through the clamp in Voice::Step and then be turned into an integer.
    if (std::isfinite(x) && std::isfinite(y) && std::isfinite(z))
        ChangePlace(apply, [=](Place& place) { place.velocity = {x, y, z}; });
}

void IDirectSoundBuffer8::SetMinDistance(float distance, DWORD apply) {
    if (distance > 0)
        ChangePlace(apply, [=](Place& place) { place.minDistance = distance; });
}

void IDirectSoundBuffer8::SetMaxDistance(float distance, DWORD apply) {
    // WantedGains may divide by this distance, so 0 is refused; NaN fails the comparison too.
    if (distance > 0)
        ChangePlace(apply, [=](Place& place) { place.maxDistance = distance; });
}

IDirectSound8::IDirectSound8(Output output, DWORD pulledRate) {
    if (output == Speakers)
        speakers = std::make_unique<AudioOutput>(WantedRate);
    // The device may run at another rate than the wanted one, and the mixer's rate cannot change
    // later.
    mixer = std::make_shared<Mixer>(speakers ? speakers->Rate() : pulledRate);
    // Last, because the output's thread uses the mixer from here on.
    if (speakers)
        speakers->Start([this](std::span<float> samples) { mixer->Render(samples); });
}

// Members die in reverse order: first the speakers, which ends the calls into the mixer, then this
// hold on the mixer.
IDirectSound8::~IDirectSound8() = default;

std::shared_ptr<IDirectSoundBuffer8> IDirectSound8::MakeBuffer(std::shared_ptr<Samples> samples,
                                                               DWORD capabilities) {
    auto voice = std::make_shared<Voice>();
    voice->samples = std::move(samples);
    voice->capabilities = capabilities;
    // Echo delays are counted in frames of the mix, hence the mixer's rate and not that of the
    // samples.
    if (capabilities & DSBCAPS_CTRLFX)
        voice->echo = std::make_unique<mixer::Echo>(mixer->rate);
    // The constructor takes the lock and lists the voice, so the voice must be complete by now and
    // the lock not held here.
    return std::make_shared<IDirectSoundBuffer8>(mixer, std::move(voice));
}

HRESULT IDirectSound8::CreateSoundBuffer(const DSBUFFERDESC& description,
                                         std::shared_ptr<IDirectSoundBuffer8>& buffer) {
    buffer = nullptr;
    if (!IsPlayable(description.wfxFormat) || description.dwBufferBytes < description.wfxFormat.nBlockAlign)
        return E_INVALIDARG;
    const WAVEFORMATEX& format = description.wfxFormat;
    auto samples = std::make_shared<Samples>();
    samples->format = format;
    // Drops a broken last frame: 1003 bytes at 4 a frame become 1000. Silence is 0x80 in unsigned
    // 8-bit samples and 0 in 16-bit ones.
    samples->bytes.resize(description.dwBufferBytes / format.nBlockAlign * format.nBlockAlign,
                          format.wBitsPerSample == 8 ? 0x80 : 0);
    buffer = MakeBuffer(std::move(samples), description.dwFlags);
    return S_OK;
}

std::shared_ptr<IDirectSoundBuffer8> IDirectSound8::DuplicateSoundBuffer(const IDirectSoundBuffer8& original,
                                                                         DWORD capabilities) {
    // Both voices point to the same Samples, so a Write through either buffer changes what both
    // play. Volume, place and the rest begin at their defaults.
    return MakeBuffer(original.voice->samples, capabilities);
}

void IDirectSound8::SetDopplerFactor(float factor) {
    const std::lock_guard guard(mixer->lock);
    mixer->dopplerFactor = std::clamp(factor, 0.0f, 10.0f);
}

void IDirectSound8::CommitDeferredSettings() {
    const std::lock_guard guard(mixer->lock);
    // One lock spans the whole loop, so all voices move in the same block of the mix.
    for (const std::shared_ptr<Voice>& voice : mixer->voices) {
        voice->place = voice->nextPlace;
        voice->waitsForPlace = false;
    }
}

void IDirectSound8::Render(std::span<float> samples) { mixer->Render(samples); }
