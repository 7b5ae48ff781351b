/*
 * Feeds SDL events, injected records and virtual joysticks to input devices and checks the
 * DirectInput-style records that come out. A device has to be acquired before it can be read, and
 * ReadAll turns one read into text such as "30=128 ", offset before value. Nothing dispatches
 * events between a push and a read, so the read itself has to fetch them. The SDL queue and the
 * attached joysticks are shared by the whole process, so tests drain the one and detach the other.
 */
#include "platform/input.h"
#include "platform/system.h"

#include <cstring>
#include <gtest/gtest.h>
#include <SDL2/SDL.h>

// Makes one Read and joins its records, each followed by a space. Errors become words, so that a
// test can compare either outcome with a string; an empty string means success without records.
static std::string ReadAll(InputDevice& device) {
    std::vector<InputRecord> records;
    HRESULT result = device.Read(records);
    if (result != DI_OK)
        return result == DIERR_INPUTLOST ? "lost" : result == DIERR_NOTACQUIRED ? "not acquired" : "?";
    std::string text;
    // The cast to int makes relative moves and the centred hat readable: 0xFFFFFFFF prints as -1.
    for (const InputRecord& record : records)
        text += std::to_string(record.offset) + "=" + std::to_string(static_cast<int>(record.data)) + " ";
    return text;
}

// Queues a key event without touching the real keyboard; it takes effect when the queue is next
// read.
static void PushKey(SDL_Scancode key, bool down, bool repeat = false) {
    SDL_Event event{};
    event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
    event.key.state = down ? SDL_PRESSED : SDL_RELEASED;
    event.key.repeat = repeat;
    event.key.keysym.scancode = key;
    SDL_PushEvent(&event);
}

class Input : public testing::Test {
protected:
    Window window{"", 320, 200, false};
    // Empties the queue of what creating the window or an earlier test left there, which would
    // otherwise turn up in the first read.
    void SetUp() override {
        for (Message message; PeekMessage(message);)
            DispatchMessage(message);
    }
    // Gives back a mouse whose next read holds only what the test does to it.
    std::unique_ptr<InputDevice> AcquireMouse() {
        auto mouse = OpenInputDevice(InputKind::Mouse, window);
        EXPECT_EQ(mouse->Acquire(), DI_OK);
        ReadAll(*mouse); // where it is
        return mouse;
    }
};

TEST_F(Input, KeysHaveTheirScanCodesAndDontRepeat) {
    auto keyboard = OpenInputDevice(InputKind::Keyboard, window);
    // Pushed before Acquire, so this press must not appear even after the device is acquired.
    PushKey(SDL_SCANCODE_A, true);
    EXPECT_EQ(ReadAll(*keyboard), "not acquired");
    ASSERT_EQ(keyboard->Acquire(), DI_OK);
    EXPECT_EQ(ReadAll(*keyboard), "") << "nothing from before";

    PushKey(SDL_SCANCODE_A, true);
    PushKey(SDL_SCANCODE_A, true, true);
    PushKey(SDL_SCANCODE_A, false);
    // Three events give two records: 128 for down and 0 for up, with the repeat dropped.
    EXPECT_EQ(ReadAll(*keyboard), "30=128 30=0 ");

    // Keys of the extended set have 128 added to the code of their plain twin: Return is 28 and
    // keypad Enter 156, keypad period 83 and Delete 211.
    struct {
        SDL_Scancode key;
        int code;
    } keys[] = {
        {SDL_SCANCODE_ESCAPE, 1},     {SDL_SCANCODE_BACKSPACE, 14}, {SDL_SCANCODE_RETURN, 28},
        {SDL_SCANCODE_GRAVE, 41},     {SDL_SCANCODE_RSHIFT, 54},    {SDL_SCANCODE_SPACE, 57},
        {SDL_SCANCODE_F4, 62},        {SDL_SCANCODE_KP_PERIOD, 83}, {SDL_SCANCODE_F12, 88},
        {SDL_SCANCODE_KP_ENTER, 156}, {SDL_SCANCODE_RCTRL, 157},    {SDL_SCANCODE_RALT, 184},
        {SDL_SCANCODE_PAUSE, 197},    {SDL_SCANCODE_PAGEUP, 201},   {SDL_SCANCODE_LEFT, 203},
        {SDL_SCANCODE_RIGHT, 205},    {SDL_SCANCODE_DELETE, 211},
    };
    for (auto [key, code] : keys) {
        PushKey(key, true);
        EXPECT_EQ(ReadAll(*keyboard), std::to_string(code) + "=128 ");
    }

    // Signs are those of the US layout, with letters in upper case. Space, an arrow and code 0
    // have none and give 0.
    const std::pair<int, char> signs[] = {{2, '1'}, {11, '0'}, {16, 'Q'}, {39, ';'},
                                          {57, 0},  {200, 0},  {0, 0}};
    for (const auto& [code, sign] : signs)
        EXPECT_EQ(GetKeySign(code), sign) << code;
}

