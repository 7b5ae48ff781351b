#include "engine/render/load_log.h"
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "tests/render/image_files.h"
#include "tests/render/sample_model.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

namespace {

class Models : public Drawing {
protected:
    Models()
        : Drawing(640, 320) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        WriteWholeFile("colours.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("RGBW", 32)));
        WriteWholeFile("bumps.tga", TgaFile(2, 1, 1, 32, 0, "", std::string("\x40\x80\x80\xFF", 4)));
        WriteWholeFile("light.tga", TgaFile(2, 1, 1, 32, 0, "", std::string("\x80\x80\x80\xFF", 4)));
        SetLightDirection(-1, -1, 2, 0);
        SetAmbientColor(0.25f, 0.25f, 0.25f, 1);
        DevSetRenderState(StateCull, D3DCULL_CW);
        DevSetDepthTest(1);
    }

    void DrawScene(N5tScene& scene) {
        DevClear(ClearTarget | ClearDepth, 0x00402000);
        N5mMatrix projection;
        N5mMatrix::PerspectiveFov(projection, 1.1, double(Width) / Height, 1, 100);
        DevSetTransform(TransformView, scene.FindView("front")->camera);
        DevSetTransform(TransformProjection, projection, 1);
        DevBeginScene();
        DevPushWorldMatrix(N5mMatrix(), 0);
        scene.firstRoot->Draw();
        DevPopWorldMatrix();
        DevEndScene();
    }
};

} // namespace

TEST_F(Models, AreTheSameInBothEncodings) {
    WriteWholeFile("sample.n5t", SampleModel(ModelWriter::Text));
    WriteWholeFile("binary.n5t", SampleModel(ModelWriter::Binary));
    N5tScene text("sample.n5t", 0), binary("binary.n5t", 0);
    ASSERT_TRUE(text.firstRoot && binary.firstRoot);
    DrawScene(text);
    const Picture picture = Read();
    picture.SavePng("sample.png");
    DrawScene(binary);
    EXPECT_TRUE(Read() == picture);
}
