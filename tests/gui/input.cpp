/*
 * Hands input events straight to the callback of a system and compares, as text and in order, what
 * the windows were told. Happened gives the notes since it was last asked, so a bare call drops
 * them. A test can set what a Noted window answers, or give it code to run on a message, such as
 * deleting itself or the whole system in the middle of an event.
 */
#include "tests/gui/noted.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

// A page with two windows beside each other, worked by what the input system reports.
class Input : public testing::Test {
protected:
    void SetUp() override {
        system->AddChild(page);
        page->AddChild(left);
        page->AddChild(right);
        N5wSetActiveSystem(system.get());
        system->SetCursorPosition(10, 10);
        // Puts the mouse over the left window before the test begins; the notes of this are
        // dropped, so the tests don't start with an enter.
        system->HitTest(system.get(), 0, 0);
        happened.clear();
    }

    int Send(std::uint32_t type, int index = 0, float value = 0) {
        return system->inputCallback(type, index, value, system.get());
    }

    std::unique_ptr<N5wSystem> system = std::make_unique<N5wSystem>(nullptr, N5wRectangle{0, 100, 0, 100});
    // They go with the system: resetting it deletes the page and, through it, its children.
    Noted *page = new Noted("page"), *left = new Noted("left", 0, 50), *right = new Noted("right", 51, 100);
};

TEST_F(Input, TwoQuickPressesInOnePlaceAreADoubleClick) {
    // A double click needs less than 500 milliseconds and less than 5 units on either axis since
    // the press before: 4 units after 499 still count. The last press is near and quick enough,
    // but falls on another window and so is a plain click.
    const struct {
        float x, y;
        int milliseconds; // after the press before
        const char* expected;
    } presses[] = {
        {10, 10, 1000, "left:down left:click10,10 "},
        {14, 14, 499, "left:down left:double "},
        {14, 14, 499, "left:down left:double "}, // and once more
        {14, 14, 500, "left:down left:click14,14 "},
        {19, 14, 10, "left:down left:click19,14 "},
        {19, 19, 10, "left:down left:click19,19 "},
        {49, 10, 1000, "left:down left:click49,10 "},
        {52, 10, 10, "left:leave right:enter right:down right:click52,10 "},
    };
    // The first press comes at -200 and the next at 299. Read as unsigned, the time starts close
    // to its upper end and wraps to a small number, yet the difference must stay 499.
    int now = -1200; // the clock wraps on the way
    for (const auto& press : presses) {
        system->SetCursorPosition(press.x, press.y);
        Send(8, now += press.milliseconds);
        EXPECT_EQ(Happened(), press.expected);
    }
    Send(9, now + 1); // each button has its own memory
    Send(9, now + 2);
    Send(10, now + 3);
    Send(2);
    EXPECT_EQ(Happened(),
              "right:rightdown right:rightclick right:rightdown right:rightdouble right:middleup ");
}

TEST_F(Input, TheMouseStaysOnTheScreenAndWithItsCaptor) {
    EXPECT_EQ(Send(16, 0, 1000), 0);
    EXPECT_EQ(Send(17, 0, -11), 0);
    EXPECT_EQ(Happened(), "left:leave right:enter right:move100,10 right:move100,0 ");
    // The captor gets the events although the mouse is over the other window, and neither window
    // is entered or left.
    N5wSetCapture(left);
    right->answer = left->answer = 7;
    Send(16, 0, -1);
    Send(8, 5000);
    Send(0);
    EXPECT_EQ(Send(18, 0, -2.5f), 7);
    EXPECT_EQ(Happened(), "left:move99,0 left:down left:click99,0 left:up left:wheel-2 ");
}

TEST_F(Input, AWindowThatIsGoneGetsNoClick) {
    left->Hide();
    // This press goes to the page. The one at 1010 is then only 20 milliseconds later in the same
    // place, and just the press on the left window between them keeps it from being a double
    // click.
    Send(8, 990);
    left->Show();
    Happened();
    left->then["down"] = [&] { delete left; };
    Send(8, 1000);
    EXPECT_EQ(Happened(), "page:leave left:enter left:down ~left ");
    Send(8, 1010); // nor is the page clicked twice, with the other one in between
    EXPECT_EQ(Happened(), "page:enter page:down page:click10,10 ");

    page->then["down"] = [&] { system.reset(); };
    // The handler empties the member in the middle of the call, so the test keeps the plain
    // pointer. After the handler returns, the system must not touch itself or send the click.
    N5wSystem* gone = system.get();
    gone->inputCallback(8, 1020, 0, gone);
    EXPECT_EQ(Happened(), "page:down ~page ~right ");
}

TEST_F(Input, NothingStaysLitOnceTheMouseMovesSomethingElse) {
    N5wSetActiveSystem(nullptr);
    EXPECT_EQ(Happened(), "left:leave ");
    EXPECT_EQ(system->GetHoverWindow(), system.get());
}

TEST_F(Input, KeysAndTheWheelGoUpUntilSomebodyTakesThem) {
    N5wSetFocus(left);
    Happened();
    EXPECT_EQ(Send(18, 0, 3), 0);
    EXPECT_EQ(Send(19, 28), 0);
    EXPECT_EQ(Send(20, 28), 0);
    EXPECT_EQ(Happened(), "left:wheel3 page:wheel3 left:key28,0 page:key28,0 "
                          "left:focusedkeyup left:keyup28 page:keyup28 ");
    left->answer = 1;
    Send(19, 28);
    Send(20, 28);
    EXPECT_EQ(Happened(), "left:key28,0 left:focusedkeyup left:keyup28 ");

    left->answer = 0;
    // The window is gone when its handler returns, yet the page still hears of the key, so the way
    // up can't be read from the window after the call.
    left->then["keyup28"] = [&] { delete left; };
    Send(20, 28);
    EXPECT_EQ(Happened(), "left:focusedkeyup left:keyup28 ~left page:keyup28 ");

    N5wSetFocus(right);
    Happened();
    Noted popup("popup");
    system->SetPopup(&popup);
    Send(19, 28);
    Send(20, 28);
    EXPECT_EQ(Happened(), "");
}

} // namespace
