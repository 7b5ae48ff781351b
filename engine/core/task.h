#pragma once

#include "engine/core/weak.h"

#include <cstdint>
#include <string>

class N5aApplication;
struct N5mMatrix;

// A piece of work for every frame: an effect, a camera, an object, a room.
class N5aTask : public WeakTarget {
public:
    enum Flag : std::uint32_t {
        Updating = 1,        // Update is called in every tick
        Deleting = 2,        // the next tick removes and deletes the task, without another update
        ClearsFrameWord = 4, // frameWord is set to 0 after each tick's update
        Leaving = 8,         // the next tick removes the task and leaves it to whoever holds it
    };

    N5aTask(const char* name, std::uint32_t priority, std::uint32_t renderMask);
    virtual ~N5aTask();
    N5aTask(const N5aTask&) = delete;
    N5aTask& operator=(const N5aTask&) = delete;

    virtual void Update() {}
    // As handed to N5aApplication::RenderTasks.
    virtual void Render(const N5mMatrix& /*view*/, const N5mMatrix& /*projection*/, std::uint32_t /*pass*/) {}
    virtual void OnAdded() {}

    const std::string& Name() const { return name; }

    N5aApplication* manager = nullptr; // set when the task is added
    const std::uint32_t priority;      // higher ones come first, in updates and in drawing
    std::uint32_t flags = Updating;
    std::uint32_t renderMask; // drawn in the passes that share a bit with it
    std::uint32_t frameWord = 0;

private:
    std::string name;
};
