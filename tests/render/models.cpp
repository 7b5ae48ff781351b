/*
 * Loads models written as text and as binary, draws them and compares pictures, node links, vertex
 * layouts and log messages with what the files said. The fixture writes small textures, sets the
 * light and the depth test, and gathers the log in one string. A test loads a scene, then looks up
 * its nodes by name or draws it with DrawFrom, which sets camera, projection and world matrix and
 * reads the picture back. A load that fails must leave the scene it was asked of as it was.
 */
#include "engine/render/load_log.h"
#include "engine/render/mesh.h"
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "tests/render/image_files.h"
#include "tests/render/sample_model.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "tests/support/mangler.h"

namespace {

std::string logged;

class Models : public Drawing {
protected:
    Models()
        : Drawing(640, 320) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        SetThreadTextureOptions(TextureFileLevels | TextureQualityFull);
        WriteWholeFile("colours.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("RGBW", 32)));
        WriteWholeFile("bumps.tga", TgaFile(2, 1, 1, 32, 0, "", std::string("\x40\x80\x80\xFF", 4)));
        WriteWholeFile("light.tga", TgaFile(2, 1, 1, 32, 0, "", std::string("\x80\x80\x80\xFF", 4)));
        SetLightDirection(-1, -1, 2, 0);
        SetAmbientColor(0.25f, 0.25f, 0.25f, 1);
        DevSetRenderState(StateCull, D3DCULL_CW);
        DevSetDepthTest(1);
        logged.clear();
        SetLogSink([](std::string_view text) { logged += text; });
    }
    void TearDown() override {
        SetLogSink(nullptr);
        Drawing::TearDown();
    }

    Picture DrawFrom(const N5tView& view, N5tNode& root, const N5mMatrix& world = {}) {
        DevClear(ClearTarget | ClearDepth, 0x00402000);
        N5mMatrix projection;
        N5mMatrix::PerspectiveFov(projection, 1.1, double(Width) / Height, 1, 100);
        DevSetTransform(TransformView, view.camera);
        DevSetTransform(TransformProjection, projection, 1);
        DevBeginScene();
        // The nodes add their own places to this matrix, so a test can turn a whole model without
        // changing it. The pop below gives the next drawing the same start.
        DevPushWorldMatrix(world, 0);
        root.Draw();
        DevPopWorldMatrix();
        DevEndScene();
        return Read();
    }
    Picture DrawScene(const N5tScene& scene) { return DrawFrom(*scene.FindView("front"), *scene.firstRoot); }
};

int Brightness(D3DCOLOR colour) {
    return int(colour >> 16 & 255) + int(colour >> 8 & 255) + int(colour & 255);
}

} // namespace

TEST_F(Models, ShowTheirMaterialsAndAreTheSameInBothEncodings) {
    WriteWholeFile("sample.n5t", SampleModel(ModelWriter::Text));
    // One scene comes from a file, the other from a string in memory, so both ways in and both
    // encodings have to give the same pixels.
    N5tScene text("sample.n5t", 0), binary;
    ASSERT_TRUE(binary.Load(SampleModel(ModelWriter::Binary), 0, ""));
    const Picture picture = DrawScene(text);
    EXPECT_TRUE(DrawScene(binary) == picture);
    picture.SavePng("sample.png");

    // Every box shows the four colours of its texture, blue and white above.
    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, 1.1, double(Width) / Height, 1, 100);
    const N5mMatrix& camera = text.FindView("front")->camera;
    for (std::size_t i = 0; i < SampleBoxes.size(); ++i) {
        if (SampleBoxes[i].textures.empty())
            continue;
        // Finds the pixel of a point on the side of box i at z -1 from its place. The transform
        // does not divide, so x and y are divided here by the depth before the camera; they then
        // run from -1 to 1, and y is turned over because rows count downwards. A y of 0.5 gives (1
        // - 0.5) * 0.5 * 320, row 80.
        const auto colourAt = [&](float x, float y) {
            N5mVector seen;
            (SampleBoxPlace(i) + N5mVector{x, y, -1}).TransformPoint(seen, camera);
            N5mVector on;
            seen.TransformPoint(on, projection);
            return picture.At(UINT((on.x / seen.z + 1) * 0.5f * float(Width)),
                              UINT((1 - on.y / seen.z) * 0.5f * float(Height)));
        };
        const D3DCOLOR red = colourAt(0.5f, -0.5f), green = colourAt(-0.5f, -0.5f),
                       blue = colourAt(0.5f, 0.5f);
        EXPECT_TRUE((red >> 16) > (red & 0xFF) && (green >> 8 & 0xFF) > (green >> 16) &&
                    (blue & 0xFF) > (blue >> 16))
            << SampleBoxes[i].material << std::hex << " " << red << " " << green << " " << blue;
    }
}

