/*
 * Turns SDL's events into messages in one queue and hands them to the windows. HandleWindowEvent
 * finds the window by its SDL id and posts; PeekMessage takes the oldest message out, and
 * DispatchMessage tells it to its window if that is still open. The queue has a lock, so other
 * threads may post, while the list of open windows has none and belongs to the main thread.
 * Destroy takes a window out of both.
 */
#include "platform/window.h"

#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/system.h"
#include "platform/system/events.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <SDL.h>

namespace {

struct MessageQueue {
    std::mutex lock;
    std::deque<Message> messages;
};

MessageQueue& Queue() {
    static MessageQueue queue;
    return queue;
}

void Post(const Message& message) {
    std::lock_guard guard(Queue().lock);
    Queue().messages.push_back(message);
}

std::vector<Window*> openWindows; // of the main thread

Window* FindWindow(std::uint32_t id) {
    for (Window* window : openWindows) {
        if (SDL_GetWindowID(window->Handle()) == id)
            return window;
    }
    // Events may still arrive for a window that has left the list; the callers drop them.
    return nullptr;
}

Message ActivateMessage(Window* window, bool active) {
    bool minimised = SDL_GetWindowFlags(window->Handle()) & SDL_WINDOW_MINIMIZED;
    // Bit 0 says active and bit 16 minimised, so a window that is both gives 0x10001.
    return {window, WM_ACTIVATE, std::uintptr_t(active) | std::uintptr_t(minimised) << 16, 0};
}

void HandleOwnEvent(Window* window, std::uint8_t event) {
    switch (event) {
    case SDL_WINDOWEVENT_FOCUS_GAINED:
    case SDL_WINDOWEVENT_FOCUS_LOST:
        return Post(ActivateMessage(window, event == SDL_WINDOWEVENT_FOCUS_GAINED));
    case SDL_WINDOWEVENT_EXPOSED:
        return Post({window, WM_PAINT, 0, 0});
    case SDL_WINDOWEVENT_CLOSE:
        // The 1 tells a close of this window from the end of the whole program, which posts 0.
        return Post({window, WM_CLOSE, 1, 0});
    }
}

void HandleKey(Window* window, const SDL_KeyboardEvent& key) {
    SDL_Keycode code = key.keysym.sym;
    // Arrow and function keys have SDL codes far above 128 and make no message, nor do the repeats
    // of a held key.
    if (key.repeat || code >= 128)
        return;
    // Letters are told as capitals: 'a', 97, becomes 'A', 65.
    if (code >= 'a' && code <= 'z')
        code += 'A' - 'a';
    Post({window, WM_KEYDOWN, static_cast<std::uintptr_t>(code), 0});
}

} // namespace

void HandleWindowEvent(const SDL_Event& event) {
    if (event.type == SDL_QUIT) { // the system wants the program to end
        for (Window* window : openWindows)
            Post({window, WM_CLOSE, 0, 0});
    } else if (event.type == SDL_WINDOWEVENT) {
        if (Window* window = FindWindow(event.window.windowID))
            HandleOwnEvent(window, event.window.event);
    } else if (event.type == SDL_KEYDOWN) {
        if (Window* window = FindWindow(event.key.windowID))
            HandleKey(window, event.key);
    }
}

