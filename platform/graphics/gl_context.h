#pragma once

#include "platform/types.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace graphics {

// The OpenGL context and the device lock in one: the context is current in the thread that holds the lock and
// asked for it, and nowhere once the lock is free. So any thread can draw next, even while the last one that
// drew is busy elsewhere.
class GlContext {
public:
    // Without a window, or with one that cannot show OpenGL, it makes a hidden window of its own.
    static std::unique_ptr<GlContext> Create(HWND window);
    // Another one with the same objects, for another thread. Under the lock.
    std::unique_ptr<GlContext> CreateBeside();
    ~GlContext();
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;

    void Lock();
    void Unlock();
    bool IsLockedHere() const;
    void MakeCurrent(); // under the lock

    HWND Window() const { return window; }
    bool OwnsWindow() const { return ownsWindow; }

private:
    GlContext() = default;

    HWND window = nullptr;
    bool ownsWindow = false;
    void* context = nullptr;
    std::mutex mutex;
    std::atomic<const void*> holder{nullptr};
    int depth = 0;
    bool current = false;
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
