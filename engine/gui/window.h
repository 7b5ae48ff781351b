#pragma once

#include "engine/core/weak.h"

#include <cstdint>
#include <string>

// Windows: the base of every page, control and tooltip, and of the root of each GUI.
//
//   class QuitPage : public N5wWindow {
//   public:
//       QuitPage() : N5wWindow(0, "Quit", {25, 75, 30, 70}) { AddChild(new YesButton); }
//       void OnCommand(std::intptr_t command) override { ... }
//   };
//
// Places. A rectangle is given as left, right, top, bottom, relative to its parent's left and top edges. The
// whole screen is 100 units wide and 100 high, y grows downwards. Positions of the mouse are always those on
// the screen.
//
// Ownership. Windows are made with `new` and belong to the window that they are added to, which deletes them
// with itself. They may be deleted before, by anybody: they leave their parent, the focus and the mouse by
// themselves.
//
// Handlers. Everything that happens to a window arrives at one of the operations that begin with "On". A
// handler may delete any window, its own too; a window that is gone gets nothing more. Whoever calls a
// handler holds on to windows by WeakReference. OnDraw alone must leave its own window and those around it
// alive, since they still have to take back their transforms.
//
// Everything here belongs to the main thread.

struct N5wPoint {
    float x, y;
};

struct N5wRectangle {
    float left, right, top, bottom;

    float Width() const { return right - left; }
    float Height() const { return bottom - top; }
};

class N5wWindow : public WeakTarget {
public:
    N5wWindow(int identifier, const char* name, const N5wRectangle& place);
    virtual ~N5wWindow();
    N5wWindow(const N5wWindow&) = delete;
    N5wWindow& operator=(const N5wWindow&) = delete;

    // ---- The tree. Children are drawn from the first to the last, so the last one lies on top.

    void AddChild(N5wWindow* child);
    // The child is drawn and hit with the others but has no parent: it is the root of its own windows, to
    // which they send their commands and where keys stop.
    void AddChildUnparented(N5wWindow* child);
    // Takes the window out of the tree. It belongs to the caller again.
    void Unlink();

    N5wWindow* GetParent() const { return parent; }
    N5wWindow* GetRoot(); // the window at the end of the parents, perhaps this one
    N5wWindow* GetFirstChild() const { return firstChild; }
    N5wWindow* GetLastChild() const { return lastChild; }
    N5wWindow* GetNext() const { return next; }
    N5wWindow* GetPrevious() const { return previous; }

    // ---- What a window is

    int GetIdentifier() const { return identifier; } // the creator's own number
    const std::string& GetName() const { return name; }
    void SetName(const char* text) { name = text; }

    // Hidden windows are neither drawn nor hit, and their children with them.
    void Show();
    void Hide();
    bool IsVisible() const { return visible; }

    const N5wRectangle& GetRectangle() const { return rectangle; }
    N5wRectangle SetRectangle(const N5wRectangle& place); // gives the one before
    N5wPoint GetScreenPosition() const;                   // of the left upper corner, through all parents

    // While a window has a popup, the mouse reaches nothing of the window but the popup, whose rectangle
    // is one on the screen. A popup of the root keeps the keys away too. Popups belong to who made them;
    // pages that ask something may use them.
    void SetPopup(N5wWindow* window) { popup = window; }
    N5wWindow* GetPopup() const { return popup.Get(); }
    static bool HasNoPopup(N5wWindow* window); // its root has none

    // ---- Drawing

    // Draws the window, then its children above it. The window itself draws into the unit square.
    void DrawTree();

    virtual void PushOrigin(int /*relative*/) {} // 1: to the current transform, 0: to the screen
    virtual void PopOrigin() {}
    virtual void PushSize() {}
    virtual void PopSize() {}
    virtual void OnDraw() {}

    // ---- What happens to a window. A result of 0 says "not mine": then the parent is asked.

    virtual void OnShow() {}
    virtual void OnHide() {}

    virtual void OnMouseEnter(float /*x*/, float /*y*/) {}
    virtual void OnMouseLeave(float /*x*/, float /*y*/) {}
    virtual void OnMouseMove(float /*x*/, float /*y*/) {}
    virtual int OnMouseWheel(int /*delta*/) { return 0; }

