#include "player/on_board_computer.h"

#include "people/voice.h"

#include <algorithm>
#include <string>

namespace {

std::string GetFile(OnBoardComputer::Message message) {
    static constexpr const char* names[] = {
#define SAY(name) #name,
        ON_BOARD_MESSAGES(SAY)
#undef SAY
    };
    return std::string("Sound\\OnBoardComputer\\") + names[message] + ".ogg";
}

} // namespace

class OnBoardComputer::Voice : public ::Voice {
public:
    using ::Voice::Voice;
};

OnBoardComputer::OnBoardComputer() { Reset(); }
OnBoardComputer::~OnBoardComputer() = default;

void OnBoardComputer::Reset() {
    voice.reset();
    waiting.clear();
    std::ranges::fill(sinceSaid, Pause);
}

bool OnBoardComputer::CanSay(Message message) const {
    return !muted && sinceSaid[message] >= Pause && std::ranges::find(waiting, message) == waiting.end();
}

void OnBoardComputer::Say(Message message) {
    if (!CanSay(message))
        return;
    sinceSaid[message] = 0;
    waiting.push_back(message);
}

void OnBoardComputer::Update(float time) {
    for (float& since : sinceSaid)
        since = std::min(since + time, Pause);
    if (voice && voice->HasEnded())
        voice.reset();
    if (voice || waiting.empty())
        return;
    const Message next = waiting.front();
    waiting.pop_front();
    voice = std::make_unique<Voice>(GetFile(next));
}
