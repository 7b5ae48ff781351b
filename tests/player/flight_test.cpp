#include "tests/support/player.h"

#include "app/input/action_bindings.h"
#include "mainmenu/menu.h"
#include "player/ship_tarn.h"
#include "tests/mainmenu/find_control.h"
#include "world/selection.h"

#include <string>

namespace {

// Presses and holds what an action is bound to.
class Hands {
public:
    explicit Hands(Player& player)
        : player(player) {}

    void Press(int action) { player.Press(GetKey(action)); }
    void Hold(int action, int frames) {
        InjectInput(InputKind::Keyboard, GetKey(action), InputPressed);
        player.Wait(frames);
        InjectInput(InputKind::Keyboard, GetKey(action), 0);
        player.Wait();
    }
    void MoveMouse(int right, int down) {
        InjectInput(InputKind::Mouse, 0, static_cast<std::uint32_t>(right));
        InjectInput(InputKind::Mouse, 4, static_cast<std::uint32_t>(down));
        player.Wait();
    }
    void HoldButton(int frames) {
        InjectInput(InputKind::Mouse, 12, InputPressed);
        player.Wait(frames);
        InjectInput(InputKind::Mouse, 12, 0);
        player.Wait();
    }

private:
    static std::uint32_t GetKey(int action) {
        const int key = GameApp::Get()->actionBindings->FindKeyForAction(action);
        EXPECT_GE(key, 0) << "no key for action " << action;
        return static_cast<std::uint32_t>(key);
    }

    Player& player;
};

void Begin(Player& player) {
    GameApp& game = *GameApp::Get();
    player.WaitUntil([&] { return game.menu != nullptr; });
    game.menu->Open(Menu::Page::Main);
    player.Wait(2);
    player.Click(*FindButton(game.menu->GetSystem(), "New game"));
    player.WaitUntil([&] { return game.inGame && game.playerShip && game.playerShip->IsInScene(); }, 60);
    player.Wait(20);
}

} // namespace

// With mouse and keys only.
TEST(FirstFlight, IsFlownByHand) {
    LayOutGame();
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", "ScreenWidth", "800");
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", "ScreenHeight", "600");
    const auto fly = [](Player& player) {
        Hands hands(player);
        Begin(player);
        ShipTarn& ship = *GameApp::Get()->playerShip;

        hands.MoveMouse(100, 0);
        EXPECT_GT(ship.GetSteeringInput().x, 0) << "it turns in the same frame";
        player.Photograph("turning.png");
        hands.MoveMouse(-100, 0);
        hands.Hold(Action::Engine_Fwd, 30);
        EXPECT_GT(ship.GetSpeed(), 5);

        hands.Press(Action::SelectEnemy);
        EXPECT_TRUE(GetSelectedWorldObject());
        InjectInput(InputKind::Keyboard,
                    std::uint32_t(GameApp::Get()->actionBindings->FindKeyForAction(Action::HUDHelp)),
                    InputPressed);
        player.Wait(3);
        player.Photograph("help.png");
        InjectInput(InputKind::Keyboard,
                    std::uint32_t(GameApp::Get()->actionBindings->FindKeyForAction(Action::HUDHelp)), 0);

        const float energy = ship.GetWeaponEnergyRatio();
        hands.HoldButton(15);
        EXPECT_LT(ship.GetWeaponEnergyRatio(), energy) << "the guns fire";

        for (const char* view : {"horizon", "orbit", "cockpit", "chase"}) {
            hands.Press(Action::NextViewMode);
            player.Wait(10);
            player.Photograph(std::string(view) + ".png");
        }
        EXPECT_EQ(ship.behaviour, Views::Chase);
    };
    EXPECT_EQ(PlayTarn(fly, {.again = true}), 0);
}
