/*
 * Tests how effects are found, shared, reloaded and released when they come from files. The
 * fixture gives each test an empty effect folder and collects the text of message boxes instead of
 * showing them. Tests write small descriptions there, load them by name and mostly tell them apart
 * by the number of passes that Begin() returns. Two tests load on a second thread while the first
 * reloads effects or draws, so a deadlock would show as a test that hangs.
 */
#include "engine/render/effect.h"
#include "engine/render/material.h"
#include "engine/script/vm.h"
#include "platform/clock.h"
#include "platform/system.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "tests/support/mangler.h"

#include <filesystem>
#include <thread>

namespace {

class EffectFiles : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        std::filesystem::remove_all("Effects");
        std::filesystem::create_directory("Effects");
        SetEffectFolder("Effects\\");
        // Stands in for the real box, which would wait for a click. While the loader is stopped
        // here, a new thread notes which script machine it sees; join() makes sure the note is
        // written before loading goes on.
        previous = SetMessageBoxHook([this](const std::string& text, const auto&, auto) {
            boxes += text + "\n";
            std::thread([this] { seenByOthers = N5cVM::Instance(); }).join();
            return IDOK;
        });
    }
    void TearDown() override {
        // The hook captures this, so it must be gone before the fixture is.
        SetMessageBoxHook(previous);
        ReleaseAllEffects();
        Drawing::TearDown();
    }

    static void Write(const std::string& name, const std::string& text) {
        WriteWholeFile("Effects\\" + name, text);
    }
    // The number of passes serves as a mark: a test that rewrites a file can see from Begin()
    // which text an effect was made from.
    static std::string Description(const std::string& name, int passes) {
        std::string text = "d3d.effect.begin('" + name + "'); d3d.technique.begin('t');";
        for (int i = 0; i < passes; ++i)
            text += "d3d.pass.begin('p'); d3d.CullMode = 'none'; d3d.pass.end();";
        return text + "d3d.technique.end(); d3d.effect.end();";
    }

    std::string boxes;
    N5cVM* seenByOthers = nullptr;
    MessageBoxHook previous;
};

} // namespace

TEST_F(EffectFiles, AreSharedByNameUntilTheLastHolderLetsGo) {
    Write("Fire.ef", Description("Fire", 1));
    N5xEffect* fire = LoadEffect("Fire");
    ASSERT_TRUE(fire);
    Write("Fire.ef", Description("Fire", 2));
    // The file now has two passes, but the name is still held, so the same effect comes back
    // whatever the case of the letters. This load adds a holder, hence the two calls of Release()
    // below; after the second one the file is read anew.
    EXPECT_EQ(LoadEffect("FIRE"), fire);
    fire->Release();
    EXPECT_EQ(fire->Begin(), 1u);
    fire->Release();
    EXPECT_EQ(EffectHolder(LoadEffect("Fire"))->Begin(), 2u);
    EXPECT_EQ(boxes, "");
}

TEST_F(EffectFiles, ThatAreWrongGiveNoEffect) {
    // Stands for the machine of the running program. Loading a description must leave it as the
    // current one, both for this thread and for others that look while an error is being shown.
    N5cVM program;
    const struct {
        const char* text;
        const char* box;
    } cases[] = {
        {"d3d.effect.begin('Wrong'); d3d.CullMode = 'sideways'; d3d.effect.end();", "invalid cull mode"},
        {"d3d.effect.begin('Wrong'", "Compile error"},
        {"d3d.effect.begin('Wrong');", ""}, // never ends
    };
    // There is no such file yet. The first attempt reports that and the second keeps quiet, but
    // this silence must not hide the errors of a file that appears later, as the cases below
    // check.
    EXPECT_FALSE(LoadEffect("Wrong"));
    EXPECT_NE(boxes.find("Wrong.ef"), boxes.npos);
    boxes.clear();
    EXPECT_FALSE(LoadEffect("Wrong"));
    EXPECT_EQ(boxes, "") << "the player knows";
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        boxes.clear();
        Write("Wrong.ef", c.text);
        EXPECT_FALSE(LoadEffect("Wrong"));
        EXPECT_NE(boxes.find(c.box), boxes.npos) << boxes;
        EXPECT_EQ(seenByOthers, &program);
        EXPECT_EQ(N5cVM::Instance(), &program);
    }
}

