/*
 * Tries six kinds of button with simulated mouse and key input and checks the commands they send,
 * their sounds, their pixels, and that they may be deleted while in use. AddButton puts one at a
 * fixed place on the fixture's page, and the tests then move the mouse on or off it. Commands
 * arrive as text, at the page or at a separate target. Reading the page's text with Commands()
 * also empties it, so a check sees only what came since the last one.
 */
#include "engine/gui/check_box.h"
#include "tests/gui/controls_page.h"
#include "tests/gui/keys.h"

#include <algorithm>
#include <functional>

namespace {

class Buttons : public ControlsSample {
protected:
    enum Kind { Plain, WithText, Radio, TwoCommands, OnColour, Switch };

    // At {10, 20, 10, 20}. Commands 1 and 2, or 10 and 11 for a switch.
    N5wControl* AddButton(Kind kind, N5wWindow* target = nullptr) {
        // The point (15, 15) is the middle of this place and (50, 50) lies well outside, so the
        // tests move the mouse between these two.
        const N5wRectangle place = {10, 20, 10, 20};
        const N5wStateColours colours = {Grey};
        switch (kind) {
        case Plain:
            return Add(new N5wButton(0, "", place, Whole, 1, target, look));
        case WithText:
            return Add(new N5wButtonWithText(0, "", place, Whole, 1, target, look, &font, colours));
        case Radio:
            return Add(new N5wRadioButton(0, "", place, Whole, 1, target, look, &font, colours));
        case TwoCommands:
            return Add(new N5wButtonFC(0, "", place, Whole, 1, 2, target, look));
        case OnColour:
            return Add(
                new N5wTextButton(0, "", place, 1, target, &font, Black, Black, N5wAlign::Start, colours));
        case Switch:
            return Add(new N5wCheckBox(0, "", place, Whole, 10, target, look));
        }
        return nullptr;
    }
};

} // namespace

// Mouse and keys take different ways: the kinds in pushed send a click to their target, but Enter
// to the page. A radio button answers Enter at both, while the switch and the button with two
// commands tell their target only.
TEST_F(Buttons, SendTheirCommands) {
    CommandPage target;
    const std::vector<Kind> pushed = {Plain, WithText, OnColour},
                            all = {Plain, WithText, Radio, TwoCommands, OnColour, Switch};
    const auto moveOff = [&] { MoveTo(50, 50); };
    const auto moveOn = [&] { MoveTo(15, 15); };
    const auto press = [&] { Button(true); };
    const auto release = [&] { Button(false); };
    // The actions are built once, before there is a button. They catch this variable by reference,
    // so disable and Hide() act on the button of the current round.
    N5wControl* control = nullptr;
    const auto disable = [&] { control->state = N5wgWindow::Disabled; };
    const auto key = [&](int code) { return [this, code] { Type({code}); }; };

    // "held and left" step by step: the press sends 1, leaving sends 2, coming back with the mouse
    // button still down sends 1 again and the release sends 2. The kinds in pushed send on the
    // release instead, and only if the press began on them and the mouse stayed. Enter follows the
    // focus, which outlasts the mouse's leaving but not Hide().
    const struct {
        const char* what;
        std::vector<Kind> kinds;
        std::vector<std::function<void()>> actions;
        const char *toRoot, *toTarget; // commands
    } cases[] = {
        {"pressed only", pushed, {moveOn, press}, "", ""},
        {"click", pushed, {moveOn, press, release}, "", "1 "},
        {"left in between", pushed, {moveOn, press, moveOff, moveOn, release}, "", ""},
        {"released there only", pushed, {press, moveOn, release}, "", ""},
        {"disabled",
         {Plain, WithText, Radio, TwoCommands, OnColour, Switch},
         {disable, moveOn, press, release},
         "",
         ""},
        {"enter", pushed, {moveOn, key(Enter), key(PadEnter), key(Space)}, "1 1 ", ""},
        {"enter, when the mouse has left", pushed, {moveOn, moveOff, key(Enter)}, "1 ", ""},
        {"enter, scrolled away", pushed, {moveOn, [&] { control->Hide(); }, key(Enter)}, "", ""},
        {"enter, disabled with the focus", pushed, {moveOn, disable, key(Enter)}, "1 ", ""},
        {"radio", {Radio}, {moveOn, press, release}, "", "1 "},
        {"radio, enter", {Radio}, {moveOn, key(Enter)}, "1 ", "1 "},
        {"switch", {Switch}, {moveOn, press, release, press, release}, "", "10 11 "},
        {"switch, keys", {Switch}, {moveOn, key(Space), key(Enter), key(PadEnter)}, "", "10 11 10 "},
        {"held and left", {TwoCommands}, {moveOn, press, moveOff, moveOn, release}, "", "1 2 1 2 "},
        {"released elsewhere", {TwoCommands}, {moveOn, press, moveOff, release, moveOn}, "", "1 2 "},
        {"enter, two commands", {TwoCommands}, {moveOn, key(Enter)}, "", ""},
    };
    for (const auto& test : cases)
        for (const Kind kind : test.kinds) {
            // The last round may have left the mouse where the new button goes; the button should
            // meet it only through the case's own moveOn.
            MoveTo(50, 50);
            control = AddButton(kind, &target);
            for (const auto& action : test.actions)
                action();
            EXPECT_EQ(Commands(), test.toRoot) << test.what << ", kind " << kind;
            EXPECT_EQ(std::exchange(target.commands, ""), test.toTarget) << test.what << ", kind " << kind;
            delete control;
        }
}

