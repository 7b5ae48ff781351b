/*
 * Gives window tests a window that writes what happens to it into one shared string, so a test can
 * compare the order of events across several windows. Note adds the window's name and the event,
 * then runs the handler stored under the same text. The string grows until Happened takes it, so a
 * test has to empty it before the part it wants to look at.
 */
#pragma once

#include "engine/gui/system.h"

#include <functional>
#include <map>
#include <string>
#include <utility>

inline std::string happened;

inline std::string Happened() { return std::exchange(happened, ""); }

// Notes what happens to it, and does what a test tells it to do then.
class Noted : public N5wWindow {
public:
    using Event = std::string;

    Noted(const char* name, float left = 0, float right = 100, float top = 0, float bottom = 100)
        : N5wWindow(0, name, {left, right, top, bottom}) {}
    ~Noted() override { happened += "~" + GetName() + " "; }

    // The key is the whole event text with its numbers: a click at 3, 4 is found under "click3,4",
    // not under "click".
    std::map<Event, std::function<void()>> then;
    int answer = 0; // to the wheel and to keys

    void OnDraw() override { Note("draw"); }
    // "( " stands for a relative origin and "[ " for an absolute one; PopOrigin closes both with
    // the same ")".
    void PushOrigin(int relative) override { happened += relative ? "( " : "[ "; }
    void PopOrigin() override { happened += ") "; }
    void OnMouseEnter(float, float) override { Note("enter"); }
    void OnMouseLeave(float, float) override { Note("leave"); }
    void OnMouseMove(float x, float y) override { Note("move" + Place(x, y)); }
    void OnLeftButtonDown(float, float) override { Note("down"); }
    void OnLeftButtonUp(float, float) override { Note("up"); }
    void OnLeftClick(float x, float y) override { Note("click" + Place(x, y)); }
    void OnLeftDoubleClick(float, float) override { Note("double"); }
    void OnRightButtonDown(float, float) override { Note("rightdown"); }
    void OnRightClick(float, float) override { Note("rightclick"); }
    void OnRightDoubleClick(float, float) override { Note("rightdouble"); }
    void OnMiddleButtonUp(float, float) override { Note("middleup"); }
    int OnMouseWheel(int delta) override { return Note("wheel" + std::to_string(delta)); }
    int OnKeyDown(int key, int extra) override {
        return Note("key" + std::to_string(key) + "," + std::to_string(extra));
    }
    int OnKeyUp(int key, int) override { return Note("keyup" + std::to_string(key)); }
    // Takes the key whatever answer says, unlike the other two key operations.
    int OnKeyUpFocused(int, int) override { return Note("focusedkeyup"), 1; }
    void OnFocusGained() override { Note("gained"); }
    void OnFocusLost() override { Note("lost"); }
    int OnActivate(int entered) override { return Note(entered ? "activated" : "deactivated"), 0; }
    void OnCommand(std::intptr_t command) override { Note("command" + std::to_string(command)); }

private:
    static std::string Place(float x, float y) {
        return std::to_string(int(x)) + "," + std::to_string(int(y));
    }
    int Note(const Event& event) {
        const int given = answer; // this may be gone soon
        // Written before the handler runs, so a window that deletes itself reads "old:leave ~old
        // ". After the handler no member may be touched.
        happened += GetName() + ":" + event + " ";
        if (const auto found = then.find(event); found != then.end())
            std::function<void()>(found->second)(); // a copy: the window may go
        return given;
    }
};
