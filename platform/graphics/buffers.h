/*
 * Vertex and index buffers that are written through Lock and Unlock and reach OpenGL only when a
 * draw asks for their name. Name uploads what has changed, so it has to be called anew for each
 * use and on the thread that owns the OpenGL context.
 */
#pragma once

#include "platform/graphics.h"
#include "platform/graphics/gl_objects.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

namespace graphics {

// Vertices or indices: filled in memory by any thread, brought to the graphics card by the drawing thread.
class BufferStorage {
public:
    // The whole length counts as changed, so the first upload brings everything.
    BufferStorage(std::shared_ptr<GlObjects> objects, unsigned length)
        : objects(std::move(objects))
        , memory(length)
        , changedEnd(length) {}
    ~BufferStorage() { objects->DiscardBuffer(name); }

    unsigned Length() const { return unsigned(memory.size()); }
    HRESULT Lock(unsigned offset, unsigned size, void** data, DWORD flags);
    HRESULT Unlock();

    GLuint Name() {
        // Without changes this costs one atomic read and no mutex.
        if (stale.load(std::memory_order_acquire))
            Upload();
        return name;
    }

private:
    void Upload();

    std::shared_ptr<GlObjects> objects;
    std::vector<std::uint8_t> memory;
    std::mutex mutex; // guards the changed range and the locks
    unsigned changedBegin = 0, changedEnd;
    int locks = 0;
    // True from the start, so that the first call of Name creates the OpenGL buffer.
    std::atomic<bool> stale{true};
    GLuint name = 0;
};

template <typename Interface>
class BufferOf final : public Interface {
public:
    BufferOf(std::shared_ptr<GlObjects> objects, unsigned length)
        : storage(std::move(objects), length) {}
    HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) override {
        return storage.Lock(offset, size, data, flags);
    }
    HRESULT Unlock() override { return storage.Unlock(); }

    BufferStorage storage;
};
using VertexBuffer = BufferOf<IDirect3DVertexBuffer9>;
using IndexBuffer = BufferOf<IDirect3DIndexBuffer9>;

} // namespace graphics
