#pragma once

#include "engine/core/arrays.h"

#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class N5sSoundBuffer;

// The music behind everything, in the menu too. Tracks belong to categories; whoever wants music names a
// category, gets one of its tracks by chance, and the tracks before fade away meanwhile.
//
// The tracks are listed in a section of the settings, numbered from 1: "Name1" the file, "Category1",
// "Intro1" a file that plays once before it, "PlayOnce1" 1 for a track that does not begin again.
class ScenarioMusic {
public:
    ScenarioMusic(std::string_view settings, std::string_view section, bool startMenuMusic);
    ~ScenarioMusic();
    ScenarioMusic(const ScenarioMusic&) = delete;
    ScenarioMusic& operator=(const ScenarioMusic&) = delete;

    void Update(float frameTime); // seconds, as all times here

    // Never the track that was started last. Without another one the music goes on as it is.
    void StartTrack(std::string_view category, float fadeTime);
    std::string_view GetCategory() const { return current ? std::string_view(current->category) : ""; }
    void StopAll();
    void FadeOutAll(float time);

    // All of the music together, from 0 to 1. A full swing takes the given time; 0 stops a fade on its way.
    void Fade(float time, float target);
    void SetVolume(float newVolume);
    float GetVolume() const { return volume; }

private:
    struct Track {
        std::string name, intro, category;
        bool repeat = true;
    };
    class NextTrack;
    struct Sound {
        std::unique_ptr<NextTrack> next; // after an intro; outlives the buffer, which asks it
        std::unique_ptr<N5sSoundBuffer> buffer;
        float level = 1;
        float fadeSpeed = 0; // per second
    };
    static Sound Open(const Track& track);
    void FadeOutFaster(float speed);

    std::vector<Track> tracks;
    const Track* current = nullptr;
    std::list<Sound> sounds; // the oldest first; none is moved over another, whose buffer would still ask

    float volume = 1;
    float level = 1, target = 1, speed = 0;
};
