#pragma once

#include "content/make/pictures.h"
#include "engine/core/vector.h"

#include <cstdint>
#include <random>
#include <vector>

// Plants are made of dabs of paint in space, so pictures of them from all sides fit together. Metres from the
// foot, Y up.
class Plant {
public:
    explicit Plant(std::uint32_t seed)
        : random(seed) {}

    void AddWood(const N5mVector& from, const N5mVector& to, float thickFrom, float thickTo,
                 const Colour& bark);
    // Tufts of leaves on a ball, and inside of it.
    void AddCrown(const N5mVector& middle, const N5mVector& half, int tufts, float leaf,
                  const Colour& leaves);
    // Branches round a trunk, with needles that hang from them.
    void AddTiers(float low, float high, float reach, int tiers, const Colour& needles);
    void AddBareCrown(const N5mVector& from, const N5mVector& way, float thick, int forks,
                      const Colour& bark);

    // Into a part of a picture, whose rows begin with the lowest. The axes are those of the picture, and the
    // one towards the painter.
    struct View {
        N5mVector right, up, front;
        float left, low, width, height; // metres that the part shows
    };
    struct Part {
        std::vector<Colour>& pixels;
        int stride, left, low, width, height;
    };
    void Paint(const View& view, const Part& part) const;

    float Chance() { return static_cast<float>(random() >> 8) / float(1 << 24); }
    N5mVector Direction(); // any, of unit length

private:
    struct Dab {
        N5mVector place;
        float radius;
        Colour colour;
    };
    std::mt19937 random;
    std::vector<Dab> dabs;
};
