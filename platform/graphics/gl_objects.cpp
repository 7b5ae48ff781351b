#include "platform/graphics/gl_objects.h"

namespace graphics {

void GlObjects::Discard(std::vector<std::uint32_t>& list, std::uint32_t name) {
    std::lock_guard guard(mutex);
    if (!name || !context)
        return;
    list.push_back(name);
    hasWaste = true;
}

GlObjects::Waste GlObjects::Take() {
    std::lock_guard guard(mutex);
    Waste waste;
    hasWaste = false;
    waste.textures.swap(textures);
    waste.buffers.swap(buffers);
    waste.stages.swap(stages);
    return waste;
}

void GlObjects::Close() {
    std::lock_guard guard(mutex);
    context = nullptr;
    textures.clear();
    buffers.clear();
    stages.clear();
}

} // namespace graphics
