#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"
#include "people/answer_digits.h"

#include <string>
#include <vector>

class InteriorMenu;
class N5fFont;
class N5wListBox;
class N5wText;
class N5wExpertWindow;

// What is read of a talk in a room: who speaks, what he says, and what the player can answer. It lies in the
// menu of the interior, at the lower edge of the screen.
class TalkWindow {
public:
    static constexpr int ChooseCommand = 0x10000060; // an answer was clicked

    TalkWindow(InteriorMenu* menu, N5fFont* font); // without a menu nothing is seen
    ~TalkWindow();
    TalkWindow(const TalkWindow&) = delete;
    TalkWindow& operator=(const TalkWindow&) = delete;

    void Open();
    void Close();

    void ShowSpeaker(const N5String& name);
    // Parts between "|", and what the window has no room for, come one after the other, in so many seconds
    // all together.
    void ShowText(const N5String& text, float seconds);
    bool TurnPage(); // at once; false after the last one
    void ClearAnswers();
    void AddAnswer(const N5String& text);
    int GetChosenAnswer() const;  // -1: none
    int FindAnswer(int digit);    // -1: none
    float GetReadingTime() const; // seconds that the first answer takes
    void OnChosen(int answer) { digits.OnChosen(static_cast<std::size_t>(answer)); }

    void Update(float time);

private:
    void ShowAnswers();

    WeakReference<N5wExpertWindow> frame; // belongs to the menu; the others stand in it
    N5wText *speaker = nullptr, *speech = nullptr;
    N5wListBox* answers = nullptr;
    std::vector<N5String> offered;
    std::vector<std::size_t> rows; // which answer each of the list shows
    AnswerDigits digits;
    bool hasNewAnswers = false;

    std::vector<std::string> pages; // to come
    float pageTime = 0, untilPage = 0;
};
