/*
 * Paints the square at an eighth of its side and marks the cells near coasts. When it returns
 * early, size stays 0: IsFine then says yes everywhere, and At has no pixels to read.
 */
#include "planets/square_sketch.h"

SquareSketch::SquareSketch(const SquarePainter& painter, Square square, const MayHideCoast& mayHideCoast,
                           const std::atomic<bool>& stop) {
    if (!square.coastsOnly || square.size < Step * SquarePainter::StripHeight)
        return;
    size = square.size /= Step;
    square.reduction = Step;
    // The small picture must show everything, as what lies between the coasts is taken from it.
    square.coastsOnly = false;
    pixels.resize(static_cast<std::size_t>(size * size));
    std::atomic<int> strip{0};
    painter.Paint(square, pixels, strip, stop);
    FindCoasts(square, mayHideCoast);
}

// The ground's own coasts may lie as far from them as a cell of its lattice is wide.
void SquareSketch::FindCoasts(const Square& square, const MayHideCoast& mayHideCoast) {
    constexpr int reach = 3;
    coasts.resize(pixels.size());
    // The top byte is the share of water: a part of it means a coast within the pixel, a change
    // between two shown pixels one between them.
    const auto isBetween = [](std::uint32_t a, std::uint32_t b) {
        const std::uint32_t water = a >> 24;
        return (water > 0 && water < 255) || (a != 0 && b != 0 && water != b >> 24); // 0 shows nothing
    };
    for (int y = 1; y < size; ++y)
        for (int x = 1; x < size; ++x) {
            const std::size_t here = Index(x, y);
            // Each cell looks back along its row and column, hence the start at 1. The callback is
            // asked last, and only where the globe shows.
            if (!isBetween(pixels[here], pixels[here - 1]) &&
                !isBetween(pixels[here], pixels[here - static_cast<std::size_t>(size)]) &&
                !(square.Shows(x, y) && mayHideCoast(square.At(x, y))))
                continue;
            for (int j = std::max(y - reach, 0); j <= std::min(y + reach, size - 1); ++j)
                for (int i = std::max(x - reach, 0); i <= std::min(x + reach, size - 1); ++i)
                    coasts[Index(i, j)] = true;
        }
}
