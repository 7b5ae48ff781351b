/*
 * Feeds raw input events to ActionBindings and compares the resulting action calls as text. Play
 * installs a recording callback, sends the events through the dispatch function and removes the
 * callback again, while the bindings keep their state, such as held modifiers, from one Play to
 * the next. Other tests change bindings, refuse bad ones, and save and load them through Keys.ini
 * in the working directory. That file is shared, so what one test leaves there could reach the
 * next.
 */
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"
#include "platform/files.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <vector>

namespace {

// The meaning of index depends on the type: a scan code for keys, an angle in hundredths of a
// degree for hats, with -1 for the centre. Mouse and controller buttons need only the type, where
// 8 is added for a press: {8} presses button 0 and {0} releases it.
struct Event {
    std::uint32_t type;
    std::int32_t index = 0;
    float value = 0;
};

// What the events make of it: "action:flags:value:extra" for each call.
std::string Play(ActionBindings& bindings, const std::vector<Event>& events) {
    std::string calls;
    // The lambda captures nothing, so it can serve as a plain function pointer; the string reaches
    // it through the last argument.
    const auto note = [](int action, std::uint32_t flags, float value, int extra, void* calls) {
        char text[80];
        std::snprintf(text, sizeof text, "%d:%u:%g:%d ", action, flags, value, extra);
        static_cast<std::string*>(calls)->append(text);
    };
    bindings.SetActionCallback(note, &calls);
    for (const Event& event : events)
        bindings.GetDispatchFunction()(event.type, event.index, event.value, &bindings);
    // The callback points to a local string, which must not be written to after the return.
    bindings.SetActionCallback(nullptr, nullptr);
    return calls;
}

// The key is not released, so it still counts as held in these bindings afterwards.
std::string Press(ActionBindings& bindings, int scanCode) { return Play(bindings, {{KeyDown, scanCode}}); }

constexpr int KeyEscape = 1, KeyControl = 29, KeyF = 33, KeyG = 34, KeyAlt = 56;
constexpr std::uint32_t Hat0 = 9 * AxisEvent;

} // namespace

TEST(Bindings, TurnEventsIntoActions) {
    // Flags add up: 2 is a press, 4 a release, 8 mouse movement, 16 an axis, 64 Control, 256 Alt
    // and 128 a negative direction. Alt pressed while Control is held gives 2 + 64 + 256 = 322,
    // and Control's release comes without its own 64: 4 + 256 = 260. Axis values lose their sign
    // to the flag, so -0.5 becomes 144 with 0.5.
    const struct {
        const char* what;
        std::vector<Event> events;
        const char* calls;
    } cases[] = {
        {"a press only", {{KeyDown, KeyEscape}, {KeyUp, KeyEscape}}, "130:2:0:0 "},
        {"press and release", {{KeyDown, 15}, {KeyUp, 15}}, "26:2:0:0 26:4:0:0 "},
        {"modifiers",
         {{KeyDown, KeyControl}, {KeyDown, KeyF}, {KeyDown, KeyAlt}, {KeyUp, KeyControl}, {KeyDown, KeyF}},
         "132:66:0:0 81:66:0:0 133:322:0:0 132:260:0:0 81:258:0:0 "},
        {"a key without an action", {{KeyDown, 12}, {KeyDown, 255}, {KeyDown, 256}, {KeyDown, -1}}, ""},
        {"mouse buttons", {{8}, {0}, {9}, {12}}, "64:2:0:0 64:4:0:0 65:2:0:0 "},
        {"the mouse", {{MouseX, 0, -2}, {MouseY, 0, 3}}, "256:136:2:0 257:8:3:0 "},
        {"the wheel",
         {{MouseWheel, 0, 40}, {MouseWheel, 0, -40}},
         "66:2:40:0 258:8:40:0 67:2:-40:0 258:136:40:0 "},
        {"an axis", {{AxisEvent, 0, -0.5f}, {AxisEvent, 0, 0.25f}}, "16:144:0.5:0 17:16:0.25:0 "},
        {"controller buttons", {{ControllerButtonEvent + 8}, {ControllerButtonEvent}}, "64:2:0:0 64:4:0:0 "},
        {"a hat that is centred keeps its direction",
         {{Hat0, 0}, {Hat0, 9000}, {Hat0, -1}, {Hat0, 31500}, {Hat0, 99999}},
         "115:2:0:0 115:4:0:0 117:2:0:2 117:4:0:2 117:4:0:2 122:2:0:7 122:4:0:7 "},
    };
    for (const auto& test : cases) {
        ActionBindings bindings;
        EXPECT_EQ(Play(bindings, test.events), test.calls) << test.what;
    }
}

