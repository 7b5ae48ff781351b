#pragma once

#include "content/make/pictures.h"

// Pictures of any size, drawn from clean shapes: for menus and the like. Places are in pixels from the left
// upper corner.

// How far a point lies outside of a shape, negative inside.
using Region = std::function<float(float x, float y)>;

// Corners may be cut off, each by so many pixels.
Region BoxRegion(float left, float top, float right, float bottom, float cut = 0);
Region CircleRegion(float x, float y, float radius);
Region LineRegion(float x1, float y1, float x2, float y2, float width);
Region PolygonRegion(std::vector<std::pair<float, float>> corners);
Region Edge(Region region, float width); // a line along the region's edge, on its inside

using Paint = std::function<Colour(float x, float y)>;
Paint Gradient(float y1, const Colour& from, float y2, const Colour& to); // from above to below
Paint GradientAcross(float x1, const Colour& from, float x2, const Colour& to);

float Ramp(float from, float to, float value); // from 0 to 1, and slowly at both ends

class Canvas {
public:
    Canvas(int width, int height)
        : width(width)
        , height(height)
        , pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), Colour{0, 0, 0, 0}) {}

    void Fill(const Region& region, const Paint& paint);
    void Fill(const Region& region, const Colour& colour);
    // Light round a region, weaker with the distance: half of it is left after so many pixels.
    void Glow(const Region& region, const Colour& colour, float half);
    void Light(const Paint& paint); // adds colours to the whole picture

    // Lays a colour over a pixel. Places outside are left alone.
    void Blend(int x, int y, const Colour& colour);
    Colour& At(int x, int y) { return pixels[Index(x, y)]; }
    const Colour& At(int x, int y) const { return pixels[Index(x, y)]; }

    std::string TgaFile() const;

    const int width, height;

private:
    std::size_t Index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    }

    std::vector<Colour> pixels;
};
