#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// The arithmetic of the JPEG decoder: from dequantised coefficients to samples, from samples to colours.

// What each quantisation factor is multiplied with, so that the transform needs no scaling of its own.
float JpegScale(unsigned row, unsigned column);

// One component's samples, in whole blocks, the picture's top row first. 0 is the middle of the range;
// samples may still lie beyond its ends. A plane may keep only the latest rows.
struct JpegPlane {
    std::vector<std::int16_t> samples;
    std::size_t pitch = 0;
    std::uint32_t keptRows = 0;
    std::uint32_t width = 0, height = 0; // the part that belongs to the picture

    std::int16_t* Row(std::size_t row) { return samples.data() + row % keptRows * pitch; }
    const std::int16_t* Row(std::size_t row) const { return samples.data() + row % keptRows * pitch; }
};

// The inverse transform of a block of 64 coefficients in natural order; `onlyMean` says that all but the
// first are 0.
void JpegInverseTransform(const float* coefficients, bool onlyMean, std::int16_t* samples, std::size_t pitch);

// Stretches a component to the picture's size, row by row. Samples between two others are their mean.
class JpegRows {
public:
    JpegRows(const JpegPlane& plane, std::uint32_t width, std::uint32_t height, unsigned across,
             unsigned down);

    // The samples of a row of the picture. They are good until the next call.
    const std::int16_t* Row(std::uint32_t y);

    // The last of the plane's rows that takes part in a row of the picture.
    std::uint32_t LastSource(std::uint32_t y) const;

private:
    const std::int16_t* Widened(std::uint32_t row, int slot);
    const std::int16_t* Resampled(std::uint32_t y);
    float Place(std::uint32_t y) const;
    bool IsSimple() const { return across <= 2 && down <= 2; }

    const JpegPlane& plane;
    const std::uint32_t width, height;
    const unsigned across, down;
    std::vector<std::int16_t> widened[2], mixed;
    std::int64_t widenedRow[2] = {-1, -1};
};

// Write a row of blue, green, red.
void JpegColorRow(const std::int16_t* luma, const std::int16_t* blueness, const std::int16_t* redness,
                  std::uint32_t width, std::uint8_t* target);
void JpegGreyRow(const std::int16_t* luma, std::uint32_t width, std::uint8_t* target);
