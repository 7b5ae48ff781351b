/*
 * Flies one game through the autopilot's orders: to an object, after a wing, down to a beacon,
 * into a port and through a gate. Each order selects a target and presses the bound key, and the
 * ship's list of tasks shows what came of it; an empty list means that the player flies again. The
 * steps build on each other: the damage is repaired, the wing deleted and the ship put back before
 * the next part starts. The flight through the gate comes last, as it leaves the star system.
 */
#include "ai/ai_ship.h"
#include "engine/script/vm.h"
#include "objects/location.h"
#include "objects/scenario.h"
#include "people/phone.h"
#include "player/ship_lamps.h"
#include "ships/ship_systems.h"
#include "tests/games/pilot.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/world.h"

#include <algorithm>
#include <string>

// It goes where the player points, gives the ship back, and finds its way through a gate.
TEST(Autopilot, ObeysItsKeys) {
    EXPECT_EQ(
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            GameApp& game = pilot.Game();
            player.WaitUntil([&] { return pilot.Ship().IsLoaded(); });
            game.clock.fixedStepMode = true; // as if the machine were fast
            // Ten frames are two seconds of the game, so long flights take few frames.
            game.clock.fixedStep = 0.2f;
            // Exactly one task must be left, so a new order has to replace the old one and not
            // queue behind it.
            const auto order = [&](const char* target, int action) {
                game.phone->HangUp(); // its answers have the same keys
                SelectWorldObject(game.world->FindObject(target));
                player.Press(game.actionBindings->FindKeyForAction(action));
                EXPECT_EQ(pilot.Ship().GetAI().GetTaskCount(), 1) << target;
            };
            order("Harbour", Action::AutopilotFlyToObject);
            // The task must end by itself; only then is the distance a measure of where the
            // autopilot stops.
            player.WaitUntil([&] { return pilot.Ship().GetAI().GetTaskCount() == 0; }, 120);
            EXPECT_LT(
                (pilot.Ship().GetPosition() - game.world->FindObject("Harbour")->CentrePosition()).Length(),
                2500);

            order("Guard", Action::AutopilotFlyToObject);
            // A lit lamp has to end with the key in brackets, as the binding names it now.
            const std::string back =
                "(" + game.actionBindings->GetShortInputName(Action::AutopilotFree) + ")";
            EXPECT_TRUE(std::ranges::any_of(FindLitLamps(pilot.Ship()), [&](const ShipLamp& lamp) {
                return lamp.text.ends_with(back);
            })) << "nobody says how the player gets the ship back";
            player.Press(game.actionBindings->FindKeyForAction(Action::AutopilotFree));
            EXPECT_EQ(pilot.Ship().GetAI().GetTaskCount(), 0);

            // The wing is kept in w because a later script deletes it.
            game.vm->RunString("w = scenario.wing({scenario.findObject('Guard')}); w.regroup('line');");
            player.Wait(2); // it finds its leader
            // Counts the whole history, so the test can tell a new complaint from one that was
            // there before the order.
            const auto countComplaints = [&] {
                return std::ranges::count_if(game.scenario->pager.GetHistory(), [](const auto& page) {
                    return std::string(page) == "The autopilot is damaged";
                });
            };
            // The damage comes before the order and is undone right after it, since the later
            // landings and flights need the autopilot.
            pilot.Ship().SetSystemDamaged(AutopilotSystem, true);
            player.Wait(2);
            const auto complaints = countComplaints();
            order("Guard", Action::AutopilotWing);
            EXPECT_EQ(countComplaints(), complaints) << "it can still follow";
            pilot.Ship().SetSystemDamaged(AutopilotSystem, false);
            player.Wait(10);
            // The leader's wing vanishes while the ship follows it: the task must end and the
            // player must be told.
            game.vm->RunString("w.delete();"); // as when a fight begins
            player.WaitUntil([&] { return pilot.Ship().GetAI().GetTaskCount() == 0; }, 60);
            const auto& lines = game.scenario->pager.GetLines();
            EXPECT_TRUE(std::ranges::any_of(lines, [](const Pager::Line& line) {
                return line.text == "The autopilot is off: you're flying";
            }));

            const TVector<double> start = pilot.Ship().GetPosition(),
                                  ground = game.world->FindObject("Landing Beacon")->CentrePosition();
            // Lengthens the vector from the origin by 300: a length of 6000 is multiplied by 1.05
            // and becomes 6300.
            pilot.Ship().SetPosition(ground * (1 + 300 / ground.Length())); // metres above it
            pilot.Ship().SetVelocity({});
            // Waits until the altitude has caught up with the new place, as the landing is to
            // start near the ground.
            player.WaitUntil([&] { return pilot.Ship().altitude < 400; });
            player.Press(game.actionBindings->FindKeyForAction(Action::AutopilotFree));
            const std::uint32_t down = game.actionBindings->FindKeyForAction(Action::Down);
            InjectInput(InputKind::Keyboard, down, InputPressed);
            // The key must have reached the engine before the order, or the check below wouldn't
            // show that the order leaves a held key alone.
            player.WaitUntil([&] { return pilot.Ship().GetEngine(EngineDown).request; });
            order("Landing Beacon", Action::AutoLanding);
            EXPECT_TRUE(pilot.Ship().GetAI().FindAutoLanding());
            EXPECT_TRUE(pilot.Ship().GetEngine(EngineDown).request) << "he still holds the key";
            // Released here, so that it doesn't push during the orders that follow.
            InjectInput(InputKind::Keyboard, down, 0);
            player.Press(game.actionBindings->FindKeyForAction(Action::AutopilotWing));
            EXPECT_TRUE(pilot.Ship().GetAI().FindAutoLanding()) << "the beacon leads no wing";
            // The same key has to choose the task by the kind of goal: landing for the harbour,
            // flying in for the gate.
            for (const auto& [goal, task] :
                 {std::pair("Harbour", "LandOnObject"), {"Winter Gate", "FlyIntoGate"}}) {
                game.vm->RunString("scenario.findObject('" + std::string(goal) + "').selectBold();");
                // With nothing selected, the bold mark alone can tell the autopilot where to go.
                SelectWorldObject(nullptr);
                player.Press(game.actionBindings->FindKeyForAction(Action::AutopilotFlyInto));
                EXPECT_STREQ(pilot.Ship().GetAI().GetTask(0)->GetTypeName(), task) << goal;
                // Takes the mark away, so that the next goal is the one marked object of this
                // loop.
                game.vm->RunString("scenario.findObject('" + std::string(goal) + "').unselect();");
            }
            pilot.Ship().SetPosition(start);

            order("Terna Gate", Action::AutopilotFlyInto);
            // Remembered before the jump; another record means another system.
            const dmLocation* const before = game.starSystem->GetDescription();
            player.WaitUntil(
                [&] {
                    // Ship and system can be absent during the jump, so both are tested before the
                    // record is read.
                    return game.playerShip && game.starSystem && game.starSystem->GetDescription() != before;
                },
                200);
        }),
        0);
}
