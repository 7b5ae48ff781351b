#pragma once

#include "platform/types.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <thread>

namespace graphics {

// The OpenGL context and the device lock in one: the context is current in the thread that holds the lock and
// asked for it, and nowhere once the lock is free. So any thread can draw next, even while the last one that
// drew is busy elsewhere.
class GlContext {
public:
    // Without a window, or with one that cannot show OpenGL, it makes a hidden window of its own.
    static std::unique_ptr<GlContext> Create(HWND window);
    ~GlContext();
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;

    void Lock();
    void Unlock();
    bool IsLockedHere() const;
    void MakeCurrent(); // under the lock
    // Shows the window's picture when it is done. Another thread waits for that, and with it whoever asks for
    // the context meanwhile.
    void SwapWhenDone();

    HWND Window() const { return window; }
    bool OwnsWindow() const { return ownsWindow; }

private:
    enum class Swapper : std::uint8_t { Idle, Busy, Over };

    GlContext() = default;
    void RunSwapper();

    HWND window = nullptr;
    bool ownsWindow = false;
    void* context = nullptr;
    std::mutex mutex;
    std::atomic<const void*> holder{nullptr};
    int depth = 0;
    bool current = false;
    std::atomic<Swapper> swapper{Swapper::Idle};
    std::thread swapThread;
};

class LockGuard {
public:
    explicit LockGuard(GlContext& context)
        : context(context) {
        context.Lock();
    }
    ~LockGuard() { context.Unlock(); }
    LockGuard(const LockGuard&) = delete;
    LockGuard& operator=(const LockGuard&) = delete;

private:
    GlContext& context;
};

} // namespace graphics
