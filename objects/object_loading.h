#pragma once

#include "engine/core/text.h"
#include "platform/threads.h"

// Models and prototypes are read by one thread in the background, one object at a time, in the order in which
// they were asked for.
//
// Locks, in the order in which they may be taken: the global load lock; then the script machine's, the
// prototype list's or a cache's. A thread that waits for the loader lets the others into the script
// machine meanwhile.

// Held for the whole of an object's loading or instantiation, on whatever thread that runs.
RecursiveMutex& GlobalLoadLock();

// Wait until no static object is being loaded, or instantiated.
void WaitForObjectLoads();
void WaitForObjectInstantiations();

// While the fullscreen window is in the background. The loader finishes the object that it is at. Waiting for
// an object resumes it.
void SuspendObjectThreads(bool suspend);

// The path up to its last separator, or nothing.
N5String GetPathFolder(std::string_view path);

// Of the model that an ini file names as "Model", and that lies beside it. Empty without one, which the log
// tells.
N5String ReadModelPath(const N5String& iniFile, const char* section);
