/*
 * Puts one of each common control on a page, works them with mouse and keys, and compares chosen
 * pixels of the result. A second test deletes a control, the window that holds it or the whole
 * page while the control reports a command or gets the focus. It goes through each pairing of
 * control, victim and occasion, and opens a new page after each round.
 */
#include "engine/gui/check_box.h"
#include "engine/gui/edit_box.h"
#include "engine/gui/hint.h"
#include "engine/gui/progress_bar.h"
#include "mainmenu/double_click_list.h"
#include "tests/gui/controls_page.h"
#include "tests/gui/keys.h"

namespace {

// A button on which the mouse has rested.
struct RestedButton : N5wButtonWithText {
    using N5wButtonWithText::N5wButtonWithText;
    // Moves the start of the hovering back, so that the tooltip is due without a wait. The mouse
    // has to be on the button already.
    void Rest() { hoverStart -= 1000; }
};

} // namespace

TEST_F(ControlsSample, IsDrawnAndSendsWhatTheMouseAndTheKeysDo) {
    const N5wStateColours letters = {White, White, Black, Black, Grey, Grey};
    auto* start = Add(new RestedButton(0, "Start", {5, 30, 10, 19}, Whole, 1, nullptr, look, &font, letters));
    start->SetTooltip(new N5wgHint(Whole, 2, 2, *textures[1], &font, "Begins at once"));
    Add(new N5wRadioButton(0, "Low", {5, 17, 22, 30}, Whole, 2, nullptr, look, &font, letters));
    Add(new N5wRadioButton(0, "High", {18, 30, 22, 30}, Whole, 3, nullptr, look, &font, letters));
    Add(new N5wCheckBox(0, "Sound", {5, 10, 33, 39}, Whole, 10, nullptr, look));
    auto* edit =
        Add(new N5wEditBox(0, "Name", {5, 45, 42, 51}, {1, 39, 1, 7}, &font, White, Whole, *textures[0]));
    auto* list = AddList({50, 95, 10, 45}, 0);
    list->material = N5wMakeMaterial(White);
    list->SetLining(DevMakeColor(60, 80, 120, 255), DevMakeColor(200, 200, 240, 255), 0.005f);
    for (const char* ship : {"Falcon", "Heron", "Kestrel", "Lark", "Merlin", "Osprey", "Raven", "Swift"})
        list->AddItem(ship);
    Add(new N5wProgressBar(0, "Progress", {5, 45, 55, 60}, Whole, *textures[3]))->value = 0.6f;
    Add(new N5wText(0, "Text", {5, 45, 65, 95}, &font, White, N5wAlign::Centre, N5wAlign::Start, true))
        ->SetText("A text that is too long for a single line");
    Add(new N5wTextButton(0, "Leave", {50, 75, 50, 59}, 5, nullptr, &font, White, Black, N5wAlign::Centre,
                          {DevMakeColor(90, 40, 40, 255), DevMakeColor(220, 120, 90, 255), White, White}));
    auto* slider = Add(new N5wScrollBar(0, "Slider", {50, 95, 65, 69}, ScrollBarLook(5)));

    Click(24, 26);
    Click(7, 36);
    Click(60, 26);
    EXPECT_EQ(Commands(), "3 10 20 ");
    EXPECT_EQ(list->GetSelectedText(), "Kestrel");
    // Resting the mouse on the edit box is enough for it to get the keys; no click is needed.
    MoveTo(20, 45);
    Type({35, 18, 38, 25});
    EXPECT_EQ(edit->GetText(), "help");
    Render().SavePng("caret.png");

    MoveTo(81, 67);
    Button(true);
    Render();
    Button(false);
    // The bar runs from 50 to 95 and keeps 4 at each end. The thumb, 5 wide, is centred on the
    // mouse, so its start has gone 81 - 50 - 4 - 2.5 = 24.5 of the 45 - 8 - 5 = 32 it can travel:
    // 0.766.
    EXPECT_NEAR(slider->position, (81 - 50 - 4 - 2.5f) / (45 - 8 - 5), 0.001f);
    Click(60, 55);
    // Only the text button's command: neither typing nor dragging the slider has sent one since
    // the last check.
    EXPECT_EQ(Commands(), "5 ");

    MoveTo(10, 15);
    Render();
    start->Rest();
    const Picture picture = Render();
    picture.SavePng("controls.png");
    // Pixels of 480 x 360. The progress bar, for one, is full up to 5 + 0.6 * 40 = 29 percent of
    // the width or pixel 139, so 136 is just before its end. The row colours are the two given to
    // SetLining(), the second for the selected row.
    const struct {
        UINT x, y;
        D3DCOLOR colour;
        const char* what;
    } points[] = {
        {140, 65, 0x5F7FC0, "the button under the mouse"},
        {20, 10, 0x5F7FC0, "its tooltip"},
        {27, 82, 0x3A4A6E, "the radio button that isn't selected"},
        {90, 82, 0xE0A040, "the selected one"},
        {30, 125, 0xE0A040, "the check box that is on"},
        {136, 207, 0xFFD060, "the end of the progress bar"},
        {420, 102, 0xC8C8F0, "the selected row"},
        {420, 75, 0x3C5078, "another one"},
        {445, 80, 0x3A4A6E, "the list's thumb"},
        {390, 240, 0x3A4A6E, "the slider's"},
        {245, 185, 0x5A2828, "a text button"},
    };
    for (const auto& [x, y, colour, what] : points)
        EXPECT_EQ(picture.At(x, y), colour) << what;
}

