/*
 * Turns the cover of drawn letters into light with a blurred halo, and sets lines of text about a
 * middle. Shine works everything out when it is constructed; later lookups only read, so threads
 * can share it.
 */
#include "content/opening/light.h"

Shine::Shine(const Canvas& letters, int reach)
    : width(letters.width)
    , height(letters.height) {
    int first = height, last = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const float cover = letters.At(x, y).a;
            light.push_back({cover, cover});
            if (cover > 0) {
                first = std::min(first, y);
                last = y;
            }
        }
    for (int i = 0; i < 3; ++i) // three boxes are nearly a bell
        Blur(reach / 2);
    // Three boxes of reach / 2 spread the glow by at most 1.5 times reach, 18 rows for a reach of
    // 12, so twice the reach loses nothing.
    top = std::max(static_cast<float>(first - 2 * reach), 0.5f);
    bottom = std::min(static_cast<float>(last + 2 * reach), static_cast<float>(height) - 1);
}

void Shine::Blur(int reach) {
    const auto blurLine = [&](std::size_t first, std::size_t step, int count) {
        // A copy, as the glow is overwritten while later places still need the old values.
        std::vector<float> line(static_cast<std::size_t>(count));
        for (std::size_t i = 0; i < line.size(); ++i)
            line[i] = light[first + i * step].glow;
        const auto at = [&](int i) { return i < 0 || i >= count ? 0 : line[static_cast<std::size_t>(i)]; };
        float sum = 0;
        // Fills the window but for its last place, which the loop adds before each division. It
        // then holds 2 * reach + 1 values, and those outside the picture count as 0.
        for (int i = -reach; i < reach; ++i)
            sum += at(i);
        for (int i = 0; i < count; ++i) {
            sum += at(i + reach);
            light[first + static_cast<std::size_t>(i) * step].glow = sum / static_cast<float>(2 * reach + 1);
            sum -= at(i - reach);
        }
    };
    const std::size_t row = static_cast<std::size_t>(width);
    for (int y = 0; y < height; ++y)
        blurLine(static_cast<std::size_t>(y) * row, 1, width);
    for (int x = 0; x < width; ++x)
        blurLine(static_cast<std::size_t>(x), row, height);
}

void WriteCentred(Canvas& canvas, const std::string& fontFile, int pixels, float x, float baseLine,
                  const std::string& text, float spacing, const Colour& colour) {
    const Lettering letters(fontFile, pixels);
    Canvas measure(1, 1);
    const float width = letters.Write(measure, 0, 0, text, colour, spacing) - spacing;
    letters.Write(canvas, x - width / 2, baseLine, text, colour, spacing);
}

void WriteGameName(Canvas& canvas, const std::string& fontFile, int pixels, float x, float baseLine,
                   float spacing) {
    WriteCentred(canvas, fontFile, pixels, x, baseLine, "SKYRNFALL", spacing);
    WriteCentred(canvas, fontFile, pixels * 3 / 10, x, baseLine - static_cast<float>(pixels), "THE", spacing);
}