// On keyboards of other countries, and with letters that the game hasn't got.
TEST_F(Input, KeysTypeWhatThePlayersOwnKeyboardSays) {
    auto keyboard = OpenInputDevice(InputKind::Keyboard, window);
    keyboard->Acquire();
    // Presses the key with code 39 and, unless the text is empty, sends the text that SDL would
    // report for it. Both must be queued before the read, which ties the letter to the key.
    const auto type = [&](const char* text) {
        PushKey(SDL_SCANCODE_SEMICOLON, true);
        if (*text) {
            SDL_Event event{};
            event.type = SDL_TEXTINPUT;
            std::strcpy(event.text.text, text);
            SDL_PushEvent(&event);
        }
        ReadAll(*keyboard);
        return GetTypedLetter(39);
    };
    EXPECT_EQ(type(";"), ';');
    // Accented letters fall back to their base letter, and Cyrillic ones become their Windows-1251
    // byte, 0xE6 here.
    EXPECT_EQ(type("ö"), 'o');
    EXPECT_EQ(type("Ž"), 'Z');
    EXPECT_EQ(type("ж"), '\xE6');
    EXPECT_EQ(type("?"), '?');
    // No letter can stand for this one, and the '?' typed before must not linger. A pressed key
    // without a letter gives '\0', a key never pressed gives nullopt.
    EXPECT_EQ(type("あ"), '\0');
    EXPECT_EQ(type(""), '\0');
    EXPECT_EQ(GetTypedLetter(2), std::nullopt) << "no key at all";
}

TEST_F(Input, MouseMovesAndButtons) {
    const auto mouse = AcquireMouse();
    SDL_Event event{};
    event.type = SDL_MOUSEMOTION;
    event.motion.xrel = 9;
    event.motion.yrel = -2;
    SDL_PushEvent(&event);
    // SDL numbers the middle button 2 and the right one 3, but the records put right at 13 and
    // middle at 14.
    for (int button : {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT, SDL_BUTTON_MIDDLE, SDL_BUTTON_X1}) {
        event = {};
        event.type = SDL_MOUSEBUTTONDOWN;
        event.button.button = static_cast<Uint8>(button);
        event.button.state = SDL_PRESSED;
        SDL_PushEvent(&event);
    }
    event = {};
    event.type = SDL_MOUSEWHEEL;
    event.wheel.preciseY = -1;
    SDL_PushEvent(&event);
    // One motion event yields a record for each axis, and a wheel notch counts 120.
    EXPECT_EQ(ReadAll(*mouse), "0=9 4=-2 12=128 13=128 14=128 15=128 8=-120 ");
}

TEST_F(Input, SmoothWheelsTurnByWholeNotches) {
    const auto mouse = AcquireMouse();
    SDL_Event event{};
    event.type = SDL_MOUSEWHEEL;
    const auto turn = [&](float part, int times) {
        event.wheel.preciseY = part;
        for (int i = 0; i < times; ++i)
            SDL_PushEvent(&event);
        return ReadAll(*mouse);
    };
    // Nine tenths are kept back; the eleven that follow bring the sum to 2.0, hence two notches,
    // although 0.1 has no exact binary form.
    EXPECT_EQ(turn(0.1f, 9), "");
    EXPECT_EQ(turn(0.1f, 11), "8=120 8=120 ");
    EXPECT_EQ(turn(0.1f, 9), "");
    // Turning back drops the 0.9 left over. Were it kept, the four quarters would only reach -0.1
    // and the next line would see no notch.
    EXPECT_EQ(turn(-0.25f, 3), "") << "the other way from the beginning";
    EXPECT_EQ(turn(-0.25f, 1), "8=-120 ");
    // 2.5 gives two notches in one record and keeps 0.5; the second 2.5 makes that 3.0, so three.
    EXPECT_EQ(turn(2.5f, 2), "8=240 8=360 ");
}

