/*
 * These tests build small models and animation files, play them through an animator and compare
 * the moved nodes, or the picture drawn from them, with places worked out by hand. A scene is
 * loaded first and added to a hash of targets, the animator then loads a file against that hash,
 * and a time is set before an advance moves the nodes. The models come from a ModelWriter, the
 * animations from text or from the same writer. The nodes are read through references into the
 * live scene, so a value changes under the test with each advance.
 */
#include "content/make/model_writer.h"
#include "engine/application/application.h"
#include "engine/render/animator.h"
#include "engine/render/load_log.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "tests/support/mangler.h"

#include <cmath>

namespace {

// Gathers log messages one after another, so a test that compares the whole text clears it first.
std::string logged;

class Animations : public Drawing {
protected:
    Animations()
        : Drawing(320, 320) {}

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        logged.clear();
        // The lambda captures nothing, as the string it fills is not a member.
        SetLogSink([](std::string_view text) { logged += text; });
    }
    void TearDown() override {
        // The sink goes first, so that nothing logged while the base is torn down, or by a later
        // test, ends up in the string.
        SetLogSink(nullptr);
        Drawing::TearDown();
    }

    // The eye is 10 m in front of the elbow's height. A view of 1 radian shows 10 * tan(0.5) =
    // 5.46 m to each side of the middle, which makes 160 / 5.46 = 29.3 pixels a metre at the arm.
    // The places of the hand in BendAnArm depend on these numbers.
    Picture DrawFromAhead(N5tScene& scene) {
        N5mMatrix view, projection;
        N5mMatrix::LookAt(view, {0, 2, -10}, {0, 2, 0}, {0, 1, 0});
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1.0, 1, 1, 100), 1);
        DevClear(ClearTarget | ClearDepth, 0);
        DevBeginScene();
        scene.firstRoot->Draw();
        DevEndScene();
        return Read();
    }
};

// An arm of 4 metres that stands upright, with an elbow in its middle. Its skin lies in a place of its own,
// so that the bones have to find it.
std::string Arm() {
    N5mMatrix inGroup, group, back;
    inGroup.RotationZ(0.5).t = {3, 0, 0};
    group.RotationX(1).t = {0, -5, 1};
    // Vertices are rows that are multiplied from the left, so the inner matrix comes first. The
    // outermost group has a unit matrix and can be left out. Each vertex is stored multiplied by
    // this inverse, and the two places bring it back to the upright arm.
    N5mMatrix::Inverse(back, inGroup * group);
    constexpr int steps = 16, declared = 0x80;

    ModelWriter file(ModelWriter::Binary);
    file.Open("GROP", "model", N5mVector{0, 2, 0}, 10.0f, N5mMatrix());
    file.Open("GROP", "moved", N5mVector(), 20.0f, group);
    file.Open("GANI", "skin", N5mVector(), 20.0f, inGroup, 2, N5mMatrix(), N5mMatrix());
    file.Open("OBJI", "arm", N5mVector(), 20.0f, "SKIN1", declared, 0, 4);
    std::int16_t offset = 0;
    // Only the first entry names its type, and the others take it over. The offsets run 0, 12, 24,
    // 36, which makes a vertex of 40 bytes, and the values added below have to keep that order.
    for (const auto& [type, usage, size] : {std::tuple{"FLOAT3", "POSITION", 12},
                                            {"FLOAT3", "NORMAL", 12},
                                            {"FLOAT3", "BLENDWEIGHT", 12},
                                            {"UBYTE4", "BLENDINDICES", 4}}) {
        file.Add(std::int16_t(0), offset, type, "DEFAULT", usage, std::uint8_t(0));
        offset = static_cast<std::int16_t>(offset + size);
    }
    // 17 rows of two vertices are 34, and 16 steps of two triangles are 96 indices.
    file.Add(2 * (steps + 1), 6 * steps, 4);
    for (int i = 0; i <= steps; ++i)
        for (const float x : {-0.4f, 0.4f}) {
            // Rows lie 0.25 m apart. The upper bone's share is 0 up to y = 1.75, a half at the
            // elbow at y = 2 and 1 from y = 2.25, so a single row bends softly.
            const float y = 4.0f * static_cast<float>(i) / steps,
                        upper = std::clamp(2 * y - 3.5f, 0.0f, 1.0f);
            N5mVector position{x, y, 0}, normal{0, 0, -1};
            file.Add(position.TransformPointSelf(back), normal.TransformDirection(normal, back));
            // The two weights add up to 1. The lowest byte of the indices is 0 and the next is 1,
            // so the first weight belongs to bone 0, the shoulder, and the second to bone 1, the
            // elbow.
            file.Add(N5mVector{1 - upper, upper, 0}, 0x00000100);
        }
    // Vertices i and i + 1 are the left and right ends of a row, i + 2 and i + 3 those of the row
    // above. The last turn has i = 30 and reaches vertex 33, the last one.
    for (int i = 0; i < 2 * steps; i += 2)
        for (const int corner : {0, 3, 2, 0, 1, 3})
            file.Add(static_cast<std::int16_t>(i + corner));
    // Closes the mesh, the skin and both groups, so that the bones stand beside the model and not
    // within it.
    file.Close().Close().Close().Close();

    file.Open("BONE", "Shoulder", N5mMatrix(), 1, "skin", 0);
    N5mMatrix half;
    // Opened while the shoulder is still open, which makes it the shoulder's child, 2 m above it.
    // The last number is the bone's index in the vertices.
    file.Open("BONE", "Elbow", half.TranslationXYZ(0, 2, 0), 1, "skin", 1);
    return file.Close().Close().Finish();
}

