#pragma once

#include "engine/script/handle.h"
#include "people/character.h"

// A talk between somebody and the player. Scripts give it as a table of nodes, each a line:
//
//     { '__default' => { 'text' => 'Hello.', 'answers' => { { 'name' => 'ask' }, { 'name' => 'bye' } } },
//       'ask' => { 'character' => 'Player', 'text' => 'Any work?', 'answers' => { { 'name' => 'no' } } },
//       'no' => { 'text' => 'None today.' },
//       'bye' => { 'character' => 'Player', 'text' => 'Bye.',
//                  'answers' => { 'method' => 'hangup', 'event' => 'SaidGoodbye' } } }
//
// A node with several answers lets the player choose; docs/missions.md has all members.
class Dialog {
public:
    Dialog(CharactersEnum& people, Character& character);
    ~Dialog();

    void Update(float time);
    void SelectAnswer(int index); // of those that the player can read, from 0
    // The line is over, whatever ended it; nothing when none is waiting for that. The player may still have
    // to read what was said instead of it.
    void OnLineOver(float readingTime = 0);
    void PassLine(); // it has been read
    void Skip();     // on to the next choice
    void End();      // hangs up

    bool IsOver() const { return isOver; }
    bool IsOf(const Character& other) const { return character == &other; }
    bool IsWaitingForAnswer() const { return state == Choosing; }
    float GetWaitingTime() const { return waited; }
    // By a player who wants to answer already. A digit that is pressed twice is meant once.
    bool MayBeInterrupted() const { return state != Choosing && sinceAnswer > Reaction; }
    // What has just appeared wasn't meant by a player who pressed a key, or clicked.
    static constexpr float Reaction = 0.4f; // seconds
    bool MayBeAnswered() const { return state == Choosing && waited > Reaction; }

private:
    enum State { Speaking, Listening, Deciding, Choosing };

    N5cHandle FindNode(const N5String& name) const;
    void GoTo(const N5String& name);
    void NoteMistakes() const;
    void NoteMistakes(const N5cHandle& line, const std::string& whose, const std::string& name) const;
    Character& FindSpeaker() const;
    N5String GetFile(const char* member, const char* folder, const char* ending) const;
    N5String GetText() const;

    struct Answer {
        N5String node;
        N5cHandle entry;
    };
    static std::vector<Answer> ListAnswers(const N5cHandle& node);
    std::vector<Answer> FindAnswers() const { return ListAnswers(node); } // all of them
    std::vector<Answer> FindVisibleAnswers() const;                       // those that are offered
    bool IsOldNews(const N5String& name) const;
    bool LeadsToNews(const N5String& name) const;
    N5String GetMethod() const;
    bool LetsChoose() const;

    void Speak();
    void SpeakOnPhone(Character& speaker, const SpokenLine& line);
    void Pass();
    void Decide();
    Answer PickByChance(const std::vector<Answer>& answers) const;
    void OfferAnswers();
    void PickInTime();
    void KeepWord();
    void PostEvent() const;

    CharactersEnum& people;
    const WeakReference<Character> character;
    DirectPhone* const room; // null over the phone
    const N5cHandle table;
    N5cHandle node;               // empty for one that the table lacks
    std::vector<N5String> passed; // nodes, since the talk began or the game was loaded
    State state = Speaking;
    N5String said;     // the last line
    float silence = 0; // seconds left to read a line that nobody hears
    float waited = 0;  // for an answer
    float sinceAnswer = 0;
    bool skipping = false, isOver = false;
    bool hasAnswered = false; // and not been asked anything since
    bool isFirstHeard = false;
};
