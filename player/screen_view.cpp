/*
 * Converts between points in the ship's frame and places on the screen, in both directions.
 */
#include "player/screen_view.h"

#include <cmath>

ScreenView::Place ScreenView::Project(const N5mVector& point) const {
    N5mVector eye;
    point.TransformPoint(eye, view);
    // Keeps the division finite for a point level with the eye; the returned depth stays
    // unclamped.
    const float depth = std::abs(eye.z) > 0.001f ? eye.z : 0.001f;
    return {0.5f + 0.5f * eye.x * projection.x.x / depth, 0.5f - 0.5f * eye.y * projection.y.y / depth,
            eye.z};
}

N5mVector ScreenView::GetRay(float x, float y) const {
    const N5mVector eye{(2 * x - 1) / projection.x.x, (1 - 2 * y) / projection.y.y, 1};
    N5mMatrix back;
    N5mVector ray;
    eye.TransformDirection(ray, N5mMatrix::Inverse(back, view));
    return N5mVector::Normalize(ray, ray);
}
