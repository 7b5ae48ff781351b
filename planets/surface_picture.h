#pragma once

#include "engine/core/vector.h"
#include "engine/render/texture_image.h"

#include <cstdint>
#include <string>
#include <vector>

// A square picture in memory that goes on at its edges, for those who paint surfaces without the graphics
// card. Places are repeats of it; the first row is the lowest.
class SurfacePicture {
public:
    // Empty when there is none.
    explicit SurfacePicture(const std::string& path);
    explicit SurfacePicture(TextureImage image);
    explicit operator bool() const { return !levels.empty(); }

    // What is finer than a part of a repeat is left out.
    N5mVector Sample(double x, double y, double finest) const;
    N5mVector SampleSmoothly(double x, double y) const; // without creases, however near it is seen
    N5mVector GetMean() const { return levels.empty() ? N5mVector{1, 1, 1} : levels.back().pixels[0]; }

private:
    struct Level {
        int size;
        std::vector<N5mVector> pixels; // red, green and blue, from 0 to 1

        const N5mVector& At(int x, int y) const { // the size is a power of two
            return pixels[static_cast<std::size_t>((y & (size - 1)) * size + (x & (size - 1)))];
        }
        Level Halved() const;
    };
    std::vector<Level> levels; // each half as large as the one before
};