// A file may describe several effects. Those that nobody asked for wait in the cache.
TEST_F(EffectFiles, MayHoldOthersToo) {
    Write("Day.ef", Description("Night", 2) + Description("Day", 1));
    const EffectHolder day(LoadEffect("Day"));
    // There is no Night.ef, so the effect can only come from the reading of Day.ef. The first
    // holder is already gone when the second asks, and Night must still be found.
    EXPECT_EQ(EffectHolder(LoadEffect("Night"))->Begin(), 2u);
    EXPECT_EQ(EffectHolder(LoadEffect("Night"))->Begin(), 2u);
    EXPECT_EQ(boxes, "");

    // Whoever still holds an effect when all are released may go on calling it.
    ReleaseAllEffects();
    EXPECT_EQ(day->Begin(), 0u);
    day->End();
}

// A material of its own name gives its textures as texture0 and so on.
TEST_F(EffectFiles, OfMaterialsNameWhatNobodyFills) {
    Write("Glow.ef", "d3d.effect.begin('Glow', { 'texture0' => 'texture', 'picture' => 'texture' });"
                     "d3d.technique.begin('t'); d3d.pass.begin('p'); d3d.pass.end(); d3d.technique.end();"
                     "d3d.effect.end();");
    Write("Shine.fx", "texture texture0; texture picture; float4 tint = { 1, 1, 1, 1 };"
                      "technique t { pass { Texture[0] = <texture0>; Texture[1] = <picture>; } }");
    const TestTexture white(1, 1, {0xFFFFFFFF});
    testing::internal::CaptureStderr();
    for (const char* name : {"Glow", "Shine"}) {
        N5tMaterial material;
        material.Parse(name, "", 0);
        material.textures[0] = white;
        // Drawn twice, while the expected text has one line for each effect: the complaint must
        // not repeat with each draw. Nothing may be said of texture0, which the material fills,
        // nor of tint, which has a value of its own.
        for (int draw = 0; draw < 2; ++draw) {
            material.Begin();
            material.ApplyPass(0, nullptr);
            material.EndEffect();
        }
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Effect Glow: nothing fills its parameter 'picture'\n"
              "Effect SHINE: nothing fills its parameter 'picture'\n");
}

TEST_F(EffectFiles, FollowTheTransformsBySemantic) {
    // Both files describe Box, but only the .fx file has the parameter colour. The green pixel
    // therefore shows that it is preferred to the .ef file.
    Write("Box.ef", Description("Box", 2));
    Write("Box.fx", R"(
        float4x4 place : WorldViewProjection;
        float4 colour;
        float4 Vertex(float4 position : POSITION) : POSITION { return mul(position, place); }
        float4 Pixel() : COLOR { return colour; }
        technique t { pass p {
            CullMode = None;
            VertexShader = compile vs_2_0 Vertex();
            PixelShader = compile ps_2_0 Pixel();
        } })");
    const EffectHolder effect(LoadEffect("Box"));
    struct Vertex {
        float x, y, z;
    };
    N5mMatrix world, view, projection;
    // Moves the square from x between -1 and 1 to x between 0 and 2, so column 16 must stay clear
    // and column 48 must be painted.
    DevSetTransform(TransformWorld, world.TranslationXYZ(1, 0, 0)); // the right half
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformProjection, projection);
    const auto draw = [&] {
        DevClear(ClearTarget, 0);
        effect->SetColor("colour", {0, 1, 0, 1});
        if (effect->Begin() == 0)
            return D3DCOLOR(0);
        effect->Pass(0);
        Draw<Vertex>(VertexPosition, {{-1, 1, 0}, {1, 1, 0}, {-1, -1, 0}, {1, -1, 0}});
        effect->End();
        EXPECT_EQ(Read().At(16, 32), 0u);
        return Read().At(48, 32);
    };
    EXPECT_EQ(draw(), 0x00FF00u);
    EXPECT_NE(effect->GetParameterByName("WorldViewProjection"), EffectHandle());
    // After false the effect has no passes until true brings it back. The holder keeps the same
    // pointer throughout, and the colour can be set in between.
    ReloadEffects(false);
    EXPECT_EQ(draw(), 0u);
    ReloadEffects(true);
    EXPECT_EQ(draw(), 0x00FF00u);
    D3DXVECTOR4 colour{};
    EXPECT_TRUE(effect->GetVector("colour", colour));
    EXPECT_EQ(colour.y, 1);
}

