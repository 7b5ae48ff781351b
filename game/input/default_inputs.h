#pragma once

#include "game/input/actions.h"

#include <span>

// The bindings that a new player finds.
struct DefaultInput {
    int event; // scan code, mouse event or joystick event
    int positive;
    int negative = Action::None;
};
std::span<const DefaultInput> DefaultKeys();
std::span<const DefaultInput> DefaultMouse();
std::span<const DefaultInput> DefaultJoystick();
