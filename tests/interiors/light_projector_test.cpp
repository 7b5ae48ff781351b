/*
 * Throws the shadows of two figures on two walls and counts the darkened pixels, to see that each
 * shadow is there in its full width. The casters are drawn first; Darken then hands out the
 * callback with which the walls are drawn. The walls themselves stay white, so a pixel that is not
 * white is shadow.
 */
#include "content/make/model_writer.h"
#include "engine/render/scene.h"
#include "interiors/light_projector.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

namespace {

using LightProjection = Drawing;

// Four corners; the eye looks along Z.
N5tNode* LoadDiamond(N5tScene& scene, float size) {
    ModelWriter file(ModelWriter::Binary);
    file.Open("OBJI", "mesh", N5mVector(), size, "DEFAULT", 0, 0, 1, 4, 6, 4);
    file.Add(N5mVector{-size, 0, 0}, N5mVector{0, size, 0}, N5mVector{size, 0, 0}, N5mVector{0, -size, 0});
    // Two triangles that share the edge from corner 0 to corner 2.
    for (const std::int16_t index : {0, 1, 2, 0, 2, 3})
        file.Add(index);
    return scene.Load(file.Close().Finish(), 0, "");
}

N5mMatrix At(const N5mVector& place) { return N5mMatrix().Translation(place); }

} // namespace

// Only those parts of the room are darkened that a shadow may reach, which must not cut off its end.
TEST_F(LightProjection, ShadowsOfLampsThatShineDifferentWaysAreWhole) {
    UseGameEffects();
    N5tScene scenes[2];
    N5tNode* const person = LoadDiamond(scenes[0], 1);
    N5tNode* const wall = LoadDiamond(scenes[1], 2);
    ASSERT_TRUE(person && wall);
    const N5mVector left{-4, 0, 8}, right{2, 0, 8};
    // The wall is 2 metres behind the figures. Light straight along Z puts the left shadow at x =
    // -4; the slanting light moves the right one by 2 metres, from 2 to 4, the middle of the other
    // wall. Both are 2 metres wide there, about 6.4 pixels, hence the bounds of 5 and 8 below.
    const LightProjector::Caster casters[] = {{*person, At(left), {0, 0, 1}, left, 1.1f},
                                              {*person, At(right), {1, 0, 1}, right, 1.1f}};
    LightProjector projector;

    DevBeginScene();
    DevClear(ClearTarget | ClearDepth, 0xFFFFFFFF);
    N5mMatrix projection;
    DevSetTransform(TransformView, {});
    DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1.5707963, 1, 1, 100), 1);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    projector.DrawCasters(casters);
    projector.Darken([&](const DrawCallback& darken) {
        for (const float x : {-4.0f, 4.0f}) {
            DevPushWorldMatrix(At({x, 0, 10}), 0);
            wall->Draw(DrawWithCallback | DrawUnculled, &darken);
            DevPopWorldMatrix();
        }
    });
    DevEndScene();

    // 3.2 pixels are a metre of the wall.
    const Picture picture = Read();
    for (const UINT half : {0u, Width / 2}) {
        int dark = 0;
        for (UINT x = half; x < half + Width / 2; ++x)
            dark += picture.At(x, Height / 2) != 0xFFFFFF;
        EXPECT_GE(dark, 5) << "from " << half;
        EXPECT_LE(dark, 8) << "from " << half;
    }
}
