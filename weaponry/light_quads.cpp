#include "weaponry/light_quads.h"

#include "engine/core/matrix.h"
#include "engine/render/device.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr DWORD Format = VertexPosition | VertexDiffuse | VertexTexture1;
constexpr UINT BufferSize = 6 * 64; // vertices

// One for all weapons. It goes when nobody shoots any more.
struct Shared {
    Shared() { DevCreateVertexBuffer(BufferSize * 24, Format, buffer); }
    ~Shared() { DevReleaseBuffer(buffer); }
    const EffectHolder effect{LoadEffect("Maser")};
    IDirect3DVertexBuffer9* buffer = nullptr;
};

N5mVector Cross(const N5mVector& a, const N5mVector& b) {
    N5mVector product;
    a.Cross(product, b);
    return N5mVector::Normalize(product, product);
}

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
    const N5mVector along = to - from, across = Cross(along, eye - from) * width;
    AddQuad(from - across * 0.5f, across, along, strength, strip);
}

void LightQuads::AddSpot(const N5mVector& place, float size, float strength) {
    const N5mVector towards = eye - place;
    const N5mVector side = Cross(std::abs(towards.y) < 0.99f * towards.Length() ? N5mVector{0, 1, 0}
                                                                                : N5mVector{1, 0, 0},
                                 towards) *
                           size,
                    up = Cross(towards, side) * size;
    AddQuad(place - side * 0.5f - up * 0.5f, side, up, strength, {});
}

void LightQuads::Draw(IDirect3DTexture9* texture) {
    static_assert(sizeof(Vertex) == 24);
    if (vertices.empty() || !texture)
        return vertices.clear();
    Shared shared;
    for (std::size_t done = 0; shared.effect && shared.buffer && done < vertices.size(); done += BufferSize) {
        const std::size_t count = std::min<std::size_t>(BufferSize, vertices.size() - done);
        void* data = nullptr;
        if (DevLockBuffer(shared.buffer, data) != S_OK)
            break;
        std::memcpy(data, &vertices[done], count * sizeof(Vertex));
        DevUnlockBuffer(shared.buffer);
        const unsigned passes = shared.effect->Begin();
        for (unsigned pass = 0; pass < passes; ++pass) {
            shared.effect->Pass(pass);
            DevSetTexture(texture, 0);
            DevDrawVertexBuffer(shared.buffer, sizeof(Vertex), Format, D3DPT_TRIANGLELIST, 0,
                                static_cast<UINT>(count / 3));
        }
        shared.effect->End();
    }
    vertices.clear();
}
