/*
 * Binds what a draw call reads and issues the call. The vertex format or shader, stream 0 and the
 * index buffer stay bound on the device, so they are set first and serve every draw until
 * replaced. The draws add to layer.primitiveCount before they call the device, so failed ones
 * count as well.
 */
#include "engine/render/device_layer.h"

namespace {

D3DPRIMITIVETYPE PrimitiveType(DWORD type) {
    return type >= D3DPT_POINTLIST && type <= D3DPT_TRIANGLEFAN ? D3DPRIMITIVETYPE(type) : D3DPT_TRIANGLELIST;
}

} // namespace

DWORD DevVertexFormatToFVF(DWORD format) {
    constexpr DWORD codes[] = {D3DFVF_XYZ,  D3DFVF_NORMAL, D3DFVF_DIFFUSE, D3DFVF_SPECULAR, D3DFVF_TEX1,
                               D3DFVF_TEX2, D3DFVF_XYZRHW, 0x300,          0x400,           0x500,
                               0x600,       0x700,         0x800};
    DWORD fvf = 0;
    // The position in the table is the bit number, so its order must follow VertexFormatBit.
    // Format 19 (position, normal, one texture set) gives 0x002 | 0x010 | 0x100 = 0x112. Bits
    // beyond the thirteenth are ignored.
    for (const DWORD code : codes) {
        if (format & 1)
            fvf |= code;
        format >>= 1;
    }
    return fvf;
}

void DevSetVertexFormat(DWORD format, DWORD flags) {
    if (flags & 1) {
        // An index past the table falls back to entry 0, which holds no shader.
        const VertexShaderEntry& entry =
            layer.vertexShaders[format < layer.vertexShaders.size() ? format : 0];
        layer.device->SetVertexShader(entry.shader);
        layer.device->SetVertexDeclaration(entry.declaration);
    } else {
        // A shader left bound would go on processing the vertices in place of the fixed-function
        // pipeline.
        layer.device->SetVertexShader(nullptr);
        layer.device->SetFVF(DevVertexFormatToFVF(format));
    }
}

void DevSetVertexStream(IDirect3DVertexBuffer9* buffer, UINT stride, DWORD format, DWORD flags) {
    DevSetVertexFormat(format, flags);
    layer.device->SetStreamSource(0, buffer, 0, stride);
}

void DevSetIndexBuffer(IDirect3DIndexBuffer9* buffer) { layer.device->SetIndices(buffer); }

HRESULT DevDrawPrimitive(DWORD type, UINT startVertex, UINT primitiveCount) {
    layer.primitiveCount += primitiveCount;
    return layer.device->DrawPrimitive(PrimitiveType(type), startVertex, primitiveCount);
}

HRESULT DevDrawIndexed(DWORD type, UINT minIndex, UINT vertexCount, UINT startIndex, UINT primitiveCount) {
    layer.primitiveCount += primitiveCount;
    // The base vertex is 0, so indices count from the start of the stream.
    return layer.device->DrawIndexedPrimitive(PrimitiveType(type), 0, minIndex, vertexCount, startIndex,
                                              primitiveCount);
}

void DevDrawIndexedParts(DWORD type, std::span<const IndexPart> parts) {
    for (const IndexPart& part : parts)
        layer.primitiveCount += part.primitives;
    DrawIndexedParts(*layer.device, PrimitiveType(type), parts);
}

HRESULT DevDrawVertexBuffer(IDirect3DVertexBuffer9* buffer, UINT stride, DWORD format, DWORD type,
                            UINT startVertex, UINT primitiveCount, DWORD flags) {
    DevSetVertexStream(buffer, stride, format, flags);
    return DevDrawPrimitive(type, startVertex, primitiveCount);
}
