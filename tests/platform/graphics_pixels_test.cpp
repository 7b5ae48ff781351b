#include "tests/platform/canvas.h"

// Where pixels lie: on whole coordinates, the top row first, for loaded and for drawn pictures alike.

constexpr D3DCOLOR red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF;

TEST(GraphicsPixels, CentresLieOnWholeCoordinates) {
    Canvas canvas;
    canvas.Draw(ScreenVertex::format, ScreenQuad(2, 3, 5, 7, red));
    const auto pixels = canvas.Read();
    for (UINT y = 0; y < Canvas::size; ++y)
        for (UINT x = 0; x < Canvas::size; ++x) {
            const bool inside = x >= 2 && x < 5 && y >= 3 && y < 7;
            EXPECT_EQ(pixels[y * Canvas::size + x], inside ? red : 0xFF000000) << x << ", " << y;
        }
}
