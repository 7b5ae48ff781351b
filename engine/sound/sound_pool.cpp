/*
 * Plays sounds that overlap themselves from sets of ready buffers, and shares those sets among
 * their users. Acquire returns a known set or builds one and counts its users; Release destroys
 * the set with the last of them. Within a set, Play takes an idle buffer or else the quietest. The
 * manager's lock guards its lists alone, not the buffers in a set.
 */
#include "engine/sound/sound_pool.h"

#include <algorithm>

SoundBuffersPoolObject::SoundBuffersPoolObject(const SoundPoolParameters& parameters) {
    for (int i = 0; i < parameters.count; ++i) {
        Element element;
        element.buffer = std::make_unique<N5sSoundBuffer>(SoundParameters{
            parameters.fileName, parameters.category, parameters.flags | SOUND_WHOLE | SOUND_POOLED});
        if (parameters.flags & SOUND_3D) {
            element.place.emplace(*element.buffer);
            element.place->SetMinDistance(50, N5sSound3D::AtOnce);
            element.place->SetMaxDistance(500, N5sSound3D::AtOnce);
        }
        elements.push_back(std::move(element));
    }
}

SoundBuffersPoolObject::Element* SoundBuffersPoolObject::FindIdle() {
    const auto idle = std::find_if(elements.begin(), elements.end(),
                                   [](const Element& e) { return !e.isHeld && !e.buffer->IsPlaying(); });
    // The pointer stays valid, since elements doesn't change after the constructor.
    return idle == elements.end() ? nullptr : &*idle;
}

void SoundBuffersPoolObject::Play(float volume, float pan) {
    const Element* free = FindIdle();
    if (!free)
        free =
            &*std::ranges::min_element(elements, {}, [](const Element& e) { return e.buffer->GetVolume(); });
    N5sSoundBuffer& sound = *free->buffer;
    // With two buffers playing at 0.3 and 0.5, a sound of 0.4 replaces the one of 0.3, while
    // another of 0.3 is dropped.
    if (sound.IsPlaying() && sound.GetVolume() >= volume)
        return;
    // Play changes nothing for a sound that plays, and Stop keeps the position, so it takes both
    // Stop and Rewind to begin anew.
    sound.Stop();
    sound.SetVolume(volume);
    sound.SetPan(pan);
    sound.VaryPitch();
    sound.Rewind();
    sound.Play();
}

SoundBuffersPoolObject* SoundBuffersPoolManager::Acquire(const SoundPoolParameters& parameters) {
    if (SoundBuffersPoolObject* known = Share(parameters))
        return known;
    auto made = std::make_unique<SoundBuffersPoolObject>(parameters); // reads a file: without the lock
    const std::lock_guard guard(lock);
    return lists[parameters.list]
        .emplace_back(parameters.fileName, parameters.flags, std::move(made), 1)
        .set.get();
}

SoundBuffersPoolObject* SoundBuffersPoolManager::Share(const SoundPoolParameters& parameters) {
    const std::lock_guard guard(lock);
    std::vector<Sound>& sounds = lists[parameters.list];
    const auto sound = std::ranges::find_if(sounds, [&](const Sound& s) {
        return s.fileName == parameters.fileName && s.flags == parameters.flags;
    });
    if (sound == sounds.end())
        return nullptr;
    // The set lives on the heap, so the pointer handed out holds even when the vector of entries
    // grows.
    ++sound->users;
    return sound->set.get();
}

void SoundBuffersPoolManager::Release(SoundBuffersPoolObject* set, int list) {
    // Declared before the guard and therefore destroyed after it, when the lock is free again.
    std::unique_ptr<SoundBuffersPoolObject> last; // goes without the lock
    const std::lock_guard guard(lock);
    std::vector<Sound>& sounds = lists[list];
    const auto sound =
        std::find_if(sounds.begin(), sounds.end(), [&](const Sound& s) { return s.set.get() == set; });
    if (sound == sounds.end() || --sound->users > 0)
        return;
    last = std::move(sound->set);
    sounds.erase(sound);
}
