/*
 * Keeps a queue of messages and plays them one at a time. Say puts a line in and restarts its
 * count, and Update advances the counts, drops lines that are no longer true and starts the next
 * one when the voice is silent.
 */
#include "player/on_board_computer.h"

#include "people/voice.h"

#include <algorithm>
#include <string>

namespace {

std::string GetFile(OnBoardComputer::Message message) {
    // Made from the same list as the enum, so a message's number is also its index here.
    static constexpr const char* names[] = {
#define SAY(name) #name,
        ON_BOARD_MESSAGES(SAY)
#undef SAY
    };
    return std::string("Sound\\OnBoardComputer\\") + names[message] + ".ogg";
}

} // namespace

OnBoardComputer::OnBoardComputer() { Reset(); }
OnBoardComputer::~OnBoardComputer() = default;

void OnBoardComputer::Reset() {
    voice.reset();
    waiting.clear();
    std::ranges::fill(sinceSaid, Pause);
}

bool OnBoardComputer::CanSay(Message message) const {
    return !muted && sinceSaid[message] >= Pause &&
           std::ranges::find(waiting, message, &Line::message) == waiting.end();
}

void OnBoardComputer::Say(Message message, const Condition& isTrue) {
    if (!CanSay(message))
        return;
    sinceSaid[message] = 0;
    waiting.push_back({message, isTrue});
}

void OnBoardComputer::ForgetWhatIsOver() {
    std::erase_if(waiting, [this](const Line& line) {
        const bool isOver = line.isTrue && !line.isTrue();
        if (isOver) // nobody has heard it: it may begin again
            sinceSaid[line.message] = Pause;
        return isOver;
    });
}

void OnBoardComputer::Update(float time) {
    // Stopping at Pause keeps the comparison in CanSay exact.
    for (float& since : sinceSaid)
        since = std::min(since + time, Pause);
    ForgetWhatIsOver();
    // Must come before the test below, so that the next line can start in the same update.
    if (voice && voice->HasEnded())
        voice.reset();
    if (voice || waiting.empty())
        return;
    const Message next = waiting.front().message;
    waiting.pop_front();
    voice = std::make_unique<Voice>(GetFile(next));
}
