/*
 * Gathers camera-facing quads in main memory and draws them in batches with one texture. The
 * constructor takes the eye and the size of a pixel from the device's transforms, so world, view
 * and projection must be set before an object is made, and places are given in that world matrix's
 * frame. Lines and spots both end in AddQuad, which appends to one list. Draw copies that list
 * piece by piece into a shared buffer and leaves it empty, whether or not anything was drawn.
 */
#include "weaponry/light_quads.h"

#include "effects/drawing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr DWORD Format = VertexPosition | VertexDiffuse | VertexTexture1;
// Has to stay a multiple of six, the vertices of a quad, so that no batch cuts one in two: 384
// vertices are 64 quads.
constexpr UINT BufferSize = 6 * 64; // vertices

// One for all weapons, filled anew for each draw.
const MeshData& GetBuffer() {
    // A vertex has 24 bytes, or six floats: three of place, one of colour, two of texture. Hence
    // BufferSize * 6 floats.
    return GetSharedMesh({"LightQuads", Format, 24, D3DPT_TRIANGLELIST, BufferSize / 3, 1,
                          [] { return std::vector<float>(BufferSize * 6); }});
}

// The strength goes into alpha: 0.5 gives 127, so 0x7FFFFFFF. Without the clamp, more than 1 would
// lose its upper bits in the shift.
D3DCOLOR WhiteLight(float strength) {
    return static_cast<D3DCOLOR>(std::clamp(strength, 0.0f, 1.0f) * 255) << 24 | 0xFFFFFF;
}

N5mVector CrossUnit(const N5mVector& a, const N5mVector& b) { return Normalized(Cross(a, b)); }

} // namespace

LightQuads::LightQuads() {
    N5mMatrix world, view, back;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    // The inverse of world and view leads from the camera back to the object's frame, so its
    // translation is the eye.
    eye = N5mMatrix::Inverse(back, world * view).t;
    N5mMatrix projection;
    DevGetTransform(TransformProjection, projection);
    // At distance d the picture is 2 * d / projection.y.y high. With 1 there and 1000 rows, a
    // pixel covers 0.002 at distance 1 and 0.2 at 100.
    pixel = 2 / (std::max(projection.y.y, 0.001f) * float(GetPictureSize().height));
}

void LightQuads::AddQuad(const Vertex (&corners)[4]) {
    // Both triangles share the edge between corners 1 and 2, so corners come as two pairs, not in
    // a circle round the rim.
    for (const int i : {0, 1, 2, 2, 1, 3})
        vertices.push_back(corners[i]);
}

// In two pieces where it passes by the eye: each is as wide at its ends as their distance asks for.
void LightQuads::AddLine(const N5mVector& from, const N5mVector& to, float width, float strength,
                         const Strip& strip) {
    const N5mVector along = to - from;
    // The point of the line nearest to the eye, as a fraction. A line without length gives 0 and
    // stays in one piece.
    const float part = along.DotWith(eye - from) / std::max(along.LengthSquared(), 0.001f);
    if (part <= 0 || part >= 1)
        return AddPiece(from, to, width, strength, strip);
    const N5mVector nearest = from + along * part;
    const float middle = std::lerp(strip.begin, strip.end, part);
    AddPiece(from, nearest, width, strength, {strip.begin, middle});
    AddPiece(nearest, to, width, strength, {middle, strip.end});
}

// What is thinner than a pixel would be a row of dots: it gets wider and darker.
void LightQuads::AddPiece(const N5mVector& from, const N5mVector& to, float width, float strength,
                          const Strip& strip) {
    constexpr float least = 2; // pixels, of which the edges are dark
    // Square to the plane through line and eye, so one vector serves both ends.
    const N5mVector side = CrossUnit(to - from, eye - from);
    const auto widthAt = [&](const N5mVector& place) {
        return std::max({width, least * pixel * (eye - place).Length(), 0.001f});
    };
    const float first = widthAt(from), last = widthAt(to);
    // A width of 0.01 that had to grow to 0.04 keeps sqrt(0.25), half its strength.
    const D3DCOLOR firstLight = WhiteLight(strength * std::sqrt(width / first)),
                   lastLight = WhiteLight(strength * std::sqrt(width / last));
    AddQuad({{from - side * (first / 2), firstLight, strip.begin, 0},
             {to - side * (last / 2), lastLight, strip.end, 0},
             {from + side * (first / 2), firstLight, strip.begin, 1},
             {to + side * (last / 2), lastLight, strip.end, 1}});
}

void LightQuads::AddSpot(const N5mVector& place, float size, float strength) {
    const N5mVector towards = eye - place;
    // Within about 8 degrees of the Y axis the cross product with Y would nearly vanish, so X
    // takes its place.
    const N5mVector side = CrossUnit(std::abs(towards.y) < 0.99f * towards.Length() ? N5mVector{0, 1, 0}
                                                                                    : N5mVector{1, 0, 0},
                                     towards) *
                           (size / 2),
                    up = CrossUnit(towards, side) * (size / 2);
    const D3DCOLOR light = WhiteLight(strength);
    AddQuad({{place - side - up, light, 0, 0},
             {place - side + up, light, 1, 0},
             {place + side - up, light, 0, 1},
             {place + side + up, light, 1, 1}});
}

bool LightQuads::AddMuzzle(const N5mVector& place, float size, float strength) {
    constexpr float beside = 5, widest = 0.25f; // metres; part of the distance
    const float distance = (eye - place).Length();
    const bool isAway = distance > beside;
    AddSpot(place, isAway ? size : std::min(size, widest * distance), strength);
    return isAway;
}

void LightQuads::Draw(IDirect3DTexture9* texture) {
    static_assert(sizeof(Vertex) == 24);
    if (vertices.empty() || !texture)
        return vertices.clear();
    const EffectHolder effect{LoadEffect("Maser")}; // PrepareEffects keeps it ready
    const MeshData& buffer = GetBuffer();
    // 900 vertices go as 384, 384 and 132. If a lock fails, the rest is dropped, not kept for the
    // next call.
    for (std::size_t done = 0; effect && done < vertices.size(); done += BufferSize) {
        const std::size_t count = std::min<std::size_t>(BufferSize, vertices.size() - done);
        void* data = nullptr;
        if (DevLockBuffer(buffer.vertices.get(), data) != S_OK)
            break;
        std::memcpy(data, &vertices[done], count * sizeof(Vertex));
        DevUnlockBuffer(buffer.vertices.get());
        DevSetVertexStream(buffer.vertices.get(), buffer.stride, buffer.vertexFormat);
        effect->ForEachPass([&] {
            DevSetTexture(texture, 0);
            DevDrawPrimitive(buffer.primitiveType, 0, static_cast<UINT>(count / 3));
        });
    }
    vertices.clear();
}
