#pragma once

#include <functional>

// Hears of each step of a game's start and how many seconds it took. For benchmarks; an empty one ends that.
using StartListener = std::function<void(const char* step, double seconds)>;
void SetStartListener(StartListener listener);
