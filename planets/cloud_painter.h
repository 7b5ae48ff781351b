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

    // Red is the light of the sun on them, against that of day, and green half of what they throw back of
    // light from all sides. The alpha says how thick they are.
    void Paint(const Square& square, std::span<std::uint32_t> pixels, std::atomic<int>& nextStrip,
               const std::atomic<bool>& stop) const override;

private:
    // Slopes to the east and to the north, and heights, round their middle.
    struct Shape {
        float east = 0, north = 0, height = 0;

        Shape& Add(const Shape& other, float part) {
            east += other.east * part;
            north += other.north * part;
            height += other.height * part;
            return *this;
        }
    };
    // A picture that goes on at its edges, with its smaller copies.
    class Layer {
    public:
        explicit Layer(const std::string& path);
        // What is finer than a part of a repeat is left out: by its binary logarithm.
        Shape Sample(double u, double v, float finest) const;

    private:
        struct Level {
            int width, height;
            std::vector<Shape> points;

            Level Halved() const;
            Shape Sample(double u, double v) const;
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
        N5mVector up;
        double u, v;  // on the picture of where they are
        float base;   // what that has there
        float finest; // binary logarithm of the smallest part of half the globe that a pixel shows
    };
    Point Survey(const Square::Spot& spot) const;
    Point Mix(const Point& from, const Point& to, double part) const;
    std::uint32_t PaintPixel(const Point& point, const Look& look) const;

    const CloudySphere& sphere;
    const double radius;
    const Layer where, far, near;
};