TEST_F(Models, AreLitFromTheSameSideHoweverTheyTurn) {
    N5tScene scene;
    ASSERT_TRUE(scene.Load(SampleModel(ModelWriter::Text), 0, ""));
    SetAmbientColor(0, 0, 0, 1);
    // The light travels towards -x, so it falls on whatever faces right, and without ambient light
    // nothing brightens the rest. If the normals stayed behind while a box turned, the bright half
    // would move with the angle.
    SetLightDirection(-1, 0, 0, 0);
    SetLightDirection(-1, 0, 0, 2);
    SetLightColor(1, 1, 1, 1, 2);
    N5tView view;
    N5mMatrix::LookAt(view.camera, {0, 0, -6}, {0, 0, 0}, {0, 1, 0});
    const float bone[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    DevSetVertexShaderConstants(20, bone[0], 3);
    for (const char* name : {"covering", "Lightmap6"}) {
        N5tNode* box = scene.FindNode(name);
        ASSERT_TRUE(box);
        for (const float angle : {0.0f, 1.5707963f, 3.1415926f, 4.7123890f}) {
            N5mMatrix turn, tilt;
            turn.RotationY(angle + 0.785f); // an edge faces the camera
            const Picture picture = DrawFrom(view, *box, turn);
            int left = 0, right = 0;
            for (UINT y = 150; y < 170; ++y)
                for (UINT x = 0; x < 20; ++x) {
                    // Compares two patches of 20 by 20 pixels beside the edge in the middle:
                    // columns 290 to 309 and 330 to 349. The gap keeps the edge itself out of the
                    // sums.
                    left += Brightness(picture.At(Width / 2 - 30 + x, y));
                    right += Brightness(picture.At(Width / 2 + 10 + x, y));
                }
            EXPECT_GT(right, 2 * left) << name << " turned by " << angle;
        }
    }

    // The bumps of this one say that all of it looks away from where its z leads.
    SetLightDirection(0, 0, 1, 0);
    N5tNode* rock = scene.FindNode("Asteroid");
    N5mMatrix back;
    back.RotationY(3.14159265);
    const auto middle = [&](const N5mMatrix& turn) {
        return Brightness(DrawFrom(view, *rock, turn).At(Width / 2 + 20, Height / 2 + 20));
    };
    // The light now travels along +z, as the camera looks, and the bumps face -z, towards both.
    // Turned half round they face away, and with no ambient light the pixel has to be black.
    EXPECT_GT(middle(N5mMatrix()), 60);
    EXPECT_EQ(middle(back), 0);
}

TEST_F(Models, TextsAreWordsBetweenBlanksAndCommas) {
    // The cases show what the reader takes as a word. Quotes keep the blank and the comma in a
    // name; a semicolon starts a comment, which a lone carriage return ends, so the N5DI of the
    // second case is passed over. A position counts the characters read: in the fourth case XXXX
    // fills places 30 to 33, so the error names 34. A call that finds no target is logged, yet the
    // load still ends with DONE.
    const struct {
        const char* text;
        const char* log; // a part of it
    } cases[] = {
        {"{ N5FT { GROP a 0,0,0 1 1,0,0,0,1,0,0,0,1,5,6,7 } { MDLS \"b, c\" 0 0 0 1 9 } }", "DONE\n\n"},
        {"; { N5DI }\r{ XXXX }", "Error: Bad NODE sequince [POSITION: "},
        {"{ N5FT ; to the end of the line\r { ANIM { MDLS a 0 0 0 1 0 } } }", "DONE\n\n"},
        {"{ N5FT { MDLS a 0 0 0 1 0 } { XXXX", "Error: Bad NODE sequince [NODE: a] [POSITION: 34]\n"},
        {"{ N5FT { CALL c 0 0 0 1 1,0,0,0,1,0,0,0,1,0,0,0 nobody } }",
         "Error: Bad Link [COLLED NODE: nobody]\n[LOAD SCENE] Load:  DONE\n\n"},
        {"{ N5FT { MDLS a 0 0 0 1 0 }", "Error: The file ends too early\n"},
        {"", "Error: The file ends too early\n"},
    };
    for (const auto& [text, log] : cases) {
        logged.clear();
        N5tScene scene;
        scene.Load(text, 0, "");
        EXPECT_NE(logged.find(log), logged.npos) << text << "\n" << logged;
    }
    N5tScene scene;
    ASSERT_TRUE(scene.Load(cases[0].text, 0, ""));
    EXPECT_EQ(static_cast<N5tGrop*>(scene.FindNode("a"))->local.t, N5mVector(5, 6, 7));
    EXPECT_EQ(scene.firstRoot->next, scene.FindNode("b, c"));

    logged.clear();
    EXPECT_EQ(scene.Open("missing.n5t"), nullptr);
    EXPECT_EQ(logged, "[LOAD SCENE] Error: Can not open file - missing.n5t\n");
    EXPECT_TRUE(scene.FindNode("a"));
}

// Lights, bones, calls and cameras, wherever they stand in the file.
TEST_F(Models, HoldWhatTheirFilesSay) {
    const N5mMatrix none;
    const N5mMatrix moved{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 2, 3}};
    for (const auto encoding : {ModelWriter::Text, ModelWriter::Binary}) {
        // Open without Close leaves a node open, and what follows goes inside it: spine, camera
        // and call lie in first, beside and arm in spine. The bone names skin and the call names
        // twice before either is written, so links can only be made once those later nodes are
        // read.
        ModelWriter file(encoding);
        file.Open("GROP", "first", N5mVector(), 1.0f, none);
        file.Open("BONE", "spine", moved, 3, "skin", 1, "skin", 2, "other", 0);
        file.Open("GROP", "beside", N5mVector(), 1.0f, none).Close();
        file.Open("BONE", "arm", none, 0).Close();
        file.Close();
        file.Open("VIEW", "camera", moved, 1.0f, 2.0f, 3.0f, 4.0f).Close();
        file.Open("CALL", "call", N5mVector(), 1.0f, moved, "twice").Close();
        file.Close();
        file.Open("GANI", "skin", N5mVector(), 1.0f, none, 2, none, none).Close();
        file.Open("GROP", "twice", N5mVector(), 1.0f, none).Close();
        file.Open("GROP", "twice", N5mVector(), 1.0f, none).Close();
        file.Open("LGHT", "lamp", 2, 0, N5mVector{1, 0, 0}, N5mVector{0, 1, 0}, ModelColour{255, 128, 0, 255},
                  ModelColour{0, 0, 0, 0}, ModelColour{0, 0, 0, 0}, 1.0f, 2.0f, 3.0f, 90.0f, 180.0f, 4.0f,
                  5.0f);
        file.Close();
        N5tScene scene;
        ASSERT_TRUE(scene.Load(file.Finish(), 0, "")) << logged;

        N5skBone* spine = scene.firstBone;
        ASSERT_TRUE(spine && !spine->next && spine->firstChild);
        EXPECT_EQ(spine->firstChild->name, "arm");
        EXPECT_EQ(spine->pose.t, N5mVector(1, 2, 3));
        // The palette of skin has two matrices, with places 0 and 1: the first link fits, the
        // second asks for 2, and no node is called other.
        EXPECT_EQ(spine->skins[0].skin, scene.FindNode("skin"));
        EXPECT_EQ(spine->skins[1].skin, nullptr); // its palette is too small
        EXPECT_EQ(spine->skins[2].skin, nullptr);
        // Bones form a tree of their own, so a group written inside a bone goes to the node around
        // that bone, here first.
        EXPECT_EQ(scene.FindNode("beside")->parent, scene.firstRoot);
        // Two nodes share the name twice; the call gets the one that comes first, right behind
        // skin.
        EXPECT_EQ(scene.FindNode("call")->GetTarget(), scene.FindNode("skin")->next);
        const N5tView* camera = scene.FindView("camera");
        ASSERT_TRUE(camera);
        EXPECT_EQ(camera->camera.t, N5mVector(1, 2, 3));
        EXPECT_EQ(camera->parameters[3], 4);
        const auto* lamp = static_cast<N5tLight*>(scene.FindNode("lamp"));
        EXPECT_EQ(lamp->on, 0);
        EXPECT_EQ(lamp->light.Direction.y, 1);
        // Colours are bytes in the file and fractions in the light: 128 / 255 = 0.50196. Angles go
        // from degrees to radians, so 180 becomes 3.14159.
        EXPECT_NEAR(lamp->light.Diffuse.g, 0.50196f, 1e-5f);
        EXPECT_NEAR(lamp->light.Phi, 3.14159f, 1e-5f);
        EXPECT_EQ(lamp->light.Range, 5);
    }
}

