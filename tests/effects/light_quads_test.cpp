/*
 * Draws one long, thin line of light far away and looks for some light in each column of the
 * middle half of the picture, since a single dark column would be a gap in the beam.
 */
#include "weaponry/light_quads.h"

#include "tests/effects/stage.h"

namespace {

using Lights = Stage;

} // namespace

// Two kilometres away a beam is much thinner than a pixel.
TEST_F(Lights, DistantBeamsHaveNoGaps) {
    const TestTexture white(1, 1, {0xFFFFFFFF});
    BeginPicture(0, 0);
    LightQuads light;
    light.AddLine({-900, 60, 1900}, {900, -90, 1900}, 0.3f, 1);
    light.Draw(white);
    const Picture picture = EndPicture();
    picture.SavePng("beam.png");
    for (UINT x = Width / 4; x < Width * 3 / 4; ++x) {
        UINT brightest = 0;
        for (UINT y = 0; y < Height; ++y)
            brightest = std::max(brightest, UINT(picture.At(x, y) & 255));
        EXPECT_GT(brightest, 20u) << x;
    }
}