TEST_F(Input, IsLostWithTheFocus) {
    auto keyboard = OpenInputDevice(InputKind::Keyboard, window);
    ASSERT_EQ(keyboard->Acquire(), DI_OK);
    // This press is still unread when the focus goes, and must not come out after the device is
    // acquired again.
    InjectInput(InputKind::Keyboard, 30, InputPressed);
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = SDL_WINDOWEVENT_FOCUS_LOST;
    event.window.windowID = SDL_GetWindowID(window.Handle());
    SDL_PushEvent(&event);
    // The loss is told once; after that the device is simply not acquired.
    EXPECT_EQ(ReadAll(*keyboard), "lost");
    EXPECT_EQ(ReadAll(*keyboard), "not acquired");
    EXPECT_EQ(keyboard->Acquire(), DI_OK);
    EXPECT_EQ(ReadAll(*keyboard), "");
    window.Destroy();
    keyboard->Unacquire();
    EXPECT_EQ(keyboard->Acquire(), DIERR_OTHERAPPHASPRIO);
}

TEST_F(Input, NoPressIsLostInALongStep) {
    const auto mouse = AcquireMouse();
    // Offsets alternate between 0 and 4, so neighbouring moves never share an axis. 5000 of them
    // are far more than the 512 records allowed in one read.
    for (int i = 0; i < 5000; i++)
        InjectInput(InputKind::Mouse, i % 2 * 4, 1);
    InjectInput(InputKind::Mouse, 12, InputPressed);
    InjectInput(InputKind::Mouse, 12, 0);

    std::vector<InputRecord> records;
    std::uint32_t moved = 0, buttons = 0;
    // The same vector is passed again, so Read has to replace its contents: if it appended,
    // records would be counted twice and the loop would not end.
    while (mouse->Read(records) == DI_OK && !records.empty()) {
        EXPECT_LE(records.size(), 512u);
        for (const InputRecord& record : records)
            (record.offset < 12 ? moved : buttons) += record.offset < 12 ? record.data : 1;
    }
    // Moves may be merged as long as their sum is kept, but the press and the release must both
    // arrive.
    EXPECT_EQ(moved, 5000u);
    EXPECT_EQ(buttons, 2u);
}

TEST_F(Input, ReadsAController) {
    // Holds only with no joystick attached, which is why the tests below detach theirs.
    EXPECT_EQ(OpenInputDevice(InputKind::Controller, window), nullptr);
    int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_FLIGHT_STICK, 6, 12, 1);
    ASSERT_GE(index, 0);
    auto controller = OpenInputDevice(InputKind::Controller, window);
    ASSERT_NE(controller, nullptr);
    ASSERT_EQ(controller->Acquire(), DI_OK);
    SDL_Joystick* joystick = SDL_JoystickOpen(index);
    ReadAll(*controller);

    SDL_JoystickSetVirtualAxis(joystick, 0, -32768);
    SDL_JoystickSetVirtualAxis(joystick, 5, 32767);
    SDL_JoystickSetVirtualButton(joystick, 11, 1);
    SDL_JoystickSetVirtualHat(joystick, 0, SDL_HAT_LEFTUP);
    // Axes are shifted by 32768 to run from 0 to 65535, buttons start at 48 (48 + 11 = 59), and
    // the hat counts hundredths of a degree clockwise from up, so left-up is 31500.
    EXPECT_EQ(ReadAll(*controller), "0=0 20=65535 59=128 32=31500 ");
    SDL_JoystickSetVirtualHat(joystick, 0, SDL_HAT_CENTERED);
    EXPECT_EQ(ReadAll(*controller), "32=-1 ");

    // Where its sticks have come to is known even when nobody listened.
    controller->Unacquire();
    SDL_JoystickSetVirtualAxis(joystick, 0, 32767);
    SDL_JoystickSetVirtualButton(joystick, 11, 0);
    EXPECT_EQ(ReadAll(*controller), "not acquired");
    EXPECT_EQ(controller->Acquire(), DI_OK);
    // Axis 5 hasn't moved and isn't told again, and the button let go in the meantime makes no
    // record.
    EXPECT_EQ(ReadAll(*controller), "0=65535 ");
    SDL_JoystickClose(joystick);
    controller.reset();
    SDL_JoystickDetachVirtual(index);
}

