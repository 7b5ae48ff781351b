#pragma once

#include "engine/core/vector.h"

#include <atomic>
#include <cstdint>
#include <span>

// Paints a planet as it is seen from above, at any scale. Any thread may paint.
class SquarePainter {
public:
    virtual ~SquarePainter() = default;

    // Half the globe round a place as it is seen from above it: in a circle that fills a square picture, the
    // farther away, the coarser. So as many pixels show it as a camera does that is so many radii high.
    struct Square {
        struct Frame {
            TVector<double> up, right, ahead;
            bool operator==(const Frame&) const = default;
        } frame;
        double height = 1;
        int size = 0; // pixels, a multiple of StripHeight
        N5mVector towardsSun;
        bool coastsOnly = false; // what lies farther from them may be blurred
        int reduction = 1;       // pixels of the screen that each of its own stands for, along a side
        bool operator==(const Square&) const = default;

        struct Spot {
            TVector<double> up;
            double x, y;          // the way from the middle, of unit length
            double aside, onward; // how long a pixel is across this way and along it, in radii
        };
        Spot At(double x, double y) const; // pixels
        bool Shows(double x, double y) const;
    };
    static constexpr int StripHeight = 32;

    // Several threads share the work: each takes the next strip until all are taken.
    virtual void Paint(const Square& square, std::span<std::uint32_t> pixels, std::atomic<int>& nextStrip,
                       const std::atomic<bool>& stop) const = 0;
};
