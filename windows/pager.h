#pragma once

#include "platform/types.h"

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class N5fFont;
class Storage;

// Short messages at the top of the screen: three lines at most, the newest below. They blink at first and
// vanish when nothing new comes. When there is no room, the whole message that weighs least goes first, and
// others wait: what isn't true any more when its turn comes isn't shown. A danger stands below the middle,
// where a fighting pilot looks.
class Pager {
public:
    Pager();
    ~Pager();

    enum Weight { Remark, News, Speech }; // that all is well, what has happened, what people say and want
    using Condition = std::function<bool()>;
    // What is still read only blinks again. Whatever tells of a state says as long as what it is true.
    void Add(std::string_view text, Weight weight = News, const Condition& isTrue = {});
    void AddAtOnce(std::string_view text);    // an answer: it doesn't wait for what was said before
    void Warn(std::string_view text);         // of a danger, which is seen for some seconds
    void AddToHistory(std::string_view text); // without showing it
    void ShowAgain() { quiet = 0; }
    void EndWarning() { danger = {}; }
    void MakeRoom();     // the next message is seen at once, whatever waits: that stands in the history
    bool visible = true; // the player can put it away

    void Update(float time);
    void Draw();
    void DrawNotice(std::string_view text); // in the place of all messages, which no window covers

    struct Line {
        std::string text;
        float blinking = 0; // seconds left
        Weight weight = News;
        std::string message{}; // of which it is a part
        float seen = 0;        // seconds
        bool isAnswer = false; // it came at once
        Condition isTrue{};    // none: for good
    };
    const std::vector<Line>& GetLines() const { return lines; }
    const Line& GetDanger() const { return danger; }       // without a text when there is none
    static constexpr float Top = 0.01f, DangerTop = 0.58f; // parts of the screen
    float GetOpacity() const;
    static float GetMargin(); // on each side, a part of the screen
    const std::deque<std::string>& GetHistory() const { return history; } // whole messages, the last ones
    void Save(Storage& storage) const;                                    // the history, as a script

private:
    using Lines = std::vector<Line>;
    N5fFont& GetFont();
    Lines Wrap(std::string_view text, Weight weight);
    void ForgetWhatIsOver();
    bool Repeats(const Lines& added);
    Lines::iterator FindLeast(Weight coming, bool atOnce); // the end when all have to stay
    Lines TakeMessage(const Line& part);
    bool MakeRoomForNext();
    void PutInQueue(Line line, bool first);
    void Show(Line line);
    void DrawLines();
    void DrawDanger();
    void DrawLarge(std::string_view text, float top, DWORD colour);

    std::unique_ptr<N5fFont> font, dangerFont; // from the first text on
    Lines lines;
    Line danger;
    std::deque<Line> waiting; // the weightiest first
    std::deque<std::string> history;
    float hold = 0;  // seconds before lines of equal weight move on
    float quiet = 0; // seconds without a new line
};
