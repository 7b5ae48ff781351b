/*
 * Collects projected points into a rectangle from -1 to 1 each way and gives it as pixels or clip
 * planes. Points are added first; without one before the eye, GetPixels returns nothing. The sides
 * start reversed, so a first point inside the picture sets all four, and a region wholly to one
 * side stays empty.
 */
#include "effects/screen_region.h"

#include "engine/render/device.h"

#include <algorithm>
#include <iterator>

void ScreenRegion::Add(const N5mVector& point, const D3DMATRIX& toScreen) {
    const auto transformed = [&](int column) {
        const auto& m = toScreen.m;
        return point.x * m[0][column] + point.y * m[1][column] + point.z * m[2][column] + m[3][column];
    };
    constexpr float near = 0.01f;
    const float w = transformed(3);
    if (w <= near) { // beside the eye it may be anywhere
        left = bottom = -1;
        right = top = 1;
        return;
    }
    isBefore = true;
    const float x = transformed(0) / w, y = transformed(1) / w;
    left = std::min(left, x), right = std::max(right, x);
    bottom = std::min(bottom, y), top = std::max(top, y);
}

// With a width of 800, places from -0.5 to 0.25 and 2 more give 198 to 502. Top and bottom change
// sign because pixels count downwards.
std::optional<RECT> ScreenRegion::GetPixels(UINT width, UINT height, LONG more) const {
    const auto pixel = [](float place, UINT size) {
        return static_cast<LONG>((std::clamp(place, -1.0f, 1.0f) + 1) / 2 * static_cast<float>(size));
    };
    const RECT pixels{std::max(pixel(left, width) - more, LONG{0}),
                      std::max(pixel(-top, height) - more, LONG{0}),
                      std::min(pixel(right, width) + more, static_cast<LONG>(width)),
                      std::min(pixel(-bottom, height) + more, static_cast<LONG>(height))};
    return isBefore && pixels.left < pixels.right && pixels.top < pixels.bottom ? std::optional(pixels)
                                                                                : std::nullopt;
}

void ScreenRegion::Clip() const {
    IDirect3DDevice9& device = *DevGetDevice();
    // In clip space, as they are when a vertex shader is set: x - left * w >= 0 keeps what lies to
    // the right of left. A plane of zeros cuts nothing.
    const float planes[][4] = {{1, 0, 0, -left}, {-1, 0, 0, right}, {0, 1, 0, -bottom}, {0, -1, 0, top}};
    // Triangles that are cut get other depths than the whole ones that lie there already: at the picture's
    // edges nothing needs to be cut.
    constexpr float nowhere[4] = {};
    for (DWORD i = 0; i < std::size(planes); ++i)
        device.SetClipPlane(i, planes[i][3] < 1 ? planes[i] : nowhere);
    device.SetRenderState(D3DRS_CLIPPLANEENABLE, (1u << std::size(planes)) - 1);
}
