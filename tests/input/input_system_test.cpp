/*
 * Injects raw device readings and checks the events N5InputSystem makes of them, then sets
 * ActionBindings on top to check how inputs are captured and turned into actions. Readings wait in
 * a queue until ReadEvents, called directly or by way of PollCapture, passes them on. The Devices
 * fixture collects events as text, so one comparison covers their kind, order and number. The
 * sleeps matter: force effects and the choice of an axis depend on the time that passes between
 * reads.
 */
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "platform/clock.h"
#include "platform/window.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <optional>

namespace {

// The members are built in this order, so window and controller exist before the system. The
// controller is optional so that a test can pull it out with reset().
class Devices : public testing::Test {
protected:
    Window window{"", 320, 200, false};
    std::optional<TestController> controller{std::in_place};
    N5InputSystem system{window};

    // Uses up whatever is queued before the test begins. ReadEvents fails without a handler, hence
    // Listen before it, and events is cleared last because that read may have filled it.
    void SetUp() override {
        for (Message message; PeekMessage(message);)
            DispatchMessage(message);
        system.Acquire();
        Listen();
        system.ReadEvents();
        events.clear();
    }

    // Events as "type:index:value"; the time of mouse buttons is left out.
    std::string events;
    void Listen() {
        const auto note = [](std::uint32_t type, std::int32_t index, float value, void* events) {
            char text[80];
            // Types are written in hexadecimal. Those below 16 get a 0 for their index, which
            // would differ from run to run; key 57 keeps its own and gives 13:57:0.
            std::snprintf(text, sizeof text, "%x:%d:%g ", type, type < 16 ? 0 : index, value);
            static_cast<std::string*>(events)->append(text);
            return 0;
        };
        system.SetEventCallback({note, &events});
    }
    std::string Read() {
        events.clear();
        system.ReadEvents();
        return events;
    }
    static void Key(std::uint32_t code, bool down = true) {
        InjectInput(InputKind::Keyboard, code, down ? InputPressed : 0);
    }
};

constexpr std::uint32_t F4 = 62, RightAlt = 184;

} // namespace

TEST_F(Devices, ReportWhatThePlayerDoes) {
    system.SetMouseSensitivity(1.5f);
    // Mouse counts are scaled, 9 to 4.5, and a wheel turn of 240 is reported as two steps of 60. A
    // stick's 0 to 65535 becomes -1 to 1; that range has no whole number in its middle, so 32768
    // gives 1/65536 instead of 0. A hat passes its angle as the index, and -1 when centred. Offset
    // 79 still is a button, 80 must give no event.
    const struct {
        InputKind kind;
        std::uint32_t offset, data;
        const char* event;
    } cases[] = {
        {InputKind::Mouse, 0, 9, "10:0:4.5 "},
        {InputKind::Mouse, 8, std::uint32_t(-120), "12:0:-60 "},
        {InputKind::Mouse, 8, 240, "12:0:60 12:0:60 "},
        {InputKind::Mouse, 13, 128, "9:0:0 "},
        {InputKind::Mouse, 19, 0, "7:0:0 "},
        {InputKind::Keyboard, 57, 128, "13:57:0 "},
        {InputKind::Keyboard, 57, 0, "14:57:0 "},
        {InputKind::Controller, 0, 0, "10000:0:-1 "},
        {InputKind::Controller, 28, 65535, "80000:0:1 "},
        {InputKind::Controller, 4, 32768, "20000:0:1.52588e-05 "},
        {InputKind::Controller, 32, 13500, "90000:13500:0 "},
        {InputKind::Controller, 44, HatCentred, "c0000:-1:0 "},
        {InputKind::Controller, 48, 128, "1000008:0:0 "},
        {InputKind::Controller, 79, 0, "20000000:0:0 "},
        {InputKind::Controller, 80, 128, ""},
    };
    for (const auto& test : cases) {
        InjectInput(test.kind, test.offset, test.data);
        EXPECT_EQ(Read(), test.event) << test.offset;
    }
}

