/*
 * Loads people from the game's model files, poses them by bones and checks the faces that result.
 * One test draws three of them into a picture for a human eye; the others measure the mouth while
 * N5lsTimeLine moves it, count dark pixels between parted lips and feed in damaged files. The
 * fixture works inside the "game" directory, because the models and animations have relative
 * paths, and writes its own results to the directory it came from.
 */
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "people/complex_animation.h"
#include "people/lip_sync.h"
#include "platform/files.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "tests/support/mangler.h"

#include <filesystem>

namespace {

constexpr char Line[] = "LipSync\\Harbour\\Dialog1.tlm", Face[] = "LipSync\\face.mim";

class Faces : public Drawing {
protected:
    Faces()
        : Drawing(900, 500) {}
    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        LayOutGame();
        std::filesystem::current_path("game");
    }
    void TearDown() override {
        // Goes back before the base class cleans up, so that relative paths mean the same there as
        // they did before SetUp. The folder was noted at construction, ahead of the change.
        std::filesystem::current_path(folder);
        Drawing::TearDown();
    }

    static float GetMouthHeight(const N5tScene& scene) {
        auto* const mouth = dynamic_cast<N5skBone*>(scene.firstBone->FindByName("Mouth"));
        // The length of the bone's Z axis is how far it is stretched: 1 at rest, above 2 when wide
        // open. Without such a bone the result is -1, which fails the checks on the opening.
        return mouth ? mouth->pose.z.Length() : -1;
    }

    const std::filesystem::path folder = std::filesystem::current_path();
};

// To be looked at: everybody stands, and one of them talks.
TEST_F(Faces, BelongToPeople) {
    N5mMatrix view, projection;
    N5mMatrix::LookAt(view, {0, 4.6f, 1.5f}, {0, 0, 0.92f}, {0, 0, 1});
    N5mMatrix::PerspectiveFov(projection, 0.7, 900.f / 500, 0.1f, 50);
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformProjection, projection, 1);
    DevClear(ClearTarget | ClearDepth, DevMakeColor(60, 66, 76, 255));
    DevBeginScene();
    DevApplyStagePreset(0);
    DevSetDepthTest(1);
    SetLightDirection(0.5f, -1, -0.7f, 0);
    SetAmbientColor(0.3f, 0.3f, 0.3f, 1);
    float x = 1.2f;
    for (const char* name : {"Mara", "Tovi", "Ilan"}) {
        N5tScene scene((std::string("Models\\People\\") + name + ".n5t").c_str(), 0);
        ASSERT_TRUE(scene.firstRoot) << name;
        ASSERT_TRUE(scene.firstBone) << name;
        const auto targets = std::make_shared<N5skHash>();
        targets->AddScene(&scene);
        N5skAnimator animator("pose", 0);
        // x runs through 1.2, 0 and -1.2, so the first person talks and the others stand idle. The
        // bones must be in targets before Load, which ties the animation to them.
        ASSERT_TRUE(animator.Load(x > 1 ? "Anim\\talk.N5A" : "Anim\\idle.N5A", targets));
        // A fixed time instead of the clock gives the same pose, and so the same picture, in each
        // run.
        animator.SetFixedTime(1.1f);
        animator.Advance();
        N5mMatrix place;
        place.t = {x, 0, 0};
        DevPushWorldMatrix(place, 1);
        scene.firstRoot->Draw();
        DevPopWorldMatrix();
        x -= 1.2f;
    }
    DevEndScene();
    Read().SavePng((folder / "people.png").string());
}

TEST_F(Faces, OpenTheirMouthsWhileTheySpeak) {
    N5tScene scene("Models\\People\\Mara.n5t", 0);
    N5lsTimeLine mouth(*scene.firstBone);
    for (const float frame : {1 / 20.f, 1 / 60.f, 1 / 200.f}) {
        // Loading again starts the line from its beginning after the last round ran it to its end.
        // The steps of 50, 17 and 5 ms must open and close the mouth alike, whatever the frame
        // rate.
        ASSERT_TRUE(mouth.Load(Line, Face));
        float widest = 0, closed = 9, time = 0;
        for (; !mouth.IsStopped(); time += frame) {
            mouth.Update(frame);
            widest = std::max(widest, GetMouthHeight(scene));
            closed = std::min(closed, GetMouthHeight(scene));
        }
        EXPECT_GT(widest, 2) << frame;
        EXPECT_NEAR(closed, 1, 0.1f) << frame;
        EXPECT_NEAR(GetMouthHeight(scene), 1, 0.001f);
        EXPECT_GT(time, 3);
    }
    EXPECT_FALSE(mouth.Load("LipSync\\Nobody.tlm", Face));
    // After a failed Load there is nothing to play, but Update may still be called and the line
    // counts as stopped.
    mouth.Update(0.1f);
    EXPECT_TRUE(mouth.IsStopped());
}

// Nothing hangs from the upper lip to the lower one.
TEST_F(Faces, AreDarkBetweenOpenLips) {
    N5mMatrix view, projection;
    N5mMatrix::LookAt(view, {0, 0.4f, 1.557f}, {0, 0, 1.557f}, {0, 0, 1});
    N5mMatrix::PerspectiveFov(projection, 0.1, 900.f / 500, 0.1f, 50);
    for (const char* name : {"Mara", "Ilan", "Bea"}) {
        N5tScene scene((std::string("Models\\People\\") + name + ".n5t").c_str(), 0);
        auto* const lip = dynamic_cast<N5skBone*>(scene.firstBone->FindByName("LowerLip"));
        ASSERT_TRUE(lip) << name;
        // Pulls the lower lip down by hand, without an animation. UpdatePose has to follow before
        // drawing, or the change would not reach the bones' final places.
        lip->pose.t.z -= 0.012f;
        scene.firstBone->UpdatePose();
        DevClear(ClearTarget | ClearDepth, 0xFFFFFFFF);
        DevBeginScene();
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformProjection, projection, 1);
        DevApplyStagePreset(0);
        DevSetDepthTest(1);
        // Full white light on a white background leaves the inside of the mouth as the dark part.
        // Skin stretched between the lips would be bright and lower the count in the middle
        // column.
        SetAmbientColor(1, 1, 1, 1);
        scene.firstRoot->Draw();
        DevEndScene();
        const Picture picture = Read();
        int dark = 0;
        for (UINT y = 0; y < picture.height; ++y)
            dark += (picture.At(picture.width / 2, y) >> 16) < 40; // red
        EXPECT_GT(dark, 30) << name;
    }
}

// A damaged file is refused, or moves the mouth somehow.
TEST_F(Faces, BearDamagedFiles) {
    N5tScene scene("Models\\People\\Mara.n5t", 0);
    N5lsTimeLine mouth(*scene.firstBone);
    for (const char* file : {Line, Face}) {
        const std::string valid = ReadWholeFile(file)->substr(0, 1500), bad = (folder / "bad.txt").string();
        MangleBytes(
            {valid.begin(), valid.end()},
            [&](const MangledBytes& bytes) {
                WriteWholeFile(bad, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
                // The damaged copy takes the place of one file while the other stays whole;
                // comparing pointers is enough, as the loop holds these same two arrays. Updates
                // follow even when Load refuses, for 20 * 0.2 = 4 seconds, and the same mouth goes
                // on to the next copy. The test passes if nothing crashes.
                mouth.Load(file == Line ? bad : Line, file == Face ? bad : Face);
                for (int frame = 0; frame < 20; ++frame)
                    mouth.Update(0.2f);
            },
            200);
    }
}

} // namespace
