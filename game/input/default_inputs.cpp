/*
 * Holds the first bindings as three constant tables, for keys, mouse and controller, and hands
 * them out as spans. A row gives the number of an input, the action of its positive direction and,
 * where the input goes two ways, that of the negative one. The numbers are the same that the
 * binding rules check and the naming code turns into words.
 */
#include "game/input/default_inputs.h"

namespace {

// No scan code and no action stands here twice: a key slot has room for one action, and BindKey
// takes an action off its old key. Extended keys have the plain code plus 128, so the Up arrow is
// 200 where the 8 of the number pad is 72.
constexpr DefaultInput keys[] = {
    {1, Action::MainMenu}, // Escape

    {59, Action::HUDHelp}, // F1 to F11
    {60, Action::Geo_Up},
    {61, Action::Geo_Down},
    {62, Action::Geo_Mode},
    {64, Action::QuickSave},
    {67, Action::QuickLoad},
    {87, Action::ScreenShot},

    {41, Action::OpenConsole}, // the key left of 1, then 1 to 0
    {2, Action::AutopilotFree},
    {3, Action::AutopilotFlyToObject},
    {4, Action::AutopilotFlyInto},
    {5, Action::AutopilotWing},
    {11, Action::RenderSiluettes},
    {14, Action::Shassi}, // Backspace

    {15, Action::Booster}, // Tab, Q to ]
    {16, Action::Up},
    {17, Action::Engine_Fwd},
    {18, Action::Down},
    {19, Action::RadarMode},
    {20, Action::SelectByMouse},
    {24, Action::ShowSubtitles},
    {25, Action::ShowPager},
    {26, Action::PrevHudMode},
    {27, Action::NextHudMode},

    {30, Action::Left}, // A to '
    {31, Action::Engine_Rev},
    {32, Action::Right},
    {33, Action::SelectEnemy},
    {34, Action::AutoLanding},
    {35, Action::UseShield},
    {36, Action::Phone},
    {38, Action::Stealth},
    {40, Action::HudHeightRenderType},

    {42, Action::Physics_Special_Key}, // left Shift, Z to M
    {44, Action::RollLeft},
    {45, Action::CounterMissile},
    {46, Action::RollRight},
    {47, Action::NextViewMode},
    {48, Action::NextViewTowerMode},
    {49, Action::ExtinguishFire},
    {50, Action::ShowMissionTasks},

    {29, Action::ModifyKey}, // left Control
    {56, Action::ModifyKey_LAlt},
    {57, Action::AutoMouseMode}, // Space

    {197, Action::Pause},
    {199, Action::PrevLevelCruiserSystem}, // Home, End, Page Up, Page Down
    {207, Action::NextLevelCruiserSystem},
    {201, Action::PrevCruiserSystem},
    {209, Action::NextCruiserSystem},

    {200, Action::PitchUp}, // the arrows
    {208, Action::PitchDown},
    {203, Action::YawLeft},
    {205, Action::YawRight},

    {71, Action::FireAllLasers}, // 7 to 9 of the number pad
    {72, Action::FireAllKinetics},
    {73, Action::FireAllEnergy},
};

// Wheel up is the positive direction, so it gives NextWeapon, and wheel down gives PrevWeapon.
constexpr DefaultInput mouse[] = {
    {0, Action::PrimaryFire},
    {1, Action::SecondaryFire},
    {10, Action::NextWeapon, Action::PrevWeapon}, // the wheel
};

// The events of a hat run clockwise from up in eighths of a turn: 12 is up, 14 a quarter turn on,
// 19 up and left. Buttons begin at 49.
constexpr DefaultInput joystick[] = {
    {1, Action::YawRight, Action::YawLeft}, // X, Y, RZ
    {2, Action::PitchUp, Action::PitchDown},
    {6, Action::RollRight, Action::RollLeft},

    {12, Action::CameraObserve_Up}, // the first hat
    {13, Action::CameraObserve_Up_Right},
    {14, Action::CameraObserve_Right},
    {15, Action::CameraObserve_Down_Right},
    {16, Action::CameraObserve_Down},
    {17, Action::CameraObserve_Down_Left},
    {18, Action::CameraObserve_Left},
    {19, Action::CameraObserve_Up_Left},

    {49, Action::PrimaryFire}, // buttons
    {50, Action::SecondaryFire},
    {51, Action::CameraObserve_Center},
};

} // namespace

// The arrays live as long as the program, so a caller may keep the spans.
std::span<const DefaultInput> DefaultKeys() { return keys; }
std::span<const DefaultInput> DefaultMouse() { return mouse; }
std::span<const DefaultInput> DefaultJoystick() { return joystick; }