// The elbow bends by a right angle in a second.
constexpr char bending[] =
    "{ ANIM flags\r\n 0\r\n}\r\n"
    "{ TABL names\r\n 1\r\n 3 Elbow\r\n}\r\n"
    "{ FRAI at\r\n 0.0\r\n 1 key\r\n 3 0 2 0  0 0 0 1  1 1 1\r\n}\r\n"
    "{ FRAI at\r\n 1.0\r\n 1 key\r\n 3 0 2 0  0 0 -0.70710678 0.70710678  1 1 1\r\n}\r\n";

// Says the same as the text above, so both have to give the same pictures. The table ties the
// number 3 to the elbow, and the keys use that number. Both keys repeat the elbow's own place of 2
// m, so it only turns: a quaternion of z = -0.7071 and w = 0.7071 is a turn by -90 degrees about
// z, which brings an upright forearm to the right.
std::string BendingInBinary() {
    ModelWriter file(ModelWriter::Binary);
    const N5mVector place{0, 2, 0}, scale{1, 1, 1};
    file.Open("ANIM", 0).Close();
    file.Open("TABL", 1, 3, "Elbow").Close();
    file.Open("FRAI", 0.0f, 1, 3, place, 0.0f, 0.0f, 0.0f, 1.0f, scale).Close();
    file.Open("FRAI", 1.0f, 1, 3, place, 0.0f, 0.0f, -0.70710678f, 0.70710678f, scale).Close();
    return file.Finish().substr(8); // without a model's head
}

// The place of a group in an animation is its x.
constexpr char restOfKey[] = " 0 0  0 0 0 1  1 1 1\n";

// Writes the time, the number of keys and a line for each key. Frame(0.5f, {{"a", 10}}) gives
// 0.500000, then 1, then "a, 10.000000" followed by y and z of 0, no turn and a scale of 1.
std::string Frame(float time, const std::vector<std::pair<std::string, float>>& keys) {
    std::string text = "{ FRAM at\n" + std::to_string(time) + "\n" + std::to_string(keys.size()) + "\n";
    for (const auto& [name, x] : keys)
        text += name + ", " + std::to_string(x) + restOfKey;
    return text + "}\n";
}

// Two groups that nothing has moved yet are at -1.
std::string TwoGroups() {
    ModelWriter file(ModelWriter::Text);
    N5mMatrix place;
    // The keys in these tests give places of 0 or more, so -1 tells a group that was left alone
    // from one that was moved to 0.
    place.TranslationXYZ(-1, 0, 0);
    file.Open("MDLS", "root", N5mVector(), 1.0f, 0);
    file.Open("GROP", "a", N5mVector(), 2.0f, place).Close();
    file.Open("GROP", "b", N5mVector(), 2.0f, place).Close();
    return file.Close().Finish();
}

} // namespace

