#include "platform/system/events.h"

#include <cstdlib>
#include <cstring>
#include <sched.h>
#include <SDL.h>
#include <string>
#include <thread>

static std::thread::id videoThread;

// Mesa draws on as many threads as this program has processors when no graphics card does. They all wait for
// the last one, which in turn would wait until the program's own thread gives its processor up.
static void LeaveAProcessorFree() {
    constexpr int enough = 4; // with fewer, each one counts for more
    cpu_set_t usable;         // the machine may have more, which are none of ours
    if (sched_getaffinity(0, sizeof usable, &usable) != 0)
        return;
    if (const int processors = CPU_COUNT(&usable); processors >= enough)
        setenv("LP_NUM_THREADS", std::to_string(processors - 1).c_str(), 0);
}

// A window manager takes its frame away from a window that closes, perhaps while SDL asks where that frame
// is. X would end the program at once for the question.
static void OutliveMistakenQuestions() {
    using Handler = int (*)(void* display, void* error);
    if (std::strcmp(SDL_GetCurrentVideoDriver(), "x11") != 0)
        return;
    void* const x11 = SDL_LoadObject("libX11.so.6"); // which SDL has loaded already
    if (void* const set = x11 ? SDL_LoadFunction(x11, "XSetErrorHandler") : nullptr)
        reinterpret_cast<Handler (*)(Handler)>(set)([](void*, void*) { return 0; });
}

static bool InitVideo() {
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
        return false;
    OutliveMistakenQuestions();
    // Else each window that goes takes the driver with it, and the next one waits for it to load again.
    SDL_GL_LoadLibrary(nullptr);
    // A picture from memory would go through a renderer of its own. Only Wayland knows no other way.
    if (std::strcmp(SDL_GetCurrentVideoDriver(), "wayland") != 0)
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    return true;
}

bool StartVideo() {
    if (SDL_WasInit(SDL_INIT_VIDEO))
        return true;
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "1");
    videoThread = std::this_thread::get_id();
    LeaveAProcessorFree();
    if (InitVideo())
        return true;
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    return InitVideo();
}

bool IsVideoThread() { return std::this_thread::get_id() == videoThread; }

bool HasScreen() {
    const char* driver = SDL_GetCurrentVideoDriver();
    return driver && std::strcmp(driver, "offscreen") != 0 && std::strcmp(driver, "dummy") != 0;
}

std::mutex& WindowSizeLock() {
    static std::mutex lock;
    return lock;
}

void TakeEvents() {
    std::lock_guard guard(WindowSizeLock());
    SDL_PumpEvents();
}

void PumpEvents() {
    if (!IsVideoThread())
        return;
    TakeEvents();
    for (SDL_Event event; SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0;) {
        HandleInputEvent(event);
        HandleWindowEvent(event);
    }
}
