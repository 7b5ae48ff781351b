/*
 * Turns vectors of vertices or indices into Direct3D buffers and hands them back in holders. Quad
 * corners are first written out as a plain index list, which then takes the same way as other
 * indices: create, lock, copy, unlock. An index buffer that can't be created gives a default
 * holder.
 */
#pragma once

#include "engine/render/mesh.h"

#include <cstdint>
#include <cstring>
#include <vector>

// Buffers that are filled once.

template <class Vertex>
VertexBufferHolder MakeVertexBuffer(const std::vector<Vertex>& vertices) {
    return VertexBufferHolder(
        DevMakeVertexBuffer(vertices.data(), static_cast<UINT>(vertices.size() * sizeof(Vertex)), 0));
}

inline IndexBufferHolder MakeIndexBuffer(const std::vector<std::uint16_t>& indices) {
    const UINT length = static_cast<UINT>(indices.size() * sizeof indices[0]);
    IDirect3DIndexBuffer9* buffer = nullptr;
    void* data = nullptr;
    if (FAILED(DevCreateIndexBuffer(length, buffer)))
        return {};
    IndexBufferHolder holder(buffer);
    DevLockBuffer(buffer, data);
    std::memcpy(data, indices.data(), length);
    DevUnlockBuffer(buffer);
    return holder;
}

// For corners that come in fours, round each quad.
inline IndexBufferHolder MakeQuadIndices(std::size_t quads) {
    std::vector<std::uint16_t> indices;
    indices.reserve(6 * quads);
    // Quad 1 gives 4, 5, 6, 4, 6, 7. The indices have 16 bits, so 16384 quads are the most that
    // can be addressed.
    for (std::size_t quad = 0; quad < quads; ++quad)
        for (const std::size_t corner : {0, 1, 2, 0, 2, 3})
            indices.push_back(static_cast<std::uint16_t>(4 * quad + corner));
    return MakeIndexBuffer(indices);
}
