/*
 * Turns installed fonts into the game's bitmap fonts, one for each line of a list. A FontMaker
 * opens a font at one height, looks for the smallest atlas that holds all cells, draws the letters
 * into it and returns the file as bytes. Its methods share the one glyph slot of the FreeType
 * face: each Load replaces what the last one left there, so measures have to be taken before the
 * next Load.
 */
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iconv.h>
#include <memory>
#include <sstream>

#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

constexpr std::uint32_t FormatA4R4G4B4 = 8;

struct Glyph {
    int left = 0, top = 0, width = 0; // the cell in the atlas; all cells of a font are equally high
};

// Lays the 256 letters of a font into a square atlas of 16-bit texels and writes them as a bitmap font.
class FontMaker {
public:
    // FreeType gives these measures in 64ths of a pixel, and the descender is negative below the
    // line. Both are rounded up so that the common height of the cells does not cut letters off.
    FontMaker(FT_Library library, const std::string& fontFile, int pixels) {
        if (FT_New_Face(library, fontFile.c_str(), 0, &face) != 0)
            throw std::runtime_error(fontFile + " cannot be read as a font");
        FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(pixels));
        ascent = static_cast<int>(std::ceil(face->size->metrics.ascender / 64.0));
        height = ascent + static_cast<int>(std::ceil(-face->size->metrics.descender / 64.0));
    }
    ~FontMaker() { FT_Done_Face(face); }
    // A copy would release the same face a second time.
    FontMaker(const FontMaker&) = delete;
    FontMaker& operator=(const FontMaker&) = delete;

    std::string Make() {
        // Place needs a size to try, and the texels can be laid out only when the size is final. A
        // failed try leaves some cells behind, but the next one sets them all again.
        for (size = 64; !Place(); size *= 2) {
        }
        texels.assign(static_cast<std::size_t>(size) * size, 0);
        for (int letter = 33; letter < 256; ++letter)
            Draw(letter);
        return File();
    }

