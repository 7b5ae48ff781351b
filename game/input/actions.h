/*
 * Lists the game's actions once, as a table of id, name and flags that its users expand with an
 * ACTION macro of their own: here into the enumeration Action::Id, in the constructor of
 * ActionBindings into the flags by id. The numbers matter beyond being different. ActionBindings
 * takes two ids with the same half for a pair (16 / 2 and 17 / 2 are both 8), gives strengths to
 * 16 to 21 and to 27, and presses 16 to 28 again when the ship is given back. Renumbering an
 * action can therefore change how it behaves, and nothing fails to compile.
 */
#pragma once

#include <cstdint>

// Everything that a key, a mouse button or a controller can do in the game.
enum ActionFlags : std::uint32_t {
    Redefinable = 1, // the player may bind it to another input
    // OnButton passes a press on only with this flag. The values 2, 4, 8, 16, 64 and 256 have
    // counterparts in ActionEventFlags, but these describe an action and those a single call; 512
    // means something different in each.
    TakesPress = 2,
    // Without it an action hears of presses alone, and PressAgain doesn't press it a second time
    // while its key stays down.
    TakesRelease = 4,
    // For the three movements of the mouse, which are in no table row. They have neither of the
    // two flags above, so they can't be pressed; OnMouseMove calls them directly.
    RawMouse = 8,
    // Which actions hear a strength is decided by id, in TakesStrength, and not by this flag: Up
    // has it too, but an axis presses it like a button from half way on.
    TakesAxis = 16,
    ShownWithModifier = 64,        // also works together with the first modifier key
    ShownWithSecondModifier = 256, // the same with the second one
    ShownFixed = 512,              // in the list of keys, but not to be changed
};

namespace action_kinds {
// For single commands: 1 | 2 = 3. The names of this namespace are short, so the constructor of
// ActionBindings opens it only inside the block of each table row.
constexpr std::uint32_t Pressed = Redefinable | TakesPress;
// For what lasts as long as the input is down, such as Booster: 3 | 4 = 7. These are also the
// actions that LetGo and ReleaseAll can end.
constexpr std::uint32_t Held = Pressed | TakesRelease;
// 7 | 16 = 23. A key bound to such an action still presses and releases it like any other.
constexpr std::uint32_t Steers = Held | TakesAxis;
// 2 | 512 = 514, without Redefinable. A row may add to it: ModifyKey has 514 | 1 | 4 = 519, and
// needs its release so that modifierHeld is cleared again.
constexpr std::uint32_t Fixed = TakesPress | ShownFixed;
} // namespace action_kinds