// Else it would switch a shield off again as it is let go.
TEST(Bindings, AHatIsLikeFourButtons) {
    ActionBindings bindings;
    constexpr int hatUp = 12, hatRight = 14;
    ASSERT_TRUE(bindings.BindJoystickEvent(hatUp, Action::UseShield, 0, 0));
    ASSERT_TRUE(bindings.BindJoystickEvent(hatRight, Action::ModifyKey, 0, 0));
    // The shield gets its press but no release when the hat returns to the centre. The modifier
    // does get one, or Control would stay held for every later key.
    EXPECT_EQ(Play(bindings, {{Hat0, 0}, {Hat0, -1}, {Hat0, 9000}, {KeyDown, KeyF}, {Hat0, -1}}),
              "50:2:0:0 132:66:0:2 81:66:0:0 132:4:0:2 ");
}

TEST(Bindings, AStickThatJumpsOverItsMiddleIsLetGo) {
    ActionBindings bindings;
    ASSERT_TRUE(bindings.BindJoystickEvent(3, Action::Engine_Fwd, 1, 0));
    // The stick goes from -1 to 0.01 without passing 0. The negative half must still report 0, or
    // the engine would keep running at full power.
    EXPECT_EQ(Play(bindings, {{3 * AxisEvent, 0, -1}, {3 * AxisEvent, 0, 0.01f}}), "27:144:1:0 27:144:0:0 ");
    ASSERT_TRUE(bindings.BindJoystickEvent(4, Action::Engine_Fwd, 0, 0));
    EXPECT_EQ(Play(bindings, {{4 * AxisEvent, 0, 1}, {4 * AxisEvent, 0, 0}}), "27:16:1:0 27:16:0:0 ");
    bindings.PressLater(Action::Engine_Fwd); // nobody heeded it
    EXPECT_EQ(Play(bindings, {{4 * AxisEvent, 0, 0}}), "27:16:0:0 ");
}

TEST(Bindings, ReleaseAllLetsGoOfKeysButtonsSticksAndModifiers) {
    ActionBindings bindings;
    ASSERT_TRUE(bindings.BindMouseEvent(4, Action::Booster, 0));
    ASSERT_TRUE(bindings.BindJoystickEvent(60, Action::Up, 0, 0));
    constexpr int keyD = 32, slider = 7;
    // This takes the key away from Action::Right, whose release can then come only from the
    // slider.
    ASSERT_TRUE(bindings.BindKey(keyD, Action::UseShield)) << "only the stick is left for it";
    ASSERT_TRUE(bindings.BindJoystickEvent(slider, Action::Left, 1, 0));
    ASSERT_TRUE(bindings.BindJoystickEvent(slider, Action::Right, 0, 0));
    Play(bindings, {{KeyDown, KeyControl},
                    {KeyDown, 17},
                    {8},
                    {12},
                    {12 * ControllerButtonEvent + 8},
                    {slider * AxisEvent, 0, 1}});
    std::string calls;
    bindings.SetActionCallback(
        [](int action, std::uint32_t flags, float, int, void* calls) {
            // Checked inside the callback, so a single press among the releases fails the test.
            EXPECT_TRUE(flags & ActionReleased);
            static_cast<std::string*>(calls)->append(std::to_string(action) + " ");
        },
        &calls);
    bindings.ReleaseAll();
    // The spaces around each number keep 26 from being found inside a longer one. The order of the
    // releases is left open.
    for (const char* action : {" 27 ", " 64 ", " 132 ", " 26 ", " 22 ", " 25 "})
        EXPECT_NE((" " + calls).find(action), std::string::npos) << action;
    // Without 64 in the flags: Control has been forgotten too.
    EXPECT_EQ(Press(bindings, KeyF), "81:2:0:0 ");
}

