#include "windows/pager.h"

#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/script/storage.h"
#include "windows/menu_kit.h"
#include "windows/window_helpers.h"
#include "windows/word_wrap.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>

namespace {

constexpr std::size_t MostLines = 3, LongestHistory = 100;
constexpr float LineTime = 3, ClearTime = 10, LastTime = 15;
constexpr float ReadingTime = 8;    // before something lighter takes a line's place
constexpr float LetterTime = 0.05f; // whatever comes: some have much to say

std::unique_ptr<N5fFont> LoadShadowedFont(const char* name) {
    auto made = std::make_unique<N5fDropShadowFont>();
    LoadMenuFont(*made, name);
    made->SetShadowColor(DevMakeColor(0, 0, 0, 255));
    made->SurroundWithShadow();
    return made;
}

bool IsRed(const Pager::Line& line) {
    return line.blinking > 0 && line.blinking - std::floor(line.blinking) < 0.5f;
}

} // namespace

Pager::Pager() = default;
Pager::~Pager() = default;

N5fFont& Pager::GetFont() {
    if (!font)
        font = LoadShadowedFont("Pager");
    return *font;
}

// The drawers stand there, which are wider on small screens.
float Pager::GetMargin() { return IsSmallScreen() ? 0.285f : 0.25f; }

// ---- New messages

void Pager::AddToHistory(std::string_view text) {
    history.emplace_back(text);
    if (history.size() > LongestHistory)
        history.pop_front();
}

Pager::Lines Pager::Wrap(std::string_view text, Weight weight) {
    Lines wrapped;
    const std::string message(text);
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        for (std::string& line : WrapWords(GetFont(), text.substr(0, end), 1 - 2 * GetMargin()))
            wrapped.push_back({std::move(line), LineTime, weight, message});
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return wrapped;
}

// What waits already comes once, and what can be read as a whole is the newest again. Of others no rest stays
// beside their repetition.
bool Pager::Repeats(const Lines& added) {
    if (added.empty())
        return true;
    const auto isOther = [&](const Line& line) { return line.message != added.front().message; };
    if (!std::ranges::all_of(waiting, isOther))
        return true;
    if (quiet >= LastTime)
        lines.clear(); // they have faded, and would be seen again beside it
    const auto same = std::ranges::stable_partition(lines, isOther);
    if (same.size() < added.size()) {
        lines.erase(same.begin(), same.end());
        return false;
    }
    for (Line& line : same) {
        line.blinking = LineTime;
        line.seen = 0;
    }
    quiet = 0;
    return true;
}

void Pager::PutInQueue(Line line, bool first) {
    const auto isBefore = [&](const Line& other) {
        return first ? other.weight > line.weight : other.weight >= line.weight;
    };
    waiting.insert(std::ranges::find_if_not(waiting, isBefore), std::move(line));
}

void Pager::ForgetWhatIsOver() {
    std::erase_if(waiting, [](const Line& line) { return line.isTrue && !line.isTrue(); });
}

void Pager::Add(std::string_view text, Weight weight, const Condition& isTrue) {
    AddToHistory(text);
    ForgetWhatIsOver(); // it may have begun again
    if (Lines added = Wrap(text, weight); !Repeats(added))
        for (Line& line : added) {
            line.isTrue = isTrue;
            PutInQueue(std::move(line), false);
        }
}

// It takes the place of earlier answers, which nobody waits for any more. When nobody has read the others
// yet, the newest ones come again afterwards.
void Pager::AddAtOnce(std::string_view text) {
    Lines added = Wrap(text, News);
    std::erase_if(waiting, [&](const Line& line) { return line.message == text; }); // its turn is now
    if (Repeats(added))
        return; // the wheel asks many times, and would push what people said out of the history
    AddToHistory(text);
    while (lines.size() + added.size() > MostLines && !lines.empty()) {
        if (const auto earlier = std::ranges::find(lines, true, &Line::isAnswer); earlier != lines.end()) {
            TakeMessage(*earlier);
            continue;
        }
        const auto least = FindLeast(News, true);
        const bool isRead = least != lines.end();
        Lines gone = TakeMessage(isRead ? *least : lines.back());
        if (!isRead)
            for (Line& line : std::views::reverse(gone))
                PutInQueue(std::move(line), true);
    }
    for (Line& line : added) {
        line.isAnswer = true;
        Show(std::move(line));
    }
}

void Pager::Warn(std::string_view text) {
    constexpr float seen = 4;
    AddToHistory(text);
    danger = {std::string(text), seen};
}

void Pager::MakeRoom() {
    danger = {};
    lines.clear();
    waiting.clear();
}