TEST_F(Devices, WaitForAHandler) {
    const InputEventHandler previous = system.SetEventCallback({});
    EXPECT_EQ(previous.context, &events);
    Key(57);
    // Without a handler the read fails but takes nothing from the queue, so key 57 is reported
    // once the previous handler is set again.
    EXPECT_TRUE(FAILED(system.ReadEvents()));
    system.SetEventCallback(previous);
    EXPECT_EQ(Read(), "13:57:0 ");
}

TEST_F(Devices, AltAndF4CloseTheWindowUnlessItWasLeftMeanwhile) {
    Key(RightAlt);
    EXPECT_EQ(Read(), "13:184:0 ");
    system.Unacquire(); // nobody hears of the release
    system.Acquire();
    // Alt was down when the system was unacquired. If Acquire still counted it as held, F4 alone
    // would close the window here.
    Key(F4);
    Read();
    EXPECT_TRUE(window);
    Key(F4, false);

    Key(RightAlt);
    Key(F4);
    Key(57);
    // Reading stops at the F4 that completes the pair, so key 57 is not in the text. The 14:62:0
    // in front is the release queued earlier.
    EXPECT_EQ(Read(), "14:62:0 13:184:0 13:62:0 ");
    for (Message message; PeekMessage(message);)
        DispatchMessage(message); // who has something to lose may ask first
    EXPECT_FALSE(window);
}

TEST_F(Devices, PushBack) {
    system.PlayForceFeedback(0, false, 1);
    EXPECT_TRUE(controller->forces.empty());
    system.PlayForceFeedback(0, true, 0.5f);
    ASSERT_EQ(controller->forces.size(), 1u);
    EXPECT_EQ(controller->forces[0].gain, 5000);

    // The effect lasts only as long as it is asked for. Three rounds add three forces to the one
    // above, which makes 4; the pause and read after the loop add none.
    for (int i = 0; i < 3; ++i) {
        system.PlayForceFeedback(1, true, 1);
        SleepMilliseconds(25);
        Read();
    }
    SleepMilliseconds(25); // nobody asks for it any more
    Read();
    ASSERT_EQ(controller->forces.size(), 4u);
    // Of two steps that follow each other one turns X back, the other Y.
    const auto& forces = controller->forces;
    EXPECT_TRUE(forces[2].x == -forces[1].x || forces[2].y == -forces[1].y);
    EXPECT_TRUE(forces[3].x == -forces[2].x || forces[3].y == -forces[2].y);
}

TEST(Controllers, AreHeardWheneverTheyArePluggedIn) {
    Window window("", 320, 200, false);
    N5InputSystem system(window);
    system.Acquire();
    float place = 0;
    system.SetEventCallback({[](std::uint32_t type, std::int32_t, float value, void* place) {
                                 if (type == AxisEvent)
                                     *static_cast<float*>(place) = value;
                                 return 0;
                             },
                             &place});
    for (const float way : {-1.0f, 1.0f}) {
        // Plugged in here and pulled out at the end of the turn. The system was built without a
        // controller, and the second turn shows that it finds a new one after a loss.
        const TestController controller;
        system.ReadEvents();
        EXPECT_TRUE(system.HasController());
        InjectInput(InputKind::Controller, 0, way > 0 ? 65535 : 0);
        system.ReadEvents();
        EXPECT_EQ(place, way);
        InjectInput(InputKind::Controller, 0, 32768); // as it is pulled out
    }
    system.ReadEvents();
    EXPECT_NEAR(place, 0, 0.001f);
    EXPECT_FALSE(system.HasController());
    EXPECT_FALSE(system.GetHeld().axes[0]) << "nothing holds it any more";
}

