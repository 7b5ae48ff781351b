/*
 * Asks the user a question and returns the answer of the chosen button. A hook answers first if
 * there is one, then SDL shows a box on a desktop, and failing both the text goes to the standard
 * error output. The flags choose the buttons by their lowest hexadecimal digit and the icon by the
 * next one. While a box of the video thread is open, StayOnScreen keeps the focused window from
 * being minimised.
 */
#include "platform/system.h"

#include "platform/system/events.h"

#include <cstdio>
#include <mutex>
#include <SDL.h>

namespace {

struct Button {
    int answer;
    const char* label;
};

std::vector<Button> Buttons(std::uint32_t flags) {
    switch (flags & 0xF) {
    case MB_OKCANCEL:
        return {{IDOK, "OK"}, {IDCANCEL, "Cancel"}};
    case MB_YESNO:
        return {{IDYES, "Yes"}, {IDNO, "No"}};
    case MB_YESNOCANCEL:
        return {{IDYES, "Yes"}, {IDNO, "No"}, {IDCANCEL, "Cancel"}};
    }
    // Other values get a single OK, so the list is never empty and its front and back exist.
    return {{IDOK, "OK"}};
}

std::uint32_t Icon(std::uint32_t flags) {
    switch (flags & 0xF0) {
    case MB_ICONERROR:
        return SDL_MESSAGEBOX_ERROR;
    case MB_ICONWARNING:
        return SDL_MESSAGEBOX_WARNING;
    }
    // Questions end here too, as SDL has no icon type for them.
    return SDL_MESSAGEBOX_INFORMATION;
}

// A window that fills the screen goes to the bottom of the desktop when it loses the focus. That is right
// when the player turns to something else, but not for a box of the game's own.
class StayOnScreen {
public:
    // On other threads, or without a focused window, this stays null and the destructor does
    // nothing.
    StayOnScreen()
        : window(IsVideoThread() ? SDL_GetKeyboardFocus() : nullptr) {
        if (window)
            SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    }
    ~StayOnScreen() {
        if (!window)
            return;
        SDL_RaiseWindow(window);
        // The loss of the focus is told late, and must find the window protected still.
        constexpr std::uint32_t longest = 1000, least = 300; // milliseconds
        // Takes events for at least 300 ms, then stops once the window has the focus, or after
        // 1000 ms if it never does. Only then may the hint go back to "1".
        for (const std::uint32_t start = SDL_GetTicks(); SDL_GetTicks() - start < longest; SDL_Delay(10)) {
            TakeEvents();
            if (SDL_GetTicks() - start > least && SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS)
                break;
        }
        SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "1");
    }
    StayOnScreen(const StayOnScreen&) = delete;
    StayOnScreen& operator=(const StayOnScreen&) = delete;

    SDL_Window* const window;
};

bool ShowOnScreen(const std::string& text, const std::string& caption, std::uint32_t flags, int& answer) {
    std::vector<SDL_MessageBoxButtonData> buttons;
    for (const Button& button : Buttons(flags))
        buttons.push_back({0, button.answer, button.label});
    buttons.front().flags = SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT;
    // With a single button front and back are the same, and |= lets it answer to both Return and
    // Escape.
    buttons.back().flags |= SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT;

    // Lives until the function returns, so its destructor waits for the focus after the box has
    // closed.
    const StayOnScreen stay;
    SDL_MessageBoxData box{};
    box.window = stay.window; // above it
    box.flags = Icon(flags);
    box.title = caption.c_str();
    box.message = text.c_str();
    box.numbuttons = static_cast<int>(buttons.size());
    box.buttons = buttons.data();
    int pressed = -1;
    if (SDL_ShowMessageBox(&box, &pressed) != 0)
        return false;
    answer = pressed >= 0 ? pressed : buttons.back().buttonid; // closed without a button
    return true;
}

std::function<void()> listener; // of the main thread

std::mutex hookLock;
MessageBoxHook& Hook() {
    static MessageBoxHook hook;
    return hook;
}

} // namespace

MessageBoxHook SetMessageBoxHook(MessageBoxHook hook) {
    std::lock_guard guard(hookLock);
    // After the swap the parameter holds the hook from before, which goes back to the caller.
    std::swap(Hook(), hook);
    return hook;
}

void SetMessageBoxListener(std::function<void()> newListener) { listener = std::move(newListener); }

int MessageBox(const std::string& text, const std::string& caption, std::uint32_t flags) {
    if (IsVideoThread() && listener)
        listener();
    MessageBoxHook hook;
    {
        std::lock_guard guard(hookLock);
        // Copied under the lock and called outside it, so a hook may open a box or set another
        // hook without a deadlock.
        hook = Hook();
    }
    if (hook)
        return hook(text, caption, flags);

    std::string letters = TextToUtf8(text), title = TextToUtf8(caption);
    // Remains the answer when no box appears, since ShowOnScreen writes it only on success: IDYES
    // for MB_YESNO.
    int answer = Buttons(flags).front().answer;
    if (!HasDesktop() || !ShowOnScreen(letters, title, flags, answer))
        std::fprintf(stderr, "%s%s%s\n", title.c_str(), title.empty() ? "" : ": ", letters.c_str());
    return answer;
}
