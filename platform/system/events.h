#pragma once

#include <mutex>

union SDL_Event;

// Starts the screen at its first call. Without a reachable one the windows exist in memory only.
bool StartVideo();
bool HasScreen(); // after StartVideo
bool IsVideoThread();

// Takes all events from the system and hands each to the windows and to the input devices. Does nothing on
// threads other than the one that started the screen.
void PumpEvents();

void TakeEvents(); // from the system, without handing them on

// Windows change their size only under this lock: whoever makes something of that size, elsewhere, holds it.
std::mutex& WindowSizeLock();

void HandleWindowEvent(const SDL_Event& event);
void HandleInputEvent(const SDL_Event& event);
