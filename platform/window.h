#pragma once

#include "platform/types.h"

#include <cstdint>
#include <functional>
#include <string>

// Messages that a window procedure gets, with the numbers and parameters that the game knows.
enum MessageCode : std::uint32_t {
    WM_CREATE = 0x0001,
    WM_DESTROY = 0x0002,
    WM_ACTIVATE = 0x0006, // first: low word 1 active or 0 not, high word 1 when minimised
    WM_PAINT = 0x000F,
    WM_CLOSE = 0x0010,   // first: 1 when the player closes the window; unhandled, it destroys it
    WM_QUIT = 0x0012,    // first: the exit code; belongs to no window
    WM_KEYDOWN = 0x0100, // first: 27 Escape, 32 Space, else the key's letter as a capital; no repeats
    WM_USER = 0x0400,    // from here on the program's own
};

class Window;
struct Message {
    Window* window = nullptr;
    std::uint32_t code = 0;
    std::uintptr_t first = 0;
    std::intptr_t second = 0;
};

// A window, made and used by the main thread. On the desktop it begins with a picture of the given size inside;
// a fullscreen one covers the screen as it is, and whoever draws fits the picture in.
class Window {
public:
    // Returns true when the message needs no default handling. May be empty.
    using Procedure = std::function<bool(const Message&)>;

    Window(const std::string& title, int width, int height, bool fullscreen, Procedure procedure = {});
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    explicit operator bool() const { return open; } // false: it could not be made, or is destroyed

    // Takes it off the screen and tells the procedure. The handle stays good until the object goes, for the
    // device that still draws into it.
    void Destroy();

    void SetIcon(const std::string& picture); // a BMP picture, for the window's frame and lists of windows
    void SetMode(int width, int height, bool fullscreen);
    int Width() const;
    int Height() const;
    bool IsFullscreen() const;
    bool IsActive() const; // it has the keyboard and is not minimised; always, without a desktop

    HWND Handle() const { return handle; } // the graphics device makes its OpenGL context on it

private:
    friend void DispatchMessage(const Message& message);
    bool Tell(const Message& message) { return procedure && procedure(message); }

    HWND handle = nullptr;
    bool open = false;
    Procedure procedure;
};

// The message queue. Taking and dispatching belong to the main thread; posting is open to all.
bool PeekMessage(Message& message); // takes the next message without waiting; false when there is none
void DispatchMessage(const Message& message);
void PostMessage(Window& window, std::uint32_t code, std::uintptr_t first = 0, std::intptr_t second = 0);
void PostQuitMessage(int exitCode);

// Whether the desktop has room for a picture of this size, and the picture for a menu.
bool FitsOnScreen(int width, int height);

// In a long step, or the desktop takes the program for dead. False when the player wants to leave; messages
// stay in the queue.
bool AnswerDesktop();

void ShowCursor(bool show); // the system's pointer over our windows

// A BMP picture in the middle of the screen with a small line of ASCII text in its lower right corner, up as
// long as it lives. Without the picture or a desktop nothing is shown.
class SplashWindow {
public:
    SplashWindow(const std::string& picture, const std::string& text);
    ~SplashWindow();
    SplashWindow(const SplashWindow&) = delete;
    SplashWindow& operator=(const SplashWindow&) = delete;

private:
    HWND handle = nullptr;
};
