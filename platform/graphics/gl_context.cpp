#include "platform/graphics/gl_context.h"

#include "platform/system/events.h"

#include <epoxy/gl.h>
#include <SDL.h>

#include <cerrno>
#include <cstdio>
#include <ctime>
#include <pthread.h>

namespace graphics {
namespace {

// Its address tells threads apart, and costs less to ask for than a thread's id.
thread_local char threadMark;

void AskForContext() {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
    // Indices that point outside of a vertex buffer must not read foreign memory.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, SDL_GL_CONTEXT_ROBUST_ACCESS_FLAG);
}

void* MakeContext(SDL_Window* window) {
    AskForContext();
    if (void* context = SDL_GL_CreateContext(window))
        return context;
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, 0); // some drivers know no robust access
    return SDL_GL_CreateContext(window);
}

} // namespace

std::unique_ptr<GlContext> GlContext::Create(HWND window) {
    if (!StartVideo()) {
        std::fprintf(stderr, "graphics: no video system: %s\n", SDL_GetError());
        return nullptr;
    }
    // Held until the process ends: drivers do not like to be unloaded.
    [[maybe_unused]] static const int library = SDL_GL_LoadLibrary(nullptr);
    std::unique_ptr<GlContext> result(new GlContext);
    result->window = window;
    if (!window || !(SDL_GetWindowFlags(window) & SDL_WINDOW_OPENGL)) {
        if (window)
            std::fprintf(stderr, "graphics: the window cannot show OpenGL; it stays empty\n");
        AskForContext();
        result->ownsWindow = true;
        result->window = SDL_CreateWindow("", SDL_WINDOWPOS_UNDEFINED, SDL_WINDOWPOS_UNDEFINED, 64, 64,
                                          SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    }
    if (result->window)
        result->context = MakeContext(result->window);
    if (!result->context) {
        std::fprintf(stderr, "graphics: no OpenGL 4.5: %s\n", SDL_GetError());
        return nullptr;
    }
    SDL_GL_MakeCurrent(result->window, nullptr);
    return result;
}

std::unique_ptr<GlContext> GlContext::CreateBeside() {
    MakeCurrent();
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
    std::unique_ptr<GlContext> result = Create(nullptr);
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);
    SDL_GL_MakeCurrent(window, context);
    return result;
}

GlContext::~GlContext() {
    if (context)
        SDL_GL_DeleteContext(context);
    if (ownsWindow && window)
        SDL_DestroyWindow(window);
}

void GlContext::Lock() {
    if (IsLockedHere()) {
        ++depth;
        return;
    }
    mutex.lock();
    holder.store(&threadMark, std::memory_order_relaxed);
    depth = 1;
}

void GlContext::Unlock() {
    if (--depth > 0)
        return;
    if (current) {
        SDL_GL_MakeCurrent(window, nullptr);
        current = false;
    }
    holder.store(nullptr, std::memory_order_relaxed);
    mutex.unlock();
}

bool GlContext::IsLockedHere() const { return holder.load(std::memory_order_relaxed) == &threadMark; }

void GlContext::MakeCurrent() {
    if (current)
        return;
    if (SDL_GL_MakeCurrent(window, context) != 0)
        std::fprintf(stderr, "graphics: the context cannot be used: %s\n", SDL_GetError());
    current = true;
}

} // namespace graphics

// The software renderer frees a fence when its last thread has counted itself there. That thread still holds
// the fence's lock, and would open it in memory that belongs to somebody else by then. Libraries find this
// function before the system's, which frees nothing. It waits until the lock is open, though not for ever:
// some thread may never open it, such as the one that asks.
extern "C" int pthread_mutex_destroy(pthread_mutex_t* lock) noexcept {
    timespec end{};
    clock_gettime(CLOCK_REALTIME, &end);
    ++end.tv_sec;
    const int error = pthread_mutex_timedlock(lock, &end);
    if (error == 0 || error == EOWNERDEAD)
        pthread_mutex_unlock(lock);
    return error;
}

#ifdef __SANITIZE_ADDRESS__
// What drivers keep for themselves is not our leak.
extern "C" const char* __lsan_default_suppressions() { return "leak:libSDL2\nleak:libLLVM\nleak:_dri.so\n"; }
#endif