TEST_F(Buttons, MayGoWhileTheyTellOfTheirUse) {
    for (const Kind kind : {Plain, WithText, Radio, TwoCommands, OnColour, Switch})
        for (const bool byKey : {false, true}) {
            MoveTo(50, 50);
            page->doomed = AddButton(kind);
            MoveTo(15, 15);
            if (byKey)
                Type({Enter});
            else
                Click(15, 15);
            // Enter makes the button with two commands send nothing, so that one outlives the
            // round and is deleted below. For the others the pointer is null by then and the
            // delete does nothing.
            EXPECT_EQ(page->doomed == nullptr, !byKey || kind != TwoCommands) << "kind " << kind;
            delete std::exchange(page->doomed, nullptr);
            Commands();
        }
}

TEST_F(Buttons, MayGoWhileTheMouseLightsThem) {
    static_cast<System&>(*system).takesKeys = false; // which they don't get
    for (const Kind kind : {Plain, WithText, Radio, TwoCommands, OnColour, Switch}) {
        MoveTo(50, 50);
        // Takes the focus back to the page, so that moving onto the next button gives it the focus
        // anew. No click or key is needed for that.
        N5wSetFocus(page);
        page->doomedByFocus = AddButton(kind);
        MoveTo(15, 15);
        EXPECT_EQ(page->doomedByFocus, nullptr) << "kind " << kind;
    }
}

TEST_F(Buttons, OfOneParentHaveOneSelectedAmongThem) {
    // A child's place counts from its parent's corner: 30 to 40 in a window that starts at 50 is
    // 80 to 90 on the page, where the click at (15, 85) lands.
    auto* elsewhere = Add(new N5wWindow(0, "", {0, 100, 50, 100}));
    const auto addRadio = [&](N5wWindow* parent, float left) {
        auto* radio =
            new N5wRadioButton(0, "", {left, left + 10, 30, 40}, Whole, 1, nullptr, look, &font, {});
        parent->AddChild(radio);
        return radio;
    };
    N5wRadioButton *first = addRadio(page, 10), *second = addRadio(page, 30),
                   *other = addRadio(elsewhere, 10);
    auto* box = static_cast<N5wCheckBox*>(AddButton(Switch));
    box->SetOn(true);
    Click(15, 85);
    Click(15, 35);
    Click(35, 35);
    EXPECT_FALSE(first->IsPressed());
    EXPECT_TRUE(second->IsPressed());
    EXPECT_TRUE(other->IsPressed());
    EXPECT_TRUE(box->IsOn());
    // One command for each click. Neither SetOn() nor losing the selection sends any.
    EXPECT_EQ(Commands(), "1 1 1 ");
}

