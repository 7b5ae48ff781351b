/*
 * Reads damage nodes from small ini files and checks which effects they switch, what they report
 * and which node is found for a point. The effects here do nothing but add their names to one
 * shared string, with a plus for on, a minus for off and no sign for an update. Reading a file
 * empties that string, so a test sees just what its own steps cause.
 */
#include "app/game_app.h"
#include "objects/damage_system.h"
#include "objects/live_object.h"
#include "platform/files.h"

#include <gtest/gtest.h>

namespace {

std::string told;

struct Noted : DamageSystem::Effect {
    void Read(const N5String&, const N5String&, const N5String& newKey) override {
        key = std::string(newKey);
    }
    void SwitchOn(const N5mVector&) override { told += "+" + GetName() + " "; }
    void SwitchOff() override { told += "-" + GetName() + " "; }
    void Update(float) override { told += GetName() + " "; }
    // Takes what follows the first "Effect" in the key, so a key ending in Effectsmoke1 gives
    // smoke1.
    std::string GetName() const { return key.substr(key.find("Effect") + 6); }
    std::string key;
};
struct NotedSystem : Noted {
    bool IsSystemEffect() const override { return true; }
};

// A name in a file needs only to begin with one of these: smoke2 and smokey are both smoke, but
// smok is nothing.
constexpr DamageSystem::EffectKind Kinds[] = {{"smoke", DamageSystem::Create<Noted>},
                                              {"fire", DamageSystem::Create<Noted>},
                                              {"engine", DamageSystem::Create<NotedSystem>}};

class DamageNodes : public testing::Test {
protected:
    void Read(const char* file, const char* text) {
        ASSERT_TRUE(File(file, "wb").Write(text));
        system.ReadNodes(file, "Damage", Kinds);
        told.clear();
    }
    GameApp game;
    LiveObject owner{game, nullptr, 1};
    DamageSystem system{owner};
};

} // namespace

TEST_F(DamageNodes, SwitchTheirLevelsOnAndOff) {
    Read("levels.ini", "[Damage]\nNode0PositionX=0\nNode0PositionY=0\nNode0PositionZ=0\nNode0Effect=fireall\n"
                       "Node0Damage0=0.3\nNode0Damage0Effect=smoke1, engine\tSmoke\n"
                       "Node0Damage1=0.6\nNode0Damage1Effect=smoke2 smokey\n");
    DamageSystem::Node& node = system.GetNode(0);
    // Each step starts from the state the last one left. A level comes on at exactly its
    // threshold, 0.3 or 0.6. The node's own effect and the system effect wait for a full 1 and go
    // off again at 0.999, although engine is listed at 0.3. The last number counts levels, not
    // effects.
    const struct {
        float condition;
        const char* expected;
        unsigned active;
    } steps[] = {
        {0.2f, "", 0},
        {0.3f, "+smoke1 ", 1},
        {0.7f, "+smoke2 +smokey ", 2},
        {1, "+fireall +engine ", 2},
        {0.999f, "-fireall -engine ", 2},
        {0.1f, "-smoke1 -smoke2 -smokey ", 0},
        {5, "+fireall +engine +smoke1 +smoke2 +smokey ", 2},
    };
    for (const auto& [condition, expected, active] : steps) {
        told.clear();
        node.SetCondition(condition);
        EXPECT_EQ(told, expected) << condition;
        EXPECT_EQ(node.GetActiveLevels(), active) << condition;
    }
    told.clear();
    system.Update(0.1f);
    EXPECT_EQ(told, "smoke1 smoke2 smokey fireall engine ");
}

TEST_F(DamageNodes, NameAnEffectThatDoesNotExist) {
    testing::internal::CaptureStderr();
    Read("smok.ini", "[Damage]\nNode0PositionX=0\nNode0PositionY=0\nNode0PositionZ=0\n"
                     "Node0Damage0=0.3\nNode0Damage0Effect=smoke smok\n");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "smok.ini: [Damage] Node0Damage0Effect=smoke smok names no effect with 'smok'\n");
}

TEST_F(DamageNodes, AreFoundByTheirDistanceAndSize) {
    Read("gap.ini", "[Damage]\nNode0PositionX=1\nNode0PositionY=1\nNode1PositionX=0\nNode1PositionY=0\n"
                    "Node1PositionZ=0\n");
    // Reading ends at the first node without a complete position, so the complete Node1 is not
    // taken either. A search among no nodes still returns 0, which is then no valid index.
    EXPECT_EQ(system.GetNodeCount(), 0) << "the first one has no place";
    EXPECT_EQ(system.FindNearestNode({}), 0);

    Read("two.ini", "[Damage]\nNode0PositionX=-5\nNode0PositionY=0\nNode0PositionZ=0\nNode0Radius=1\n"
                    "Node1PositionX=5\nNode1PositionY=0\nNode1PositionZ=0\nNode1Radius=4\n"
                    "Node2PositionX=0\nNode2PositionY=0\nNode2PositionZ=0\n");
    EXPECT_EQ(system.FindNearestNode({0, 0, 0}), 1) << "the large one draws hits";
    // The edge of node 0 is 3 - 1 = 2 away, that of node 1 is 7 - 4 = 3.
    EXPECT_EQ(system.FindNearestNode({-2, 0, 0}), 0);
    const auto isNotLast = [&](const DamageSystem::Node& node) { return &node != &system.GetNode(2); };
    EXPECT_EQ(system.FindNearestNodeIf({1, 0, 0}, isNotLast), 1);
    // If the filter refuses every node, the last one is the answer.
    EXPECT_EQ(system.FindNearestNodeIf({1, 0, 0}, [](const auto&) { return false; }), 2);
}
