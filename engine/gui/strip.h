#pragma once

#include "engine/gui/window.h"
#include "engine/render/device.h"
#include "engine/render/effect.h"

#include <array>
#include <span>

struct N5wQuadVertex {
    float x, y, z, u, v;
    static constexpr DWORD Format = VertexPosition | VertexTexture1;
};

struct N5wLineVertex {
    float x, y, z;
    D3DCOLOR colour;
    static constexpr DWORD Format = VertexPosition | VertexDiffuse;
};

// The corners of a rectangle, as a strip of two triangles.
std::array<N5wQuadVertex, 4> N5wMakeQuad(const N5wRectangle& place, const N5wRectangle& texture);
inline constexpr N5wRectangle N5wUnitSquare = {0, 1, 0, 1};   // a window's own place while it draws
inline constexpr N5wRectangle N5wWholeTexture = {0, 1, 1, 0}; // pictures from files begin with their last row

// Vertices on the device, as long as their window lives. They survive a reset of the device.
class N5wStrip {
public:
    N5wStrip() = default;
    N5wStrip(const N5wStrip&) = delete;
    N5wStrip& operator=(const N5wStrip&) = delete;
    ~N5wStrip() { DevReleaseBuffer(buffer); }

    template <class Vertices>
    void Fill(const Vertices& vertices) {
        const std::span all(vertices);
        using Vertex = typename decltype(all)::value_type;
        Fill(all.data(), static_cast<UINT>(all.size()), sizeof(Vertex), Vertex::Format);
    }
    bool IsEmpty() const { return count == 0; }

    // In every pass of the effect; nothing without one. With flag 1 the format is the number of a vertex
    // shader.
    void DrawTriangles(N5xEffect* effect) const { DrawTriangles(effect, ownFormat, 0); }
    void DrawTriangles(N5xEffect* effect, DWORD format, DWORD flags) const;
    void DrawLines(N5xEffect* effect) const;

private:
    void Fill(const void* vertices, UINT newCount, UINT newStride, DWORD format);
    void Draw(N5xEffect* effect, DWORD type, UINT primitives, DWORD format, DWORD flags) const;

    IDirect3DVertexBuffer9* buffer = nullptr;
    UINT count = 0, stride = 0;
    DWORD ownFormat = 0;
};