    // Each press is followed by a click or, soon after the one before, by a double click.
    virtual void OnLeftButtonDown(float /*x*/, float /*y*/) {}
    virtual void OnLeftButtonUp(float /*x*/, float /*y*/) {}
    virtual void OnLeftClick(float /*x*/, float /*y*/) {}
    virtual void OnLeftDoubleClick(float /*x*/, float /*y*/) {}
    virtual void OnRightButtonDown(float /*x*/, float /*y*/) {}
    virtual void OnRightButtonUp(float /*x*/, float /*y*/) {}
    virtual void OnRightClick(float /*x*/, float /*y*/) {}
    virtual void OnRightDoubleClick(float /*x*/, float /*y*/) {}
    virtual void OnMiddleButtonDown(float /*x*/, float /*y*/) {}
    virtual void OnMiddleButtonUp(float /*x*/, float /*y*/) {}
    virtual void OnMiddleClick(float /*x*/, float /*y*/) {}
    virtual void OnMiddleDoubleClick(float /*x*/, float /*y*/) {}

    // Scan codes of platform/input.h. Controls act when a key is released.
    virtual int OnKeyDown(int /*scanCode*/, int /*extra*/) { return 0; }
    virtual int OnKeyUp(int /*scanCode*/, int /*extra*/) { return 0; }
    virtual int OnKeyUpFocused(int /*scanCode*/, int /*extra*/) { return 0; } // before OnKeyUp, focus only

    virtual int CanFocus() { return 0; }
    // Who gets the keys when the mouse touches a window inside.
    virtual N5wWindow* FindKeyOwner(N5wWindow* touched) {
        return holder ? holder->FindKeyOwner(touched) : touched;
    }
    virtual void OnFocusGained() {}
    virtual void OnFocusLost() {}
    virtual int OnActivate(int /*entered*/) { return 0; } // a root: the focus came into its tree or left it

    // A control of this root was used; the number is the one that the control was given.
    virtual void OnCommand(std::intptr_t /*command*/) {}

    // Numbers that nobody sends yet.
    virtual void OnMessage64() {}
    virtual void OnMessage65() {}
    virtual void OnMessage80(std::intptr_t /*parameter*/) {}
    virtual void OnMessage256() {}
    virtual void OnMessage257() {}

private:
    void Append(N5wWindow* child, N5wWindow* childParent);

    int identifier;
    std::string name;
    bool visible = true;
    N5wWindow *previous = nullptr, *next = nullptr;
    N5wWindow* parent = nullptr;
    N5wWindow* holder = nullptr; // in whose list it is: the parent, if it has one
    N5wWindow *firstChild = nullptr, *lastChild = nullptr;
    WeakReference<N5wWindow> popup;
    N5wRectangle rectangle;
};

// ---- Messages: the operations by number. The parameter of mouse messages points to an N5wPoint.

enum N5wMessage {
    N5wDraw = 1,
    N5wShow = 2,
    N5wHide = 3,
    N5wMouseMove = 8,
    N5wMouseEnter = 9,
    N5wMouseLeave = 10,
    N5wLeftClick = 11,
    N5wLeftButtonDown = 12,
    N5wLeftButtonUp = 13,
    N5wRightClick = 14,
    N5wRightButtonDown = 15,
    N5wRightButtonUp = 16,
    N5wMiddleClick = 17,
    N5wMiddleButtonDown = 18,
    N5wMiddleButtonUp = 19,
    N5wMouseWheel = 20,
    N5wLeftDoubleClick = 21,
    N5wRightDoubleClick = 22,
    N5wMiddleDoubleClick = 23,
    N5wKeyUp = 32,
    N5wKeyUpFocused = 33,
    N5wKeyDown = 35,
    N5wFocusGained = 48,
    N5wFocusLost = 49,
    N5wActivate = 50,
    N5wCommand = 96,
};

// Gives the operation's result, or 0 when it has none, the number is unknown or there is no window.
int N5wSendMessage(N5wWindow* window, int message, int extra, std::intptr_t parameter);
int N5wSendMessage(N5wWindow* window, int message, const N5wPoint& position);

// ---- Who gets the input: one system, one focus and one captor at a time. All are forgotten when they die.

class N5wSystem;

// The active system gets the input, and with it the focus. Gives the one before.
N5wSystem* N5wSetActiveSystem(N5wSystem* system);
N5wSystem* N5wGetActiveSystem();

// The window that keys go to. The old one hears of it first, then the roots if they differ, then the new one;
// all of them still see the old focus. Gives the window before, or null without an active system.
N5wWindow* N5wSetFocus(N5wWindow* window);
N5wWindow* N5wGetFocus();

// The window that gets the mouse wherever the cursor is. Gives the one before.
N5wWindow* N5wSetCapture(N5wWindow* window);
N5wWindow* N5wGetCapture();
int N5wReleaseCapture(); // 1
