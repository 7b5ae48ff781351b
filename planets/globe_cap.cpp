/*
 * Covers what the camera sees of a unit sphere with a grid of fixed size and draws it as one
 * triangle list. Draw lays the grid anew only when the camera has moved far enough for its height;
 * Lay then works out each corner and remembers the camera in seenFrom. The first Lay creates both
 * buffers, and later ones overwrite the corners alone, since the indices depend only on the size
 * of the grid.
 */
#include "planets/globe_cap.h"

#include "engine/core/spherical.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

// These make 49 * 97 = 4753 corners, which 16-bit indices can count. Finer grids must stay within
// 65536.
constexpr int Rows = 48, Columns = 96;
constexpr double Pi = std::numbers::pi;

IndexBufferHolder MakeCapIndices() {
    constexpr int row = Columns + 1;
    std::vector<std::uint16_t> indices;
    for (int y = 0; y < Rows; ++y)
        for (int x = 0; x < Columns; ++x)
            for (const int corner : {0, 1, row, 1, row + 1, row})
                indices.push_back(static_cast<std::uint16_t>(y * row + x + corner));
    return MakeIndexBuffer(indices);
}

} // namespace

void GlobeCap::Draw(const TVector<double>& camera) {
    constexpr double unseen = 0.0005; // of the way down: nobody sees that the grid hasn't moved along
    if (!vertices || (camera - seenFrom).Length() > unseen * (camera.Length() - 1))
        Lay(camera);
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(GlobeVertex));
    DevSetIndexBuffer(indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, (Rows + 1) * (Columns + 1), 0, Rows * Columns * 2);
    DevSetIndexBuffer(nullptr);
}

void GlobeCap::Lay(const TVector<double>& camera) {
    seenFrom = camera;
    // The horizon is acos(1 / distance) away: 60 degrees from 2 radii. The surplus covers the
    // moves that Draw lets pass. Below the surface the minimum keeps acos defined.
    const double reach = std::acos(std::min(1 / camera.Length(), 1.0)) * 1.02 + 0.002;
    const SphericalAngles below = DirectionToSpherical(camera);
    const double top = std::max(below.polar - reach, 0.0), bottom = std::min(below.polar + reach, Pi);
    // Round a pole it goes all the way.
    const double part = std::sin(reach) / std::sin(below.polar);
    // From a quarter of the globe on, the sine of the reach falls again, so that asin would give
    // too narrow a grid.
    const bool hasPole = top == 0 || bottom == Pi || reach >= Pi / 2 || !(part < 1);
    // Meridians that touch the circle lie so far aside: a reach of 30 degrees at a polar angle of
    // 45 gives asin(0.5 / 0.707), 45 degrees.
    const double aside = hasPole ? Pi : std::asin(part);

    std::array<double, Columns + 1> azimuths, cosines, sines;
    for (std::size_t x = 0; x <= Columns; ++x) {
        azimuths[x] = below.azimuth + aside * (2 * double(x) / Columns - 1);
        cosines[x] = std::cos(azimuths[x]);
        sines[x] = std::sin(azimuths[x]);
    }
    std::vector<GlobeVertex> corners;
    corners.reserve((Rows + 1) * (Columns + 1));
    for (int y = 0; y <= Rows; ++y) {
        const double polar = std::lerp(top, bottom, double(y) / Rows), level = std::sin(polar);
        for (std::size_t x = 0; x <= Columns; ++x)
            corners.push_back(
                {TVector<double>{level * cosines[x], std::cos(polar), level * sines[x]}.ToFloat(),
                 static_cast<float>(azimuths[x] / Pi), static_cast<float>(1 - polar / Pi)});
    }
    if (!vertices) {
        vertices = MakeVertexBuffer(corners);
        indices = MakeCapIndices();
    } else if (void* data = nullptr; SUCCEEDED(DevLockBuffer(vertices.get(), data))) {
        std::memcpy(data, corners.data(), corners.size() * sizeof(GlobeVertex));
        DevUnlockBuffer(vertices.get());
    }
}
