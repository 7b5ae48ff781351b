/*
 * Plays one track of a category after another and blends them. StartTrack opens a new sound and
 * turns the older ones towards silence; Update then moves the levels each frame and drops what has
 * ended. A sound's volume is its own level times the common one, so a blend of tracks and a fade
 * of all the music can run together.
 */
#include "mission/scenario_music.h"

#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/sound/sound_buffer.h"

#include <algorithm>

// Also of what is no number.
static float LimitLevel(float level) { return !(level < 1) ? 1 : !(level > 0) ? 0 : level; }

// Called on the thread that reads the music.
class ScenarioMusic::NextTrack : public N5sMultiMusicFile::CallBack {
public:
    explicit NextTrack(const std::string& name)
        : name(name) {}
    // Gives the same file at every call, so the track itself follows the intro however often the
    // list is asked.
    bool GetNextFile(std::string& fileName) override {
        fileName = name;
        return true;
    }

private:
    // A copy of its own that never changes, so the reading thread needs no lock for it.
    const std::string name;
};

// The list ends at the first number without a name: with Name1, Name2 and Name4, the fourth is not
// read. Pointers to tracks are kept later, so the vector must not grow after this.
ScenarioMusic::ScenarioMusic(std::string_view settings, std::string_view section, bool startMenuMusic) {
    Track track;
    for (int number = 1;; ++number) {
        const std::string digits = std::to_string(number);
        if (!IniGetString(track.name, settings, section, "Name" + digits) || track.name.empty())
            break;
        IniGetString(track.category, settings, section, "Category" + digits);
        IniGetString(track.intro, settings, section, "Intro" + digits);
        int once = 0;
        IniGetInt(once, settings, section, "PlayOnce" + digits);
        track.repeat = once == 0;
        tracks.push_back(track);
    }
    if (startMenuMusic)
        StartTrack("Menu", 1);
}

ScenarioMusic::~ScenarioMusic() = default;

ScenarioMusic::Sound ScenarioMusic::Open(const Track& track) {
    Sound sound;
    if (track.intro.empty()) {
        sound.buffer.reset(new N5sSoundBuffer({track.name, SOUND_MUSIC, SOUND_DURING_PAUSE}));
        return sound;
    }
    sound.next = std::make_unique<NextTrack>(track.name);
    sound.buffer.reset(
        new N5sSoundBuffer({track.intro, SOUND_MUSIC, SOUND_STREAMED | SOUND_PLAYLIST | SOUND_DURING_PAUSE}));
    if (N5sMultiMusicFile* list = sound.buffer->GetMusicFile())
        list->AddCallBack(sound.next.get());
    return sound;
}

void ScenarioMusic::StartTrack(std::string_view category, float fadeTime) {
    std::vector<const Track*> choice;
    for (const Track& track : tracks)
        if (track.category == category && &track != current)
            choice.push_back(&track);
    if (choice.empty())
        return;
    // The random number is made unsigned first, as a negative remainder would be no index.
    current = choice.size() == 1 ? choice[0] : choice[static_cast<unsigned>(RandomNumber()) % choice.size()];

    Sound sound = Open(*current);
    if (fadeTime == 0) {
        sounds.clear();
    } else {
        // A fade of 4 seconds gives 0.25 per second. The older sounds are turned down before the
        // new one joins the list, or it would be turned down too.
        sound.fadeSpeed = 1 / fadeTime;
        sound.level = 0;
        FadeOutFaster(1 / fadeTime);
    }
    // Set before playing, so that a track that fades in is not heard at full volume at first.
    sound.buffer->SetVolume(sound.level * level);
    sound.buffer->Play(current->repeat);
    sounds.push_back(std::move(sound));
}

void ScenarioMusic::Update(float frameTime) {
    // With nothing left to hear, the last track may be chosen again.
    if (sounds.empty())
        current = nullptr;

    level = LimitLevel(level + frameTime * speed);
    // A frame seldom meets the target exactly, so passing it counts, seen in the direction of the
    // fade.
    if ((speed > 0 && level >= target) || (speed < 0 && level <= target)) {
        level = target;
        speed = 0;
    }

    std::erase_if(sounds, [&](Sound& sound) {
        if (!sound.buffer->IsPlaying())
            return true;
        sound.level = std::min(sound.level + frameTime * sound.fadeSpeed, 1.f);
        // Silence alone is no reason to drop a sound: one that has just begun to fade in is at 0
        // too, but its speed is above 0.
        if (sound.level <= 0 && sound.fadeSpeed <= 0)
            return true;
        sound.level = std::max(sound.level, 0.f);
        sound.buffer->SetVolume(sound.level * level);
        return false;
    });
}

void ScenarioMusic::FadeOutFaster(float fadeSpeed) {
    // The faster fade wins: a sound at -0.5 per second stays so when -0.25 is asked for, while one
    // that is rising turns round.
    for (Sound& sound : sounds)
        sound.fadeSpeed = std::min(sound.fadeSpeed, -fadeSpeed);
}

void ScenarioMusic::FadeOutAll(float time) {
    // Stands in for 0, by which one cannot divide; the sounds then fall silent in the next frame
    // that takes any time.
    constexpr float atOnce = 0.000001f;
    FadeOutFaster(1 / (time == 0 ? atOnce : time));
}

void ScenarioMusic::StopAll() {
    sounds.clear();
    current = nullptr;
}

void ScenarioMusic::Fade(float time, float newTarget) {
    // The speed is that of a full swing: from 1 to 0.5 with a time of 2 it is -0.5 per second and
    // takes 1 second.
    speed = time == 0 ? 0 : (level > newTarget ? -1 : 1) / time;
    if (time != 0)
        target = LimitLevel(newTarget);
}

void ScenarioMusic::SetVolume(float newVolume) {
    // Takes effect at once. A fade on its way is not stopped and goes on from the new level.
    volume = level = LimitLevel(newVolume);
    for (Sound& sound : sounds)
        sound.buffer->SetVolume(volume * sound.level);
}
