/*
 * Plays the mission that a new game opens with through a virtual SDL joystick, once as a gamepad
 * and once as a flight stick. A Plan says how the device is built and what its buttons do. Bind
 * saves those bindings before the game starts, and a Plugged is the device for as long as it
 * lives. WinsBy plays in two spells, and the device is pulled out after the first with its
 * controls held.
 */
#include "engine/core/random.h"
#include "mainmenu/keys_list.h"
#include "tests/games/beginner.h"
#include "tests/support/settings.h"

#include <map>
#include <SDL2/SDL.h>

namespace {

// A device that the system knows, as it is plugged in and pulled out.
class Plugged : public Device {
public:
    // What the player binds on the keys page: an axis pushes the engines, buttons do the rest.
    struct Plan {
        SDL_JoystickType type;
        int axes, buttons;
        int throttle; // the system's number of the axis
        // Both ends are given because a lever may run either way: the pad's goes up from -32768,
        // the stick's goes down from 32767.
        std::int16_t rest, full;
        std::map<int, int> actions; // by the numbers of the buttons
    };

    explicit Plugged(const Plan& plan)
        : plan(plan)
        , index(SDL_JoystickAttachVirtual(plan.type, plan.axes, plan.buttons, 0))
        , joystick(SDL_JoystickOpen(index)) {
        // A virtual axis stands at 0 until it is set, which would be a half-open throttle under
        // both plans.
        SDL_JoystickSetVirtualAxis(joystick, plan.throttle, plan.rest);
    }
    ~Plugged() override {
        SDL_JoystickDetachVirtual(index);
        SDL_JoystickClose(joystick);
    }

    // The throttle is bound as he does it on the keys page: by moving it.
    static void Bind(Player& player, const Plan& plan) {
        // The events of the buttons are numbered from here on: button 0 is bound as 49 and button
        // 8 as 57.
        constexpr int firstButton = 49;
        constexpr std::intptr_t joystickCell = std::intptr_t(1) << 31;
        ActionBindings& bindings = *Game().actionBindings;
        {
            // This device lives in the inner block alone. It is gone before the game starts, so
            // the bindings have to hold for the next one that is plugged in.
            Plugged device(plan);
            Game().menu->Open(Menu::Page::Keys);
            player.Wait(3);
            FindControl<KeysListBox>(Game().menu->GetSystem(), [](const KeysListBox&) {
                return true;
            })->OnCommand(Action::Engine_Fwd | joystickCell);
            // The page is waiting for an input now. The axis goes to its full end and back to
            // rest, with a pause before each so that the game can see both.
            for (const bool down : {true, false}) {
                player.Wait(3);
                device.Hold(Action::Engine_Fwd, down);
            }
            player.WaitUntil([] { return !Game().menu->IsWaitingForKey(); });
        }
        for (const auto& [button, action] : plan.actions)
            EXPECT_TRUE(bindings.BindJoystickEvent(firstButton + button, action, 0, 0)) << action;
        bindings.Save();
        WriteProfileString(Game().profile.GetSettingsPath(), "Input", "PrimaryInput", "1");
        Game().LoadProfileSettings();
    }

