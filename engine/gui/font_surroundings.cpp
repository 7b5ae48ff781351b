/*
 * Draws a text's shadow as a single layer of ready-made pictures. DrawSurroundings first has
 * SurroundLetters bring the pictures up to date, then lays out the text with their areas and
 * margin. SurroundLetters reads the letters back, blends four diagonally shifted copies of each,
 * packs the results in rows below the letters and makes the texture anew. It does so again only
 * when the distance in texels changes.
 */
#include "engine/gui/font.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

// Texts over bright pictures have a shadow on all sides. Drawing four copies of each letter took most of the
// time that a display needs, so the texture holds one picture of them for each letter, below all letters.

void N5fFont::DrawSurroundings(float x, float y, float depth, DWORD colour, std::string_view text, float z) {
    SurroundLetters(depth);
    // Where two copies met they covered more than one.
    const float clear = 1 - static_cast<float>(colour >> 24) / 255;
    // Light has to pass two overlapping copies, so the clear part is squared. A colour with alpha
    // 128 leaves 0.498 clear, two of them 0.248, and the shadow gets alpha 192.
    const auto alpha = static_cast<DWORD>(std::lround(255 * (1 - clear * clear)));
    AddText(surroundings, surroundingEdge, x, y, (colour & 0xFFFFFF) | alpha << 24, text, z);
}

void N5fFont::SurroundLetters(float depth) {
    const float away = depth / zoom;
    if (std::exchange(surroundingDistance, away) == away)
        return;
    DrawQueue(); // which knows its places in the old texture
    std::vector<D3DCOLOR> texels = ReadLetters();
    if (texels.empty())
        return;
    // Rounded up so that a copy shifted by part of a texel still fits: a distance of 1.5 needs a
    // margin of 2 on each side.
    const int edge = static_cast<int>(std::ceil(away)), wide = static_cast<int>(width);
    surroundingEdge = static_cast<float>(edge);
    int x = 0, y = static_cast<int>(height) + 1, bottom = y;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const Area& cell = letters[i].cell;
        const int left = static_cast<int>(cell.left), top = static_cast<int>(cell.top),
                  right = static_cast<int>(std::ceil(cell.right)),
                  below = static_cast<int>(std::ceil(cell.bottom)), columns = right - left + 2 * edge,
                  lines = below - top + 2 * edge;
        // A letter that is skipped below keeps this empty area instead of one that belongs to the
        // old texture.
        surroundings[i] = {};
        if (letters[i].IsClear() || columns > wide)
            continue;
        // The row is full. The next one starts at bottom, which already lies one free line below
        // the tallest picture so far.
        if (x + columns > wide) {
            x = 0;
            y = bottom;
        }
        bottom = std::max(bottom, y + lines + 1);
        texels.resize(static_cast<std::size_t>(bottom) * width);

        // Gives the alpha of a letter's texel as 0 to 1. Outside the cell it is 0, or the
        // neighbours in the texture would leak into the shadow.
        const auto texel = [&](int atX, int atY) {
            const bool isInside = atX >= left && atX < right && atY >= top && atY < below;
            return isInside
                       ? static_cast<float>(texels[static_cast<std::size_t>(atY * wide + atX)] >> 24) / 255
                       : 0.0f;
        };
        // Weighs the four nearest texels: at column 4.25, texel 4 counts 0.75 and texel 5 counts
        // 0.25.
        const auto cover = [&](float atX, float atY) { // between texels, too
            const int column = static_cast<int>(std::floor(atX)), row = static_cast<int>(std::floor(atY));
            const float along = atX - std::floor(atX), down = atY - std::floor(atY);
            return (texel(column, row) * (1 - along) + texel(column + 1, row) * along) * (1 - down) +
                   (texel(column, row + 1) * (1 - along) + texel(column + 1, row + 1) * along) * down;
        };
        for (int line = 0; line < lines; ++line)
            for (int column = 0; column < columns; ++column) {
                const auto atX = static_cast<float>(left + column - edge),
                           atY = static_cast<float>(top + line - edge);
                // What stays clear after all four copies is the product of their clear parts: two
                // that cover 0.5 each leave 0.25, so alpha becomes 191.
                float clear = 1;
                for (const auto& [along, down] :
                     {std::pair{away, away}, {-away, away}, {away, -away}, {-away, -away}})
                    clear *= 1 - cover(atX + along, atY + down);
                texels[static_cast<std::size_t>((y + line) * wide + x + column)] =
                    static_cast<D3DCOLOR>(std::lround(255 * (1 - clear))) << 24 | 0xFFFFFF;
            }
        surroundings[i] = FindInk(texels, {static_cast<float>(x), static_cast<float>(y),
                                           static_cast<float>(x + columns), static_cast<float>(y + lines)});
        x += columns + 1;
    }
    texels.resize(std::bit_ceil(static_cast<std::size_t>(bottom)) *
                  width); // like all others: no new kind of draw
    MakeTexture(texels);
}
