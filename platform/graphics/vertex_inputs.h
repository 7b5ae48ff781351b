#pragma once

#include "platform/graphics/device_state.h"
#include "platform/graphics/programs.h"

#include <map>

namespace graphics {

// Feeds the inputs of a vertex stage from the streams. One OpenGL vertex array for each way in which a stage
// meets a layout; buffers change within it.
class VertexInputs {
public:
    ~VertexInputs();

    void Bind(const DeviceState& state, const CompiledStage& stage, GLuint indices);
    void ForgetStage(std::uint32_t stage);
    void ForgetBinding() { current = nullptr; }
    // A deleted buffer's name may come back for another one.
    void ForgetBuffers() { ++epoch; }

private:
    struct Binding {
        GLuint buffer = 0;
        unsigned offset = 0, stride = 0;
        bool operator==(const Binding&) const = default;
    };
    struct Key {
        std::uint32_t layout = 0, stage = 0;
        std::array<std::uint16_t, streamCount> strides{}; // 0: nothing there
        auto operator<=>(const Key&) const = default;
    };
    struct Array {
        GLuint name = 0;
        std::uint32_t streams = 0;            // bit i: reads stream i
        std::uint32_t missing = 0, white = 0; // locations without an element; those that read white
        std::array<Binding, streamCount> bindings;
        GLuint indices = 0;
        std::uint32_t epoch = 0;
    };

    Array Make(const DeviceState& state, const CompiledStage& stage, const Key& key) const;
    void SetConstants(const Array& array);

    std::map<Key, Array> arrays;
    Key currentKey;
    Array* current = nullptr;
    std::uint32_t whiteConstants = 0, knownConstants = 0;
    std::uint32_t epoch = 1;
};

} // namespace graphics
