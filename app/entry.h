#pragma once

#include <functional>
#include <string>

// The program from its first step to its last, on the main thread. Returns its exit code: 0 when it ended in
// order, 1 when it could not start and has said why.
//
// The command line knows "planet" (a planet without a game), "recordfilm" (films of the mission become
// pictures) and "load NAME" (starts that save at once).
//
// afterFrame is called between two frames, for whoever watches or plays the program from outside.
int RunProgram(const std::string& commandLine, const std::function<void()>& afterFrame = {});
