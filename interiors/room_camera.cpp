/*
 * Turns mouse, wheel and held keys into the place, direction and field of view of an eye in a
 * room. OnInput takes the events as they come, Update applies what lasts, such as held keys or a
 * held left button, and TakeClick hands out a finished click once. Moving, turning and zooming by
 * hand depend on Allows, whereas the setters work regardless. GoTo remembers where the eye stood,
 * GoBack returns there and StandAt forgets it.
 */
#include "interiors/room_camera.h"

#include "engine/core/input_events.h"
#include "engine/gui/window.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr float NearPlane = 0.1f, FarPlane = 400;
constexpr float LowestLook = -2;     // radians of pitch; nobody looks at his own feet
constexpr float TurnByMouse = 0.02f; // radians for each per cent of the screen
constexpr float NarrowestFov = 0.13f, WidestFov = 2.6f;

enum Key {
    A = 30,
    S = 31,
    Z = 44,
    X = 45,
    LeftShift = 42,
    RightShift = 54,
    LeftAlt = 56,
    RightAlt = 184,
    Up = 200,
    Left = 203,
    Right = 205,
    Down = 208,
};
constexpr std::uint32_t LeftButton = 0, RightButton = 1, MiddleButton = 2;

} // namespace

// ---- Where it looks

void RoomCamera::SetRotation(const N5mVector& angles) {
    // A pitch of 0 looks straight up, -Pi / 2 is level and -Pi is straight down.
    rotation = {std::clamp(angles.x, -Pi, 0.f), angles.y, angles.z};
}

N5mVector RoomCamera::GetDirection() const {
    const N5mMatrix turn = GetTransform();
    return {turn.x.z, turn.y.z, turn.z.z};
}

void RoomCamera::SetDirection(const N5mVector& direction) {
    N5mVector unit;
    // A unit vector has a squared length of 1; less than a half means that no direction was given,
    // and the rotation stays.
    if (NormalizeFloatVector(unit, direction).LengthSquared() < 0.5f)
        return;
    // Straight up and down have no side to turn to.
    const float across = std::hypot(unit.x, unit.y);
    const float yaw = across > 1e-6f ? std::atan2(-unit.x, -unit.y) : rotation.y;
    // For (0, -1, 0) the pitch is asin(0) - Pi / 2, which is level, and the yaw is 0. A negative
    // yaw gets a whole turn added: -Pi / 2 becomes 3 * Pi / 2.
    SetRotation({std::asin(std::clamp(unit.z, -1.f, 1.f)) - Pi / 2, yaw < 0 ? yaw + 2 * Pi : yaw, 0});
}

N5mMatrix RoomCamera::GetTransform() const {
    N5mMatrix yaw, pitch;
    return yaw.RotationZ(rotation.y) * pitch.RotationX(rotation.x);
}

N5mMatrix RoomCamera::GetView() const {
    N5mMatrix move;
    return move.Translation(-eye) * GetTransform();
}

N5mMatrix RoomCamera::GetProjection() const {
    N5mMatrix projection;
    return N5mMatrix::PerspectiveFov(projection, fov, Aspect, NearPlane, FarPlane);
}

void RoomCamera::GoTo(const N5mVector& place) {
    // Only the first of several moves is remembered, so GoBack returns to where they began.
    if (!left)
        left = Place{eye, rotation};
    eye = place;
}

bool RoomCamera::GoBack() {
    if (!left)
        return false;
    eye = left->eye;
    SetRotation(left->rotation);
    left.reset();
    return true;
}

void RoomCamera::StandAt(const N5mVector& place) {
    eye = place;
    left.reset();
}

// ---- The player's hands

void RoomCamera::Turn(float pitch, float yaw) {
    // By hand the pitch stops at -2, about 0.43 below level; SetRotation alone would allow -Pi.
    SetRotation({std::max(rotation.x + pitch, LowestLook), rotation.y + yaw, rotation.z});
}

void RoomCamera::OnInput(std::uint32_t type, float value, float frameTime) {
    constexpr float shortClick = 0.3f;
    // Types below MousePressed are releases, and the type itself is then the number of the button.
    if (type < MousePressed) {
        buttons.reset(type);
        clicked |= type == LeftButton && pressMayClick;
        if (type == MiddleButton && Allows(Zooms))
            fov = NormalFov;
    } else if (type < MouseX) {
        buttons.set(type - MousePressed);
        if (type == MousePressed + LeftButton) {
            clicked = false; // one that nobody took
            pressMayClick = Allows(Turns);
            pressesSomething = pointsAtSomething;
            // With frames of 0.1 seconds this gives 0.4 seconds instead of 0.3.
            clickTime = std::max(4 * frameTime, shortClick); // also when few pictures come in a second
        }
    } else if (type == MouseX || type == MouseY) {
        const float turn = -value * TurnByMouse;
        if (buttons[RightButton] && Allows(Turns))
            type == MouseX ? Turn(0, turn) : Turn(turn, 0);
    } else if (type == MouseWheel) {
        if (Allows(Zooms))
            fov = std::clamp(fov + value * 0.002f, NarrowestFov, WidestFov);
    }
}

void RoomCamera::LetGo() { buttons.reset(); }

// The click is used up even when it came too late. A late one still counts if the press has stayed
// on something.
bool RoomCamera::TakeClick() { return std::exchange(clicked, false) && (clickTime > 0 || pressesSomething); }

void RoomCamera::Move(float time) {
    const bool alt = keys[LeftAlt] || keys[RightAlt], fast = keys[LeftShift] || keys[RightShift];
    N5mVector ahead = GetDirection();
    // With the height removed before normalizing, the walking speed doesn't depend on the pitch.
    ahead.z = 0;
    NormalizeFloatVector(ahead, ahead);
    const auto push = [&](bool plus, bool minus) {
        return time * static_cast<float>(int(plus) - int(minus));
    };
    const float slow = fast ? 3.f : 1.f;
    // With Alt the arrows shift the eye sideways and up or down; A and Z then do nothing, while S
    // and X work either way.
    if (alt)
        eye += N5mVector{ahead.y, -ahead.x, 0} * (push(keys[Left], keys[Right]) * slow);
    else
        eye += ahead * (push(keys[A] || keys[Up], keys[Z] || keys[Down]) * (fast ? 3.5f : 1.5f));
    eye.z += push(keys[S] || (alt && keys[Up]), keys[X] || (alt && keys[Down])) * slow;
}

void RoomCamera::Update(float time, const N5wPoint& cursor, const std::bitset<256>& heldKeys) {
    constexpr float turnToCursor = 0.01f * 1.5f; // radians a second for each per cent from the middle
    clickTime = std::max(clickTime - time, 0.f);
    keys = heldKeys;
    if (Allows(Moves))
        Move(time);
    if (!Allows(Turns))
        return;
    if (!keys[LeftAlt] && !keys[RightAlt]) {
        const auto push = [&](Key plus, Key minus) {
            return time * static_cast<float>(int(keys[plus]) - int(keys[minus]));
        };
        const float pitch = push(Up, Down), yaw = push(Left, Right);
        if (pitch != 0 || yaw != 0)
            Turn(pitch, yaw);
    }
    // Once the cursor has left what it pointed at, this stays false until the next press.
    pressesSomething = pressesSomething && pointsAtSomething;
    // Turning waits until the press is too long for a click. With the cursor at x = 90 the yaw
    // changes by -40 * 0.015 = -0.6 radians a second.
    if (buttons[LeftButton] && clickTime <= 0 && !pressesSomething)
        Turn(-(cursor.y - 50) * turnToCursor * time, -(cursor.x - 50) * turnToCursor * time);
}
