/*
 * Keeps the list of sounds and the settings they share. A new volume or switch is stored first and
 * then passed on by ApplyVolumes; GetAudibleVolume joins these settings into one factor for a
 * category and its flags. ForEach holds soundsLock while its action runs, so no sound leaves the
 * list meanwhile, and the action must not call Add or Remove on its own thread.
 */
#include "engine/sound/sound_system.h"
#include "engine/sound/samples.h"
#include "platform/clock.h"
#include "platform/log.h"

#include <algorithm>

namespace {

N5sSystem* runningSystem = nullptr;

} // namespace

N5sSystem::N5sSystem(IDirectSound8::Output output)
    : device(output) {
    // A constructor that throws is followed by no destructor, so the first system stays
    // registered.
    if (runningSystem)
        throw N5sException("there is a sound system already");
    runningSystem = this;
    for (std::atomic<float>& volume : categoryVolumes)
        volume = 1;
}

N5sSystem::~N5sSystem() {
    const auto count = [this] {
        const std::lock_guard guard(soundsLock);
        return sounds.size();
    };
    // Sounds that nobody keeps delete themselves when they are stopped, on their own threads.
    ForEach([](N5sSoundBuffer& sound) { sound.device->Stop(); });
    // Up to 1000 waits of a millisecond. count gives the lock back each time, so that Remove can
    // get in.
    for (int i = 0; i < 1000 && count() > 0; ++i)
        SleepMilliseconds(1);
    if (count() > 0)
        Log("%zu sounds were left behind", count());
    runningSystem = nullptr;
}

N5sSystem* N5sSystem::Get() { return runningSystem; }

void N5sSystem::Add(N5sSoundBuffer& sound) {
    const std::lock_guard guard(soundsLock);
    sounds.push_back(&sound);
}

void N5sSystem::Remove(N5sSoundBuffer& sound) {
    const std::lock_guard guard(soundsLock);
    std::erase(sounds, &sound);
}

void N5sSystem::ForEach(const std::function<void(N5sSoundBuffer&)>& action) {
    const std::lock_guard guard(soundsLock);
    for (N5sSoundBuffer* sound : sounds)
        action(*sound);
}

// Categories run from 0 to 31; for others, negative ones included, at throws std::out_of_range.
float N5sSystem::GetCategoryVolume(int category) const { return categoryVolumes.at(std::size_t(category)); }

void N5sSystem::SetCategoryVolume(int category, float volume) {
    categoryVolumes.at(std::size_t(category)) = volume;
    ApplyVolumes();
}

float N5sSystem::GetGlobalVolume() const { return globalVolume; }

void N5sSystem::SetGlobalVolume(float volume) {
    globalVolume = volume;
    ApplyVolumes();
}

void N5sSystem::SetSoundEnabled(bool newEnabled) {
    enabled = newEnabled;
    ApplyVolumes();
}

void N5sSystem::SetOutsideHeard(bool heard) {
    if (isOutsideHeard.exchange(heard) != heard)
        ApplyVolumes();
}

bool N5sSystem::IsPaused() const { return paused; }

void N5sSystem::SetPaused(bool newPaused) {
    // Pausing stops nothing that plays already. On resumption paused is false before the waiting
    // sounds start, each with the looping kept in it.
    paused = newPaused;
    if (newPaused)
        return;
    ForEach([](N5sSoundBuffer& sound) {
        if (sound.waiting == N5sSoundBuffer::Waiting::ToStart)
            sound.Start(sound.loops);
    });
}

void N5sSystem::PauseCategories(std::initializer_list<int> categories) {
    ForEach([categories](N5sSoundBuffer& sound) {
        if (std::ranges::count(categories, sound.category))
            sound.Pause();
    });
}

void N5sSystem::ResumeCategories(std::initializer_list<int> categories) {
    ForEach([categories](N5sSoundBuffer& sound) {
        if (std::ranges::count(categories, sound.category))
            sound.Resume();
    });
}

void N5sSystem::SetDopplerFactor(float factor) { device.SetDopplerFactor(factor); }

void N5sSystem::Update3DSounds() { device.CommitDeferredSettings(); }

void N5sSystem::StepBackForSpeech(float time) {
    bool isSpoken = false;
    ForEach([&](const N5sSoundBuffer& sound) {
        isSpoken = isSpoken || (sound.category == SOUND_SPEECH && sound.IsHeard());
    });
    // From 1 down to 0.65 takes about 0.23 seconds, the way back 0.875.
    constexpr float lowest = 0.65f, down = 1.5f, up = 0.4f; // a second
    const float before = background;
    background = isSpoken ? std::max(before - down * time, lowest) : std::min(before + up * time, 1.0f);
    // max and min land exactly on the limits, so once the level is steady the sounds are left
    // alone.
    if (background != before)
        ApplyVolumes();
}

void N5sSystem::ApplyVolumes() {
    ForEach([](N5sSoundBuffer& sound) { sound.ApplyVolume(); });
}

float N5sSystem::GetAudibleVolume(int category, int flags) const {
    if (!enabled || (!isOutsideHeard && (flags & (SOUND_3D | SOUND_PAN | SOUND_OUTSIDE))))
        return 0;
    const float left = background;
    // With left at 0.65, music and engines get 0.65, effects 0.825, and speech and the rest 1.
    const float part = category == SOUND_MUSIC || category == SOUND_ENGINES ? left
                       : category == SOUND_EFFECTS                          ? (1 + left) / 2
                                                                            : 1;
    return GetCategoryVolume(category) * globalVolume * part;
}

// The pool holds weak pointers, so it keeps no samples alive; an expired entry is filled anew on
// the next request. Loading happens under the lock: of two threads that want the same file, the
// second waits and gets the samples of the first.
std::shared_ptr<const SoundSamples> N5sSystem::Share(const std::string& fileName) {
    const std::lock_guard guard(poolLock);
    std::weak_ptr<const SoundSamples>& entry = pool[fileName];
    std::shared_ptr<const SoundSamples> samples = entry.lock();
    if (!samples) {
        samples = std::make_shared<const SoundSamples>(LoadSamples(device, OpenSoundFile(fileName).get(), 0));
        entry = samples;
    }
    return samples;
}