// Whoever hears of a control may close the page, or take away what the control stands on.
TEST_F(ControlsSample, MayGoWithWhateverHoldsIt) {
    constexpr N5wRectangle place = {10, 40, 10, 30};
    const N5wListBoxLook listLook = {.font = &font,
                                     .rowHeight = 0.04f,
                                     .texture = nullptr,
                                     .textureRectangle = Whole,
                                     .scrollBar = ScrollBarLook(-1),
                                     .scrollBarWidth = 4};
    // Functions rather than controls, as each round uses up a new one.
    const std::pair<const char*, std::function<N5wWindow*()>> controls[] = {
        {"button", [&] { return new N5wButton(0, "", place, Whole, 1, nullptr, look); }},
        {"caption",
         [&] { return new N5wButtonWithText(0, "", place, Whole, 1, nullptr, look, &font, {White}); }},
        {"radio", [&] { return new N5wRadioButton(0, "", place, Whole, 1, nullptr, look, &font, {White}); }},
        {"text",
         [&] {
             return new N5wTextButton(0, "", place, 1, nullptr, &font, White, White, N5wAlign::Start,
                                      {White});
         }},
        {"held", [&] { return new N5wButtonFC(0, "", place, Whole, 1, 2, nullptr, look); }},
        {"switch", [&] { return new N5wCheckBox(0, "", place, Whole, 1, nullptr, look); }},
        {"list", [&] { return new N5wListBox(0, "", place, 1, nullptr, listLook); }},
        {"saves", [&] { return new DoubleClickListBox(0, "", place, 1, nullptr, listLook, 2); }},
        {"slider", [&] { return new N5wScrollBar(0, "", place, ScrollBarLook(5)); }},
        {"edit", [&] { return new N5wEditBox(0, "", place, place, &font, White, Whole, nullptr); }},
    };
    enum Doomed { Itself, Holder, Page };
    enum Reason { ItsCommand, ItsKey, Focus };
    for (const auto& [name, make] : controls)
        for (const Doomed doomed : {Itself, Holder, Page})
            for (const Reason reason : {ItsCommand, ItsKey, Focus}) {
                MoveTo(50, 50);
                auto* const holder = Add(new N5wWindow(0, "", {0, 45, 0, 45}));
                // Weak references turn null when their window is deleted, which is how the round
                // learns what is left.
                const WeakReference<N5wWindow> control = make(), lastPage = page;
                holder->AddChild(control.Get());
                (reason == Focus ? page->doomedByFocus : page->doomed) = doomed == Itself   ? control.Get()
                                                                         : doomed == Holder ? holder
                                                                                            : page;
                if (reason == ItsKey) {
                    MoveTo(20, 20);
                    Type({Enter, Space});
                } else {
                    // Twice, because the list of saves is made for double clicks. After the first
                    // click the control may be gone, and the second then falls on whatever is left
                    // there.
                    Click(20, 20);
                    Click(20, 20);
                }
                // One more mouse event, which mustn't reach a control that has been deleted.
                InjectInput(InputKind::Mouse, 8, 120);
                input.ReadEvents();
                const std::string_view kind = name;
                // Whether the control reports at all, and so whether it is gone. The focus comes
                // to each of them. The slider and the edit box send no command, and the held
                // button and both lists send one for the mouse but not for Enter or Space.
                const bool tells =
                    reason == Focus ||
                    (kind != "slider" && kind != "edit" &&
                     (reason != ItsKey || (kind != "held" && kind != "list" && kind != "saves")));
                EXPECT_EQ(!control, tells) << name << " " << doomed << " " << reason;
                // Null if the page was the one to go, and then nothing happens. Otherwise the page
                // takes along what is left on it, so that the next round starts from an empty one.
                delete lastPage.Get();
                OpenPage();
            }
}
