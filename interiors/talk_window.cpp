/*
 * Fills the talk panel of an interior's menu with the speaker's name, his words page by page, and
 * the answers to choose from. ShowText() cuts the words into pages, and Update() puts them up as
 * their time comes. Answers are gathered first and listed together on the next Update(). Without a
 * frame the paging and the digits of the answers still work, so each use of a widget is preceded
 * by a check of the frame.
 */
#include "interiors/talk_window.h"

#include "engine/core/string_table.h"
#include "interiors/interior_menu.h"
#include "people/phrases.h"
#include "windows/menu_builder.h"

#include <algorithm>
#include <iterator>

TalkWindow::TalkWindow(InteriorMenu* menu, N5fFont* font) {
    if (!menu)
        return;
    constexpr char section[] = "phone_communication_menu";
    const MenuLayoutFile& file = FindInteriorFile(section);
    frame = AddMenuFrame(menu->GetKit(), section, file);
    MenuBuilder build(menu->GetKit(), MenuLayout(section, file), *frame.Get());
    build.font = font;
    build.AddWindowPanels();
    speaker = build.AddText("text_panel_name_");
    speech = build.AddText("List_box0_", "", MenuWhite);
    const bool hasButton = build.layout.HasElement("Button_set_"); // else a click on an answer gives it
    answers = build.AddList<N5wListBox>("List_box1_", hasButton ? 0 : ChooseCommand);
    MenuBuilder::Tighten(*answers);
    answers->Hide(); // until there are some
    if (hasButton)
        build.AddButton("Button_set_", {ChooseCommand})->SetText(Localise("hud_call_answer"));
}

TalkWindow::~TalkWindow() { delete frame.Get(); }

void TalkWindow::Open() {
    if (frame)
        frame.Get()->Show();
}

void TalkWindow::Close() {
    pages.clear();
    ClearAnswers();
    digits.Forget();
    if (!frame)
        return;
    frame.Get()->Hide();
    speech->SetText(""); // or who is spoken to next would begin with it
}

void TalkWindow::ShowSpeaker(const N5String& name) {
    if (frame)
        speaker->SetText(name);
}

// The seconds are shared evenly: "a|b" in 6 seconds, with room for each part, gives two pages of 3
// seconds.
void TalkWindow::ShowText(const N5String& text, float seconds) {
    pages.clear();
    for (std::string_view rest = text;;) {
        const std::size_t end = rest.find('|');
        if (frame)
            std::ranges::move(speech->SplitIntoPages(rest.substr(0, end)), std::back_inserter(pages));
        else
            pages.emplace_back(rest.substr(0, end));
        if (end == rest.npos)
            break;
        rest.remove_prefix(end + 1);
    }
    pageTime = seconds / static_cast<float>(pages.size());
    untilPage = 0;
    // With no time left for the page before, this puts up the first page at once.
    Update(0);
}

// Only ends the wait; the next Update() puts up the page. False means that the last page is
// already showing.
bool TalkWindow::TurnPage() {
    untilPage = 0;
    return !pages.empty();
}

void TalkWindow::Update(float time) {
    if (hasNewAnswers) // all of them are there now
        ShowAnswers();
    // The order matters: without pages the time is not counted. The last page stays until Close()
    // or a new text.
    if (pages.empty() || (untilPage -= time) > 0)
        return;
    if (frame)
        speech->SetText(pages.front());
    pages.erase(pages.begin());
    untilPage = pageTime;
}

// ---- Answers

void TalkWindow::ClearAnswers() {
    offered.clear();
    ShowAnswers();
}

void TalkWindow::AddAnswer(const N5String& text) {
    offered.push_back(text);
    // The list waits for Update() or FindAnswer(), because digits and order are worked out from
    // the whole set of answers.
    hasNewAnswers = true;
}

void TalkWindow::ShowAnswers() {
    constexpr std::size_t digitCount = 9;
    hasNewAnswers = false;
    // Comes before the check of the frame, so that FindAnswer() also works when there is no list.
    digits.Offer(offered, digitCount);
    if (!frame)
        return;
    answers->Clear();
    // The list has its own order. If the rows are 2, 0, 1, the top row shows the third answer, and
    // GetChosenAnswer() turns row 0 back into 2.
    rows = digits.SortAnswers();
    for (const std::size_t i : rows) {
        const int digit = digits.GetDigit(i);
        answers->AddWrappedText((digit > 0 ? std::to_string(digit) + ". " : "") + std::string(offered[i]));
    }
    offered.empty() ? answers->Hide() : answers->Show();
}

// Who is quick presses it before he sees it.
int TalkWindow::FindAnswer(int digit) {
    if (hasNewAnswers)
        ShowAnswers();
    return digits.FindAnswer(digit);
}

float TalkWindow::GetReadingTime() const {
    return offered.empty() ? 0 : SpokenLine{offered[0], {}, {}}.GetReadingTime();
}

// Gives the index in the order in which the answers were added, not the row in the list.
int TalkWindow::GetChosenAnswer() const {
    const int row = frame ? answers->GetSelection() : -1;
    return row >= 0 && static_cast<std::size_t>(row) < rows.size()
               ? static_cast<int>(rows[static_cast<std::size_t>(row)])
               : -1;
}
