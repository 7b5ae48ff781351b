#pragma once

#include "engine/script/handle.h"
#include "people/character.h"
#include "people/voice.h"

#include <memory>
#include <vector>

// People call the player one after the other, each to say one line; lines of the player's own are heard
// without a call. At the end comes the event "Conference" with a name.
class Conference {
public:
    struct Line {
        WeakReference<Character> speaker;
        SpokenLine line;
    };
    Conference(CharactersEnum& people, std::vector<Line> lines, const N5cHandle& event);

    void Update(float time);
    void End(); // early, but with its event
    bool IsOver() const { return state == Over; }
    bool IsCalling(const Character& other) const { return speaker == &other; }

    void Store(Storage& storage) const; // what is still to be said

private:
    enum State { Begins, Calls, Speaks, PlayerSpeaks, Over };
    void Next();
    void Finish();
    const SpokenLine& GetLine() const { return lines[next - 1].line; }

    CharactersEnum& people;
    const std::vector<Line> lines;
    const N5cHandle event; // the name; may be empty
    std::size_t next = 0;
    State state = Begins;
    WeakReference<Character> speaker;
    std::unique_ptr<Voice> voice; // the player's own
    float silence = 0;            // seconds left to read a line that nobody hears
};