TEST_F(Animations, BendAnArm) {
    N5tScene scene;
    ASSERT_TRUE(scene.Load(Arm(), 0, "")) << logged;
    WriteWholeFile("text.N5A", bending);
    WriteWholeFile("binary.N5A", BendingInBinary());
    Picture pictures[2][3];
    // Both animators drive the same scene. The second begins at time 0 and so has to bring the arm
    // back upright from the right angle in which the first left it.
    for (int encoding = 0; encoding < 2; ++encoding) {
        const auto targets = std::make_shared<N5skHash>();
        targets->AddScene(&scene);
        N5skAnimator animator("bend", 0);
        ASSERT_TRUE(animator.Load(encoding ? "binary.N5A" : "text.N5A", targets)) << logged;
        for (int i = 0; i < 3; ++i) {
            // The times are 0, 0.5 and 1 second, at which the forearm has turned by 0, 45 and 90
            // degrees.
            animator.SetFixedTime(static_cast<float>(i) / 2);
            animator.Advance();
            pictures[encoding][i] = DrawFromAhead(scene);
            // Both encodings use the same names, so the files that remain show the binary one.
            pictures[encoding][i].SavePng("arm" + std::to_string(i) + ".png");
        }
    }
    // Where the hand is: up, to the right of that, and beside the elbow.
    constexpr std::pair<UINT, UINT> hands[] = {{160, 110}, {197, 123}, {210, 160}};
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(pictures[0][i] == pictures[1][i]) << i;
        // Each spot must be covered at its own time and black at the two others. With 29.3 pixels
        // a metre, the middle spot, 37 pixels to the right of the elbow and 37 above it, is 1.79 m
        // away along a forearm of 2 m at 45 degrees.
        for (int other = 0; other < 3; ++other)
            EXPECT_EQ(pictures[0][i].At(hands[other].first, hands[other].second) != 0, i == other)
                << i << " " << other;
    }
}

