/*
 * Pins down the order in which windows hear of hits, drawing, focus and messages, and what goes on
 * when one is deleted meanwhile. Most tests build a small tree of Noted windows under a system of
 * their own, provoke something and compare the log with one string. Deleting a window takes its
 * children along. Hit moves the cursor and asks for the window there, which also sends the enter
 * and leave events.
 */
#include "tests/gui/noted.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

class Windows : public testing::Test {
protected:
    // The active system and the log are global and outlast a test, so each test starts by setting
    // both anew.
    void SetUp() override {
        N5wSetActiveSystem(system.get());
        happened.clear();
    }

    Noted* Add(N5wWindow* parent, Noted* child) {
        parent->AddChild(child);
        return child;
    }

    N5wWindow* Hit(float x, float y) {
        system->SetCursorPosition(x, y);
        return system->HitTest(system.get(), 0, 0);
    }

    std::unique_ptr<N5wSystem> system = std::make_unique<N5wSystem>(nullptr, N5wRectangle{0, 100, 0, 100});
};

TEST_F(Windows, TheDeepestAndLastWindowUnderTheCursorIsHit) {
    // On the screen below covers 20 to 40 across and above 30 to 50, both from 20 to 40 down. At
    // 35, 25 they overlap, and above wins because it was added later.
    Noted* page = Add(system.get(), new Noted("page", 10, 60, 10, 60));
    Noted* below = Add(page, new Noted("below", 10, 30, 10, 30));
    Noted* above = Add(page, new Noted("above", 20, 40, 10, 30));
    Noted* popup = new Noted("popup", 0, 5, 0, 5);

    EXPECT_EQ(Hit(25, 25), below);
    EXPECT_EQ(Hit(35, 25), above);
    EXPECT_EQ(Hit(50, 40), above); // right and bottom edges
    EXPECT_EQ(Hit(60, 60), page);
    EXPECT_EQ(Happened(), "below:enter below:leave above:enter above:leave page:enter ");
    // Outside the system nothing is hit, and page isn't told that the cursor has left it.
    EXPECT_EQ(Hit(101, 50), nullptr);
    EXPECT_EQ(Happened(), "");
    above->Hide();
    EXPECT_EQ(Hit(45, 25), page);
    EXPECT_TRUE(N5wWindow::HasNoPopup(below));
    system->SetPopup(popup); // on the screen, and nothing beside it
    EXPECT_FALSE(N5wWindow::HasNoPopup(below));
    EXPECT_EQ(Hit(25, 25), nullptr);
    EXPECT_EQ(Hit(5, 5), popup);
    // Its death also ends its time as the popup, so the windows below can be hit again.
    delete popup;
    EXPECT_EQ(Hit(25, 25), below);
}

TEST_F(Windows, DrawFromFirstToLastInTheirParents) {
    Noted* page = Add(system.get(), new Noted("page"));
    Noted* first = Add(page, new Noted("first"));
    Noted* second = Add(page, new Noted("second"));
    Add(page, new Noted("third"));
    page->DrawTree();
    EXPECT_EQ(Happened(), "( page:draw ( first:draw ) ( second:draw ) ( third:draw ) ) ");

    // The loop over the children has to survive that the next one dies: third is still drawn.
    first->then["draw"] = [&] { delete second; };
    Noted popup("popup");
    page->SetPopup(&popup);
    page->DrawTree();
    EXPECT_EQ(Happened(), "( page:draw ( first:draw ~second ) ( third:draw ) ) [ popup:draw ) ");
}

