/*
 * Renders windows on a screen of 100 by 100 pixels and compares single pixels with the colours
 * expected there; sounds and the keyboard focus are compared as text instead. The fixture loads
 * the block font and activates a system of its own, and Add hangs windows into that system.
 * Nothing is waited for: the tests shift a window's start times back, hand events to the system or
 * call a window's methods directly.
 */
#include "engine/gui/expert_window.h"
#include "engine/gui/hint.h"
#include "engine/gui/progress_bar.h"
#include "tests/gui/block_font.h"
#include "tests/gui/keys.h"
#include "tests/gui/screen.h"
#include "tests/support/effects.h"

namespace {

constexpr DWORD Red = DevMakeColor(255, 0, 0, 255), Green = DevMakeColor(0, 255, 0, 255),
                Blue = DevMakeColor(0, 0, 255, 255), White = 0xFFFFFFFF;

// A screen on which a unit is a pixel.
class DrawnWindows : public Screen {
protected:
    DrawnWindows()
        : Screen(100, 100) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        ASSERT_EQ(BlockFont::Load(font), S_OK);
        system = std::make_unique<N5wgSystem>(nullptr, N5wRectangle{0, 100, 0, 100});
        N5wSetActiveSystem(system.get());
    }

    template <class Window>
    Window* Add(Window* window) {
        system->AddChild(window);
        return window;
    }
};

// Every kind of window, each followed by another: what one leaves behind must not hide or colour the next.
TEST_F(DrawnWindows, StandBesideEachOtherOnOnePage) {
    // The four colours lie side by side, 10 texels each, so a pixel's colour tells which part of
    // the texture it shows. Pixel 45 is 35 units into the first window, in the last quarter, and
    // so yellow.
    const TestTexture columns(40, 4, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00}),
        grey(4, 4, {0xFF808080});
    N5wgCursor cursor(grey, 5, 5);
    system->SetCursor(&cursor);
    system->SetCursorPosition(90, 90);

    // Children are placed from the page's left edge at 10, so a child at 45 begins at pixel 55.
    auto* page = Add(new N5wExpertWindow(0, "page", {10, 100, 0, 100}, DevMakeColor(0, 0, 64, 255), nullptr));
    const auto add = [&](auto* window) {
        page->AddChild(window);
        return window;
    };
    add(new N5wTextureText(0, "texture", {0, 40, 0, 10}, {0, 1, 0, 1}, columns));
    add(new N5wTextureText2TexCoord(0, "two", {45, 85, 0, 10}, {0, 1, 0, 1}, {0, 1, 0, 1}, columns));
    auto* framed = add(new N5wTextureWindow(0, "framed", {5, 35, 20, 25}, {Green}));
    // The window covers pixels 15 to 45 across and 20 to 25 down. The frame adds 5 on each side,
    // hence 10 to 50 and 15 to 30, with the grey points (12, 17) and (48, 28) in opposite corners.
    framed->SetSupportFrame(5, 5, White, grey, {0, 1, 0, 1});
    const N5wLineVertex line[] = {{0, 2.5f, 0, 0xFFFF0000}, {10, 2.5f, 0, 0xFFFF0000}};
    framed->SetLines(line);
    // Half of the bar covers 55 to 75 and must cut the texture, not squeeze it: pixel 72 is then
    // green, while four squeezed columns of 5 pixels would put yellow there.
    add(new N5wProgressBar(0, "bar", {45, 85, 15, 25}, {0, 1, 0, 1}, columns))->value = 0.5f;
    // A quarter of 20 units grows from the bottom, so only 45 to 50 is filled, over the full
    // width.
    add(new N5wVerticalProgressBar(0, "upright", {45, 85, 30, 50}, {0, 1, 0, 1}, columns))->value = 0.25f;
    add(new N5wText(0, "text", {0, 40, 40, 50}, &font, Red))->fontHeight = true;
    // The line above yields the flag it sets, not the window, so the text window is reached as the
    // page's last child.
    static_cast<N5wText*>(page->GetLastChild())->SetText("aaaa");
    add(new N5wTextureWindow(0, "last", {0, 85, 60, 70}, {0, 0.25f, 0, 1}, {.normal = columns}));

    const Picture picture = Render();
    picture.SavePng("page.png");
    const struct {
        UINT x, y;
        D3DCOLOR colour;
        const char* what;
    } points[] = {
        {5, 50, 0, "beside the page"},
        {50, 95, 0x000040, "the page"},
        {15, 5, 0xFF0000, "a texture"},
        {45, 5, 0xFFFF00, "its right end"},
        {60, 5, 0xFF0000, "two sets"},
        {12, 17, 0x808080, "a frame"},
        {48, 28, 0x808080, "its other corner"},
        {40, 23, 0x00FF00, "what it frames"},
        {20, 22, 0xFF0000, "a line"},
        {58, 20, 0xFF0000, "half a bar"},
        {72, 20, 0x00FF00, "its end"},
        {80, 20, 0x000040, "its other half"},
        {60, 42, 0x000040, "three quarters of an upright bar"},
        {60, 48, 0xFF0000, "its last quarter"},
        {90, 48, 0xFFFF00, "as wide as ever"},
        {50, 65, 0xFF0000, "the last window"},
        {92, 92, 0x808080, "the cursor"},
    };
    for (const auto& [x, y, colour, what] : points)
        EXPECT_EQ(picture.At(x, y), colour) << what;
    // The first letter starts at (10, 40), which makes this its texel (3, 3). The page has no red
    // of its own, so the red part is the letter's alpha alone; times 17, a step of 15 becomes 255.
    EXPECT_EQ(picture.At(13, 43) >> 16, D3DCOLOR(BlockFont::Alpha(3, 3) * 17)) << "red letters";
}

