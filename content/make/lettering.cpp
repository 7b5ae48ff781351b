/*
 * Draws text into a Canvas with FreeType, and makes pictures of small lit screens with it. A
 * Lettering opens one font at one size and keeps both until it is destroyed; Write blends the
 * letters over what the canvas already holds. LitScreen uses two of them, for title and lines, and
 * FindFontFile finds the file for a font name of the game.
 */
#include "content/make/lettering.h"

#include <sstream>

#include <ft2build.h>
#include FT_FREETYPE_H

struct Lettering::Face {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
};

Lettering::Lettering(const std::string& fontFile, int pixels)
    : face(std::make_unique<Face>()) {
    // The order matters: a font is opened only when the library has started.
    if (FT_Init_FreeType(&face->library) != 0 ||
        FT_New_Face(face->library, fontFile.c_str(), 0, &face->face) != 0)
        throw std::runtime_error(fontFile + " cannot be read as a font");
    // A width of 0 means the same as the height.
    FT_Set_Pixel_Sizes(face->face, 0, static_cast<FT_UInt>(pixels));
}

Lettering::~Lettering() {
    // The font goes first, since closing the library would take its fonts along.
    FT_Done_Face(face->face);
    FT_Done_FreeType(face->library);
}

// Returns where the next letter would start, with the spacing after the last one included. Each
// byte counts as one character, and one that cannot be loaded takes no room.
float Lettering::Write(Canvas& canvas, float x, float baseLine, const std::string& text, const Colour& colour,
                       float spacing) const {
    for (const char letter : text) {
        if (FT_Load_Char(face->face, static_cast<unsigned char>(letter), FT_LOAD_RENDER) != 0)
            continue;
        const FT_GlyphSlot glyph = face->face->glyph;
        // FreeType counts bitmap_top upwards from the base line, while y on the canvas grows
        // downwards.
        const int left = static_cast<int>(x) + glyph->bitmap_left,
                  top = static_cast<int>(baseLine) - glyph->bitmap_top;
        for (int row = 0; row < static_cast<int>(glyph->bitmap.rows); ++row)
            for (int column = 0; column < static_cast<int>(glyph->bitmap.width); ++column) {
                Colour ink = colour;
                // The glyph holds coverage from 0 to 255. Rows are pitch bytes apart, which can be
                // more than the width.
                ink.a *= static_cast<float>(glyph->bitmap.buffer[row * glyph->bitmap.pitch + column]) / 255;
                canvas.Blend(left + column, top + row, ink);
            }
        // The advance comes in 64ths of a pixel: 640 is 10 pixels.
        x += static_cast<float>(glyph->advance.x) / 64 + spacing;
    }
    return x;
}

std::string LitScreen(const std::string& fontFile, const Colour& light, const char* title,
                      std::vector<const char*> lines, const char* warning) {
    constexpr int width = 256, height = 128;
    Canvas screen(width, height);
    // Squaring deepens the tint: a channel of 1 gives 0.17, one of 0.5 only 0.04.
    const Colour glass{0.17f * light.r * light.r, 0.17f * light.g * light.g, 0.17f * light.b * light.b};
    screen.Fill(BoxRegion(-1, -1, width + 1, height + 1), Gradient(0, glass, height, glass * 0.4f));
    const Lettering large(fontFile, 24), small(fontFile, 13);
    constexpr float left = 14;
    large.Write(screen, left, 33, title, Mix(light, {1, 1, 1}, 0.75f), 2);
    if (warning)
        lines.push_back(warning);
    // The base lines are 61, 83 and 105, so three lines fit, the warning included; a fourth at 127
    // would touch the lower edge.
    float baseLine = 61;
    for (const char* line : lines) {
        // Compares pointers, not texts: just the entry added above turns red, and it is the last.
        small.Write(screen, left, baseLine, line, line == warning ? Colour{1, 0.45f, 0.3f} : light, 1);
        baseLine += 22;
    }
    return screen.TgaFile();
}

std::string FindFontFile(const Path& content, const std::string& gameFont) {
    std::istringstream lines(ReadText(content / "text" / "fonts.txt"));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string name, height, file;
        // Lines with fewer than three words are passed over, and the first match counts. The
        // height is read only to get at the file.
        if (words >> name >> height >> file && name == gameFont)
            return file;
    }
    throw std::runtime_error("text/fonts.txt has no " + gameFont);
}
