#include "weaponry/light_quads.h"

#include "effects/drawing.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr DWORD Format = VertexPosition | VertexDiffuse | VertexTexture1;
constexpr UINT BufferSize = 6 * 64; // vertices

// One for all weapons, filled anew for each draw.
const MeshData& GetBuffer() {
    return GetSharedMesh({"LightQuads", Format, 24, D3DPT_TRIANGLELIST, BufferSize / 3, 1,
                          [] { return std::vector<float>(BufferSize * 6); }});
}

N5mVector CrossUnit(const N5mVector& a, const N5mVector& b) { return Normalized(Cross(a, b)); }

} // namespace

LightQuads::LightQuads() {
    N5mMatrix world, view, back;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    eye = N5mMatrix::Inverse(back, world * view).t;
}

void LightQuads::AddQuad(const N5mVector& corner, const N5mVector& across, const N5mVector& along,
                         float strength, const Strip& strip) {
    const auto light = static_cast<D3DCOLOR>(std::clamp(strength, 0.0f, 1.0f) * 255);
    const D3DCOLOR colour = light << 24 | 0xFFFFFF;
    const Vertex corners[] = {{corner, colour, strip.begin, 0},
                              {corner + along, colour, strip.end, 0},
                              {corner + across, colour, strip.begin, 1},
                              {corner + across + along, colour, strip.end, 1}};
    for (const int i : {0, 1, 2, 2, 1, 3})
        vertices.push_back(corners[i]);
}

void LightQuads::AddLine(const N5mVector& from, const N5mVector& to, float width, float strength,
                         const Strip& strip) {
    const N5mVector along = to - from, across = CrossUnit(along, eye - from) * width;
    AddQuad(from - across * 0.5f, across, along, strength, strip);
}

void LightQuads::AddSpot(const N5mVector& place, float size, float strength) {
    const N5mVector towards = eye - place;
    const N5mVector side = CrossUnit(std::abs(towards.y) < 0.99f * towards.Length() ? N5mVector{0, 1, 0}
                                                                                    : N5mVector{1, 0, 0},
                                     towards) *
                           size,
                    up = CrossUnit(towards, side) * size;
    AddQuad(place - side * 0.5f - up * 0.5f, side, up, strength, {});
}

void LightQuads::Draw(IDirect3DTexture9* texture) {
    static_assert(sizeof(Vertex) == 24);
    if (vertices.empty() || !texture)
        return vertices.clear();
    const EffectHolder effect{LoadEffect("Maser")}; // PrepareEffects keeps it ready
    const MeshData& buffer = GetBuffer();
    for (std::size_t done = 0; effect && done < vertices.size(); done += BufferSize) {
        const std::size_t count = std::min<std::size_t>(BufferSize, vertices.size() - done);
        void* data = nullptr;
        if (DevLockBuffer(buffer.vertices.get(), data) != S_OK)
            break;
        std::memcpy(data, &vertices[done], count * sizeof(Vertex));
        DevUnlockBuffer(buffer.vertices.get());
        DevSetVertexStream(buffer.vertices.get(), buffer.stride, buffer.vertexFormat);
        const unsigned passes = effect->Begin();
        for (unsigned pass = 0; pass < passes; ++pass) {
            effect->Pass(pass);
            DevSetTexture(texture, 0);
            DevDrawPrimitive(buffer.primitiveType, 0, static_cast<UINT>(count / 3));
        }
        effect->End();
    }
    vertices.clear();
}
