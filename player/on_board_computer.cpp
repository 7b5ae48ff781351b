#include "player/on_board_computer.h"

#include "engine/sound/sound_buffer.h"
#include "engine/sound/sound_system.h"

#include <algorithm>
#include <atomic>
#include <string>

class OnBoardComputer::Voice final : N5sSoundBuffer::Events {
public:
    explicit Voice(Message message)
        : sound({GetFile(message), SOUND_SPEECH, SOUND_EVENTS}) {
        sound.AddListener(this);
        sound.Play();
    }
    ~Voice() override { sound.RemoveListener(this); }

    bool HasEnded() const { return ended; }

private:
    static std::string GetFile(Message message) {
        static constexpr const char* names[] = {
#define SAY(name) #name,
            ON_BOARD_MESSAGES(SAY)
#undef SAY
        };
        return std::string("Sound\\OnBoardComputer\\") + names[message] + ".ogg";
    }
    void OnStop(N5sSoundBuffer&) override { ended = true; }

    N5sSoundBuffer sound;
    std::atomic<bool> ended = false;
};

OnBoardComputer::OnBoardComputer() { Reset(); }
OnBoardComputer::~OnBoardComputer() = default;

void OnBoardComputer::Reset() {
    voice.reset();
    waiting.clear();
    std::ranges::fill(sinceSaid, Pause);
}

bool OnBoardComputer::CanSay(Message message) const { return sinceSaid[message] >= Pause; }

void OnBoardComputer::Say(Message message) {
    if (muted || !CanSay(message) || std::ranges::find(waiting, message) != waiting.end())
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
    if (N5sSystem::Get())
        voice = std::make_unique<Voice>(next);
}