TEST(Bindings, AChangedKeyStaysChangedAndTheOldOneSilent) {
    ActionBindings changed;
    ASSERT_TRUE(changed.BindKey(KeyG, Action::SelectEnemy));
    ASSERT_TRUE(changed.BindMouseEvent(2, Action::Booster, 0));
    ASSERT_TRUE(changed.BindJoystickEvent(7, Action::Engine_Fwd, 0, 2));
    changed.Save();

    ActionBindings loaded;
    loaded.Load();
    EXPECT_EQ(Press(loaded, KeyF), "");
    EXPECT_EQ(Press(loaded, KeyG), "81:2:0:0 ");
    // G was the key of AutoLanding, which is now left without one.
    EXPECT_EQ(loaded.FindKeyForAction(Action::AutoLanding), -1);
    EXPECT_EQ(Play(loaded, {{KeyDown, 15}, {10}}), "26:2:0:0 ") << "Tab was the booster's key";
    // Type 2 uses the whole way of the lever: one end gives 0 and the other 1, and neither sets
    // the negative flag.
    EXPECT_EQ(Play(loaded, {{7 * AxisEvent, 0, 1}, {7 * AxisEvent, 0, -1}}), "27:16:0:0 27:16:1:0 ");
    EXPECT_EQ(Press(loaded, KeyEscape), "130:2:0:0 ");
    // The entry is named after the scan code, 34 for G, and holds the number of the action.
    EXPECT_EQ(ReadProfileString("Keys.ini", "KeyEvents", "Key34Pos"), "81");
    EXPECT_FALSE(ReadProfileString("Keys.ini", "KeyEvents", "Key1Pos")) << "fixed keys are not written";

    loaded.SetDefaults();
    loaded.Save();
    // These bindings still hold their own changes in memory, so Load has to go back to the
    // defaults and not merely add what the file says.
    changed.Load();
    EXPECT_EQ(Press(changed, KeyF), "81:2:0:0 ");
    EXPECT_EQ(Press(changed, KeyG), "32:2:0:0 ");
}

TEST(Bindings, IgnoreNumbersThatMeanNothing) {
    WriteProfileString("Keys.ini", "KeyEvents", "Key1Pos", "?");
    WriteProfileString("Keys.ini", "KeyEvents", "Key33Pos", "70000");
    // Unlike the other values, -1 has a meaning: the key has no action, which is why G stays
    // silent below while F and key 35 keep their defaults.
    WriteProfileString("Keys.ini", "KeyEvents", "Key34Pos", "-1");
    WriteProfileString("Keys.ini", "KeyEvents", "Key35Pos", "");
    WriteProfileString("Keys.ini", "JoystickEvents", "Key1Type", "-5");
    ActionBindings bindings;
    bindings.Load();
    EXPECT_EQ(Press(bindings, KeyEscape), "130:2:0:0 ") << "else no menu would open";
    EXPECT_EQ(Press(bindings, KeyF), "81:2:0:0 ");
    EXPECT_EQ(Press(bindings, KeyG), "");
    EXPECT_EQ(Press(bindings, 35), "50:2:0:0 ");
    EXPECT_EQ(Play(bindings, {{AxisEvent, 0, 1}}), "17:16:1:0 ");
    // Otherwise later tests that load bindings would read these entries.
    DeleteFile("Keys.ini");
}

TEST(Bindings, RefuseWhatDoesNotFitAndChangeNothing) {
    // Binding normally takes the former input away from the action, so a refusal has to come
    // before anything is removed. The checks at the end find F, G and the mouse button as they
    // were.
    ActionBindings bindings;
    EXPECT_FALSE(bindings.BindKey(12, Action::SelectEnemy)) << "a key without a name";
    EXPECT_FALSE(bindings.BindKey(-1, Action::SelectEnemy));
    EXPECT_FALSE(bindings.BindKey(KeyEscape, Action::SelectEnemy)) << "the key of a fixed action";
    EXPECT_FALSE(bindings.BindKey(KeyG, Action::MainMenu)) << "a fixed action";
    EXPECT_FALSE(bindings.BindKey(KeyG, Action::None));
    EXPECT_FALSE(bindings.BindMouseEvent(8, Action::SelectEnemy, 0)) << "the movement of the mouse";
    EXPECT_FALSE(bindings.BindMouseEvent(10, Action::PrimaryFire, 0)) << "a wheel has no release";
    EXPECT_FALSE(bindings.BindJoystickEvent(1, Action::SelectEnemy, 0, 0)) << "an axis for a press";
    EXPECT_FALSE(bindings.BindJoystickEvent(128, Action::SelectEnemy, 0, 0));
    EXPECT_EQ(Press(bindings, KeyF), "81:2:0:0 ");
    EXPECT_EQ(Press(bindings, KeyG), "32:2:0:0 ");
    EXPECT_EQ(bindings.FindMouseEventForAction(Action::PrimaryFire), 0);
}

