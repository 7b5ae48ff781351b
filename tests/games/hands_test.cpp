/*
 * Presses, pushes and lets go keys, buttons and axes at random while the game passes through
 * places that want the input for themselves, then compares the ship with what is still held. Held
 * ties an action to the question whether it is on, and Seats holds the ways into such a place and
 * back. PlayTarn hands the test a player, who first sets up a ship and bindings and then plays the
 * rounds. The map of held inputs and the two axis positions outlive a round, so a press in one may
 * be let go several rounds later.
 */
#include "ai/ai_ship.h"
#include "app/loading_screen.h"
#include "app/main_window.h"
#include "engine/gui/console.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "mission/live_objects.h"
#include "objects/scenario.h"
#include "platform/window.h"
#include "tests/games/pilot.h"
#include "tests/support/settings.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <functional>
#include <map>
#include <random>

namespace {

template <EngineChannel Channel>
bool IsAsked() {
    return MyShip().GetEngine(Channel).request;
}

// What is on as long as it is held.
const struct {
    Action::Id action;
    bool (*isOn)();
} Held[] = {
    {Action::PitchUp, IsAsked<PitchUp>},
    {Action::RollRight, IsAsked<RollRight>},
    {Action::Up, IsAsked<EngineUp>},
    {Action::Left, IsAsked<EngineLeft>},
    {Action::Engine_Fwd, IsAsked<FwdPlanetary>},
    {Action::Engine_Rev, IsAsked<RevPlanetary>},
    {Action::Booster, [] { return MyShip().IsAfterburnerOn(); }},
    {Action::PrimaryFire, [] { return MyShip().triggers.IsHeld(); }},
    {Action::FireAllKinetics, [] { return MyShip().triggers.allKinetics; }},
    {Action::HUDHelp, [] { return Game().showsHudHelp; }},
    {Action::CameraObserve_Center, [] { return MyShip().views.observeCentre; }},
};

constexpr const char* OtherWindow = "another window"; // where nobody hears what becomes of keys and buttons

// Where his hands are wanted for something else, and the way back.
const struct Seat {
    const char* name;
    std::function<void(Player&)> enter, leave;
} Seats[] = {
    {"pause", [](Player&) { Game().SetPause(true); }, [](Player&) { Game().SetPause(false); }},
    {"console", [](Player&) { Game().Act(Action::OpenConsole); },
     [](Player&) { Game().console->Deactivate(); }},
    {"menu", [](Player& player) { player.Press(Player::Escape); },
     [](Player& player) { player.Press(Player::Escape); }},
    {"map", [](Player&) { Game().hudMenu->Send(HudCommand::OpenMap); },
     [](Player&) { Game().hudMenu->Send(HudCommand::CloseMap); }},
    {"phone", [](Player&) { Game().hudMenu->Send(HudCommand::OpenPhone); },
     [](Player&) { Game().hudMenu->Send(HudCommand::ClosePhone); }},
    {"film", [](Player&) { Game().vm->RunString("scenario.startFilm();"); },
     [](Player&) { Game().vm->RunString("scenario.stopFilm();"); }},
    {"autopilot", [](Player&) { Game().vm->RunString("scenario.playerShip.ai.setTask('TempShip');"); },
     [](Player&) { MyShip().GetAI().CancelAllTasks(); }},
    {"turret", [](Player&) { MyShip().views.NextTower(); }, [](Player&) { MyShip().views.Next(); }},
    {"another ship", [](Player&) { Game().RecreatePlayerShip(); }, [](Player&) {}},
    {OtherWindow,
     [](Player&) {
         MainWindowProc({Game().window, WM_ACTIVATE, 0});
     },
     [](Player&) {
         MainWindowProc({Game().window, WM_ACTIVATE, 1});
     }},
};

} // namespace

