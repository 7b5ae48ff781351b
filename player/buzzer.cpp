/*
 * Plays a warning sound over and over. SetPause sets the gap or stops it, and Update, given the
 * time passed, starts the sound again once it has ended and the gap has run out.
 */
#include "player/buzzer.h"

#include "engine/sound/sound_system.h"

#include <utility>

void Buzzer::Load() {
    if (!N5sSystem::Get())
        return;
    sound =
        std::make_unique<N5sSoundBuffer>(SoundParameters{file, SOUND_EFFECTS, SOUND_WHOLE | SOUND_OUTSIDE});
    sound->SetVolume(Volume);
}

void Buzzer::SetPause(float seconds) {
    const float before = std::exchange(pause, seconds);
    if (before < 0)
        silence = 0; // it begins at once
    if (before == Endless && pause != Endless && IsHeard())
        sound->Stop(); // it would never end by itself
}

float Buzzer::GetPlayedPart() const {
    const float length = sound ? sound->GetLength() : 0;
    return length > 0 ? sound->GetPosition() / length : 0;
}

void Buzzer::Update(float time) {
    if (!sound)
        return;
    if (pause < 0) {
        sounded = false;
        if (IsHeard())
            sound->Stop();
        return;
    }
    if (IsHeard())
        return;
    // The gap counts from the first update that finds the sound ended, and that update's time is
    // already taken off it.
    if (std::exchange(sounded, false))
        silence = pause;
    silence -= time;
    if (silence > 0)
        return;
    sound->Rewind();
    sound->Play(pause == Endless);
    sounded = true;
}