TEST_F(DrawnWindows, LookAsTheirStateSays) {
    const TestTexture red(4, 4, {0xFFFF0000}), green(4, 4, {0xFF00FF00}), blue(4, 4, {0xFF0000FF}),
        yellow(4, 4, {0xFFFFFF00}), grey(4, 4, {0xFF808080});
    auto* textured = Add(
        new N5wTextureWindow(0, "textured", {0, 50, 0, 100}, {0, 1, 0, 1}, {red, green, blue, yellow, grey}));
    // The fourth colour has alpha 0, so in state 3 this window leaves the screen black.
    auto* plain = Add(new N5wTextureWindow(0, "plain", {50, 100, 0, 100},
                                           {Red, Green, Blue, DevMakeColor(9, 9, 9, 0), White, White}));
    const struct {
        DWORD state;
        D3DCOLOR textured, plain;
    } states[] = {{0, 0xFF0000, 0xFF0000},
                  {1, 0x00FF00, 0x00FF00},
                  {2, 0x0000FF, 0x0000FF},
                  {3, 0xFFFF00, 0},
                  {7, 0x808080, 0xFFFFFF}}; // a disabled window is neither focused nor pressed
    for (const auto& [state, texturedColour, plainColour] : states) {
        textured->state = plain->state = state;
        const Picture picture = Render();
        EXPECT_EQ(picture.At(25, 50), texturedColour) << state;
        EXPECT_EQ(picture.At(75, 50), plainColour) << state;
    }
    // Render itself corrected the state: 7 went in, and only the bit for disabled is left.
    EXPECT_EQ(textured->state, 4u);
}

// A window on which the mouse rested for some milliseconds more.
struct RestedWindow : N5wTextureText {
    using N5wTextureText::N5wTextureText;
    // Moves both start times back by the same amount, so that the test needn't wait and the two
    // keep their distance.
    void Rest(DWORD milliseconds) {
        hoverStart -= milliseconds;
        tooltipStart -= milliseconds;
    }
};