private:
    // The game counts letters in CP1251, the font in Unicode: 0xC0 becomes 0x410. A byte that
    // stands for no letter leaves 0.
    static FT_ULong CodePoint(int letter) {
        iconv_t converter = iconv_open("UTF-32LE", "CP1251");
        char byte = static_cast<char>(letter), *in = &byte;
        std::uint32_t code = 0;
        char* out = reinterpret_cast<char*>(&code);
        std::size_t inLeft = 1, outLeft = 4;
        iconv(converter, &in, &inLeft, &out, &outLeft);
        iconv_close(converter);
        return code;
    }

    bool Load(int letter, FT_Int32 how) {
        const FT_UInt index = FT_Get_Char_Index(face, CodePoint(letter));
        // Index 0 is the font's sign for a missing letter. It counts as a failure, so that no
        // empty box is drawn.
        return index != 0 && FT_Load_Glyph(face, index, how) == 0;
    }

    // Cells stand a texel apart so that filtered drawing takes nothing from a neighbour.
    bool Place() {
        int x = 1, y = 1;
        for (int letter = 0; letter < 256; ++letter) {
            const bool drawn = letter >= 32 && Load(letter, FT_LOAD_DEFAULT);
            // The cell is as wide as the step to the next letter, rounded to whole pixels: 864
            // 64ths are 13.5 and become 14. Control characters and missing letters get a cell
            // without width.
            const int width = drawn ? static_cast<int>((face->glyph->advance.x + 32) / 64) : 0;
            if (x + width + 1 > size) {
                x = 1;
                y += height + 1;
            }
            if (y + height + 1 > size)
                return false;
            glyphs[letter] = {x, y, width};
            x += width + 1;
        }
        return true;
    }

    void Draw(int letter) {
        // This has to come before the letter is loaded for drawing, because HidesTail loads
        // outlines into the same slot.
        const bool needsTail = letter == 'Q' && HidesTail();
        if (!Load(needsTail ? 'O' : letter, FT_LOAD_RENDER))
            return;
        const Glyph& cell = glyphs[letter];
        const FT_Bitmap& bitmap = face->glyph->bitmap;
        for (int row = 0; row < static_cast<int>(bitmap.rows); ++row)
            for (int column = 0; column < static_cast<int>(bitmap.width); ++column)
                Cover(cell, column + face->glyph->bitmap_left, row + ascent - face->glyph->bitmap_top,
                      (bitmap.buffer[row * bitmap.pitch + column] + 8) / 17);
        if (needsTail)
            DrawTail(cell);
    }

    // 0 to 15
    void Cover(const Glyph& cell, int x, int y, int cover) {
        // What sticks out of the cell is dropped, or it would show up in a neighbour.
        if (x < 0 || x >= cell.width || y < 0 || y >= height)
            return;
        std::uint16_t& texel = texels[static_cast<std::size_t>(cell.top + y) * size + cell.left + x];
        // Cover goes into the highest four bits, as alpha, and the colour is always white. The
        // larger value wins, so a tail drawn over a ring takes nothing away from it.
        texel = std::max(texel, static_cast<std::uint16_t>(cover << 12 | 0xFFF));
    }

    // Some fonts lay the tail of a Q along the line, where small letters lose it: one reads an O. They get an
    // O with a tail across its lower right.
    bool HidesTail() {
        const auto getFoot = [this](int letter) {
            return Load(letter, FT_LOAD_NO_SCALE)
                       ? face->glyph->metrics.horiBearingY - face->glyph->metrics.height
                       : 0;
        };
        // Counted in the font's own units. With 1000 to the em, a Q that reaches 28 deeper than
        // the O hides its tail, and one that reaches 188 deeper does not.
        return getFoot('O') - getFoot('Q') < face->units_per_EM / 20;
    }
    void DrawTail(const Glyph& cell) {
        const auto getPixels = [](FT_Pos size) { return static_cast<float>(size) / 64; };
        const FT_Glyph_Metrics& ring = face->glyph->metrics;
        const float left = getPixels(ring.horiBearingX), width = getPixels(ring.width),
                    top = static_cast<float>(ascent) - getPixels(ring.horiBearingY),
                    depth = getPixels(ring.height);
        Load('I', FT_LOAD_NO_HINTING);
        const Region tail = LineRegion(left + 0.55f * width, top + 0.7f * depth, left + 1.02f * width,
                                       top + 1.12f * depth, getPixels(face->glyph->metrics.width));
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < cell.width; ++x) {
                const float outside = tail(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
                // Half covered at the edge of the line and fading over one pixel, which smooths
                // it.
                Cover(cell, x, y, static_cast<int>(std::lround(15 * std::clamp(0.5f - outside, 0.0f, 1.0f))));
            }
    }

    // Each section is a tag, the number of bytes that follow and the bytes themselves. The 24 in
    // DESC counts the six words after it, and FONT has four fractions of four bytes for each of
    // the 256 letters, in the order top, bottom, left, right.
    std::string File() const {
        std::string file;
        const auto fraction = [&](int texel) {
            AppendWord(file,
                       std::bit_cast<std::uint32_t>(static_cast<float>(texel) / static_cast<float>(size)));
        };
        file += "TXTR";
        AppendWord(file, 0);
        file += "DESC";
        for (const std::uint32_t word : {24u, FormatA4R4G4B4, static_cast<std::uint32_t>(size),
                                         static_cast<std::uint32_t>(size), 0u, 0u, 0u})
            AppendWord(file, word);
        file += "FONT";
        AppendWord(file, 256 * 16);
        for (const Glyph& glyph : glyphs) {
            fraction(glyph.top);
            fraction(glyph.top + height);
            fraction(glyph.left);
            fraction(glyph.left + glyph.width);
        }
        file += "TEXB";
        AppendWord(file, static_cast<std::uint32_t>(texels.size() * 2));
        for (const std::uint16_t texel : texels) {
            file += static_cast<char>(texel);
            file += static_cast<char>(texel >> 8);
        }
        return file;
    }

    FT_Face face = nullptr;
    int ascent = 0, height = 0, size = 0;
    Glyph glyphs[256];
    std::vector<std::uint16_t> texels;
};

} // namespace

// text/fonts.txt holds a line for each font: the game's file, the height in pixels, the installed font.
void MakeFonts(const Path& content, const Path& game) {
    FT_Library library;
    if (FT_Init_FreeType(&library) != 0)
        throw std::runtime_error("the font library does not start");
    // Declared before the loop, so that the library outlives every face opened from it.
    const std::unique_ptr<FT_LibraryRec_, void (*)(FT_Library)> owner(
        library, [](FT_Library it) { FT_Done_FreeType(it); });
    std::istringstream lines(ReadText(content / "text" / "fonts.txt"));
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line[0] == '#')
            continue;
        std::istringstream words(line);
        std::string target, font;
        int pixels = 0;
        // Words end at blanks, so neither path may contain one.
        if (!(words >> target >> pixels >> font))
            throw std::runtime_error("text/fonts.txt: expected FILE HEIGHT FONT, not " + line);
        WriteBytes(game / target, FontMaker(library, font, pixels).Make());
    }
}
