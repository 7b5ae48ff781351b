/*
 * Paints three still pictures over a piece of the sky and writes two as BMP and one as TGA, with a
 * transparent opening for the loading bar. The game's name goes onto a canvas of its own first, so
 * that its glow is worked out from the letters alone, and is then added to the picture as light.
 */
#include "content/opening/light.h"
#include "content/opening/opening.h"

namespace {

std::string BmpFile(const Canvas& canvas) { // 24 bits, the lowest row first
    const auto width = static_cast<std::uint32_t>(canvas.width),
               height = static_cast<std::uint32_t>(canvas.height);
    // Rows are filled up to a multiple of four bytes: 5 pixels take 15 and get one more.
    const std::uint32_t pitch = (width * 3 + 3) & ~3u;
    std::string file = "BM";
    // With the two letters before them, these 13 words make up the 54 bytes that the first and
    // third word count on.
    for (const std::uint32_t word :
         {54 + pitch * height, 0u, 54u, 40u, width, height, 0x180001u, 0u, pitch * height, 0u, 0u, 0u, 0u})
        AppendWord(file, word);
    for (int y = canvas.height; y-- > 0;) {
        for (int x = 0; x < canvas.width; ++x) {
            const Colour& colour = canvas.At(x, y);
            // The format wants blue first. The clamp keeps added light from running over a byte.
            for (const float part : {colour.b, colour.g, colour.r})
                file += static_cast<char>(std::lround(std::clamp(part, 0.0f, 1.0f) * 255));
        }
        file.append(pitch - width * 3, '\0');
    }
    return file;
}

// Both canvases are read at the same places, so the letters must already stand where they are to
// shine.
void AddShine(Canvas& canvas, const Canvas& letters, int reach) {
    const Shine shine(letters, reach);
    canvas.Light([&](float column, float row) {
        const Shine::Light light = shine.At(column, row);
        return Pale * light.letter + Cyan * (light.glow * 0.6f);
    });
}

void PaintName(Canvas& canvas, const std::string& fontFile, int pixels, float x, float baseLine,
               float spacing) {
    Canvas name(canvas.width, canvas.height);
    WriteGameName(name, fontFile, pixels, x, baseLine, spacing);
    AddShine(canvas, name, pixels / 6);
}

} // namespace

void MakeIcon(const std::string& fontFile, const Canvas& sky, const Path& file) {
    constexpr int size = 64;
    Canvas picture(size, size);
    // The 64 pixels take in 256 of the sky's. The box reaches past the picture so that its own
    // edge stays outside.
    picture.Fill(BoxRegion(-1, -1, size + 1, size + 1),
                 [&](float x, float y) { return Look(sky, 300 + x * 4, 250 + y * 4); });
    Canvas letter(size, size);
    WriteCentred(letter, fontFile, 60, size / 2, 53, "S", 0);
    AddShine(picture, letter, 10);
    picture.Fill(Edge(BoxRegion(0, 0, size, size), 2), Cyan * 0.7f);
    WriteBytes(file, BmpFile(picture));
}

void MakeStartPicture(const std::string& fontFile, const Canvas& sky, const Path& file) {
    constexpr int width = 640, height = 400;
    Canvas picture(width, height);
    picture.Fill(BoxRegion(-1, -1, width + 1, height + 1),
                 [&](float x, float y) { return Look(sky, 190 + x * 1.25f, 150 + y * 1.25f); });
    PaintName(picture, fontFile, 72, width / 2, 150, 12);
    WriteCentred(picture, fontFile, 17, width / 2, 186, "THE LONG WAY HOME", 8, Amber);
    picture.Fill(Edge(BoxRegion(0, 0, width, height), 1), Cyan * 0.5f);
    WriteBytes(file, BmpFile(picture));
}

// The upper three quarters fill the screen, and the bar behind them shows where they are open. Its segments
// are equally wide on all screens: on one of this size a full bar just fills the frame, on others it may go
// on behind the picture.
void MakeLoadingPicture(const std::string& fontFile, const Canvas& sky, const Path& file) {
    constexpr int size = 1024, seen = 768;
    constexpr float top = 0.83f * seen - 5, bottom = 0.87f * seen + 5, side = 37 - 5;
    Canvas picture(size, size);
    // size - x mirrors the sky from left to right. The rows from 768 on are left unpainted.
    picture.Fill(BoxRegion(-1, -1, size + 1, seen), [&](float x, float y) { return Look(sky, size - x, y); });
    PaintName(picture, fontFile, 44, 185, 110, 6);
    const Region bar = BoxRegion(side, top, size - side, bottom, 4);
    picture.Glow(bar, {0.21f, 0.84f, 0.9f, 0.35f}, 5);
    // Cut after the name and the glow, so that neither leaves anything in the opening, and before
    // the frame, which must stay whole. The rows are 632 to 673.
    for (int y = static_cast<int>(top); y < static_cast<int>(bottom) + 1; ++y)
        for (int x = 0; x < size; ++x)
            if (bar(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f) < 0)
                picture.At(x, y) = {0, 0, 0, 0};
    picture.Fill(Edge(bar, 1.5f), Cyan);
    WriteBytes(file, picture.TgaFile());
}