    void Hold(int action, bool down) override {
        if (action == Action::Engine_Fwd)
            SDL_JoystickSetVirtualAxis(joystick, plan.throttle, down ? plan.full : plan.rest);
        for (const auto& [button, other] : plan.actions)
            if (other == action)
                SDL_JoystickSetVirtualButton(joystick, button, down);
    }
    void Steer(float right, float down) override {
        constexpr float farthest = 30; // per cent of the screen: from there on as far as it goes
        // A way of 15 gives 0.5 and the axis value 16383; 50 is cut to 1 and gives 32767. The cut
        // has to come before the cast, as a larger value wouldn't fit into 16 bits.
        const auto push = [&](int axis, float way) {
            SDL_JoystickSetVirtualAxis(
                joystick, axis, static_cast<std::int16_t>(std::clamp(way / farthest, -1.0f, 1.0f) * 32767));
        };
        push(0, right);
        push(1, -down); // towards him is up
    }

private:
    // Only referred to, so the plan must outlive the device. Members are initialised in this
    // order, and index comes before joystick because the opening needs it.
    const Plan& plan;
    const int index;
    SDL_Joystick* const joystick;
};

const Plugged::Plan Pad{SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                        SDL_CONTROLLER_AXIS_MAX,
                        SDL_CONTROLLER_BUTTON_MAX,
                        SDL_CONTROLLER_AXIS_TRIGGERRIGHT,
                        -32768,
                        32767,
                        {{SDL_CONTROLLER_BUTTON_A, Action::PrimaryFire},
                         {SDL_CONTROLLER_BUTTON_B, Action::SecondaryFire},
                         {SDL_CONTROLLER_BUTTON_X, Action::Phone},
                         {SDL_CONTROLLER_BUTTON_Y, Action::SelectEnemy},
                         {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, Action::Engine_Rev},
                         {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, Action::Up},
                         {SDL_CONTROLLER_BUTTON_BACK, Action::AutoMouseMode},
                         {SDL_CONTROLLER_BUTTON_START, Action::ExtinguishFire},
                         {SDL_CONTROLLER_BUTTON_LEFTSTICK, Action::AutopilotFree}}};

const Plugged::Plan Stick{SDL_JOYSTICK_TYPE_FLIGHT_STICK,
                          4,
                          12,
                          3,
                          32767,
                          -32768,
                          {{0, Action::PrimaryFire},
                           {1, Action::SecondaryFire},
                           {2, Action::Phone},
                           {3, Action::SelectEnemy},
                           {4, Action::Engine_Rev},
                           {5, Action::Up},
                           {6, Action::AutoMouseMode},
                           {7, Action::ExtinguishFire},
                           {8, Action::AutopilotFree}}};

// He plugs it in when the game has begun, and again after it has lost its cable in the fight.
bool WinsBy(const Plugged::Plan& plan, unsigned seed) {
    SeedRandom(seed);
    bool isWon = false;
    PlayTarn([&](Player& player) {
        Pilot pilot(player);
        Plugged::Bind(player, plan);
        pilot.StartNewGame();
        Beginner beginner(player, 0.05f, seed);
        player.WaitUntil([&] { return !beginner.GetTitle().empty() && pilot.Ship().IsLoaded(); });
        const std::string title = beginner.GetTitle();
        const auto play = [&](double seconds) { // and is holding it as it is pulled out
            Plugged device(plan);
            player.Wait(3);
            EXPECT_EQ(MyShip().GetSteeringInput(), N5mVector());
            beginner.Take(&device);
            beginner.Play(seconds);
            // 50 is past the farthest 30, so the stick is at its stop and the trigger is down when
            // the device goes. The checks after play(33) rely on both.
            device.Steer(50, 50);
            device.Hold(Action::PrimaryFire, true);
            player.Wait(3);
        };
        play(33);
        // The game hasn't run since the device went, so the ship still has its last input. After
        // the wait below it must have let go.
        EXPECT_TRUE(MyShip().triggers.IsHeld());
        EXPECT_NE(MyShip().GetSteeringInput(), N5mVector());
        player.Wait(3);
        EXPECT_FALSE(MyShip().triggers.IsHeld());
        EXPECT_EQ(MyShip().GetSteeringInput(), N5mVector());
        EXPECT_FALSE(MyShip().GetEngine(FwdPlanetary).followsCommanded) << "a lever that isn't there";
        EXPECT_EQ(beginner.GetTitle(), title) << "he was to lose it in the fight";
        play(600);
        isWon = !beginner.HasLost() && beginner.GetTitle() != title;
    });
    return isWon;
}

// Any beginner may lose a fight.
void WinBy(const Plugged::Plan& plan) {
    const auto seed = GetTestSetting("TARN_SEED", 1u);
    // The || stops at the first win: seed 1 is followed by 2 and 3 only after defeats. A failed
    // EXPECT within a lost attempt still fails the test.
    EXPECT_TRUE(WinsBy(plan, seed) || WinsBy(plan, seed + 1) || WinsBy(plan, seed + 2));
}

} // namespace

TEST(Pads, WinTheFirstMission) { WinBy(Pad); }
TEST(Sticks, WinTheFirstMission) { WinBy(Stick); }