TEST_F(Models, KnowSeveralWaysToLayOutAVertex) {
    // These flags choose how the layout is written. Four words of 4 bytes make a stride of 16,
    // though the word marked 0 is not in the file. The declaration has 12 bytes of FLOAT3, 8 of
    // FLOAT2 and 8 of SHORT4, 28 in all, and its FLOAT2 counts as two blend weights.
    constexpr int words = 0x40, declared = 0x80, nineFloats = 0x20;
    const struct {
        const char* what;
        int flags;
        std::function<void(ModelWriter&)> layout;
        unsigned stride;
        int weights;
    } cases[] = {
        {"format", 0, [](ModelWriter& m) { m.Add(1 | 4 | 16 | 32, 1); }, 32, 0},
        {"format with nine floats", nineFloats, [](ModelWriter& m) { m.Add(1 | 64, 1); }, 48, 0},
        {"words, one not in the file", words, [](ModelWriter& m) { m.Add(4, 1, 1, 1, 0, 1); }, 16, 0},
        {"declaration", declared,
         [](ModelWriter& m) {
             const std::int16_t at = 0;
             m.Add(3, at, at, "FLOAT3", "DEFAULT", "POSITION", std::uint8_t(0));
             m.Add(at, std::int16_t(12), "FLOAT2", "DEFAULT", "BLENDWEIGHT", std::uint8_t(0));
             m.Add(at, std::int16_t(20), "SHORT4", "DEFAULT", "TEXCOORD", std::uint8_t(0), 1);
         },
         28, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (const auto encoding : {ModelWriter::Text, ModelWriter::Binary}) {
            ModelWriter file(encoding);
            file.Open("OBJT", "mesh", N5mVector(), 1.0f, "DEFAULT", c.flags, 0);
            c.layout(file);
            file.Add(5, N5mVector{1, 2, 3}); // a triangle strip of one vertex
            const bool isDeclared = c.flags & declared;
            // Fills the vertex behind its 12 bytes of position, 4 bytes a step, leaving out the
            // word that the file does not hold. Whole numbers go to byte 12 of the first case and
            // to the two halves of the SHORT4, at 20 and 24.
            for (unsigned i = 12; i < c.stride - (c.flags == words ? 4 : 0); i += 4)
                if ((c.flags == 0 && i == 12) || (isDeclared && i >= 20))
                    file.Add(7);
                else
                    file.Add(0.5f);
            N5tScene scene;
            auto* mesh = static_cast<N5tObject*>(scene.Load(file.Close().Finish(), 0, ""));
            ASSERT_TRUE(mesh) << logged;
            EXPECT_EQ(mesh->mesh.stride, c.stride);
            EXPECT_EQ(mesh->mesh.blendWeights, c.weights);
            EXPECT_EQ(mesh->mesh.primitiveCount, 0u);
            void* data = nullptr;
            DevLockBuffer(mesh->mesh.vertices.get(), data);
            EXPECT_EQ(static_cast<float*>(data)[2], 3);
            // Only the first case put a whole 7 behind the position; read as a float it would
            // leave other bits here.
            EXPECT_EQ(c.flags == 0, static_cast<int*>(data)[3] == 7);
            DevUnlockBuffer(mesh->mesh.vertices.get());
        }
    }
}

TEST_F(Models, AreWrittenAsTheirPageSays) {
    const std::string page = ReadWholeText(TEST_DATA "/../../docs/models.md").value_or("");
    const std::size_t start = page.find("```n5t\n") + 7;
    N5tScene scene;
    ASSERT_TRUE(scene.Load(page.substr(start, page.find("```", start) - start), 0, "")) << logged;
    const N5tView* above = scene.FindView("above");
    ASSERT_TRUE(above);
    EXPECT_NE(DrawFrom(*above, *scene.firstRoot).At(Width / 2, Height / 2), 0x002040u);
    N5mVector point, normal;
    EXPECT_TRUE(scene.firstRoot->IntersectSegment({0, 5, 0}, {0, -5, 0}, point, normal, N5mMatrix()));
    EXPECT_EQ(point, N5mVector(0, 1, 0));
    EXPECT_EQ(normal, N5mVector(0, 1, 0));
}

TEST_F(Models, LookTheSameOnADeviceThatWasLost) {
    N5tScene scene;
    ASSERT_TRUE(scene.Load(SampleModel(ModelWriter::Binary), 0, ""));
    const Picture before = DrawScene(scene);
    ForceDeviceLoss();
    EXPECT_EQ(DevCheckDevice(), DeviceLost);
    EXPECT_EQ(DevCheckDevice(), DeviceReadyForReset);
    // Direct3D 9 refuses a Reset while resources of the default pool are alive, so the effects are
    // told before it and again after it. The picture must then match to the pixel without loading
    // the model anew.
    ReloadEffects(false);
    ASSERT_EQ(DevGetDevice()->Reset(&DevGetPresentParameters()), S_OK);
    ReloadEffects(true);
    EXPECT_TRUE(DrawScene(scene) == before);
}

// A damaged model is refused, or what was made of it can be drawn and hit.
TEST_F(Models, SurviveDamagedFiles) {
    N5tScene kept;
    ASSERT_TRUE(kept.Load(SampleModel(ModelWriter::Binary), 0, ""));
    const N5tView front = *kept.FindView("front");
    N5tNode* const before = kept.firstRoot;
    int refused = 0;
    for (const auto encoding : {ModelWriter::Binary, ModelWriter::Text}) {
        const std::string valid = SampleModel(encoding);
        MangleBytes(
            MangledBytes(valid.begin(), valid.end()),
            [&](const MangledBytes& bytes) {
                const std::string content(bytes.begin(), bytes.end());
                N5tScene scene;
                N5tNode* root = scene.Load(content, 0, "");
                if (root) {
                    DrawFrom(front, *root);
                    N5mVector point, normal;
                    root->IntersectSegment({0, 0, -50}, {0, 0, 50}, point, normal, N5mMatrix());
                } else if (++refused % 16 == 0) {
                    // Every sixteenth refused content is also loaded into the scene that holds a
                    // good model. It has to fail there as well and leave the old root in place.
                    EXPECT_EQ(kept.Load(content, 0, ""), nullptr);
                    EXPECT_EQ(kept.firstRoot, before);
                }
            },
            600);
    }
    EXPECT_GT(refused, 0);
    // A root pointer that did not change could still lead to freed nodes, so the kept model is
    // drawn once more.
    DrawScene(kept);
}
