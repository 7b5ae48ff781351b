#include "planets/square_painter.h"

#include <algorithm>
#include <cmath>

// A way from the middle of the picture is the tangent of half the angle at which the camera looks aside.
SquarePainter::Square::Spot SquarePainter::Square::At(double x, double y) const {
    const double pixel = 2.0 / size, right = (x + 0.5) * pixel - 1, ahead = (y + 0.5) * pixel - 1;
    const double way = std::sqrt(right * right + ahead * ahead), rest = std::max(1 - way * way, 1e-6),
                 wide = 2 * height / rest, away = std::min(way * wide, 1.0),
                 level = std::sqrt(1 - away * away);
    Spot spot{{}, 1, 0, wide * pixel, wide * (1 + way * way) / rest * pixel / std::max(level, 0.05)};
    if (way > 0) {
        spot.x = right / way;
        spot.y = ahead / way;
    }
    spot.up = frame.up * level + (frame.right * spot.x + frame.ahead * spot.y) * away;
    return spot;
}

// Up to the edge of the half, and a little more: colours are mixed with those beside them.
bool SquarePainter::Square::Shows(double x, double y) const {
    constexpr double more = 4; // pixels
    const double middle = size / 2.0, right = x + 0.5 - middle, ahead = y + 0.5 - middle,
                 edge = middle / (height + std::sqrt(1 + height * height)) + more;
    return right * right + ahead * ahead < edge * edge;
}
