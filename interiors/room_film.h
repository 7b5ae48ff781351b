#pragma once

#include "engine/core/matrix.h"
#include "engine/core/text.h"
#include "engine/render/animator.h"
#include "engine/render/scene.h"
#include "engine/sound/sound_buffer.h"

#include <memory>
#include <vector>

class InteriorRoom;
class N5cHandle;
class Storage;

// A film that is played in a room: it moves the people and things, and perhaps the eye. It follows its sound,
// if it has one. At its end scripts hear "RoomFilmFinished", also of one that couldn't be played: nobody
// waits for it for ever.
class RoomFilm {
public:
    struct Reel {
        N5String animation;
        N5String cameraModel, cameraName; // empty: the eye stays where it is; the model's first camera
        N5String sound;
        N5String name; // for the event
        bool loops = false;
    };

    explicit RoomFilm(InteriorRoom& room)
        : room(room) {}

    void Play(const Reel& newReel);
    void Stop();                 // nobody hears of it
    void Finish();               // as if it had come to its end
    void SetTime(float seconds); // of one with a sound

    // Saved games keep one that loops, which begins again in them. In any other one nobody saves.
    void Write(Storage& storage) const;
    void GoOn(const N5cHandle& saved);

    bool IsPlaying() const { return animator != nullptr; }
    bool WillEnd() const { return IsPlaying() && !reel.loops; }
    bool PlacesPeople() const { return WillEnd(); }     // else they move where they stand
    const N5tView* GetCamera() const { return camera; } // null: the eye is the player's

    void Update(); // after the frame: restarts or ends it
    void Apply();  // before the picture

private:
    struct Text {
        double time; // seconds
        N5String id;
    };
    static std::vector<Text> ReadTexts(const N5String& film);

    InteriorRoom& room;
    Reel reel;
    std::unique_ptr<N5skAnimator> animator;
    N5tScene cameraScene;
    N5tView* camera = nullptr;
    std::unique_ptr<N5sSoundBuffer> sound;
    std::vector<Text> texts; // that haven't been shown yet
};
