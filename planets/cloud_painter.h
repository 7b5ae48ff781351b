#pragma once

#include "planets/cloudy_sphere.h"
#include "planets/square_painter.h"

#include <array>
#include <string>
#include <vector>

// Paints clouds as they are seen from above, by the rules of "psh\\clouds.psh": who changes one changes the
// other.
class CloudPainter : public SquarePainter {
public:
    // The folder and the radius in kilometres are those of the sphere, which must stay as long.
    CloudPainter(const std::string& folder, const CloudySphere& sphere, double radius);

    // Of a square for a camera one radius high. They are soft: near the horizon fewer pixels will do.
    static constexpr double Wanted = 0.5;
    // The height in kilometres for which squares are painted that are seen from below the clouds.
    static constexpr double FromBelow = 20;
    // Those for a camera so high lack the finest details, which are seen from above only.
    static constexpr bool IsForBelow(double height) { return height < 1.3 * FromBelow; }

    // Red is the light of the sun on them, against that of day, and green half of what they throw back of
    // light from all sides. The alpha says how thick they are, from -0.25 to 1.25.
    void Paint(const Square& square, std::span<std::uint32_t> pixels, std::atomic<int>& nextStrip,
               const std::atomic<bool>& stop) const override;

private:
    using Four [[gnu::vector_size(16)]] = float; // the processor takes them at once
    enum { East, North, Height };                // of clouds: slopes, and heights round their middle
    enum { Base, Finest, Narrow };               // see Point
    // A picture that goes on at its edges, with its smaller copies.
    class Layer {
    public:
        explicit Layer(const std::string& path);
        // What is finer than a part of a repeat is left out: by its binary logarithm.
        Four Sample(double u, double v, float finest) const;

    private:
        struct Level {
            int width, height;
            std::vector<Four> points;

            Level Halved() const;
            Four Sample(double u, double v) const;
        };
        std::vector<Level> levels;
        float size = 0; // binary logarithm of its width
    };
    struct Look {
        CloudySphere::Layers repeats, weights;
        std::array<float, 4> sizes; // binary logarithms of the repeats on half the globe
        float steepness;
        N5mVector towardsSun;
    };
    // What changes so slowly that it is found for some pixels only.
    struct Point {
        double u, v; // on the picture of where they are
        // What that has there, the binary logarithm of the smallest part of half the globe that a pixel
        // shows, and the square of how wide the globe is there.
        Four what;
        Four sun;                  // to the east, to the north and up
        std::array<Four, 2> large; // the first layers
    };
    Point Survey(const Square::Spot& spot, const Look& look) const;
    Point Mix(const Point& from, const Point& to, float part) const;
    Four SampleLayer(std::size_t i, const Point& point, const Look& look) const;
    std::uint32_t PaintPixel(const Point& point, const Look& look) const;

    const CloudySphere& sphere;
    const double radius;
    const Layer where, far, near;
};
