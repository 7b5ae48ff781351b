/*
 * Starts the sound and keeps no pointer to it; without a sound system nothing is heard.
 */
#include "app/refusal.h"

#include "engine/sound/sound_buffer.h"
#include "engine/sound/sound_system.h"

void PlayRefusal() {
    if (!N5sSystem::Get())
        return;
    auto* sound = new N5sSoundBuffer({"Sound\\CannotSave.ogg", SOUND_EFFECTS, SOUND_EVENTS});
    sound->AddListener(new N5sDestroyBuffer);
    sound->Play();
}
