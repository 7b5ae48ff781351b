#pragma once

#include "platform/graphics/twin_textures.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

namespace graphics {

class GlContext;
class TextureStorage;

// Resources are released on any thread, but OpenGL objects can only be deleted where the context is. They
// wait here for the drawing thread. The bin outlives the device when resources do.
class GlObjects {
public:
    explicit GlObjects(GlContext& context)
        : context(&context) {}

    // For resources that read their pixels back; null when the device is gone.
    GlContext* Context() const { return context; }

    void DiscardTexture(GLuint name) { Discard(textures, name); }
    void DiscardMemory(const TwinMemory& twins);
    void DiscardBuffer(GLuint name) { Discard(buffers, name); }
    // A vertex or pixel stage that no program will ask for again.
    void DiscardStage(std::uint32_t id) { Discard(stages, id); }

    // What was filled in memory and never drawn, or is filled again and again. A bit of it is brought to the
    // card after each picture, so that the first one with something new in it doesn't wait for all of that.
    void AddFilled(TextureStorage& texture);
    void ForgetFilled(const TextureStorage& texture);
    void BringFilled(); // the drawing thread

    TwinTextures& Twins(); // the drawing thread

    struct Waste {
        std::vector<GLuint> textures, buffers;
        std::vector<TwinMemory> memory;
        std::vector<std::uint32_t> stages;
    };
    bool HasWaste() const { return hasWaste.load(std::memory_order_relaxed); }
    Waste Take();
    void Close(); // the context ends, and every object with it

private:
    void Discard(std::vector<std::uint32_t>& list, std::uint32_t name);

    std::mutex mutex;
    std::atomic<GlContext*> context;
    std::atomic<bool> hasWaste{false};
    std::vector<std::uint32_t> textures, buffers, stages;
    std::vector<TwinMemory> memory;
    std::optional<TwinTextures> twins;

    std::mutex filledMutex; // taken before a texture's own lock
    std::deque<TextureStorage*> filled;
};

} // namespace graphics