TEST(AnimationFiles, MoveThingsFromKeyToKey) {
    // With the second head, the frames between two pauses count as one. Without that, a frame for
    // b at the same moment would follow the one for a instead of joining it.
    const std::string plain = "{ ANIM .\n0\n}\n", breaks = "{ ANIM .\n2\n}\n", pause = "{ BREK }\n";
    // In the case with ranges, a stored step of 0 to 65535 is spread over the range and added to
    // the last key. Number 7 is a and starts at 5: 65535 in the range 0 to 10 adds 10 and gives
    // 15, then 0 in the range -5 to 0 takes 5 away and gives 10. For b, 13107 is a fifth of the
    // range, so 1 becomes 3.
    const struct {
        const char* what;
        std::string text;
        struct Moment {
            // An expected -1 means that the group has not been moved yet. A group that frames
            // leave out stays where it is, and moves on from the frame just before its next key: a
            // waits at 10 until 3 s, then heads for 40 at 4 s, and is at 25 at 3.5 s.
            float time, a, b;
        };
        // The order counts, because the animator does not return to frames it has passed. After
        // 1.5 s the present frames are those at 1 and 2 s, so 1.25 s still gives 10 + 0.25 * 20 =
        // 15, while 0.5 s lies before them and leaves the group at 15.
        std::vector<Moment> moments;
        // Asked after the last moment. An animation ends when the time has gone beyond its last
        // frame, so the cases that stop exactly on that frame have not ended.
        bool ends;
    } cases[] = {
        {"between two frames",
         plain + Frame(0, {{"a", 0}}) + Frame(0.5f, {{"a", 10}}) + Frame(1, {{"a", 30}}),
         {{0, 0, -1}, {0.25f, 5, -1}, {0.5f, 10, -1}, {0.75f, 20, -1}, {1, 30, -1}, {1.1f, 30, -1}},
         true},
        {"back in time only as far as the present frames go",
         plain + Frame(0, {{"a", 0}}) + Frame(1, {{"a", 10}}) + Frame(2, {{"a", 30}}),
         {{1.5f, 20, -1}, {1.25f, 15, -1}, {0.5f, 15, -1}},
         false},
        {"one that later frames leave out, and one that comes later",
         plain + Frame(0, {{"a", 0}}) + Frame(1, {{"a", 10}}) + Frame(2, {{"b", 20}}) +
             Frame(3, {{"b", 30}}) + Frame(4, {{"a", 40}}),
         {{0.5f, 5, -1}, {1.5f, 10, -1}, {2, 10, -1}, {2.5f, 10, 25}, {3.5f, 25, 30}, {4, 40, 30}},
         false},
        {"frames of one moment, up to a break",
         breaks + Frame(0, {{"a", 0}}) + Frame(0, {{"b", 0}}) + pause + Frame(1, {{"a", 10}}) +
             Frame(1, {{"b", 20}}) + pause + Frame(2, {{"a", 30}}) + Frame(2, {{"b", 40}}) + pause,
         {{0, 0, 0}, {0.5f, 5, 10}, {1, 10, 20}, {1.5f, 20, 30}, {2, 30, 40}, {2.1f, 30, 40}},
         true},
        {"what was added to the key before, in steps of a range",
         plain + "{ TABL .\n2\n7 a\n0 b\n}\n{ FRAI .\n0\n2\n7 5" + restOfKey + "0 1" + restOfKey +
             "}\n{ FRRI .\n1\n2\n0 10\n7 65535 0 0 0 0 0 0 0 0 0\n0 13107 0 0 0 0 0 0 0 0 0\n}\n"
             "{ FRRI .\n2\n1\n-5 0\n7 0" +
             " 65535 65535 65535 65535 65535 65535 65535 65535 65535\n}\n",
         {{0, 5, 1}, {0.5f, 10, 2}, {1, 15, 3}, {2, 10, 3}},
         false},
        {"first frame later than its beginning",
         plain + Frame(1, {{"a", 10}}) + Frame(2, {{"a", 20}}),
         {{0, -1, -1}, {0.9f, -1, -1}, {1, 10, -1}, {1.5f, 15, -1}},
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        WriteWholeFile("moves.N5A", c.text);
        // A new scene for each case, so that both groups start at -1 again.
        N5tScene scene;
        ASSERT_TRUE(scene.Load(TwoGroups(), 0, ""));
        const float& a = static_cast<N5tGrop*>(scene.FindNode("a"))->local.t.x;
        const float& b = static_cast<N5tGrop*>(scene.FindNode("b"))->local.t.x;
        const auto targets = std::make_shared<N5skHash>();
        targets->AddScene(&scene);
        N5skAnimator animator("moves", 0);
        ASSERT_TRUE(animator.Load("moves.N5A", targets));
        for (int run = 0; run < 2; ++run) { // the second goes as the first
            for (const auto& moment : c.moments) {
                animator.SetFixedTime(moment.time);
                animator.Advance();
                // In the second run a group may still be where the first run left it, so an
                // expected -1 can't be checked any more and the value is compared with itself.
                EXPECT_NEAR(a, run && moment.a < 0 ? a : moment.a, 1e-4f) << moment.time;
                EXPECT_NEAR(b, run && moment.b < 0 ? b : moment.b, 1e-4f) << moment.time;
            }
            EXPECT_EQ(animator.IsFinished(), c.ends);
            // Comes after the question whether it has ended. Without it the second run would begin
            // among the last frames, from which the time can't be set back to the first.
            animator.Restart();
        }
    }
}

TEST(AnimationFiles, KnowBonesGroupsAndCamerasByTheirNames) {
    const N5mMatrix none;
    // The parts named "part" and "Hand" are the same in each model, and only the root bone and the
    // camera get names of their own. That makes the short names ambiguous between two scenes.
    const auto model = [&](const char* skeleton, const char* camera) {
        ModelWriter file(ModelWriter::Text);
        file.Open("GROP", "root", N5mVector(), 1.0f, none).Open("GROP", "part", N5mVector(), 1.0f, none);
        file.Close().Close();
        file.Open("BONE", skeleton, none, 0).Open("BONE", "Hand", none, 0).Close().Close();
        file.Open("VIEW", camera, none, 1.0f, 2.0f, 3.0f, 4.0f).Close();
        return file.Finish();
    };
    auto first = std::make_unique<N5tScene>();
    N5tScene second;
    // The first scene's camera is also called Hand, so that a bone and a camera compete for one
    // name.
    ASSERT_TRUE(first->Load(model("Walker", "Hand"), 0, "") && second.Load(model("Rider", "eye"), 0, ""));
    N5skHash targets;
    targets.AddScene(first.get());
    targets.AddScene(&second);
    targets.Bind();
    const auto find = [&](const char* name) -> const void* {
        const N5skHash::Entry* entry = targets.Find(name);
        return entry ? std::visit([](auto* target) -> const void* { return target; }, entry->target)
                     : nullptr;
    };
    // Gives the address of the whole object whatever base class the pointer has, so that it can be
    // compared with the plain address from the lambda above.
    const auto hand = [](const N5tScene& scene) { return dynamic_cast<void*>(scene.firstBone->firstChild); };
    // The bone wins over the camera of the same name, and the scene that was added first wins over
    // the second. The name of the root bone in front picks one skeleton. Groups are not known by
    // such a double name, and capitals count.
    EXPECT_EQ(find("Hand"), hand(*first));
    EXPECT_EQ(find("Walker::Hand"), hand(*first));
    EXPECT_EQ(find("Rider::Hand"), hand(second));
    EXPECT_EQ(find("Rider"), dynamic_cast<void*>(second.firstBone));
    EXPECT_EQ(find("eye"), second.FindView("eye"));
    EXPECT_EQ(find("part"), dynamic_cast<void*>(first->FindNode("part")));
    EXPECT_EQ(find("root::part"), nullptr);
    EXPECT_EQ(find("hand"), nullptr);

    // The hash was given a plain pointer and does not keep the scene alive. Its names then lead
    // nowhere until the next Bind, which lets the second scene's hand take the free name.
    first.reset();
    EXPECT_EQ(find("Hand"), nullptr);
    targets.Bind();
    EXPECT_EQ(find("Hand"), hand(second));
    EXPECT_EQ(find("Walker::Hand"), nullptr);
}

TEST(AnimationFiles, PlayByTheClockOfTheGame) {
    // The last check compares the whole file, so lines from an earlier run must be gone.
    DeleteFile("clearBones.txt");
    // Group b moves 10 m a second. No node is called nobody, which has to be reported once
    // although both frames name it.
    WriteWholeFile("clock.N5A", "{ ANIM .\n0\n}\n" + Frame(0, {{"b", 0}, {"nobody", 1}}) +
                                    Frame(8, {{"b", 80}, {"nobody", 2}}));
    N5aApplication application;
    application.clock.fixedStepMode = true;
    application.clock.fixedStep = 0.25f;
    N5tScene scene;
    ASSERT_TRUE(scene.Load(TwoGroups(), 0, ""));
    const auto targets = std::make_shared<N5skHash>();
    targets->AddScene(&scene);
    auto* animator = new N5skAnimator("clock", 0);
    application.AddTask(animator);
    ASSERT_TRUE(animator->Load("clock.N5A", targets));
    // Ticks the clock by a quarter of a second each time and then renders once, even after no
    // ticks, before it reads the place.
    const auto placeAfter = [&](int ticks) {
        for (int i = 0; i < ticks; ++i)
            application.Tick();
        application.RenderTasks({}, {}, 0, 1);
        return static_cast<N5tGrop*>(scene.FindNode("b"))->local.t.x;
    };
    // Four ticks are one second, which gives 10. At double speed four more add two seconds, which
    // gives 30.
    EXPECT_NEAR(placeAfter(4), 10, 1e-4f);
    animator->speed = 2;
    EXPECT_NEAR(placeAfter(4), 30, 1e-4f);
    animator->SetFixedTime(1);
    EXPECT_NEAR(placeAfter(4), 10, 1e-4f);
    // A negative time lets the clock run again, from the fixed time and not from the 3 seconds
    // reached before: 1 + 2 = 3 seconds gives 30, where going on from 3 would give 50.
    animator->SetFixedTime(-1);
    EXPECT_NEAR(placeAfter(0), 10, 1e-4f);
    EXPECT_NEAR(placeAfter(4), 30, 1e-4f);
    // The model has grown with its part.
    const N5tNode& root = *scene.firstRoot;
    // A sphere holds another if the distance of their centres plus the smaller radius is not more
    // than its own radius. Both groups have a radius of 2, and they are now at -1 and 30, far
    // outside the root's first radius of 1.
    for (const float x : {-1.0f, 30.0f})
        EXPECT_LE(std::abs(root.centre.x - x) + 2, root.radius + 1e-4f);
    EXPECT_EQ(ReadWholeText("clearBones.txt"), "clock.N5A: node not found(time=0.000000): nobody\n");
}

// A damaged animation is refused and moves nothing, or it plays as far as it is sound.
TEST_F(Animations, SurviveDamagedFiles) {
    N5tScene scene;
    ASSERT_TRUE(scene.Load(Arm(), 0, ""));
    const N5mMatrix& elbow = static_cast<N5skBone*>(scene.firstBone->firstChild)->pose;
    int refused = 0;
    WriteWholeFile("text.N5A", bending);
    WriteWholeFile("binary.N5A", BendingInBinary());
    for (const char* path : {"text.N5A", "binary.N5A"})
        MangleFile(
            path,
            [&](const std::string& copy) {
                logged.clear();
                const auto targets = std::make_shared<N5skHash>();
                targets->AddScene(&scene);
                N5skAnimator animator("damaged", 0);
                // A copy, not a reference. Earlier files may have moved the elbow, so it is
                // compared with where it was just before this load.
                const N5mMatrix before = elbow;
                if (!animator.Load(copy.c_str(), targets)) {
                    ++refused;
                    EXPECT_NE(logged, "");
                    EXPECT_TRUE(elbow == before);
                    EXPECT_TRUE(animator.IsFinished());
                }
                // Runs after a refused load too, so an animator that has nothing to play must also
                // get through it. The last time lies beyond the end of the sound animation.
                for (const float time : {0.5f, 1.0f, 2.0f}) {
                    animator.SetFixedTime(time);
                    animator.Advance();
                }
            },
            600);
    // Makes sure that the damage does reach the loader, since a test in which each copy loads
    // would show little.
    EXPECT_GT(refused, 50);

    // What played before goes on.
    const auto targets = std::make_shared<N5skHash>();
    targets->AddScene(&scene);
    N5skAnimator animator("sound", 0);
    ASSERT_TRUE(animator.Load("text.N5A", targets));
    logged.clear();
    // A failed load must leave the animation in place that the same animator has loaded before.
    EXPECT_FALSE(animator.Load("missing.N5A", targets));
    WriteWholeFile("cut.N5A", BendingInBinary().substr(0, 150));
    EXPECT_FALSE(animator.Load("cut.N5A", targets));
    EXPECT_EQ(logged, "[LOAD ANIMATION] Error: Can not open file - missing.N5A\n"
                      "[LOAD ANIMATION] Error: Damaged - cut.N5A\n");
    animator.SetFixedTime(1);
    animator.Advance();
    // A turn by -90 degrees about z brings the x axis to (0, -1, 0), so the first animation is
    // still the one that plays.
    EXPECT_NEAR(elbow.x.y, -1, 1e-4f);
}

TEST_F(Animations, AreWrittenAsTheirPageSays) {
    const std::string page = ReadWholeText(TEST_DATA "/../../docs/models.md").value_or("");
    const auto example = [&](const std::string& language) {
        // Skips the opening fence: three ticks, the language and the line's end, which is the
        // length of the language and 4. The block reaches up to the next fence.
        const std::size_t start = page.find("```" + language + "\n") + language.size() + 4;
        return page.substr(start, page.find("```", start) - start);
    };
    N5tScene crate;
    ASSERT_TRUE(crate.Load(example("n5t"), 0, "")) << logged;
    WriteWholeFile("lid.N5A", example("n5a"));
    const auto targets = std::make_shared<N5skHash>();
    targets->AddScene(&crate);
    N5skAnimator animator("lid", 0);
    ASSERT_TRUE(animator.Load("lid.N5A", targets)) << logged;
    const N5mMatrix& lid = static_cast<N5tGrop*>(crate.FindNode("lid"))->local;
    EXPECT_EQ(lid, N5mMatrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 1, 0}));
    animator.SetFixedTime(1.5f);
    animator.Advance();
    // 0.866 is the sine of 60 degrees, the angle by which the lid's z axis has risen.
    EXPECT_NEAR(lid.z.y, 0.866f, 1e-3f); // its front edge is up
    EXPECT_EQ(lid.t.z, -0.5f);
}
