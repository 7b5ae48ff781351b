/*
 * Checks animations, fans and smoke, the first two mostly by where points of a small chain of
 * nodes end up. An animation's text goes through a real file into Read, BindNodes ties its names
 * to nodes, and ApplyAll moves these until RestoreAll puts them back. Time passes as a test sets
 * it, so the expected numbers can be worked out by hand.
 */
#include "app/game_app.h"
#include "engine/render/nodes.h"
#include "objects/model_animations.h"
#include "objects/moving_smoke.h"
#include "objects/rotation_fan.h"
#include "objects/smoke.h"
#include "platform/files.h"

#include <gtest/gtest.h>

namespace {

// A model whose groups hang in a chain: each name below the one before it.
struct Model {
    explicit Model(std::initializer_list<const char*> names) {
        for (const char* name : names) {
            auto* node = new N5tGrop(name, {}, 1);
            node->local.Translation({10, 0, 0});
            if (nodes.empty())
                root.reset(node);
            else
                node->AttachTo(nodes.back());
            nodes.push_back(node);
        }
    }
    // Where a point of a group's own coordinates gets to in those of its parent.
    N5mVector Place(int index, N5mVector point) const {
        // Just one step up the chain: the origin of any group lands at (10, 0, 0), not at 20 or
        // 30. The point is a copy, so it may be changed in place.
        return point.TransformPointSelf(nodes[index]->local);
    }

    std::unique_ptr<N5tGrop> root;
    std::vector<N5tGrop*> nodes;
};

void ExpectNear(const N5mVector& found, const N5mVector& expected) {
    EXPECT_LT((found - expected).Length(), 1e-4f) << found.x << " " << found.y << " " << found.z;
}

File TextFile(std::string_view text) {
    WriteWholeFile("animation.txt", text);
    return File("animation.txt", "rt");
}

struct Player : ModelAnimations, ModelAnimations::Callbacks {
    Player() {
        manager = &game;
        callbacks = this;
    }
    Animation& Make(const char* name, float length, EndMode endMode) {
        auto animation = std::make_unique<Animation>(name, length, endMode);
        Animation& made = *animation;
        Add(std::move(animation));
        return made;
    }
    void Advance(float time) {
        game.clock.frameTime = time;
        Update();
    }
    // Names are appended, so an end that is reported twice would read TurnTurn.
    void OnAnimationFinished(Animation& animation) override { finished += animation.name.CharPtr(); }

    GameApp game;
    std::string finished;
};

} // namespace

TEST(ModelAnimation, MovesNodesAsItsTextSays) {
    Player player;
    Model model{"Hull", "Gear01", "Gear02", "Hatch"};
    auto& animation = player.Make("Open", 2, ModelAnimations::HoldAtEnd);
    // Gear02 stands here twice, in different case, yet it must turn by 90 degrees and not by 180.
    // Read stops after the brace and leaves "next" in the file.
    File file = TextFile("0.5-1 Gear01 , Gear02,gear02 rotate X 0>90\n"
                         "all Hatch move 0 0 1>3  0-0.5 Hatch scale 2 1 1 } next");
    ASSERT_TRUE(animation.Read(file));
    std::string rest;
    EXPECT_TRUE(file.ReadLine(rest));
    EXPECT_EQ(rest, "next");

    player.BindNodes(*model.root);
    animation.Restart();
    struct Moment {
        float position;
        N5mVector gear, hatch; // where their points (0, 1, 0) and (1, 0, 0) get to
    };
    const float half = std::sqrt(0.5f);
    // Times in the text are parts of the length. At 0.25 the gears haven't begun (0.5-1); the
    // hatch has z = 1 + 0.25 * 2 = 1.5, and its scale is halfway from 1 to 2, so x = 10 + 1.5. At
    // 0.75 the gears have turned by 45 degrees, and the scale stays at 2 though its time is over.
    for (const auto& [position, gear, hatch] : {
             Moment{0, {10, 1, 0}, {11, 0, 1}},
             Moment{0.25f, {10, 1, 0}, {11.5f, 0, 1.5f}},
             Moment{0.75f, {10, half, half}, {12, 0, 2.5f}},
             Moment{1, {10, 0, 1}, {12, 0, 3}},
         }) {
        SCOPED_TRACE(position);
        animation.SetPosition(position);
        player.ApplyAll();
        for (const int gearNode : {1, 2})
            ExpectNear(model.Place(gearNode, {0, 1, 0}), gear);
        ExpectNear(model.Place(3, {1, 0, 0}), hatch);
        // Each position starts from untouched nodes. The comparison is exact, so the old matrix
        // has to come back bit for bit, without rounding errors.
        player.RestoreAll();
        for (const N5tGrop* node : model.nodes)
            EXPECT_EQ(node->local, N5mMatrix().Translation({10, 0, 0}));
    }
}

TEST(ModelAnimation, RefusesDamagedTexts) {
    for (const char* text : {
             "",
             "0-1 Gear rotate x 90", // no brace
             "0.5 Gear rotate x 90 }",
             "0-1 Gear spin x 90 }",
             "0-1 Gear rotate x }",
             "0-1 Gear , rotate }",
             "0-1 }",
             "0-1 Gear move 1 2 }",
             "0-1 1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20,21 rotate x 90 }",
         }) {
        SCOPED_TRACE(text);
        Player player;
        Model model{"Gear"};
        auto& animation = player.Make("Open", 1, ModelAnimations::HoldAtEnd);
        // A sound track comes first, so Read has to refuse the text as a whole even after a good
        // start.
        File file = TextFile(std::string("0-1 Gear move 5 5 5 ") + text);
        EXPECT_FALSE(animation.Read(file));
        player.BindNodes(*model.root);
        animation.Restart();
        player.ApplyAll();
        ExpectNear(model.Place(0, {}), {10, 0, 0});
    }
}

