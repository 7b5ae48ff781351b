#pragma once

union SDL_Event;

// Starts the screen at its first call. Without a reachable one the windows exist in memory only.
bool StartVideo();
bool HasScreen(); // after StartVideo
bool IsVideoThread();

// Takes all events from the system and hands each to the windows and to the input devices. Does nothing on
// threads other than the one that started the screen.
void PumpEvents();

void HandleWindowEvent(const SDL_Event& event);
void HandleInputEvent(const SDL_Event& event);
