#pragma once

#include "engine/gui/font.h"

#include <bit>
#include <string>
#include <vector>

// A font whose letters are blocks of 4 by 4 texels, the same for all. No two neighbours in a block are
// equally bright, so a letter that doesn't stand on whole pixels shows.
struct BlockFont {
    static constexpr int Size = 4, AtlasSize = 64;

    static int Alpha(int x, int y) { return 4 + x + 2 * y; }                             // of 15
    static D3DCOLOR White(int x, int y) { return D3DCOLOR(Alpha(x, y) * 17 * 0x10101); } // on black

    // With a spacing the file holds it.
    static std::string File(int spacing = 0) {
        std::string file;
        const auto word = [&](std::uint32_t value) {
            for (int i = 0; i < 4; ++i)
                file += char(value >> 8 * i);
        };
        const auto fraction = [&](int texel) {
            word(std::bit_cast<std::uint32_t>(float(texel) / AtlasSize));
        };
        file += "TXTR";
        word(0);
        file += "DESC";
        for (const int value : {24, 8, AtlasSize, AtlasSize, 0, spacing ? 1 : 0, 0})
            word(std::uint32_t(value));
        if (spacing)
            word(std::uint32_t(spacing));
        file += "FONT";
        word(0);
        for (int letter = 0; letter < 256; ++letter) {
            const int left = letter % 16 * Size, top = letter / 16 * Size;
            for (const int side : {top, top + Size, left, left + Size})
                fraction(side);
        }
        file += "TEXB";
        word(AtlasSize * AtlasSize * 2);
        for (int y = 0; y < AtlasSize; ++y)
            for (int x = 0; x < AtlasSize; ++x) {
                const int texel = Alpha(x % Size, y % Size) << 12 | 0xFFF;
                file += {char(texel), char(texel >> 8)};
            }
        return file;
    }

    static HRESULT Load(N5fFont& font, int spacing = 0) {
        WriteWholeFile("block.fnt", File(spacing));
        return font.Load({"block.fnt", "rb"});
    }
};
