/*
 * Copies finished pictures from memory into an SDL window surface on a second thread. The drawing
 * thread calls Wait, then Paint, which stores the picture and sets the state to Busy; Run waits
 * for the picture's fence, shows it and goes back to Idle. The state alone guards the picture: the
 * drawing thread writes it while Idle, the painter uses it while Busy.
 */
#include "platform/graphics/window_painter.h"

#include "platform/background.h"
#include "platform/system/events.h"

#include <SDL.h>

namespace graphics {
namespace {

SDL_Surface* SurfaceOf(SDL_Window* window) {
    std::lock_guard guard(WindowSizeLock());
    return SDL_GetWindowSurface(window);
}

// What almost all windows have.
bool TakesBlueGreenRed(const SDL_Surface* surface) {
    return surface && (surface->format->format == SDL_PIXELFORMAT_RGB888 ||
                       surface->format->format == SDL_PIXELFORMAT_ARGB8888);
}

// In blocks, which compilers turn at once.
void TurnRound(const std::uint32_t* __restrict from, std::uint32_t* __restrict to, int pixels) {
    const auto turn = [](std::uint32_t pixel) {
        // Swaps the lowest and the third byte and makes the pixel opaque: 0x00332211 becomes
        // 0xFF112233.
        return (pixel & 0xFF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF) | 0xFF000000;
    };
    constexpr int block = 16;
    int done = 0;
    for (; done + block <= pixels; done += block)
        for (int i = 0; i < block; ++i)
            to[done + i] = turn(from[done + i]);
    for (; done < pixels; ++done)
        to[done] = turn(from[done]);
}

} // namespace

std::unique_ptr<WindowPainter> WindowPainter::Create(GlContext& context) {
    // Else the surface comes with a renderer of its own, which would fight with ours for the window.
    const bool isPlain = !SDL_GetHintBoolean(SDL_HINT_FRAMEBUFFER_ACCELERATION, SDL_TRUE);
    if (context.OwnsWindow() || !isPlain || !TakesBlueGreenRed(SurfaceOf(context.Window())))
        return nullptr;
    // A context can be current on only one thread at a time, so the painter needs another one.
    std::unique_ptr<GlContext> own = context.CreateBeside();
    return own ? std::unique_ptr<WindowPainter>(new WindowPainter(context.Window(), std::move(own)))
               : nullptr;
}

// The thread is the last member, so state and picture exist before Run uses them.
WindowPainter::WindowPainter(HWND window, std::unique_ptr<GlContext> context)
    : window(window)
    , context(std::move(context))
    , thread([this] { Run(); }) {}

WindowPainter::~WindowPainter() {
    // Without this wait, Run could overwrite Over with Idle after its last picture, and join would
    // never return.
    Wait();
    state = State::Over;
    state.notify_all();
    thread.join();
}

void WindowPainter::Wait() { state.wait(State::Busy); }

void WindowPainter::Paint(const Picture& next) {
    picture = next;
    isAwaitingPicture = true;
    state = State::Busy;
    state.notify_all();
}

void WindowPainter::Run() {
    ComeBeforeBusyThreads();
    LockGuard guard(*context);
    context->MakeCurrent();
    for (;;) {
        state.wait(State::Idle);
        if (state == State::Over)
            return;
        // Nothing is flushed here, so the fence must be flushed in the context that made it, or
        // this goes on forever.
        while (glClientWaitSync(picture.done, 0, 1'000'000'000) == GL_TIMEOUT_EXPIRED) {
        }
        isAwaitingPicture = false;
        glDeleteSync(picture.done);
        Show();
        // Before Idle, so that the painter holds no share of the pixels once Wait returns.
        picture.pixels.reset();
        state = State::Idle;
        state.notify_all();
    }
}

// A window that has got another size meanwhile waits for a picture that fits.
void WindowPainter::Show() const {
    SDL_Surface* surface = SurfaceOf(window);
    if (!TakesBlueGreenRed(surface) || surface->w != int(picture.width) || surface->h != int(picture.height))
        return;
    auto* to = static_cast<std::uint8_t*>(surface->pixels);
    // Row by row, because the picture's rows and the surface's may be padded differently.
    for (int y = 0; y < surface->h; ++y)
        TurnRound(reinterpret_cast<const std::uint32_t*>(picture.pixels.get() + y * picture.rowBytes),
                  reinterpret_cast<std::uint32_t*>(to + y * surface->pitch), surface->w);
    const SDL_Rect place{0, 0, surface->w, surface->h}; // the window's size may change again
    SDL_UpdateWindowSurfaceRects(window, &place, 1);
}

} // namespace graphics
