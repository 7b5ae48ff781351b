/*
 * Takes the six planes of a view from its matrices and tests spheres against them. Build has to
 * run before TestSphere, whose result can be passed on as the mask for smaller spheres inside the
 * tested one.
 */
#include "engine/render/frustum.h"

#include <initializer_list>

void N5tFrustum::Build(const N5mMatrix& newView, const N5mMatrix& newProjection, bool perspective) {
    view = newView;
    projection = newProjection;
    combined = view * projection;
    const auto column = [](const N5mMatrix& matrix, float N5mVector::*part) {
        return Column{matrix.x.*part, matrix.y.*part, matrix.z.*part, matrix.t.*part};
    };
    constexpr float N5mVector::*parts[] = {&N5mVector::x, &N5mVector::y, &N5mVector::z};
    // In perspective w is the depth in view space, so the projection must hand z on unscaled as w.
    w = perspective ? column(view, &N5mVector::z) : Column{0, 0, 0, 1};
    for (int i = 0; i < 3; ++i) {
        const Column clip = column(combined, parts[i]);
        for (const float sign : {-1.0f, 1.0f}) {
            // Inside means -w <= x <= w: for i = 0 the sign -1 gives w - x >= 0 in planes[0], the
            // right side, and +1 gives w + x >= 0 in planes[1].
            Plane& plane = planes[2 * i + (sign > 0)];
            plane.normal = {w.x + sign * clip.x, w.y + sign * clip.y, w.z + sign * clip.z};
            plane.distance = w.t + sign * clip.t;
            const float length = plane.normal.Length();
            plane.normal.DivideSelf(length);
            plane.distance /= length;
        }
        viewColumns[i] = column(view, parts[i]);
    }
    eye = {-view.t.DotWith(view.x), -view.t.DotWith(view.y), -view.t.DotWith(view.z)};
}

std::uint8_t N5tFrustum::TestSphere(const N5mVector& centre, float radius, std::uint8_t mask) const {
    constexpr std::uint8_t crossing = 0x80;
    // A crossing found for the outer sphere says nothing about this one.
    std::uint8_t result = mask & ~crossing;
    for (int i = 0; i < 6; ++i) {
        const std::uint8_t bit = static_cast<std::uint8_t>(1 << i);
        if (mask & bit)
            continue;
        const float distance = planes[i].normal.DotWith(centre) + planes[i].distance;
        if (distance > radius)
            result |= bit;
        else if (distance > -radius)
            result |= crossing;
        else
            return 0;
    }
    return result;
}
