#pragma once

#include <cstdint>
#include <string>

// Milliseconds on a clock that never goes back. It starts at one minute, so that a stamp of 0 always reads as
// long ago, and wraps after 49 days: compare differences only.
std::uint32_t TickCount();

// Seconds on the same clock, as fine as the machine counts them.
double ClockSeconds();

void SleepMilliseconds(std::uint32_t milliseconds);

// "Tue Dec 22 17:54:54 2026", without a line feed.
std::string LocalTimeText();