TEST_F(Buttons, SoundAsTheirStateChanges) {
    std::string heard;
    NotedSound focus("focus", heard), press("press", heard), release("release", heard);
    N5wControl* button = AddButton(WithText);
    // Bit 0 of the state goes with the focus, bit 1 with being pressed.
    button->SetSound(0, N5wgWindow::BitSet, &focus);
    button->SetSound(1, N5wgWindow::BitSet, &press);
    button->SetSound(1, N5wgWindow::BitCleared, &release);
    const auto heardAfter = [&](const std::function<void()>& action) {
        heard.clear();
        action();
        return heard;
    };
    EXPECT_EQ(heardAfter([&] { MoveTo(15, 15); }), "focus off focus ");
    EXPECT_EQ(heardAfter([&] { Button(true); }), "press off press ");
    EXPECT_EQ(heardAfter([&] { Button(false); }), "release off release ");
    EXPECT_EQ(heardAfter([&] { Type({Enter}); }), "press off press ");
    // Pressed outside heardAfter(), which clears the notes first, so that only the leaving is
    // heard below: it drops the press without the release sound.
    Button(true);
    EXPECT_EQ(heardAfter([&] { MoveTo(50, 50); }), "") << "nothing was done";
}

TEST_F(Buttons, LookPressedWhenTheKeysTakeTheFocusFromUnderTheMouse) {
    look.pressed = nullptr; // as in the menus
    AddButton(WithText);
    MoveTo(15, 15);
    Button(true);
    // Of 480 by 360 pixels this is 10.4% across and 11.1% down, just inside the button's corner.
    const D3DCOLOR pressed = Render().At(50, 40);
    N5wSetFocus(page);
    EXPECT_EQ(Render().At(50, 40), pressed);
}

// Lines are centred on the button, each by itself and all as a block.
TEST_F(Buttons, CentreTheirCaption) {
    auto* button = new N5wButtonWithText(0, "", {20, 80, 20, 80}, Whole, 1, nullptr, look, &font, {Black});
    Add(button)->SetText("HHHH\nH");
    MoveTo(0, 0);
    const Picture picture = Render();
    // The rows and columns of letters, in pixels of 480 x 360.
    const auto edges = [&](UINT top, UINT bottom) {
        // The bounds start inside out, so the first pixel that isn't background sets all four.
        UINT left = picture.width, right = 0, first = picture.height, last = 0;
        for (UINT y = top; y < bottom; ++y)
            for (UINT x = 100; x < 380; ++x)
                if (picture.At(x, y) != 0x3A4A6E) {
                    left = std::min(left, x), right = std::max(right, x);
                    first = std::min(first, y), last = std::max(last, y);
                }
        // Middle, width, first and last row. The scan stays a few pixels inside the button, which
        // covers 96 to 384 across and 72 to 288 down, so that its edges don't pass for letters.
        return std::array{int(left + right) / 2, int(right - left), int(first), int(last)};
    };
    const auto upper = edges(80, 180), lower = edges(180, 280);
    EXPECT_NEAR(upper[0], 240, 1);
    EXPECT_NEAR(lower[0], 240, 1);
    EXPECT_GT(upper[1], 3 * lower[1]);
    EXPECT_NEAR(lower[2] - upper[2], font.GetHeight() * 360, 1) << "a line apart";
    EXPECT_NEAR((upper[2] + lower[3]) / 2, 180, 4) << "as a block";
}

TEST_F(Buttons, KeepLongCaptionsOnThem) {
    auto* button = new N5wButtonWithText(0, "", {20, 80, 20, 80}, Whole, 1, nullptr, look, &font, {Black});
    Add(button)->SetText("");
    MoveTo(0, 0);
    const Picture plain = Render();
    button->SetText("HHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHH");
    const Picture written = Render();
    UINT left = plain.width, right = 0; // of the letters
    for (UINT y = 0; y < plain.height; ++y)
        for (UINT x = 0; x < plain.width; ++x)
            if (written.At(x, y) != plain.At(x, y))
                left = std::min(left, x), right = std::max(right, x);
    // The button spans 20 to 80 percent of the width, pixels 96 to 384 of 480. No letter may
    // change a pixel beyond that, yet together they must span more than 240.
    EXPECT_GE(left, plain.width / 5);
    EXPECT_LE(right, plain.width * 4 / 5);
    EXPECT_GT(right - left, plain.width / 2) << "and fill it";
}
