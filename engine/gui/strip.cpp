/*
 * Keeps vertices in a device buffer and draws them as triangle or line strips, with a count of 0
 * standing for a strip that has nothing to draw.
 */
#include "engine/gui/strip.h"

#include <cstring>

// The corners go in a zigzag, left top, left bottom, right top, right bottom, so that the first
// three and the last three each make a triangle.
std::array<N5wQuadVertex, 4> N5wMakeQuad(const N5wRectangle& place, const N5wRectangle& texture) {
    return {{{place.left, place.top, 0, texture.left, texture.top},
             {place.left, place.bottom, 0, texture.left, texture.bottom},
             {place.right, place.top, 0, texture.right, texture.top},
             {place.right, place.bottom, 0, texture.right, texture.bottom}}};
}

void N5wStrip::Fill(const void* vertices, UINT newCount, UINT newStride, DWORD format) {
    DevReleaseBuffer(buffer);
    // Set before anything can fail: the count returns only after the copy, so a failed Fill leaves
    // an empty strip.
    count = 0;
    void* data = nullptr;
    if (newCount == 0 || FAILED(DevCreateVertexBuffer(newCount * newStride, format, buffer)) ||
        FAILED(DevLockBuffer(buffer, data)))
        return;
    std::memcpy(data, vertices, newCount * newStride);
    DevUnlockBuffer(buffer);
    count = newCount;
    stride = newStride;
    ownFormat = format;
}

void N5wStrip::DrawTriangles(N5xEffect* effect, DWORD format, DWORD flags) const {
    // Four vertices make two triangles. The count is unsigned, so fewer than two would wrap around
    // in the subtraction.
    if (count > 2)
        Draw(effect, D3DPT_TRIANGLESTRIP, count - 2, format, flags);
}

void N5wStrip::DrawLines(N5xEffect* effect) const {
    if (count > 1)
        Draw(effect, D3DPT_LINESTRIP, count - 1, ownFormat, 0);
}

void N5wStrip::Draw(N5xEffect* effect, DWORD type, UINT primitives, DWORD format, DWORD flags) const {
    if (!effect)
        return;
    effect->ForEachPass([&] { DevDrawVertexBuffer(buffer, stride, format, type, 0, primitives, flags); });
}
