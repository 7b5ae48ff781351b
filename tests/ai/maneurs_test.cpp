/*
 * Tries each entry of Moves by itself and checks that it does its job in time. For each one the
 * test writes an AI table in which it is the one move there is, adds a target and a pilot with the
 * order to attack it, and lets the field run until isDone accepts the Scene. Scene refers to both
 * ships, so it must not be used once they are removed.
 */
#include "platform/files.h"
#include "tests/ai/fights.h"
#include "weaponry/weapons.h"

// Each move alone, flown by a pilot who knows no other one.

namespace {

struct Scene {
    Ship& pilot;
    LiveObject& target;
    TVector<double> start;

    double GetDistance() const { return (target.GetPosition() - pilot.GetPosition()).Length(); }
    N5mVector GetNose() const { return ToWorld(pilot.GetOrientation(), {0, 0, 1}); }
    TVector<double> GetWay() const { return pilot.GetPosition() - start; }
};

struct Move {
    const char* name;
    const char* options;
    double place;  // of the target, metres ahead of the pilot
    float speed;   // with which it flies the same way
    double within; // seconds
    bool (*isDone)(const Scene& scene);
};

// The pilot starts with its nose along +z, so a nose z below -0.5 means a turn of more than 120
// degrees. Fleeing has to gain 2500 m in less than 20 seconds. The long attack has to come near a
// target that flies at 120 and be below 130 there, so rushing past it isn't enough.
const Move Moves[] = {
    {"flee", "'FinishDistance' => 3000, 'MaximumTime' => 60", -500, 0, 20,
     [](const Scene& scene) { return scene.GetDistance() > 3000 && scene.GetNose().z > 0.99f; }},
    {"turn", "'MaximumTime' => 5", 1500, 0, 4, [](const Scene& scene) { return scene.GetNose().z < -0.5f; }},
    {"strife", "'MaximumTime' => 5", 1500, 0, 4,
     [](const Scene& scene) { return std::hypot(scene.GetWay().x, scene.GetWay().y) > 40; }},
    {"stop", "'MaximumTime' => 5", -300, 100, 4,
     [](const Scene& scene) { return scene.pilot.GetSpeed() < 10; }},
    {"short attack", "'FinishDistance' => 200, 'MaximumTime' => 60", 3000, 0, 25,
     [](const Scene& scene) { return scene.GetDistance() < 250; }},
    {"attack", "'StartDistance' => 400, 'MaximumTime' => 60", 3000, 120, 60,
     [](const Scene& scene) { return scene.GetDistance() < 500 && scene.pilot.GetSpeed() < 130; }},
    {"missile", "'MaximumTime' => 5", 1500, 0, 1,
     [](const Scene& scene) { return scene.pilot.IsUntargetable(); }},
    {"twist", "'MaximumTime' => 5", 1500, 0, 3,
     [](const Scene& scene) {
         return ToWorld(scene.pilot.GetOrientation(), {0, 1, 0}).y < 0;
     }},
};

} // namespace

class Maneurs : public Fights, public testing::WithParamInterface<int> {};

TEST_P(Maneurs, DoWhatTheyAreCalled) {
    field->game.clock.fixedStep = 1.0f / static_cast<float>(GetParam());
    for (const Move& move : Moves) {
        const std::string file = (before / (std::string(move.name) + ".n5c")).string();
        const std::string table =
            std::string("AttackTable_Default = { 'Stimulus' => { 'always' => { 0, '==', 0 } }, "
                        "'Transitions' => { 'always' => { '") +
            move.name + "' } }, 'pilot' => { '" + move.name + "' => { " + move.options + " } } };";
        ASSERT_TRUE(File(file.c_str(), "wb").Write(table));
        Ship& target = field->Add("Ship Kestrel", "Target", Enemy, field->At(0, 0, move.place));
        // A target behind the pilot, or one that flies ahead of it, keeps the heading with which
        // it was added.
        if (move.place > 0 && move.speed == 0)
            Battlefield::Turn(target); // he sees the pilot
        auto& type = static_cast<dmShipInfo&>(*target.GetShipRecord()->typeRecord);
        // This comes before the pilot is added with its order, which needs the table. Both ships
        // are of the same type, so it is reached through the target.
        type.AITable = file.c_str();
        Ship& pilot = field->Add("Ship Kestrel", "Pilot", Friend, field->At(0, 0, 0),
                                 "'DiscreteAttack', {'Target' => 'Target'}");
        pilot.GetWeapons().Clear(); // the target is to stay
        pilot.GetEngine(FwdPlanetary).current = 150;
        const Scene scene{pilot, target, pilot.GetPosition()};
        const double time = field->Fight(move.within, [&] {
            // The target asks for thrust while it is too slow. With a speed of 0 it doesn't ask at
            // all, as no speed is below 0.
            target.RequestEngine(FwdPlanetary, target.GetSpeed() < move.speed);
            return move.isDone(scene);
        });
        // Fight ends early when isDone says so; if all the time is used up, the move has failed.
        EXPECT_LT(time, move.within) << move.name;
        type.AITable = {};
        field->Remove(pilot);
        field->Remove(target);
    }
}

INSTANTIATE_TEST_SUITE_P(Frames, Maneurs, testing::Values(20, 60, 200));
