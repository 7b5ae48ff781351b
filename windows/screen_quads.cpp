/*
 * Collects turned and tinted pictures as triangles in screen pixels and draws them all with one
 * texture. Both ways of adding end in AddPixels, which only appends to a list; the vertex buffer
 * is filled when Draw runs. Draw empties that list, so what should be seen again has to be added
 * again.
 */
#include "windows/screen_quads.h"

#include "engine/gui/font.h"
#include "engine/render/device.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {
// Has to match the order of Vertex's fields: position with w, then colour, then one pair of
// texture coordinates.
constexpr DWORD Format = VertexTransformed | VertexDiffuse | VertexTexture1;
}

ScreenQuads::ScreenQuads(const char* effectName)
    : effect(LoadEffect(effectName)) {
    DevCreateVertexBuffer(BufferSize * sizeof(Vertex), Format, buffer);
}

ScreenQuads::~ScreenQuads() { DevReleaseBuffer(buffer); }

void ScreenQuads::AddPixels(float x, float y, float width, float height, float angle, DWORD colour,
                            const Part& shown) {
    const float cosine = std::cos(angle), sine = std::sin(angle);
    const auto corner = [&](float right, float down) {
        // Turns the corner about the middle; y grows downwards, so a positive angle turns
        // clockwise. The half pixel lays texels on pixel centres in Direct3D 9, and v is flipped
        // because it grows upwards.
        const float across = (right - 0.5f) * width, along = (down - 0.5f) * height;
        return Vertex{x + across * cosine - along * sine - 0.5f,
                      y + across * sine + along * cosine - 0.5f,
                      0,
                      1,
                      DevToD3DColor(colour),
                      shown.left + right * shown.width,
                      1 - shown.top - down * shown.height};
    };
    const Vertex corners[] = {corner(0, 0), corner(1, 0), corner(0, 1), corner(1, 1)};
    for (const int i : {0, 1, 2, 2, 1, 3})
        vertices.push_back(corners[i]);
}

void ScreenQuads::Add(const Shape& shape) {
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    AddPixels(shape.x * screen.width, shape.y * screen.height, shape.width * screen.width,
              shape.height * Aspect * screen.height, shape.angle, shape.colour, shape.shown);
}

void ScreenQuads::AddCorners(const Shape& frame, float pixels, float growth) {
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    const float x = std::trunc(frame.x * screen.width), y = std::trunc(frame.y * screen.height);
    // On 1024 columns a width of 0.1 with pictures of 16 pixels gives (102.4 - 16) / 2 = 43.2, cut
    // to 43, so they end at the frame's edge.
    const float across = std::trunc((frame.width * screen.width - pixels) / 2) + growth,
                along = std::trunc((frame.height * Aspect * screen.height - pixels) / 2) + growth;
    const std::pair<float, float> corners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}; // clockwise
    float angle = 0;
    for (const auto& [right, down] : corners) {
        AddPixels(x + right * across, y + down * along, pixels, pixels, angle, frame.colour, {});
        angle += std::numbers::pi_v<float> / 2;
    }
}

void ScreenQuads::Draw(IDirect3DTexture9* texture) {
    // 288 vertices are 48 whole quads, so no triangle is split between two batches.
    for (std::size_t done = 0; texture && effect && buffer && done < vertices.size(); done += BufferSize) {
        const std::size_t count = std::min(BufferSize, vertices.size() - done);
        void* data = nullptr;
        if (DevLockBuffer(buffer, data) != S_OK)
            break;
        std::memcpy(data, &vertices[done], count * sizeof(Vertex));
        DevUnlockBuffer(buffer);
        effect->ForEachPass([&] {
            DevSetTexture(texture, 0);
            DevDrawVertexBuffer(buffer, sizeof(Vertex), Format, D3DPT_TRIANGLELIST, 0,
                                static_cast<UINT>(count / 3));
        });
    }
    // Also without a texture or after a failed lock, so that nothing old piles up.
    vertices.clear();
}
