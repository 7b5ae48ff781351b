/*
 * Binds the vertex format, streams and indices, and starts the draws that use them together with
 * the rest of the state. The draw calls pass state, changes and targets on under the context's
 * lock. A format comes either from an FVF code or from a declaration, and setting one replaces the
 * other.
 */
#include "platform/graphics/device.h"

namespace graphics {

HRESULT Device::SetFVF(DWORD fvf) {
    LockGuard guard(*context);
    // Zero is ignored and keeps the current format.
    if (!fvf || (fvf == state.fvf && !state.declaration))
        return D3D_OK;
    state.fvf = fvf;
    state.declaration = {};
    state.layout = vertexFormats.Find(fvf);
    changes |= ChangedVertexStage;
    return D3D_OK;
}

HRESULT Device::SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) {
    LockGuard guard(*context);
    if (!declaration || declaration == state.declaration.Get())
        return D3D_OK;
    state.declaration = Held<VertexDeclaration>(static_cast<VertexDeclaration*>(declaration));
    state.layout = state.declaration->layout;
    // Clearing the code makes a later SetFVF with the earlier code take effect again.
    state.fvf = 0;
    changes |= ChangedVertexStage;
    return D3D_OK;
}

HRESULT Device::SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) {
    LockGuard guard(*context);
    constexpr UINT longestStride = 2048;
    if (stream >= streamCount || stride > longestStride)
        return D3DERR_INVALIDCALL;
    Stream& target = state.streams[stream];
    // Null is accepted and empties the stream. The cast requires a buffer of this module's own
    // class.
    if (target.buffer.Get() != buffer)
        target.buffer = Held<VertexBuffer>(static_cast<VertexBuffer*>(buffer));
    target.offset = offset;
    target.stride = stride;
    return D3D_OK;
}

HRESULT Device::SetIndices(IDirect3DIndexBuffer9* buffer) {
    LockGuard guard(*context);
    if (state.indices.Get() != buffer)
        state.indices = Held<IndexBuffer>(static_cast<IndexBuffer*>(buffer));
    return D3D_OK;
}

HRESULT Device::DrawPrimitive(D3DPRIMITIVETYPE type, UINT startVertex, UINT primitives) {
    LockGuard guard(*context);
    if (!primitives)
        return D3D_OK;
    KeepPresented(*targets.colour, false);
    return BesideClear(state.UsesDepth()).Draw(state, changes, targets, type, startVertex, primitives);
}

HRESULT Device::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, LONG baseVertex, UINT, UINT, UINT startIndex,
                                     UINT primitives) {
    // The part lives on this stack, so the span is valid only during the call. With no primitives
    // the span is empty and DrawIndexedParts returns early.
    const IndexPart part{startIndex, primitives};
    return DrawIndexedParts(type, baseVertex, {&part, primitives > 0 ? 1u : 0u});
}

HRESULT Device::DrawIndexedParts(D3DPRIMITIVETYPE type, LONG baseVertex, std::span<const IndexPart> parts) {
    LockGuard guard(*context);
    if (parts.empty())
        return D3D_OK;
    KeepPresented(*targets.colour, false);
    return BesideClear(state.UsesDepth()).DrawIndexed(state, changes, targets, type, baseVertex, parts);
}

std::size_t Device::PrepareNextDraw() {
    LockGuard guard(*context);
    // The draw from the list starts from fresh start values, while the copy keeps the program's
    // textures, buffers and shaders referenced.
    const DeviceState stateBefore = std::exchange(state, {});
    const Targets targetsBefore = targets;
    changes = ChangedEverything;
    OnCard().KeepPrograms(false);
    const std::size_t left = drawList->DrawNext(*this);
    OnCard().KeepPrograms(true);
    state = stateBefore;
    targets = targetsBefore;
    // What was last brought up to date belonged to the other state, so the program's next draw
    // must refresh everything.
    changes = ChangedEverything;
    return left;
}

} // namespace graphics