TEST_F(Devices, CatchTheInputThatThePlayerChooses) {
    ActionBindings bindings;
    bindings.SetInputSystem(&system);
    bindings.BeginAxisCapture();
    CaptureRecord record;
    EXPECT_FALSE(bindings.PollCapture(record));

    // A release must not be chosen, so key 34 wins by its press. The stick at 33000 is about 232
    // off the middle, too little to count.
    Key(33, false);
    Key(34);
    Key(34, false);
    InjectInput(InputKind::Controller, 0, 33000); // a stick that trembles
    EXPECT_TRUE(bindings.PollCapture(record));
    EXPECT_EQ(record.scanCode, 34);
    InjectInput(InputKind::Mouse, 8, std::uint32_t(-120));
    InjectInput(InputKind::Mouse, 0, 1);
    EXPECT_TRUE(bindings.PollCapture(record));
    // Two fields in one check: 10 * 10 + 1 is mouse event 10 in the negative direction. The wheel
    // came first, and the small movement after it must not replace it. The -1 below shows that key
    // 34 was cleared from the record.
    EXPECT_EQ(record.mouseEvent * 10 + record.negative, 101);
    EXPECT_EQ(record.scanCode, -1);
    InjectInput(InputKind::Controller, 36, 9000);
    EXPECT_TRUE(bindings.PollCapture(record));
    EXPECT_EQ(record.joystickEvent, 23);
    Key(35);
    EXPECT_EQ(Read(), "13:35:0 ") << "the handler is back";

    // An axis is chosen by moving it and then leaving it alone.
    const auto moveAxis = [](std::uint32_t axis) {
        for (std::uint32_t reading : {32767u, 20000u, 0u})
            InjectInput(InputKind::Controller, axis * 4, reading);
    };
    moveAxis(1);
    // This poll reads the movement but cannot choose yet. After 750 ms of rest axis 1 is taken as
    // event 2, negative because it went from the middle to 0.
    EXPECT_FALSE(bindings.PollCapture(record));
    SleepMilliseconds(750);
    EXPECT_TRUE(bindings.PollCapture(record));
    EXPECT_EQ(record.joystickEvent, 2);
    EXPECT_EQ(record.negative, 1);
    EXPECT_EQ(record.joystickType, 0);

    moveAxis(5);
    bindings.PollCapture(record);
    SleepMilliseconds(750);
    // Axis 1 still stands at 0 from the earlier move when axis 5 gets there too. The refused
    // choice also resets the event in the record from 2 to -1.
    EXPECT_FALSE(bindings.PollCapture(record)) << "one of two";
    EXPECT_EQ(record.joystickEvent, -1);

    moveAxis(1);
    controller.reset();
    bindings.PollCapture(record);
    SleepMilliseconds(750);
    EXPECT_FALSE(bindings.PollCapture(record)) << "it was pulled out";
}

// Whether it has been heard of before or not.
TEST_F(Devices, ALeverIsChosenByPushingIt) {
    ActionBindings bindings;
    bindings.SetInputSystem(&system);
    // Type 1 is expected where a lever starts at 0, even if it returns there as axis 6 does, and
    // type 2 where it starts at 65535. Axis 3 starts in the middle, but touches 65535 before it
    // goes down to 0, and so is type 2 as well.
    const struct {
        int axis;
        std::vector<std::uint32_t> readings;
        int type;
    } cases[] = {{3, {32768, 65535, 20000, 0}, 2},
                 {4, {0, 20000, 45000, 65535}, 1},
                 {5, {65535, 45000, 20000, 0}, 2},
                 {6, {0, 20000, 0}, 1},
                 {7, {65535, 0}, 2}};
    for (const bool isKnown : {false, true}) {
        for (const auto& [axis, readings, type] : cases) {
            const std::uint32_t offset = axis * 4u;
            // The cases use different axes, so in the first round none has been read before its
            // capture. In the second the starting place is known beforehand.
            if (isKnown)
                InjectInput(InputKind::Controller, offset, readings.front());
            Read();
            bindings.BeginAxisCapture();
            for (const std::uint32_t reading : readings)
                InjectInput(InputKind::Controller, offset, reading);
            CaptureRecord record;
            EXPECT_FALSE(bindings.PollCapture(record));
            SleepMilliseconds(750);
            EXPECT_TRUE(bindings.PollCapture(record));
            EXPECT_EQ(record.joystickEvent, axis + 1);
            EXPECT_EQ(record.joystickType, type) << axis;
        }
    }
}