// id, name, flags. The names are parts of identifiers of localised texts.
#define GAME_ACTIONS(ACTION)                                                                                 \
    ACTION(16, YawLeft, Steers)                                                                              \
    ACTION(17, YawRight, Steers)                                                                             \
    ACTION(18, PitchUp, Steers)                                                                              \
    ACTION(19, PitchDown, Steers)                                                                            \
    ACTION(20, RollLeft, Steers)                                                                             \
    ACTION(21, RollRight, Steers)                                                                            \
    ACTION(22, Up, Steers)                                                                                   \
    ACTION(23, Down, Steers | ShownWithModifier)                                                             \
    ACTION(24, Left, Steers)                                                                                 \
    ACTION(25, Right, Steers)                                                                                \
    ACTION(26, Booster, Held)                                                                                \
    ACTION(27, Engine_Fwd, Steers | ShownWithModifier)                                                       \
    ACTION(28, Engine_Rev, Held | ShownWithModifier)                                                         \
    ACTION(32, AutoLanding, Pressed)                                                                         \
    ACTION(33, AutopilotFree, Pressed)                                                                       \
    ACTION(34, AutopilotFlyToObject, Pressed)                                                                \
    ACTION(35, AutopilotFlyInto, Pressed)                                                                    \
    ACTION(36, AutopilotWing, Pressed)                                                                       \
    ACTION(49, Shassi, Pressed)                                                                              \
    ACTION(50, UseShield, Pressed)                                                                           \
    ACTION(51, Geo_Mode, Pressed)                                                                            \
    ACTION(52, Geo_Up, Pressed)                                                                              \
    ACTION(53, Geo_Down, Pressed)                                                                            \
    ACTION(54, RadarMode, Pressed | ShownWithModifier)                                                       \
    ACTION(55, Stealth, Pressed)                                                                             \
    ACTION(57, ExtinguishFire, Pressed)                                                                      \
    ACTION(64, PrimaryFire, Held | ShownWithModifier)                                                        \
    ACTION(65, SecondaryFire, Held)                                                                          \
    ACTION(66, NextWeapon, Pressed | ShownWithModifier)                                                      \
    ACTION(67, PrevWeapon, Pressed | ShownWithModifier)                                                      \
    ACTION(68, FireAllLasers, Held)                                                                          \
    ACTION(69, FireAllKinetics, Held)                                                                        \
    ACTION(70, FireAllEnergy, Held)                                                                          \
    ACTION(71, CounterMissile, Pressed)                                                                      \
    ACTION(80, SelectByMouse, Held | ShownWithModifier)                                                      \
    ACTION(81, SelectEnemy, Pressed | ShownWithModifier)                                                     \
    ACTION(82, SelectAttackEnemy, Fixed)                                                                     \
    ACTION(83, SelectEnemyCruiser, Fixed)                                                                    \
    ACTION(84, SelectFriendCruiser, Fixed)                                                                   \
    ACTION(85, SelectWingLeader, Fixed)                                                                      \
    ACTION(86, NextCruiserSystem, Pressed)                                                                   \
    ACTION(87, PrevCruiserSystem, Pressed)                                                                   \
    ACTION(88, NextLevelCruiserSystem, Pressed)                                                              \
    ACTION(89, PrevLevelCruiserSystem, Pressed)                                                              \
    ACTION(96, ShowPager, Pressed | ShownWithModifier)                                                       \
    ACTION(97, ShowMissionTasks, Pressed)                                                                    \
    ACTION(98, NextHudMode, Pressed)                                                                         \
    ACTION(99, PrevHudMode, Pressed)                                                                         \
    ACTION(100, RenderSiluettes, Pressed)                                                                    \
    ACTION(101, HudHeightRenderType, Pressed)                                                                \
    ACTION(102, ShowSubtitles, Pressed)                                                                      \
    ACTION(103, AutoMouseMode, Pressed)                                                                      \
    ACTION(104, HUDHelp, Held)                                                                               \
    ACTION(105, Phone, Pressed)                                                                              \
    ACTION(113, NextViewMode, Pressed)                                                                       \
    ACTION(114, NextViewTowerMode, Pressed)                                                                  \
    ACTION(115, CameraObserve_Up, Held)                                                                      \
    ACTION(116, CameraObserve_Up_Right, Held)                                                                \
    ACTION(117, CameraObserve_Right, Held)                                                                   \
    ACTION(118, CameraObserve_Down_Right, Held)                                                              \
    ACTION(119, CameraObserve_Down, Held)                                                                    \
    ACTION(120, CameraObserve_Down_Left, Held)                                                               \
    ACTION(121, CameraObserve_Left, Held)                                                                    \
    ACTION(122, CameraObserve_Up_Left, Held)                                                                 \
    ACTION(123, CameraObserve_Center, Held)                                                                  \
    ACTION(128, QuickSave, Fixed | ShownWithModifier)                                                        \
    ACTION(129, QuickLoad, Fixed)                                                                            \
    ACTION(130, MainMenu, Fixed)                                                                             \
    ACTION(131, ScreenShot, Fixed)                                                                           \
    ACTION(132, ModifyKey, Fixed | Redefinable | TakesRelease)                                               \
    ACTION(133, ModifyKey_LAlt, Fixed | TakesRelease)                                                        \
    ACTION(134, Physics_Special_Key, Held | ShownWithModifier)

// The enumeration is unscoped inside a struct, so its values are written Action::YawLeft and still
// turn into int, as the slots, loops and array indexes of ActionBindings need. Two rows with the
// same id would compile here, but they would share one place in the flags, where the later row
// wins.
struct Action {
    enum Id : int {
        // The content of each slot that has no binding. It lies below the valid ids, so
        // GetActionFlags gives 0 for it and Call returns at once; as an index it must be filtered
        // out first.
        None = -1,
// Only the id and the name are used here, so the flags need not be known at this place. The comma
// belongs to each row, which lets more values follow the table.
#define ACTION(id, name, flags) name = id,
        GAME_ACTIONS(ACTION)
#undef ACTION

        // Always on the same inputs, and not in the list of keys.
        MouseX = 256,
        // The three movements must stay consecutive and in this order: OnMouseMove adds the axis,
        // 0 to 2, to MouseX and so arrives at 256, 257 or 258.
        MouseY = 257,
        MouseWheel = 258,
        // Pause and OpenConsole are outside the table, so the constructor of ActionBindings gives
        // them TakesPress by hand. A value added here without such a step would have no flags, and
        // OnButton would never pass it on.
        Pause = 278,
        OpenConsole = 288,
    };
    // The size of the arrays and bitsets that are indexed by action, so ids have to stay below
    // 512. It is not the number of actions: unused ids between them simply keep flags of 0.
    static constexpr int Count = 512;
};
