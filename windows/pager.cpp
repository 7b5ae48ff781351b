#include "windows/pager.h"

#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/script/storage.h"
#include "windows/menu_kit.h"
#include "windows/window_helpers.h"
#include "windows/word_wrap.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t MostLines = 3, LongestHistory = 100;
constexpr float LineTime = 3, ClearTime = 10, LastTime = 15;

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

void Pager::Add(std::string_view text) {
    AddToHistory(text);
    if (text == newest && (!waiting.empty() || quiet < ClearTime)) {
        if (waiting.empty() && !lines.empty()) {
            lines.back().blinking = LineTime;
            quiet = 0;
        }
        return;
    }
    newest = text;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        std::ranges::move(WrapWords(GetFont(), text.substr(0, end), 1 - 2 * GetMargin()),
                          std::back_inserter(waiting));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

void Pager::AddAtOnce(std::string_view text) {
    AddToHistory(text);
    newest.clear();
    std::vector<std::string> danger = WrapWords(GetFont(), text, 1 - 2 * GetMargin());
    // Nobody has read the oldest line yet: the newest ones come again instead.
    while (!lines.empty() && lines.size() + danger.size() > MostLines && lines.front().blinking > 0) {
        waiting.push_front(std::move(lines.back().text));
        lines.pop_back();
    }
    for (std::string& line : danger) {
        waiting.push_front(std::move(line));
        ShowNext();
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
    newest.clear();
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

void Pager::ShowNext() {
    if (lines.size() == MostLines)
        lines.erase(lines.begin());
    lines.push_back({std::move(waiting.front()), LineTime});
    waiting.pop_front();
    hold = LineTime;
    quiet = 0;
}

void Pager::Update(float time) {
    quiet += time;
    hold = std::max(hold - time, 0.0f);
    for (Line& line : lines)
        line.blinking = std::max(line.blinking - time, 0.0f);
    if (danger.blinking > 0 && (danger.blinking -= time) <= 0)
        danger = {};
    const bool wasEmpty = quiet > LastTime; // as far as anybody could see
    for (std::size_t i = 0; wasEmpty && i < MostLines && !waiting.empty(); ++i)
        ShowNext();
    while (!waiting.empty() && (lines.size() < MostLines || hold <= 0))
        ShowNext();
}

float Pager::GetOpacity() const {
    return std::clamp((LastTime - quiet) / (LastTime - ClearTime), 0.0f, 1.0f);
}

void Pager::DrawDanger() {
    if (danger.text.empty())
        return;
    if (!dangerFont)
        dangerFont = LoadShadowedFont("Subtitles");
    const int others = IsRed(danger) ? 60 : 200;
    float top = DangerTop;
    dangerFont->BeginBatch();
    for (const std::string& line : WrapWords(*dangerFont, danger.text, 1 - 2 * GetMargin())) {
        dangerFont->DrawText((1 - dangerFont->GetTextWidth(line)) / 2, top,
                             DevMakeColor(255, others, others, 255), line);
        top += dangerFont->GetHeight();
    }
    dangerFont->FlushBatch();
}

void Pager::Draw(float top) {
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    DrawDanger();
    DrawLines(top);
    DevSetDepthTest(1);
}

void Pager::DrawLines(float top) {
    const auto alpha = static_cast<int>(255 * GetOpacity());
    if (!visible || alpha == 0 || lines.empty())
        return;
    GetFont().BeginBatch();
    for (const Line& line : lines) {
        const int others = IsRed(line) ? 80 : 255;
        GetFont().DrawText((1 - GetFont().GetTextWidth(line.text)) / 2, top,
                           DevMakeColor(255, others, others, alpha), line.text);
        top += GetFont().GetHeight();
    }
    GetFont().FlushBatch();
}
