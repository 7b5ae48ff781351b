/*
 * Connects the streams of the device state to the inputs of a vertex stage through cached vertex
 * arrays. Bind looks up the array for layout, stage and strides, lets Make build it at the first
 * meeting, and then sends only the buffer bindings that differ from those the array remembers.
 * Inputs without data get constant values from SetConstants.
 */
#include "platform/graphics/vertex_inputs.h"

namespace graphics {
namespace {

struct AttributeFormat {
    GLint size;
    GLenum type;
    GLboolean normalized;
};

// By D3DDECLTYPE.
constexpr AttributeFormat attributeFormats[] = {
    {1, GL_FLOAT, false},
    {2, GL_FLOAT, false},
    {3, GL_FLOAT, false},
    {4, GL_FLOAT, false},
    {GL_BGRA, GL_UNSIGNED_BYTE, true},
    {4, GL_UNSIGNED_BYTE, false},
    {2, GL_SHORT, false},
    {4, GL_SHORT, false},
    {4, GL_UNSIGNED_BYTE, true},
    {2, GL_SHORT, true},
    {4, GL_SHORT, true},
    {2, GL_UNSIGNED_SHORT, true},
    {4, GL_UNSIGNED_SHORT, true},
};

// Drivers make other code for an array once its buffers have changed between some draws. So they have before
// the first one.
void ChangeOften(std::uint32_t streams) {
    // Each round binds buffer 0 at another offset, 1 to 8, so that every bind is a change. The
    // draws have no vertices; Bind puts the real buffers in afterwards.
    constexpr int often = 8;
    for (int change = 1; change <= often; ++change) {
        for (GLuint i = 0; streams >> i; ++i)
            if (streams >> i & 1)
                glBindVertexBuffer(i, 0, change, 4);
        glDrawArrays(GL_POINTS, 0, 0);
    }
}

} // namespace

VertexInputs::~VertexInputs() {
    for (const auto& [key, array] : arrays)
        glDeleteVertexArrays(1, &array.name);
}

VertexInputs::Array VertexInputs::Make(const DeviceState& state, const CompiledStage& stage,
                                       const Key& key) const {
    Array array;
    glCreateVertexArrays(1, &array.name);
    for (const VertexInput& input : stage.inputs) {
        const D3DVERTEXELEMENT9* element = state.layout->Find(input.usage, input.usageIndex);
        // A vertex format may describe more than the vertices hold.
        if (!element || element->Offset + FactsOf(element->Type).bytes > key.strides[element->Stream]) {
            // The location stays disabled in the array, so the shader reads the context's constant
            // attribute there.
            array.missing |= 1u << input.location;
            if (input.usage == D3DDECLUSAGE_COLOR)
                array.white |= 1u << input.location;
            continue;
        }
        const AttributeFormat& format = attributeFormats[element->Type];
        glEnableVertexArrayAttrib(array.name, input.location);
        glVertexArrayAttribFormat(array.name, input.location, format.size, format.type, format.normalized,
                                  element->Offset);
        glVertexArrayAttribBinding(array.name, input.location, element->Stream);
        array.streams |= 1u << element->Stream;
    }
    return array;
}

void VertexInputs::Bind(const DeviceState& state, const CompiledStage& stage, GLuint indices) {
    Key key{state.layout->id, stage.id, {}};
    // A stream without a buffer keeps stride 0, so in Make each of its elements ends beyond the
    // stride and counts as missing.
    for (unsigned i = 0; i < streamCount; ++i)
        if (state.streams[i].buffer)
            key.strides[i] = std::uint16_t(state.streams[i].stride);
    if (!current || key != currentKey) {
        // Entries of a map stay where they are when others are added, so current remains valid.
        auto [entry, isNew] = arrays.try_emplace(key);
        if (isNew)
            entry->second = Make(state, stage, key);
        current = &entry->second;
        currentKey = key;
        glBindVertexArray(current->name);
        if (isNew)
            ChangeOften(current->streams);
        SetConstants(*current);
    }
    // After ForgetBuffers a remembered name may mean another buffer, so the array forgets its
    // bindings once and all are sent again. New arrays have epoch 0 and pass here too.
    if (current->epoch != epoch) {
        current->epoch = epoch;
        current->bindings = {};
        current->indices = 0;
    }
    for (unsigned i = 0; current->streams >> i; ++i) {
        if (!(current->streams >> i & 1))
            continue;
        const Stream& stream = state.streams[i];
        const Binding wanted{stream.buffer->storage.Name(), stream.offset, stream.stride};
        if (wanted == current->bindings[i])
            continue;
        current->bindings[i] = wanted;
        glBindVertexBuffer(i, wanted.buffer, wanted.offset, GLsizei(wanted.stride));
    }
    // The index buffer belongs to the bound vertex array, hence it is remembered for each. With 0
    // the old one stays bound.
    if (indices && indices != current->indices) {
        current->indices = indices;
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    }
}

void VertexInputs::SetConstants(const Array& array) {
    for (unsigned i = 0; array.missing >> i; ++i) {
        const std::uint32_t bit = 1u << i;
        // Constant attributes belong to the context, not to the array, so they carry over from one
        // array to the next. A location is skipped when its value is known and has the wanted
        // colour.
        if (!(array.missing & bit) || ((knownConstants & bit) && !((array.white ^ whiteConstants) & bit)))
            continue;
        const float value = array.white & bit ? 1.0f : 0.0f;
        glVertexAttrib4f(i, value, value, value, 1.0f);
        knownConstants |= bit;
        whiteConstants = (whiteConstants & ~bit) | (array.white & bit);
    }
}

void VertexInputs::ForgetStage(std::uint32_t stage) {
    std::erase_if(arrays, [&](const auto& entry) {
        if (entry.first.stage != stage)
            return false;
        glDeleteVertexArrays(1, &entry.second.name);
        return true;
    });
    // current may point to an erased entry. If it didn't, the next Bind finds its array in the map
    // again.
    current = nullptr;
}

} // namespace graphics
