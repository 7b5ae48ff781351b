/*
 * Tests how objects are found and told of events: references by name, missiles that follow a
 * target, target points picked by direction and object types created by name. The tests own their
 * objects directly instead of adding them as tasks, so each ends with its scope. Target and
 * missiles write into one log, which shows the order of their calls.
 */
#include "objects/artificial_object.h"
#include "objects/guided_missile.h"
#include "objects/multitarget_object.h"
#include "objects/object_reference.h"
#include "tests/objects/game.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/world.h"

namespace {

struct Target : LiveObject {
    explicit Target(GameScene& game)
        : LiveObject(game, nullptr, 1) {}
    void OnGuidedMissileAdded() override { log += "+"; }
    void OnGuidedMissileRemoved() override { log += "-"; }
    void OnStealthOn() override { log += "hidden "; }
    void OnStealthOff() override { log += "seen "; }
    std::string log;
};

// Writes into the log of its target and so must not outlive it.
struct Launcher : GuidedMissile {
    explicit Launcher(std::string& log)
        : log(log) {}
    // The missile leaves from inside the callback, so the target has to cope with its list
    // shrinking while it goes through it.
    void OnTargetEvaded(LiveObject& target) override {
        log += "evaded ";
        target.RemoveGuidedMissile(*this);
    }
    void OnTargetDecoyed(LiveObject&, LiveObject*, float) override { log += "decoyed "; }
    std::string& log;
};

} // namespace

TEST(ObjectReferences, FindTheirObjectsOnceTheyLive) {
    GameApp game;
    // The world uses the script machine of the game, so the game is declared first and outlives
    // it.
    dmWorld world(*game.vm);
    dmLocationSystem& system = world.systems.Add(std::make_unique<dmLocationSystem>(&world));
    auto record = std::make_unique<dmLocationObject>();
    record->Name = "known";
    dmLocationObject* known =
        system.AddLocation(std::make_unique<dmAsteroid>())->AddObject(std::move(record));

    EXPECT_EQ(ObjectRefEx("unknown", world).GetState(), ObjectRefEx::NoRecord);
    ObjectRefEx reference("known", world);
    EXPECT_EQ(reference.GetState(), ObjectRefEx::NotYetAlive);
    {
        Target target(game);
        target.InitFromDescription(known);
        reference.Resolve();
        EXPECT_EQ(reference.GetState(), ObjectRefEx::Alive);
        EXPECT_EQ(reference.GetObject(), &target);
    }
    // The record is still there, but a reference that has once found its object now reports Gone
    // and not NotYetAlive.
    reference.Resolve();
    EXPECT_EQ(reference.GetState(), ObjectRefEx::Gone);
}

TEST(GuidedMissiles, AreToldByTheirTarget) {
    GameApp game;
    Target target(game);
    Launcher first(target.log), second(target.log);
    target.AddGuidedMissile(first, 4);
    target.AddGuidedMissile(second, 6);
    // This missile is in the list already. The log gets no third plus and the rate stays at 6
    // instead of becoming 8.
    target.AddGuidedMissile(first, 8);
    EXPECT_EQ(target.GetMissileTurnRate(), 6);
    target.NotifyGuidedMissiles(nullptr, 0.5f);
    target.SetEvading(true); // both leave, each as it is told
    EXPECT_TRUE(!target.HasGuidedMissiles() && target.IsUntargetable());
    target.SetEvading(false);
    // The missile has left before, yet the target is told once more, which is why the log has
    // three minuses for two pluses.
    target.RemoveGuidedMissile(first);
    // Only a change is reported, so four calls give one "hidden" and one "seen".
    for (const bool on : {true, true, false, false})
        target.SetStealth(on);
    EXPECT_EQ(target.log, "++decoyed decoyed evaded -evaded --hidden seen ");
}

TEST(TargetPoints, AreChosenByDirection) {
    struct Station : MultitargetObject {
        int GetTargetCount() const override { return 4; }
        int GetTargetGroup(int index) const override { return index / 2; }
        int GetTargetGroupByName(std::string_view) const override { return None; }
        // The points lie at 0, 10, 20 and 30 along X, the first two in group 0 and the others in
        // group 1.
        TargetPoint GetTargetPoint(int index) const override { return {{index * 10.0, 0, 0}}; }
    } station;
    // As a group, -1 takes in all points; as a result it means none. The furthest point along the
    // direction wins: from 0 towards +X that is 3, or 1 within group 0. Points slightly behind the
    // start still count: from 39 point 3 is 9 behind and is found, from 40 it is 10 behind and is
    // not.
    const struct {
        double from;
        float direction;
        int group, found;
    } cases[] = {{0, 1, -1, 3}, {0, 1, 0, 1}, {0, -1, -1, 0}, {0, -1, 1, -1}, {40, 1, 1, -1}, {39, 1, 1, 3}};
    for (const auto& [from, direction, group, found] : cases)
        EXPECT_EQ(station.FindTargetInDirection({from, 0, 0}, {direction, 0, 0}, group), found)
            << from << ", " << direction << ", " << group;
}

TEST(ObjectTypes, AreFoundByNameUntilThereIsNoRoom) {
    static const ArtificialObject::Builder builder{"SpaceTree", [](GameScene& game) {
                                                       auto* tree = new ArtificialObject(game);
                                                       tree->SetName("oak");
                                                       return tree;
                                                   }};
    GameApp game;
    EXPECT_EQ(CreateArtificialObject("nothing", game), nullptr);
    // Static, so that a repeated run in the same process keeps the first answer. By then the loop
    // below has used up the room.
    static const bool isNew = RegisterArtificialObject(builder);
    EXPECT_TRUE(isNew);
    // Upper and lower case make no difference to the name, and the caller owns what is created.
    const std::unique_ptr<ArtificialObject> tree(CreateArtificialObject("spacetree", game));
    EXPECT_EQ(tree->GetName(), "oak");
    int more = 0;
    // The same builder can be registered again and again until there is no room. The limit of 200
    // ends the loop if nothing is ever refused.
    while (more < 200 && RegisterArtificialObject(builder))
        ++more;
    EXPECT_LT(more, 100);
    // A type that this test did not register can still be created when there is no more room.
    const std::unique_ptr<ArtificialObject> plain(CreateArtificialObject("OBJECT", game));
    EXPECT_TRUE(plain);
}