TEST(Bindings, KeysAndMouseAreOneKindAndTheJoystickAnother) {
    ActionBindings bindings;
    int negative = 0, type = 0;
    ASSERT_TRUE(bindings.BindMouseEvent(10, Action::SelectEnemy, 1));
    EXPECT_EQ(bindings.FindKeyForAction(Action::SelectEnemy), -1);
    EXPECT_EQ(bindings.FindMouseEventForAction(Action::SelectEnemy, &negative), 10);
    EXPECT_EQ(negative, 1);
    ASSERT_TRUE(bindings.BindJoystickEvent(49, Action::SelectEnemy, 0, 0));
    // The key replaces the wheel because both are of one kind, while joystick button 49 stays with
    // the action.
    ASSERT_TRUE(bindings.BindKey(KeyF, Action::SelectEnemy));
    EXPECT_EQ(bindings.FindMouseEventForAction(Action::SelectEnemy), -1);
    EXPECT_EQ(bindings.FindJoystickEventForAction(Action::SelectEnemy), 49);

    // A lever belongs to its action from end to end, and leaves it so.
    ASSERT_TRUE(bindings.BindJoystickEvent(7, Action::Engine_Fwd, 0, 1));
    ASSERT_TRUE(bindings.BindJoystickEvent(8, Action::Engine_Fwd, 1, 2));
    EXPECT_EQ(bindings.FindJoystickEventForAction(Action::Engine_Fwd, &negative, &type), 8);
    EXPECT_EQ(type, 2);
    // The second lever replaced the first, which must now be silent in both directions.
    EXPECT_EQ(Play(bindings, {{7 * AxisEvent, 0, 1}, {7 * AxisEvent, 0, -1}}), "");
    ASSERT_TRUE(bindings.BindJoystickEvent(8, Action::YawLeft, 1, 0));
    // Only the negative half is bound to YawLeft, yet the positive half no longer moves the
    // engine: the call for 1 is just YawLeft at 0.
    EXPECT_EQ(Play(bindings, {{8 * AxisEvent, 0, 1}, {8 * AxisEvent, 0, -1}}), "16:144:0:0 16:144:1:0 ");
}

TEST(Bindings, NameInputsForThePlayer) {
    // The table is a row of texts, each after its length in four bytes, with names and
    // translations in turn. Binary mode matters: on Windows, text mode would write a length of 10
    // as two bytes. The temporary stream closes the file at the end of this statement, before it
    // is loaded.
    std::ofstream("keys.lng", std::ios::binary) << [] {
        std::string table;
        const auto add = [&table](const std::string& text) {
            const std::uint32_t size = std::uint32_t(text.size());
            table.append(reinterpret_cast<const char*>(&size), 4).append(text);
        };
        for (const auto& [id, text] :
             std::initializer_list<std::pair<const char*, const char*>>{{"joy_axis", "Axis %s"},
                                                                        {"joy_pov", "Hat %sto %s"},
                                                                        {"negative", "%n-"},
                                                                        {"YawLeft", "Left"}}) {
            add(std::string("menu_redefine_") + id);
            add(text);
        }
        return table;
    }();
    // The table is not handed to the bindings, yet the joystick names and the action title below
    // are made from its texts.
    StringTable texts;
    texts.Load("keys.lng");
    ActionBindings bindings;
    EXPECT_STREQ(bindings.GetKeyName(205), "Right");
    EXPECT_EQ(bindings.GetKeyName(12), nullptr);
    EXPECT_STREQ(bindings.GetMouseEventName(10, 1), "Mouse wheel down");
    EXPECT_STREQ(bindings.GetJoystickEventName(4, 1, 0), "Axis RX %n-");
    EXPECT_STREQ(bindings.GetJoystickEventName(24, 0, 0), "Hat 1 to 3 ");
    EXPECT_EQ(bindings.GetJoystickEventName(48, 0, 0), nullptr);
    EXPECT_STREQ(bindings.GetActionTitle(Action::YawLeft), "Left");
    EXPECT_EQ(bindings.GetActionTitle(Action::MouseX), nullptr);

    bindings.BindKey(44, Action::SelectEnemy);
    // Both mentions are replaced, and a name that is no action stays as it was written.
    EXPECT_EQ(bindings.NameInputs("[SelectEnemy], [SelectEnemy] or [SelectNobody]"),
              "Z, Z or [SelectNobody]");
    EXPECT_EQ(bindings.NameInputsOnButton("Enemy ([SelectEnemy])"), "Enemy (Z)");
    bindings.BindKey(157, Action::SelectEnemy);
    EXPECT_EQ(bindings.NameInputsOnButton("Enemy ([SelectEnemy])"), "Enemy (RCtrl)");
    bindings.BindKey(157, Action::PrimaryFire); // which takes it away
    // With no input left, the brackets and the space before them go as well, so the button does
    // not end in "()".
    EXPECT_EQ(bindings.NameInputsOnButton("Enemy ([SelectEnemy])"), "Enemy");
}
