/*
 * Plays a speech file and notes when it stops, and picks a default for a file that is missing.
 */
#include "people/voice.h"

#include "engine/core/file_trouble.h"
#include "engine/sound/sound_system.h"
#include "platform/files.h"

Voice::Voice(const std::string& file) {
    if (!N5sSystem::Get()) {
        ended = true;
        return;
    }
    sound = std::make_unique<N5sSoundBuffer>(SoundParameters{file, SOUND_SPEECH, SOUND_EVENTS});
    // Listening begins before playing, so that even an early stop sets ended.
    sound->AddListener(this);
    sound->Play();
}

Voice::~Voice() {
    // The buffer must not keep a pointer to a Voice that is gone.
    if (sound)
        sound->RemoveListener(this);
}

std::string FindVoiceFile(std::string_view file, const char* quote) {
    if (FileExists(file))
        return std::string(file);
    NoteMissingFile(file);
    AppendToFile("sound.txt", std::string("File Not Found: ") + quote + std::string(file) + quote + "\n");
    return "Sound\\Mission01\\default.wav";
}