TEST_F(Windows, TheFocusTellsWindowsAndTheirRoots) {
    Noted* page = Add(system.get(), new Noted("page"));
    Noted* a = Add(page, new Noted("a"));
    Noted* b = Add(page, new Noted("b"));
    Noted* menu = new Noted("menu"); // drawn in the system, but a root of its own
    system->AddChildUnparented(menu);
    Noted* c = Add(menu, new Noted("c"));
    EXPECT_EQ(c->GetRoot(), menu);

    EXPECT_EQ(N5wGetFocus(), system.get());
    N5wSetFocus(a);
    EXPECT_EQ(N5wSetFocus(b), a);
    EXPECT_EQ(Happened(), "a:gained a:lost b:gained ");
    // While c hears that it gains the focus, N5wGetFocus still names b.
    c->then["gained"] = [&] { EXPECT_EQ(N5wGetFocus(), b); };
    N5wSetFocus(c);
    EXPECT_EQ(N5wGetFocus(), c);
    // Otherwise the next N5wSetFocus(c), which comes from no focus at all, would run the check for
    // b again and fail.
    c->then.clear();
    EXPECT_EQ(Happened(), "b:lost menu:activated c:gained ");
    N5wSetFocus(nullptr);
    EXPECT_EQ(Happened(), "c:lost menu:deactivated ");
    EXPECT_EQ(N5wGetFocus(), nullptr);

    N5wSetFocus(c);
    N5wSetCapture(c);
    Happened();
    delete menu;
    // Dying windows get no "lost" or "deactivated", but focus and capture must let go of them.
    EXPECT_EQ(Happened(), "~menu ~c ");
    EXPECT_EQ(N5wGetFocus(), nullptr);
    EXPECT_EQ(N5wGetCapture(), nullptr);
    EXPECT_EQ(system->GetLastChild(), page);
    system.reset();
    EXPECT_EQ(N5wGetActiveSystem(), nullptr);
    EXPECT_EQ(N5wSetFocus(nullptr), nullptr);
}

// Each case deletes a window in a handler, in the middle of what happens to it.
TEST_F(Windows, MayDieInTheirOwnHandlers) {
    // The handler of window for event deletes victim. In the first row old dies as the cursor
    // leaves it, so it never hears "lost", while new still gains the focus. In the second new dies
    // before it is entered, so nothing is hit and the focus stays where it is.
    const struct {
        const char *window, *event, *victim, *expected;
    } cases[] = {
        {"old", "leave", "old", "old:leave ~old new:enter new:gained "},
        {"old", "leave", "new", "old:leave ~new "},
        {"new", "enter", "new", "old:leave new:enter ~new "},
        {"old", "leave", "page", "old:leave ~page ~old ~new "},
        {"old", "lost", "old", "old:leave new:enter old:lost ~old new:gained "},
        {"old", "lost", "new", "old:leave new:enter old:lost ~new "},
        {"new", "gained", "new", "old:leave new:enter old:lost new:gained ~new "},
        {"old", "lost", "page", "old:leave new:enter old:lost ~page ~old ~new "},
    };
    for (const auto& [window, event, victim, expected] : cases) {
        SCOPED_TRACE(expected);
        std::map<std::string, Noted*> windows;
        windows["page"] = Add(system.get(), new Noted("page"));
        windows["old"] = Add(windows["page"], new Noted("old", 0, 50));
        windows["new"] = Add(windows["page"], new Noted("new", 51, 100));
        // Cursor and focus both start in old; what that logs is thrown away before the part that
        // counts.
        N5wSetFocus(Hit(10, 10));
        windows[window]->then[event] = [&] { delete windows[victim]; };
        Happened();
        if (N5wWindow* hit = Hit(90, 10))
            N5wSetFocus(hit);
        EXPECT_EQ(Happened(), expected);
        // Some rows have deleted page already, so this clears whatever is left before the next
        // row.
        while (system->GetFirstChild())
            delete system->GetFirstChild();
    }
}

TEST_F(Windows, MessagesReachTheirOperations) {
    Noted window("w");
    window.answer = 5;
    const N5wPoint position = {3, 4};
    EXPECT_EQ(N5wSendMessage(&window, N5wLeftClick, position), 0);
    EXPECT_EQ(N5wSendMessage(&window, N5wMouseWheel, 0, -120), 5);
    // The key comes last and the extra value before it, so 7, 28 is logged as "key28,7".
    EXPECT_EQ(N5wSendMessage(&window, N5wKeyDown, 7, 28), 5);
    EXPECT_EQ(N5wSendMessage(&window, N5wCommand, 0, 4869), 0);
    // No operation belongs to these two numbers: they give 0 although answer is 5, and log
    // nothing.
    EXPECT_EQ(N5wSendMessage(&window, 4, 0, 0) + N5wSendMessage(&window, 97, 0, 0), 0);
    EXPECT_EQ(Happened(), "w:click3,4 w:wheel-120 w:key28,7 w:command4869 ");
}

TEST_F(Windows, RememberTheRectangleBefore) {
    Noted window("w", 1, 2, 3, 4);
    window.SetRectangle({5, 6, 7, 8});
    // What comes back is the rectangle that was just replaced, so right is the 6 from the line
    // above.
    EXPECT_EQ(window.SetRectangle({9, 9, 9, 9}).right, 6);
}

} // namespace
