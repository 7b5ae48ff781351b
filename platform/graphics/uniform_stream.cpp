/*
 * Copies shader constants into one persistently mapped buffer whose parts are filled in turn.
 * Before a draw comes PrepareDraw, then Bind for its blocks, each laid behind the last. NextPart
 * puts a fence behind the part it leaves and waits for the one set when the part it enters was
 * last left.
 */
#include "platform/graphics/uniform_stream.h"

#include <algorithm>
#include <cstring>

namespace graphics {

UniformStream::UniformStream() {
    GLint least = 0;
    glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &least);
    alignment = std::size_t(std::max(least, 64));
    constexpr GLbitfield use = GL_MAP_WRITE_BIT | GL_MAP_PERSISTENT_BIT | GL_MAP_COHERENT_BIT;
    glCreateBuffers(1, &buffer);
    glNamedBufferStorage(buffer, partBytes * partCount, nullptr, use);
    memory = static_cast<std::uint8_t*>(glMapNamedBufferRange(buffer, 0, partBytes * partCount, use));
}

UniformStream::~UniformStream() {
    for (GLsync fence : fences)
        if (fence)
            glDeleteSync(fence);
    glDeleteBuffers(1, &buffer);
}

bool UniformStream::PrepareDraw() {
    if (position + drawBytes <= partBytes)
        return false;
    NextPart();
    return true;
}

void UniformStream::Bind(GLuint binding, const void* data, std::size_t bytes) {
    const std::size_t offset = part * partBytes + position;
    std::memcpy(memory + offset, data, bytes);
    glBindBufferRange(GL_UNIFORM_BUFFER, binding, buffer, GLintptr(offset), GLsizeiptr(bytes));
    // With an alignment of 256, a block of 100 bytes moves the position by 256 and one of 257 by
    // 512.
    position += (bytes + alignment - 1) / alignment * alignment;
}

void UniformStream::NextPart() {
    fences[part] = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    part = (part + 1) % partCount;
    position = 0;
    GLsync& fence = fences[part];
    // On the first round the parts have no fence yet.
    if (!fence)
        return;
    constexpr GLuint64 second = 1'000'000'000;
    while (glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, second) == GL_TIMEOUT_EXPIRED) {
    }
    glDeleteSync(fence);
    fence = nullptr;
}

} // namespace graphics