// A ship would roll as long as the throttle isn't in its middle.
TEST_F(Input, TakesNoThrottleForATwist) {
    // The third axis goes to the slider at 24 on a stick with three axes, and to the twist at 20
    // on one with four.
    for (const auto& [axes, told] : {std::pair{3, "24=0 "}, {4, "20=0 "}}) {
        const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_FLIGHT_STICK, axes, 12, 0);
        auto controller = OpenInputDevice(InputKind::Controller, window);
        ASSERT_NE(controller, nullptr);
        ASSERT_EQ(controller->Acquire(), DI_OK);
        SDL_Joystick* joystick = SDL_JoystickOpen(index);
        ReadAll(*controller);
        SDL_JoystickSetVirtualAxis(joystick, 2, -32768);
        EXPECT_EQ(ReadAll(*controller), told);
        SDL_JoystickClose(joystick);
        controller.reset();
        SDL_JoystickDetachVirtual(index);
    }
}

// Whoever binds it would take its end for its rest.
TEST_F(Input, KnowsWhereATriggerRestsThatIsAButton) {
    SDL_VirtualJoystickDesc pad{};
    pad.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    pad.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
    pad.nbuttons = 2;
    pad.vendor_id = pad.product_id = 1; // other pads keep their parts
    const int index = SDL_JoystickAttachVirtualEx(&pad);
    ASSERT_GE(index, 0);
    char id[33];
    SDL_JoystickGetGUIDString(SDL_JoystickGetDeviceGUID(index), id, sizeof id);
    // The mapping is found by GUID and must be known before the device is opened. It makes button
    // 1 the right trigger, though the pad has no axes.
    SDL_GameControllerAddMapping((std::string(id) + ",Pad,a:b0,righttrigger:b1,").c_str());
    auto controller = OpenInputDevice(InputKind::Controller, window);
    ASSERT_NE(controller, nullptr);
    ASSERT_EQ(controller->Acquire(), DI_OK);
    // The first read isn't thrown away here, since it is the one that tells the resting place.
    EXPECT_EQ(ReadAll(*controller), "28=32768 ");
    controller.reset();
    SDL_JoystickDetachVirtual(index);
}

TEST_F(Input, KnowsThePartsOfAPad) {
    const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX,
                                                SDL_CONTROLLER_BUTTON_MAX, 0);
    ASSERT_GE(index, 0);
    auto controller = OpenInputDevice(InputKind::Controller, window);
    ASSERT_NE(controller, nullptr);
    ASSERT_EQ(controller->Acquire(), DI_OK);
    SDL_Joystick* joystick = SDL_JoystickOpen(index);
    ReadAll(*controller);

    // The right stick sideways, and a trigger that is pulled and then rests in the middle of its axis.
    SDL_JoystickSetVirtualAxis(joystick, SDL_CONTROLLER_AXIS_RIGHTX, -32768);
    EXPECT_EQ(ReadAll(*controller), "20=0 ");
    SDL_JoystickSetVirtualAxis(joystick, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    EXPECT_EQ(ReadAll(*controller), "28=65535 ");
    SDL_JoystickSetVirtualAxis(joystick, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, -32768);
    // A trigger uses only the upper half of the range, from 32768 at rest to 65535 when pulled.
    EXPECT_EQ(ReadAll(*controller), "28=32768 ");

    // The pad has no hat: its direction buttons are combined into one at 32, so left gives 27000
    // and left with up 31500.
    SDL_JoystickSetVirtualButton(joystick, SDL_CONTROLLER_BUTTON_DPAD_LEFT, 1);
    EXPECT_EQ(ReadAll(*controller), "32=27000 ");
    SDL_JoystickSetVirtualButton(joystick, SDL_CONTROLLER_BUTTON_DPAD_UP, 1);
    EXPECT_EQ(ReadAll(*controller), "32=31500 ");
    SDL_JoystickSetVirtualButton(joystick, SDL_CONTROLLER_BUTTON_B, 1);
    EXPECT_EQ(ReadAll(*controller), "49=128 ");
    SDL_JoystickClose(joystick);
    controller.reset();
    SDL_JoystickDetachVirtual(index);
}