TEST_F(Devices, HoldAnActionUntilTheLastOfItsInputsIsLetGo) {
    ActionBindings bindings;
    bindings.SetInputSystem(&system);
    ASSERT_TRUE(bindings.BindMouseEvent(4, Action::Booster, 0));
    ASSERT_TRUE(bindings.BindJoystickEvent(60, Action::Booster, 0, 0));
    std::string calls;
    bindings.SetActionCallback(
        [](int action, std::uint32_t flags, float, int, void* calls) {
            if (action == Action::Booster)
                static_cast<std::string*>(calls)->append(flags & ActionPressed ? "on " : "off ");
        },
        &calls);
    system.SetEventCallback({bindings.GetDispatchFunction(), &bindings});
    const auto hold = [&](InputKind kind, std::uint32_t offset, bool down) {
        InjectInput(kind, offset, down ? InputPressed : 0);
        system.ReadEvents();
    };
    hold(InputKind::Mouse, 16, true);
    bindings.ReleaseAll();
    bindings.PressAgain();
    hold(InputKind::Controller, 59, true);
    hold(InputKind::Mouse, 16, false);
    // The calls are "on off on on ": the mouse, ReleaseAll, PressAgain and the controller. Letting
    // go of the mouse adds nothing while the controller holds the action. Were there no "off",
    // substr would throw.
    EXPECT_EQ(calls.substr(calls.rfind("off")), "off on on ");
    bindings.ReleaseAll();
    bindings.PressAgain();
    EXPECT_EQ(calls.substr(calls.rfind("off")), "off on ");
    hold(InputKind::Controller, 59, false);
    EXPECT_TRUE(calls.ends_with("on off ")) << calls;
}

TEST_F(Devices, TurnTheEyeAsTheHatStandsWhenTheGameListensAgain) {
    ActionBindings bindings;
    bindings.SetInputSystem(&system);
    std::vector<int> looks;
    bindings.SetActionCallback(
        [](int action, std::uint32_t flags, float, int, void* looks) {
            if (action < Action::CameraObserve_Up || action > Action::CameraObserve_Up_Left)
                return;
            auto& held = *static_cast<std::vector<int>*>(looks);
            // Taken out before it is put in, so a repeated press leaves no second entry and the
            // list holds what is pressed now.
            std::erase(held, action);
            if (flags & ActionPressed)
                held.push_back(action);
        },
        &looks);
    const auto turnHat = [&](std::uint32_t reading) {
        InjectInput(InputKind::Controller, 32, reading);
        system.ReadEvents();
    };
    const InputEventHandler game{bindings.GetDispatchFunction(), &bindings},
        menu{[](std::uint32_t, std::int32_t, float, void*) { return 0; }, nullptr};
    system.SetEventCallback(game);
    turnHat(0);
    EXPECT_EQ(looks, std::vector<int>{Action::CameraObserve_Up});
    bindings.ReleaseAll();
    EXPECT_EQ(looks, std::vector<int>{});
    system.SetEventCallback(menu);
    // The menu's handler takes this turn, so the bindings do not hear of it. PressAgain has to go
    // by where the hat stands now, 90 degrees to the right, and not by the direction ReleaseAll
    // let go.
    turnHat(9000);
    system.SetEventCallback(game);
    bindings.PressAgain();
    EXPECT_EQ(looks, std::vector<int>{Action::CameraObserve_Right});
    turnHat(HatCentred);
    EXPECT_EQ(looks, std::vector<int>{});
}