Window::Window(const std::string& title, int width, int height, bool fullscreen, Procedure procedure)
    : procedure(std::move(procedure)) {
    if (!StartVideo())
        return;
    // A desktop makes no window fill the screen that can't have another size.
    std::uint32_t mode = SDL_WINDOW_RESIZABLE | (fullscreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    // Without a window manager nobody else would make it as large as the screen.
    if (SDL_DisplayMode desktop; fullscreen && SDL_GetDesktopDisplayMode(0, &desktop) == 0) {
        width = desktop.w;
        height = desktop.h;
    }
    // Tries with OpenGL first and then without, so that a machine lacking it still gets a window.
    for (std::uint32_t flags : {mode | SDL_WINDOW_OPENGL, mode}) {
        int centre = SDL_WINDOWPOS_CENTERED;
        handle = SDL_CreateWindow(TextToUtf8(title).c_str(), centre, centre, width, height, flags);
        if (handle)
            break;
    }
    if (!handle)
        return;
    // Open and listed before WM_CREATE is told, so the window's methods already work while it is
    // answered.
    open = true;
    openWindows.push_back(this);
    Tell({this, WM_CREATE, 0, 0});
}

Window::~Window() {
    // Destroy only hides the window. The handle lives until here, so Width and Height still answer
    // in between.
    Destroy();
    if (handle)
        SDL_DestroyWindow(handle);
}

void Window::Destroy() {
    if (!open)
        return;
    // Cleared before WM_DESTROY is told, so a second call from within the answer returns at once.
    open = false;
    std::erase(openWindows, this);
    {
        // Messages left behind would point to a window that may soon be gone. The lock ends with
        // this block, because the answer to WM_DESTROY may post, which takes it again.
        std::lock_guard guard(Queue().lock);
        std::erase_if(Queue().messages, [this](const Message& message) { return message.window == this; });
    }
    SDL_HideWindow(handle);
    Tell({this, WM_DESTROY, 0, 0});
}

void Window::SetIcon(const std::string& picture) {
    SDL_Surface* icon = open ? SDL_LoadBMP(ResolvePath(picture).c_str()) : nullptr;
    if (icon)
        SDL_SetWindowIcon(handle, icon);
    SDL_FreeSurface(icon);
}

void Window::SetMode(int width, int height, bool fullscreen) {
    if (!open)
        return;
    std::lock_guard guard(WindowSizeLock());
    SDL_SetWindowFullscreen(handle, fullscreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    // Full screen keeps the desktop's size; width and height count for a framed window only.
    if (fullscreen)
        return;
    SDL_SetWindowSize(handle, width, height);
    SDL_SetWindowPosition(handle, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
}

int Window::Width() const {
    int width = 0, height = 0;
    if (handle)
        SDL_GetWindowSize(handle, &width, &height);
    return width;
}

int Window::Height() const {
    int width = 0, height = 0;
    if (handle)
        SDL_GetWindowSize(handle, &width, &height);
    return height;
}

bool Window::IsFullscreen() const { return handle && SDL_GetWindowFlags(handle) & SDL_WINDOW_FULLSCREEN; }

bool Window::IsActive() const {
    if (!open)
        return false;
    std::uint32_t flags = SDL_GetWindowFlags(handle);
    // Without a screen there is no focus to wait for, so an open window counts as active.
    return !HasScreen() || (flags & SDL_WINDOW_INPUT_FOCUS && !(flags & SDL_WINDOW_MINIMIZED));
}

bool PeekMessage(Message& message) {
    // Comes before the lock, since handling the events posts messages and the lock can't be taken
    // twice.
    PumpEvents();
    std::lock_guard guard(Queue().lock);
    if (Queue().messages.empty())
        return false;
    message = Queue().messages.front();
    Queue().messages.pop_front();
    return true;
}

bool AnswerDesktop() {
    PumpEvents();
    std::lock_guard guard(Queue().lock);
    // Only looks: a waiting WM_CLOSE or WM_QUIT makes the answer false but stays in the queue for
    // PeekMessage.
    return std::ranges::none_of(Queue().messages, [](const Message& message) {
        return message.code == WM_CLOSE || message.code == WM_QUIT;
    });
}

void DispatchMessage(const Message& message) {
    // Looks the pointer up before using it, as the window may have closed since the message was
    // taken out. WM_QUIT has no window and goes no further.
    bool live = std::find(openWindows.begin(), openWindows.end(), message.window) != openWindows.end();
    // A window that answers WM_CLOSE with true stays open; false lets it be destroyed here.
    if (live && !message.window->Tell(message) && message.code == WM_CLOSE)
        message.window->Destroy();
}

void PostMessage(Window& window, std::uint32_t code, std::uintptr_t first, std::intptr_t second) {
    Post({&window, code, first, second});
}

// The exit code travels as the message's first value.
void PostQuitMessage(int exitCode) { Post({nullptr, WM_QUIT, static_cast<std::uintptr_t>(exitCode), 0}); }

bool FitsOnScreen(int width, int height) {
    constexpr int leastWidth = 640, leastHeight = 480, mostWithoutScreen = 4096;
    int mostWidth = mostWithoutScreen, mostHeight = mostWithoutScreen;
    if (SDL_DisplayMode desktop; StartVideo() && HasScreen() && SDL_GetDesktopDisplayMode(0, &desktop) == 0) {
        mostWidth = desktop.w;
        mostHeight = desktop.h;
    }
    // On a desktop of 1920 x 1080, 1280 x 720 fits, 2560 x 1440 is too large and 320 x 240 too
    // small.
    return width >= leastWidth && height >= leastHeight && width <= mostWidth && height <= mostHeight;
}

void ShowCursor(bool show) {
    if (StartVideo())
        SDL_ShowCursor(show ? SDL_ENABLE : SDL_DISABLE);
}
