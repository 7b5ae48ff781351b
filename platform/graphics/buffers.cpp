/*
 * Keeps the memory copy of a buffer and the range of it that has changed since the last upload.
 * Lock widens that range, Unlock marks the buffer stale, and Upload brings the range to OpenGL and
 * empties it.
 */
#include "platform/graphics/buffers.h"

#include <algorithm>

namespace graphics {

HRESULT BufferStorage::Lock(unsigned offset, unsigned size, void** data, DWORD flags) {
    if (!data || offset > Length() || size > Length() - offset)
        return D3DERR_INVALIDCALL;
    *data = memory.data() + offset;
    // Size 0 means everything from the offset to the end.
    const unsigned end = size ? offset + size : Length();
    std::lock_guard guard(mutex);
    ++locks;
    if (!(flags & D3DLOCK_READONLY)) {
        // An empty range starts anew; otherwise one range covers both locks: 0 to 10 and 50 to 60
        // become 0 to 60.
        const bool fresh = changedBegin >= changedEnd;
        changedBegin = fresh ? offset : std::min(changedBegin, offset);
        changedEnd = fresh ? end : std::max(changedEnd, end);
    }
    return D3D_OK;
}

HRESULT BufferStorage::Unlock() {
    std::lock_guard guard(mutex);
    if (locks == 0)
        return D3DERR_INVALIDCALL;
    --locks;
    // A lock for reading alone leaves the range empty and causes no upload.
    if (changedBegin < changedEnd)
        stale = true;
    return D3D_OK;
}

void BufferStorage::Upload() {
    std::lock_guard guard(mutex);
    if (!name) {
        glCreateBuffers(1, &name);
        glNamedBufferData(name, GLsizeiptr(memory.size()), nullptr, GL_DYNAMIC_DRAW);
    }
    stale = false;
    if (locks || changedBegin >= changedEnd) // the unlock marks the buffer again
        return;
    // A buffer that is replaced as a whole gets new memory, so that earlier draws need not be waited for.
    if (changedBegin == 0 && changedEnd == Length())
        glNamedBufferData(name, GLsizeiptr(memory.size()), memory.data(), GL_DYNAMIC_DRAW);
    else
        glNamedBufferSubData(name, changedBegin, changedEnd - changedBegin, memory.data() + changedBegin);
    changedBegin = changedEnd = 0;
}

} // namespace graphics
