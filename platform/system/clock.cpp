/*
 * Tells the time since shortly before the first question from a steady clock that no change of the
 * system's date disturbs, and gives the local date and time as text.
 */
#include "platform/clock.h"

#include <chrono>
#include <ctime>
#include <thread>

using namespace std::chrono;

static steady_clock::duration SinceStart() {
    // A minute back, so the first reading is about 60000 ms, not zero.
    static const steady_clock::time_point start = steady_clock::now() - minutes(1);
    return steady_clock::now() - start;
}

std::uint32_t TickCount() {
    // Starts again at 0 after 2^32 ms, about 49.7 days.
    return static_cast<std::uint32_t>(duration_cast<milliseconds>(SinceStart()).count());
}

double ClockSeconds() { return duration<double>(SinceStart()).count(); }

void SleepMilliseconds(std::uint32_t time) { std::this_thread::sleep_for(milliseconds(time)); }

std::string LocalTimeText() {
    std::time_t now = std::time(nullptr);
    char text[26];
    std::string line = ctime_r(&now, text) ? text : "";
    return line.substr(0, line.find('\n'));
}
