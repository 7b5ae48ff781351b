#pragma once

#include <cstdint>
#include <functional>
#include <string>

struct SDL_Window;

// Messages that a window procedure gets, with the numbers and parameters that the game knows.
enum MessageCode : std::uint32_t {
    WM_CREATE = 0x0001,
    WM_DESTROY = 0x0002,  // the window is going; what hangs on it is still there
    WM_ACTIVATE = 0x0006, // first: low word 1 active or 0 not, high word 1 when minimised
    WM_PAINT = 0x000F,
    WM_CLOSE = 0x0010, // unhandled, it destroys the window
    WM_QUIT = 0x0012,  // first: the exit code; belongs to no window
    WM_ERASEBKGND = 0x0014,
    WM_KEYDOWN = 0x0100, // first: the key's code, see below
    WM_CHAR = 0x0102,    // first: a letter in the game's code page
    WM_USER = 0x0400,    // from here on the program's own
};
constexpr std::uint32_t VK_ESCAPE = 27;
constexpr std::uint32_t VK_SPACE = 32;

class Window;
struct Message {
    Window* window = nullptr;
    std::uint32_t code = 0;
    std::uintptr_t first = 0;
    std::intptr_t second = 0;
};

// A window, made and used by the main thread. Width and height are those of the picture inside.
class Window {
public:
    // Returns true when the message needs nothing more. May be empty.
    using Procedure = std::function<bool(const Message&)>;

    Window(const std::string& title, int width, int height, bool fullscreen, Procedure procedure = {});
    ~Window(); // destroys it, with its message, if that has not happened yet
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    explicit operator bool() const {
        return handle != nullptr;
    } // false: it could not be made, or is destroyed

    void Destroy();
    void SetMode(int width, int height, bool fullscreen);
    int Width() const;
    int Height() const;
    bool IsFullscreen() const { return fullscreen; }
    bool IsActive() const; // it has the keyboard and is not minimised

    // For the graphics device, which makes its OpenGL context on it.
    SDL_Window* Handle() const { return handle; }

    bool Send(const Message& message); // straight to the procedure, then to the default handling

private:
    SDL_Window* handle = nullptr;
    bool fullscreen = false;
    Procedure procedure;
};

// The message queue. Taking and dispatching belong to the main thread; posting is open to all.
bool PeekMessage(Message& message); // takes the next message without waiting; false when there is none
void DispatchMessage(const Message& message);
void PostMessage(Window& window, std::uint32_t code, std::uintptr_t first = 0, std::intptr_t second = 0);
void PostQuitMessage(int exitCode);

void ShowCursor(bool show); // the system's pointer over our windows

// A picture in the middle of the screen with a small text in its lower right corner, up as long as it lives.
// The picture is a BMP file; without it, or without a desktop, nothing is shown.
class SplashWindow {
public:
    SplashWindow(const std::string& picture, const std::string& text);
    ~SplashWindow();
    SplashWindow(const SplashWindow&) = delete;
    SplashWindow& operator=(const SplashWindow&) = delete;

private:
    SDL_Window* handle = nullptr;
};
