/*
 * Gathers the names of OpenGL objects that are given up on any thread, hands them over in one
 * batch, and brings textures filled in memory over a few at a time. Waste and filled textures have
 * a lock each. Once Close has set the context to null, later discards are dropped, since their
 * objects ended with it.
 */
#include "platform/graphics/gl_objects.h"

#include "platform/clock.h"
#include "platform/graphics/texture_storage.h"

namespace graphics {

void GlObjects::Discard(std::vector<std::uint32_t>& list, std::uint32_t name) {
    std::lock_guard guard(mutex);
    if (!name || !context)
        return;
    list.push_back(name);
    hasWaste = true;
}

void GlObjects::DiscardMemory(const TwinMemory& twins) {
    std::lock_guard guard(mutex);
    if (!twins.name || !context)
        return;
    memory.push_back(twins);
    hasWaste = true;
}

TwinTextures& GlObjects::Twins() {
    if (!twins)
        twins.emplace();
    return *twins;
}

GlObjects::Waste GlObjects::Take() {
    std::lock_guard guard(mutex);
    Waste waste;
    // Cleared under the lock that the discards set it under, so a name that comes after this batch
    // raises it again.
    hasWaste = false;
    waste.textures.swap(textures);
    waste.buffers.swap(buffers);
    waste.stages.swap(stages);
    waste.memory.swap(memory);
    return waste;
}

void GlObjects::AddFilled(TextureStorage& texture) {
    std::lock_guard guard(filledMutex);
    filled.push_back(&texture);
}

void GlObjects::ForgetFilled(const TextureStorage& texture) {
    std::lock_guard guard(filledMutex);
    std::erase(filled, &texture);
}

void GlObjects::BringFilled() {
    constexpr double patience = 0.002; // seconds
    const double end = ClockSeconds() + patience;
    std::lock_guard guard(filledMutex);
    // The wait for the lock counts towards the 2 ms, and a slow Bring can overrun them.
    while (!filled.empty() && ClockSeconds() < end) {
        TextureStorage& texture = *filled.front();
        filled.pop_front();
        texture.Bring();
    }
}

void GlObjects::Close() {
    glFinish(); // a driver may free memory that draws on their way still use
    std::lock_guard guard(mutex);
    context = nullptr;
    textures.clear();
    buffers.clear();
    stages.clear();
    memory.clear();
}

} // namespace graphics