// A loader doesn't stop for a reset of the device.
TEST_F(EffectFiles, AreMadeWhileTheOthersAreReloaded) {
    Write("File.fx", "technique t { pass p { CullMode = None; } }");
    Write("Described.ef", Description("Described", 1));
    std::atomic<bool> done = false;
    std::thread loader([&] {
        for (int i = 0; i < 300; ++i)
            for (const char* name : {"File", "Described"})
                EffectHolder effect(LoadEffect(name));
        done = true;
    });
    // Each turn ends with ReloadEffects(true), so effects are usable again when the loop is left
    // and the last check can expect a pass.
    while (!done) {
        ReloadEffects(false);
        ReloadEffects(true);
    }
    loader.join();
    EXPECT_EQ(EffectHolder(LoadEffect("File"))->Begin(), 1u);
}

// Whoever draws keeps the device for the whole scene, and may need an effect in its middle.
TEST_F(EffectFiles, AreMadeWhileOthersDraw) {
    // The statement before the description acts on the device itself, so this loader may have to
    // wait for the scene in the middle of its file. Loading Inside meanwhile must not wait for
    // that loader, or neither would get on.
    Write("Outside.ef", "d3d.CullMode = 'None';" + Description("Outside", 1));
    Write("Inside.ef", Description("Inside", 1));
    for (int i = 0; i < 20; ++i) {
        DevBeginScene();
        std::thread loader([] { const EffectHolder effect(LoadEffect("Outside")); });
        // Gives the loader time to get into its file. Whether it does is a matter of luck, hence
        // the twenty rounds.
        SleepMilliseconds(2);
        EXPECT_TRUE(EffectHolder(LoadEffect("Inside")));
        DevEndScene();
        // Must come after DevEndScene(), since the loader may be waiting for the device until
        // then.
        loader.join();
    }
}

TEST_F(EffectFiles, MayBeDamaged) {
    // Touches many parts of the language at once, so that damage can strike parameters,
    // conditions, shaders, constants, materials or vertex formats. The doubled backslashes leave
    // the line breaks to be decoded by the script.
    Write("Whole.ef", "d3d.effect.begin('mangled', { 'map' => 'texture', 'row' => 'float4' });"
                      "d3d.technique.begin('t', { 'FailOn' => { 'RADEON', { 'VendorId' => 1 } } });"
                      "d3d.pass.begin('p'); d3d.Texture[0] = '(map)'; d3d.ColorOp[1] = 'Modulate';"
                      "d3d.VertexShader = 'vs_1_1\\ndcl_position v0\\nmov oPos, v0';"
                      "d3d.VertexShaderConstant[4] = '(row)'; d3d.MaterialDiffuse.r = 0.5;"
                      "d3d.pass.end(); d3d.technique.end();"
                      "d3d.FVF = { { 0, 0, 'Float3', 'Default', 'Position', 0 } }; d3d.effect.end();");
    int drawn = 0;
    MangleFile(
        "Effects/Whole.ef",
        [&](const std::string&) {
            if (const EffectHolder effect{LoadEffect("mangled")}) {
                for (unsigned i = 0, passes = effect->Begin(); i < passes; ++i)
                    effect->Pass(i);
                effect->End();
                ++drawn;
            }
        },
        500);
    // A damaged file may well give no effect. This makes sure that some did load and run, as the
    // test would otherwise prove nothing.
    EXPECT_GT(drawn, 0);
}
