#pragma once

#include "engine/render/animator.h"
#include "engine/render/scene.h"

#include <memory>
#include <vector>

class InteriorRoom;
class Storage;

// Animations that a script plays once: of the room's own model, or of a model that is there only as long as
// it moves. The end of each is the event "RoomAnimationFinished".
class RoomAnimations {
public:
    explicit RoomAnimations(InteriorRoom& room)
        : room(room) {}

    bool Play(const N5String& file, const N5String& model); // false when it can't be played
    void Update();
    void Write(Storage& storage) const; // for saved games, in which they begin again
    void Draw(DWORD flags, DrawExtra extra) const;

private:
    struct Playing {
        Playing(const N5String& file, const N5String& model)
            : file(file)
            , model(model) {}
        const N5String file, model;
        N5tScene scene; // of its own model
        N5skAnimator animator{"animation", 0};
    };

    InteriorRoom& room;
    std::vector<std::unique_ptr<Playing>> playing;
};
