/*
 * Draws shapes as functions that tell the distance to an edge, and paints as functions that tell a
 * colour for a place. Regions and paints keep copies of what they were made from, so they can be
 * nested and passed on freely. Canvas asks them at the middle of each pixel, turns distance into
 * cover or glow and lays the result over what is there; so the order of calls decides what is on
 * top.
 */
#include "content/make/painter.h"

#include <algorithm>
#include <cmath>

Region BoxRegion(float left, float top, float right, float bottom, float cut) {
    const float x0 = (left + right) / 2, y0 = (top + bottom) / 2, halfWidth = (right - left) / 2,
                halfHeight = (bottom - top) / 2;
    return [=](float x, float y) {
        const float dx = std::abs(x - x0) - halfWidth, dy = std::abs(y - y0) - halfHeight;
        // Outside it is the distance to the nearest side or corner, inside the negative one to the
        // nearest side.
        const float box =
            std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f);
        // The distance to a slanted line through each corner; the larger value keeps just what
        // lies within both. With a cut of 6 the line meets the sides 6 pixels from the corner.
        return std::max(box, (dx + dy + cut) * std::sqrt(0.5f));
    };
}

Region CircleRegion(float x0, float y0, float radius) {
    return [=](float x, float y) { return std::hypot(x - x0, y - y0) - radius; };
}

Region LineRegion(float x1, float y1, float x2, float y2, float width) {
    // This is the square of the length. The lower limit avoids a division by 0 when both ends are
    // the same, which gives a round dot.
    const float dx = x2 - x1, dy = y2 - y1, length = std::max(dx * dx + dy * dy, 1e-6f);
    return [=](float x, float y) {
        const float along = std::clamp(((x - x1) * dx + (y - y1) * dy) / length, 0.0f, 1.0f);
        return std::hypot(x - x1 - along * dx, y - y1 - along * dy) - width / 2;
    };
}

Region PolygonRegion(std::vector<std::pair<float, float>> corners) {
    return [corners = std::move(corners)](float x, float y) {
        float distance = 1e9f;
        bool inside = false;
        for (std::size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
            const auto [x1, y1] = corners[j];
            const auto [x2, y2] = corners[i];
            distance = std::min(distance, LineRegion(x1, y1, x2, y2, 0)(x, y));
            // Counts the edges to the right of the point: an odd number means inside. An edge that
            // is level never passes the first test, so the division is never by 0.
            if ((y1 > y) != (y2 > y) && x < x1 + (y - y1) * (x2 - x1) / (y2 - y1))
                inside = !inside;
        }
        return inside ? -distance : distance;
    };
}

Region Edge(Region region, float width) {
    return [region = std::move(region), width](float x, float y) {
        // With a width of 3, distances of 0 and -3 both become 0, and -1.5 in between becomes
        // -1.5.
        return std::abs(region(x, y) + width / 2) - width / 2;
    };
}

Paint Gradient(float y1, const Colour& from, float y2, const Colour& to) {
    // The two places must differ. Beyond them the nearer colour goes on.
    return [=](float, float y) { return Mix(from, to, std::clamp((y - y1) / (y2 - y1), 0.0f, 1.0f)); };
}

Paint GradientAcross(float x1, const Colour& from, float x2, const Colour& to) {
    return [=](float x, float) { return Mix(from, to, std::clamp((x - x1) / (x2 - x1), 0.0f, 1.0f)); };
}

float Ramp(float from, float to, float value) {
    // The ends must differ, but may be swapped for a ramp that falls.
    const float part = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

void Canvas::Blend(int x, int y, const Colour& colour) {
    if (x < 0 || y < 0 || x >= width || y >= height || colour.a <= 0)
        return;
    Colour& below = At(x, y);
    // Colours without alpha have been left out above, so this is above 0 and can be divided by.
    const float alpha = colour.a + below.a * (1 - colour.a);
    // The share of the new colour counts what was there by its alpha. Half a colour over an empty
    // pixel has a share of 0.5 / 0.5 = 1, so the black of empty pixels doesn't darken it; over a
    // solid one it is 0.5.
    below = Mix(below, colour, colour.a / alpha);
    below.a = alpha;
}

void Canvas::Fill(const Region& region, const Paint& paint) {
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const float middleX = static_cast<float>(x) + 0.5f, middleY = static_cast<float>(y) + 0.5f;
            // Softens edges over one pixel: full at half a pixel inside, half on the edge, nothing
            // at half a pixel outside.
            const float cover = std::clamp(0.5f - region(middleX, middleY), 0.0f, 1.0f);
            if (cover <= 0)
                continue;
            Colour colour = paint(middleX, middleY);
            colour.a *= cover;
            Blend(x, y, colour);
        }
}

void Canvas::Fill(const Region& region, const Colour& colour) {
    Fill(region, [&](float, float) { return colour; });
}

void Canvas::Glow(const Region& region, const Colour& colour, float half) {
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const float distance = region(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
            Colour light = colour;
            // Full strength inside the region. Outside, half is left at one half distance and a
            // quarter at two, so half must be above 0.
            light.a *= std::exp2(-std::max(distance, 0.0f) / half);
            if (light.a > 0.002f)
                Blend(x, y, light);
        }
}

void Canvas::Light(const Paint& paint) {
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const Colour light = paint(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
            Colour& pixel = At(x, y);
            // Nothing is limited here, so sums may go above 1. Alpha stays as it is.
            pixel = {pixel.r + light.r, pixel.g + light.g, pixel.b + light.b, pixel.a};
        }
}

std::string Canvas::TgaFile() const {
    std::vector<Colour> rows;
    // Rows are handed on from the lowest to the topmost, while the canvas counts from above.
    for (int y = height; y-- > 0;)
        rows.insert(rows.end(), pixels.begin() + y * width, pixels.begin() + (y + 1) * width);
    return ::TgaFile(width, height, rows);
}
