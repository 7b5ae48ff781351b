/*
 * Constructing a task stores its name, priority and mask; manager stays null.
 */
#include "engine/core/task.h"

N5aTask::N5aTask(const char* name, std::uint32_t priority, std::uint32_t renderMask)
    : priority(priority)
    , renderMask(renderMask)
    , name(name) {}

N5aTask::~N5aTask() = default;
