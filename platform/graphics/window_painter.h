#pragma once

#include "platform/graphics/gl_context.h"

#include <cstdint>
#include <epoxy/gl.h>
#include <thread>

namespace graphics {

// Brings the pictures of a software renderer to the window, on a thread of its own, while the next one is
// drawn. OpenGL's own way would wait for that one, too.
class WindowPainter {
public:
    // In the drawing thread. Null when the window takes no pictures from memory.
    static std::unique_ptr<WindowPainter> Create(GlContext& context);
    ~WindowPainter();
    WindowPainter(const WindowPainter&) = delete;
    WindowPainter& operator=(const WindowPainter&) = delete;

    struct Picture {
        std::shared_ptr<const std::uint8_t> pixels; // red, green, blue and a byte that doesn't count
        std::size_t rowBytes;
        unsigned width, height;
        GLsync done; // before that nobody may read it
    };
    void Wait();                     // until the last picture is in the window and its pixels may change
    void Paint(const Picture& next); // after Wait
    bool IsAwaitingPicture() const { return isAwaitingPicture; }

private:
    enum class State : std::uint8_t { Idle, Busy, Over };

    WindowPainter(HWND window, std::unique_ptr<GlContext> context);
    void Run();
    void Show() const;

    const HWND window;
    const std::unique_ptr<GlContext> context; // only to wait with
    Picture picture{};
    std::atomic<State> state{State::Idle};
    std::atomic<bool> isAwaitingPicture{false};
    std::thread thread;
};

} // namespace graphics