TEST(ModelAnimation, EndsAsItsModeSays) {
    struct Case {
        ModelAnimations::EndMode mode;
        float time, later;
        const char* finished;
    };
    // 1.9 + 0.4 is 2.3 with a length of 2: Loop goes on at 0.3, PingPong is on its way back at 4 -
    // 2.3 = 1.7, and HoldAtEnd stays at 2 but still counts as playing. Another 0.5 gives 0.8, 1.2
    // and 2.
    for (const auto& [mode, time, later, finished] : {
             Case{ModelAnimations::StopAtEnd, 0, 0, "Turn"},
             Case{ModelAnimations::Loop, 0.3f, 0.8f, ""},
             Case{ModelAnimations::PingPong, 1.7f, 1.2f, ""},
             Case{ModelAnimations::HoldAtEnd, 2, 2, ""},
         }) {
        SCOPED_TRACE(mode);
        Player player;
        auto& animation = player.Make("Turn", 2, mode);
        animation.Restart();
        player.Advance(1.9f);
        player.Advance(0.4f);
        EXPECT_NEAR(animation.GetTime(), time, 1e-5);
        player.Advance(0.5f);
        EXPECT_NEAR(animation.GetTime(), later, 1e-5);
        EXPECT_EQ(player.finished, finished);
        EXPECT_EQ(animation.GetState(), *finished ? ModelAnimations::Stopped : ModelAnimations::Playing);

        // An empty range changes nothing, whatever its length.
        animation.PlayRange(1, 1, 5);
        EXPECT_NEAR(animation.GetTime(), later, 1e-5);
        // The start of 2 counts as 1, the end. With the animation's own length of 2 seconds, 0.5
        // seconds are 0.25 of the way: 1 - 0.25 = 0.75.
        animation.PlayRange(2, 0.5f, -1); // backwards, in its own length
        player.Advance(0.5f);
        EXPECT_NEAR(animation.GetPosition(), 0.75, 1e-5);
    }
}

TEST(ModelAnimation, PlaysInGroups) {
    Player player;
    auto& left = player.Make("Left", 2, ModelAnimations::HoldAtEnd);
    auto& right = player.Make("Right", 4, ModelAnimations::HoldAtEnd);
    for (const char* name : {"Both", "Left"}) {
        auto group = std::make_unique<ModelAnimations::AnimationGroup>(name);
        group->AddAnimation(left);
        group->AddAnimation(right);
        player.Add(std::move(group));
    }
    // A group is called Left as well, but the animation is what must be found.
    EXPECT_EQ(player.Find("Left"), &left);
    EXPECT_EQ(player.Find("left"), nullptr);
    player.Find("Both")->Restart();
    player.Advance(1);
    EXPECT_EQ(left.GetPosition(), 0.5f);
    EXPECT_EQ(right.GetPosition(), 0.25f);
    player.Find("Both")->Stop();
    EXPECT_EQ(right.GetState(), ModelAnimations::Stopped);
}

TEST(RotationFan, TurnsTheOuterNode) {
    // The hub's name matches too, but it hangs below another match, so just the outer node becomes
    // a fan; otherwise the hub would turn twice.
    Model model{"Hull", "Left RotationFan", "RotationFan hub"};
    TArray<RotationFan> fans;
    FindRotationFans(*model.root, fans, "RotationFan");
    ASSERT_EQ(fans.Count(), 1u);
    fans[0].Advance(1);
    fans[0].Advance(0.5f);
    fans[0].Apply();
    ExpectNear(model.Place(1, {0, 1, 0}), {10, std::cos(1.5f), std::sin(1.5f)});
    fans[0].Restore();
    ExpectNear(model.Place(1, {0, 1, 0}), {10, 1, 0});
}

TEST(MovingSmoke, GoesWithItsLastUser) {
    GameApp game;
    game.clock.frameTime = 0.5f;
    const WeakReference<Smoke> smoke = AcquireMovingSmoke(game);
    EXPECT_EQ(AcquireMovingSmoke(game), smoke.Get());
    // One more than fits, and the size stays at Most. The two alpha values split the particles
    // into halves, of which one is gone after an update of half a second.
    for (std::size_t i = 0; i <= Smoke::Most; ++i)
        smoke->AddParticle({0, 0, 0}, i % 2 ? 0xFF808080 : 0x60808080, 90);
    EXPECT_EQ(smoke->Particles().size(), Smoke::Most);
    smoke->Update();
    EXPECT_EQ(smoke->Particles().size(), Smoke::Most / 2);
    ReleaseMovingSmoke();
    EXPECT_NE(smoke.Get(), nullptr);
    ReleaseMovingSmoke();
    // This release has no acquisition left to match. It must not upset the count for the pair
    // below.
    ReleaseMovingSmoke();
    EXPECT_EQ(smoke.Get(), nullptr);
    AcquireMovingSmoke(game);
    ReleaseMovingSmoke();
}