// Of equal messages in a row the first and the last one are kept, with a line of dots between them.
void Pager::Save(Storage& storage) const {
    const auto isBetweenEqual = [&](std::size_t i) {
        return i > 0 && i + 1 < history.size() && history[i - 1] == history[i] &&
               history[i] == history[i + 1];
    };
    for (std::size_t i = 0; i < history.size(); ++i) {
        if (isBetweenEqual(i) && isBetweenEqual(i - 1))
            continue;
        storage.WriteText("scenario.page(").WriteQuoted(isBetweenEqual(i) ? "....." : history[i], '\'', true);
        storage.WriteText(", false);\n");
    }
}

// ---- Every frame

// Each is read before it goes; among equals the top one goes, one after the other.
Pager::Lines::iterator Pager::FindLeast(Weight coming, bool atOnce) {
    const auto least = std::ranges::min_element(lines, {}, &Line::weight);
    const float needed = std::max(least->weight > coming ? ReadingTime : LineTime,
                                  LetterTime * static_cast<float>(least->message.size()));
    const bool mayGo = least->seen >= needed && (least->weight < coming || hold <= 0 || atOnce);
    return mayGo ? least : lines.end();
}

// No rest of it stays, which nobody would understand.
Pager::Lines Pager::TakeMessage(const Line& part) {
    const auto gone = std::ranges::stable_partition(
        lines, [message = part.message](const Line& line) { return line.message != message; });
    Lines taken(std::move_iterator(gone.begin()), std::move_iterator(gone.end()));
    lines.erase(gone.begin(), gone.end());
    return taken;
}

// For all of the next message. Only one with more lines than can be seen at once pushes itself out.
bool Pager::MakeRoomForNext() {
    const Line& next = waiting.front();
    const auto isPart = [&](const Line& line) { return line.message == next.message; };
    const auto coming = static_cast<std::size_t>(std::ranges::count_if(waiting, isPart));
    if (lines.size() == MostLines && std::ranges::all_of(lines, isPart)) {
        if (hold <= 0)
            lines.erase(lines.begin());
        return hold <= 0;
    }
    while (!lines.empty() && !isPart(lines.back()) && lines.size() + coming > MostLines) {
        const auto least = FindLeast(next.weight, false);
        if (least == lines.end())
            return false;
        TakeMessage(*least);
    }
    return true;
}

void Pager::Show(Line line) {
    line.blinking = LineTime;
    line.seen = 0;
    lines.push_back(std::move(line));
    hold = LineTime;
    quiet = 0;
}

void Pager::Update(float time) {
    quiet += time;
    hold = std::max(hold - time, 0.0f);
    for (Line& line : lines) {
        line.blinking = std::max(line.blinking - time, 0.0f);
        line.seen += time;
    }
    if (danger.blinking > 0 && (danger.blinking -= time) <= 0)
        danger = {};
    ForgetWhatIsOver();
    if (!waiting.empty() && quiet > LastTime)
        lines.clear(); // they have faded
    while (!waiting.empty() && MakeRoomForNext()) {
        Show(std::move(waiting.front()));
        waiting.pop_front();
    }
}

float Pager::GetOpacity() const {
    return std::clamp((LastTime - quiet) / (LastTime - ClearTime), 0.0f, 1.0f);
}

void Pager::DrawLarge(std::string_view text, float top, DWORD colour) {
    if (!dangerFont)
        dangerFont = LoadShadowedFont("Subtitles");
    dangerFont->BeginBatch();
    for (const std::string& line : WrapWords(*dangerFont, text, 1 - 2 * GetMargin())) {
        dangerFont->DrawText((1 - dangerFont->GetTextWidth(line)) / 2, top, colour, line);
        top += dangerFont->GetHeight();
    }
    dangerFont->FlushBatch();
}

void Pager::DrawDanger() {
    const int others = IsRed(danger) ? 60 : 200;
    if (!danger.text.empty())
        DrawLarge(danger.text, DangerTop, DevMakeColor(255, others, others, 255));
}

void Pager::DrawNotice(std::string_view text) {
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    DrawLarge(text, Top, DevMakeColor(255, 255, 255, 255));
    DevSetDepthTest(1);
}

void Pager::Draw() {
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    DrawDanger();
    DrawLines();
    DevSetDepthTest(1);
}

void Pager::DrawLines() {
    const auto alpha = static_cast<int>(255 * GetOpacity());
    if (!visible || alpha == 0 || lines.empty())
        return;
    float top = Top;
    GetFont().BeginBatch();
    for (const Line& line : lines) {
        const int others = IsRed(line) ? 80 : 255;
        GetFont().DrawText((1 - GetFont().GetTextWidth(line.text)) / 2, top,
                           DevMakeColor(255, others, others, alpha), line.text);
        top += GetFont().GetHeight();
    }
    GetFont().FlushBatch();
}