TEST_F(DrawnWindows, ShowTheirTooltipOnceWhenTheMouseRests) {
    const TestTexture grey(4, 4, {0xFF808080});
    auto* window = Add(new RestedWindow(0, "window", {2, 12, 40, 50}, {0, 1, 0, 1}, grey));
    Add(new N5wWindow(0, "neighbour", {50, 100, 0, 100}));
    // The text holds a backslash followed by n, not a line break; the hint splits its lines there.
    auto* hint = new N5wgHint({0, 1, 0, 1}, 2, 2, grey, &font, "aaaa\\naaaaaaaa");
    window->SetTooltip(hint);
    const auto moveTo = [&](float x) {
        N5wSystem::OnInputEvent(MouseX, 0, x - system->GetCursorPosition().x, system.get());
    };
    const auto isShown = [&] { return Render().At(20, 35) != 0; };

    moveTo(5);
    EXPECT_FALSE(isShown());
    window->Rest(400);
    moveTo(6); // begins again
    // Had the move not begun the time again, 800 milliseconds would have passed by now and the
    // hint would show.
    window->Rest(400);
    EXPECT_FALSE(isShown());
    window->Rest(200);
    EXPECT_TRUE(isShown());
    // Two lines, the longer of 32 pixels, and half a border round them; not beyond the screen.
    const N5wRectangle& box = hint->pieces[N5wgHint::Background]->GetRectangle();
    // The edges count from the window's corner at (2, 40). Eight letters of 4 pixels and 1 on
    // either side make a width of 34, starting at the screen's edge; two lines make a height of
    // 10.
    EXPECT_FLOAT_EQ(box.left, -2);
    EXPECT_FLOAT_EQ(box.right, 32);
    EXPECT_FLOAT_EQ(box.top, -10);
    EXPECT_FLOAT_EQ(box.bottom, 0);
    window->Rest(5100);
    EXPECT_FALSE(isShown());
    // Once its time has run out, more rest doesn't bring the hint back; leaving the window and
    // returning does.
    window->Rest(5100);
    EXPECT_FALSE(isShown());
    moveTo(60);
    moveTo(5);
    window->Rest(600);
    EXPECT_TRUE(isShown());
    moveTo(60);
    EXPECT_FALSE(isShown());
    N5wSetCapture(window); // hears of the mouse, but isn't under it
    moveTo(70);
    window->Rest(600);
    EXPECT_FALSE(isShown());
}

struct StateSound : N5wSound {
    void Play(bool) override { noted += "play "; }
    void Stop() override { noted += "stop "; }
    void Rewind() override { noted += "rewind "; }
    std::string noted;
};

TEST_F(DrawnWindows, SoundWhenBitsOfTheirStateChange) {
    N5wgWindow window(0, "window", {0, 1, 0, 1});
    StateSound lostFocus, pressed, released;
    window.SetSound(0, N5wgWindow::BitCleared, &lostFocus);
    window.SetSound(1, N5wgWindow::BitSet, &pressed);
    window.SetSound(1, N5wgWindow::BitCleared, &released);
    // From state 1 to state 2, bit 0 is cleared and bit 1 set, so the first two sounds play and
    // the third, for bit 1 cleared, stays silent.
    window.PlayStateSounds(1, 2);
    EXPECT_EQ(lostFocus.noted + "| " + pressed.noted + "| " + released.noted,
              "stop rewind play | stop rewind play | ");
}

struct Control : N5wWindow {
    Control(const char* name, int takesFocus = 1)
        : N5wWindow(0, name, {0, 1, 0, 1})
        , takesFocus(takesFocus) {}
    int CanFocus() override { return takesFocus; }
    int takesFocus;
};

TEST_F(DrawnWindows, PagesMoveTheFocusRoundTheirControls) {
    auto* page = Add(new N5wExpertWindow(0, "page", {0, 100, 0, 100}, 0, nullptr));
    page->Show();
    EXPECT_EQ(N5wGetFocus(), page);
    EXPECT_EQ(page->OnKeyUp(Down, 0), 0); // has no children
    for (Control* control : {new Control("label", 0), new Control("first"), new Control("hidden"),
                             new Control("list"), new Control("end", 0)})
        page->AddChild(control);
    page->GetFirstChild()->GetNext()->GetNext()->Hide();
    auto* button = new Control("button of the list");
    page->GetLastChild()->GetPrevious()->AddChild(button);

    const auto press = [&](int key) {
        EXPECT_EQ(page->OnKeyUp(key, 0), key != Enter);
        return N5wGetFocus()->GetName();
    };
    // Hidden children and those that refuse the focus are passed over, and the way wraps round:
    // after "list" come "end" and "label", which both refuse, then "first".
    EXPECT_EQ(press(Down), "first");
    EXPECT_EQ(press(Down), "list");
    EXPECT_EQ(press(Down), "first");
    EXPECT_EQ(press(Up), "list");
    N5wSetFocus(page);
    EXPECT_EQ(press(Up), "list");
    N5wSetFocus(button);
    EXPECT_EQ(press(Enter), "button of the list");
    // The button isn't a child of the page itself, so the way starts from the list that holds it.
    EXPECT_EQ(press(Up), "first");
    // Now "first" alone takes the focus, so the search has to come round to where it began and
    // stop there.
    static_cast<Control*>(button->GetParent())->takesFocus = 0;
    EXPECT_EQ(press(Up), "first");
}

} // namespace