// Whatever he presses, pushes and lets go, on whatever device, wherever he is meanwhile: back in flight the
// ship does what he holds, and nothing else. TARN_ROUNDS=2000 goes on for long.
TEST(Hands, HoldTheSameInEverySeat) {
    const TestController controller;
    std::mt19937 random(GetTestSetting("TARN_SEED", 1u));
    // Gives a number from 0 to count - 1, so count must not be 0. The seed decides the sequence,
    // which lets a run be repeated by setting TARN_SEED.
    const auto below = [&](std::size_t count) { return random() % count; };
    EXPECT_EQ(
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            Game().vm->RunString("scenario.findObject('Intruder').delete();");
            // The type and the gun go into the record, and the ship is created from it afterwards;
            // the wait keeps the rounds from starting on a ship that isn't in the scene yet.
            dmShip& record = *MyShip().GetShipRecord();
            ChangeShipType(record, "Ship Pelican");
            ShipWeapon& gun = record.Weapons.Add();
            gun.PortNumber = 4;
            gun.WeaponName = "Talon";
            Game().RecreatePlayerShip();
            player.WaitUntil([] { return MyShip().IsInScene() && !Game().loadingScreen->IsRunning(); }, 60);
            // With the mouse as primary input joystickYaw stays 0, and the comparison with the
            // stick would fail.
            Game().profile.primaryInput = 1;
            ActionBindings& bindings = *Game().actionBindings;
            // An event number is one more than the place of its input: button event 49 is injected
            // at 48, and axis event 3 is axis 2, at offset 4 * 2 = 8.
            constexpr int firstButton = 49, across = 3;
            for (int i = 0; i < int(std::size(Held)); ++i)
                EXPECT_TRUE(bindings.BindJoystickEvent(firstButton + i, Held[i].action, 0, 0));
            EXPECT_TRUE(bindings.BindJoystickEvent(across, Action::Right, 0, 0));
            // The third argument picks the half of the axis: 0 is the side above the middle, 1 the
            // one below.
            EXPECT_TRUE(bindings.BindJoystickEvent(across, Action::Down, 1, 0));

            std::map<std::pair<InputKind, std::uint32_t>, int> down; // and what it is for
            float stick = 0, side = 0;
            const std::pair trigger(InputKind::Mouse, 12u);
            const auto moveHands = [&](bool flies) {
                const int i = int(below(std::size(Held)));
                const int key = bindings.FindKeyForAction(Held[i].action);
                std::pair input(InputKind::Controller, std::uint32_t(48 + i));
                // A coin decides for the key, if there is one. Otherwise a button serves, so an
                // action can be held by two inputs at once and stays on until both are let go.
                if (below(2) && key >= 0)
                    input = {InputKind::Keyboard, std::uint32_t(key)};
                else if (Held[i].action == Action::PrimaryFire && (flies || down.contains(trigger)))
                    input = trigger; // windows keep clicks for themselves
                // Erasing tells whether the input was held: 0 erased means that it is pressed now,
                // 1 that it is let go. Press and release thus take turns for an input.
                const bool isDown = down.erase(input) == 0;
                if (isDown)
                    down[input] = Held[i].action;
                InjectInput(input.first, input.second, isDown ? InputPressed : 0);
                const auto push = [&](std::uint32_t axis, float& way) {
                    // One of -1, 0 and 1, sent as 0, 32767 or 65535. The second is a hair below
                    // the middle, which the tolerance of the yaw check absorbs.
                    way = float(below(3)) - 1;
                    InjectInput(InputKind::Controller, 4 * axis, std::uint32_t((way + 1) * 32767.5f));
                };
                push(0, stick);
                push(across - 1, side);
                InjectInput(InputKind::Mouse, 4 * std::uint32_t(below(2)), std::uint32_t(below(200)) - 100);
            };
            const int rounds = GetTestSetting("TARN_ROUNDS", 150);
            for (int round = 0; round < rounds && !testing::Test::HasFailure(); ++round) {
                Game().clock.fixedStepMode = true;
                Game().clock.fixedStep = 0.001f;
                Game().framesToSkip = 10000;
                const Seat& seat = Seats[below(std::size(Seats))];
                SCOPED_TRACE(std::string(seat.name) + " in round " + std::to_string(round));
                const auto move = [&](bool flies) {
                    for (auto i = below(4); i > 0; --i) {
                        moveHands(flies);
                        player.Wait(int(below(3)));
                    }
                };
                move(true);
                player.Wait(); // a window that opens now would get the click
                seat.enter(player);
                player.Wait(int(below(3)));
                move(false);
                seat.leave(player);
                // Compares addresses, which works because the table holds this very constant. What
                // was held counts as let go once the window loses the focus, but the axes keep
                // their places, so stick and side are not reset.
                if (seat.name == OtherWindow)
                    down.clear();
                player.Wait(3);
                for (const auto& [action, isOn] : Held)
                    EXPECT_EQ(isOn(), std::ranges::any_of(
                                          down, [&](const auto& input) { return input.second == action; }))
                        << "action " << action;
                EXPECT_NEAR(MyShip().joystickYaw, stick, 0.01f);
                EXPECT_EQ(IsAsked<EngineRight>(), side > 0);
                EXPECT_EQ(IsAsked<EngineDown>(), side < 0);
            }
        }),
        0);
}
