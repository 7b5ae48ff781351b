/*
 * Loads models from the game folder and checks that drawn pixels agree with segment hits, that
 * loading logs no error, and that distant models cost far fewer triangles. LookFrom places the
 * camera, hands it to the device and keeps eye, view and projection in the fixture; DrawModel and
 * Hits both rely on it, so it has to run before them for each new side. Log texts that contain
 * "Error" pile up in a string that outlives the single test, which is why SetUp empties it.
 */
#include "engine/render/load_log.h"
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <filesystem>

namespace {

std::string errors;

class GameModels : public Drawing {
protected:
    GameModels()
        : Drawing(960, 540) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        SetThreadTextureOptions(TextureFullChain | TextureQualityFull);
        errors.clear();
        SetLogSink([](std::string_view text) {
            if (text.find("Error") != text.npos)
                errors += text;
        });
    }
    void TearDown() override {
        SetLogSink(nullptr);
        ReleaseAllEffects();
        Drawing::TearDown();
    }

    // The side need not have length 1. From 1.9 radii away, a sphere of the root's radius reaches
    // asin(1 / 1.9) = 0.55 radians to either side of its centre, half of the 1.1 passed as field
    // of view. The model then lies between 0.9 and 2.9 radii from the eye, well inside the near
    // and far planes.
    void LookFrom(const N5tNode& root, const N5mVector& side) {
        N5mVector direction;
        N5mVector::Normalize(direction, side);
        eye = root.centre + direction * (root.radius * 1.9f);
        N5mMatrix::LookAt(view, eye, root.centre, {0, 1, 0});
        N5mMatrix::PerspectiveFov(projection, 1.1, double(Width) / Height, root.radius / 100,
                                  root.radius * 10);
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformProjection, projection, 1);
    }

    Picture DrawModel(N5tNode& root) {
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth, 0x00100804);
        // Hits passes the same default matrix to IntersectSegment; if only one of them moved the
        // model, picture and hits would no longer match.
        DevPushWorldMatrix(N5mMatrix(), 0);
        root.Draw();
        DevPopWorldMatrix();
        DevEndScene();
        return Read();
    }
    // DevClear takes red in the low byte, while pixels are read back with blue there, so 0x100804
    // returns as 0x040810. Alpha is masked off.
    static bool IsSeen(D3DCOLOR pixel) { return (pixel & 0xFFFFFF) != 0x040810; }

    // Whether a shot at this pixel hits.
    bool Hits(N5tNode& root, UINT x, UINT y) const {
        // Undoes the projection for a point at view depth 1. Column 8 of 960 gives 16 / 960 - 1 =
        // -0.983 before the division; y changes its sign because picture rows run downwards.
        const N5mVector onScreen{(2 * float(x) / float(Width) - 1) / projection.x.x,
                                 (1 - 2 * float(y) / float(Height)) / projection.y.y, 1};
        N5mMatrix back;
        N5mVector way, point, normal;
        onScreen.TransformDirection(way, N5mMatrix::Inverse(back, view));
        // The depth of way is 1, so the segment ends at radius * 10, the far plane that LookFrom
        // set.
        return root.IntersectSegment(eye, eye + way * (root.radius * 10), point, normal, N5mMatrix());
    }

    N5mVector eye;
    N5mMatrix view, projection;
};

} // namespace

TEST_F(GameModels, CanBeSeenAndHitFromAllSides) {
    SetLightDirection(-1, -1.2f, -0.6f, 0);
    SetLightColor(1, 0.96f, 0.9f, 1, 0);
    SetLightDirection(1, 0.4f, 1, 1);
    SetLightColor(0.12f, 0.16f, 0.25f, 1, 1);
    SetLightEnabled(1, 1);
    SetAmbientColor(0.08f, 0.08f, 0.1f, 1);
    DevSetRenderState(StateCull, D3DCULL_CW);
    DevSetDepthTest(1);
    int count = 0;
    for (const auto& folder : std::filesystem::directory_iterator(GAME_FOLDER "/Models")) {
        const std::string name = folder.path().filename();
        if (!std::filesystem::exists(folder.path() / (name + ".n5t")))
            continue; // textures that others use
        SCOPED_TRACE(name);
        N5tScene scene((folder.path() / (name + ".n5t")).c_str(), 0);
        ASSERT_TRUE(scene.firstRoot);
        const std::pair<const char*, N5mVector> sides[] = {
            {"front", {0.8f, 0.45f, 1}}, {"rear", {-0.4f, 0.25f, -1}}, {"below", {0.4f, -1, 0.5f}}};
        for (const auto& [sideName, side] : sides) {
            LookFrom(*scene.firstRoot, side);
            const Picture picture = DrawModel(*scene.firstRoot);
            picture.SavePng(name + "_" + sideName + ".png");
            int seen = 0, right = 0, all = 0;
            // A grid of 60 by 34 points, 2040 in all. More than 40 of them must show the model,
            // and more than 1734 must agree with Hits where that is asked.
            for (UINT y = 8; y < Height; y += 16)
                for (UINT x = 8; x < Width; x += 16, ++all) {
                    const bool isSeen = IsSeen(picture.At(x, y));
                    seen += isSeen;
                    // Background that is missed counts as right too, not just model that is hit.
                    right += isSeen == Hits(*scene.firstRoot, x, y);
                }
            EXPECT_GT(seen, all / 50) << sideName;
            // Ships have points that touch things, but no volume to be hit. A deposit's shield and the box in
            // a gate are hit where there is nothing to see, and a rig's lattice lets shots through.
            if (scene.firstRoot->collidable && name != "Deposit" && name != "Gate" && name != "Rig") {
                EXPECT_GT(right, all * 85 / 100) << sideName;
            }
        }
        ++count;
    }
    // An empty or wrongly filled folder would otherwise pass without a single check.
    EXPECT_GE(count, 5);
    EXPECT_EQ(errors, "");
}

// Whatever folder they lie in.
TEST_F(GameModels, FindTheirTextures) {
    for (const auto& file : std::filesystem::recursive_directory_iterator(GAME_FOLDER "/Models"))
        if (file.path().extension() == ".n5t") {
            // Emptied for each file, so that one bad model is not blamed on those after it.
            errors.clear();
            const N5tScene scene(file.path().c_str(), 0);
            EXPECT_EQ(errors, "") << file.path();
        }
}

// A battle is seen from far away, too.
TEST_F(GameModels, TakeFewTrianglesFarAway) {
    for (const std::string name : {"Kestrel", "Goshawk", "Scorpion", "Pelican", "Mule"}) {
        const N5tScene scene((GAME_FOLDER "/Models/" + name + "/" + name + ".n5t").c_str(), 0);
        ASSERT_TRUE(scene.firstRoot) << name;
        LookFrom(*scene.firstRoot, {0, 0, 1});
        const auto count = [&](float farther) {
            const DWORD before = DevGetPrimitiveCount();
            DevPushWorldMatrix(N5mMatrix().Translation({0, 0, -farther}), 0);
            // A model left out for being out of view would count no triangles and pass, hence
            // unculled.
            scene.firstRoot->Draw(DrawUnculled);
            DevPopWorldMatrix();
            return DevGetPrimitiveCount() - before;
        };
        // Of 1000 triangles close by, at most 419 may remain. A model that draws nothing fails, as
        // 0 is not less than 0.
        EXPECT_LT(count(4000), count(0) * 0.42) << name;
    }
}
