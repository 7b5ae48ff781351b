#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "platform/clock.h"

#include <cmath>
#include <utility>

void ActionBindings::BeginAxisCapture() {
    travel.fill({});
    for (int event = 1; inputSystem && event <= AxisCount; ++event) {
        AxisTravel& axis = travel[static_cast<std::size_t>(event)];
        axis.start = inputSystem->GetHeld().axes[event - 1];
        axis.last = axis.start.value_or(0.0f);
    }
    quietTime = 0;
    lastTime = TickCount();
}

bool ActionBindings::PollCapture(CaptureRecord& record) {
    record = {};
    if (!inputSystem)
        return false;
    const std::uint32_t now = TickCount();
    quietTime += static_cast<float>(now - std::exchange(lastTime, now)) * 0.001f;

    capture = &record;
    const auto onEvent = [](std::uint32_t type, std::int32_t index, float value, void* bindings) {
        static_cast<ActionBindings*>(bindings)->OnCaptureEvent(type, index, value);
        return 0;
    };
    const InputEventHandler previous = inputSystem->SetEventCallback({onEvent, this});
    inputSystem->ReadEvents();
    inputSystem->SetEventCallback(previous);
    capture = nullptr;
    if (!inputSystem->HasController()) // pulled out, its axes went back by themselves
        BeginAxisCapture();

    if (record.scanCode >= 0 || record.mouseEvent >= 0 || record.joystickEvent >= 0)
        return true;
    return quietTime > 0.7f && FindMovedAxis(record);
}

// The last press of a frame counts, whatever is let go, moves or trembles after it.
void ActionBindings::OnCaptureEvent(std::uint32_t type, std::int32_t index, float value) {
    if (type == KeyDown) {
        *capture = {.scanCode = index};
    } else if (type >= MousePressed && type < MouseX) {
        *capture = {.mouseEvent = static_cast<int>(type - MousePressed)};
    } else if (type == MouseWheel) {
        *capture = {.mouseEvent = MouseWheelEvent, .negative = value <= 0};
    } else if (type >= ControllerButtonEvent) {
        if (type & 8)
            *capture = {.joystickEvent =
                            static_cast<int>(FirstButtonEvent - 1 + type / ControllerButtonEvent)};
    } else if (type >= 9 * AxisEvent) {
        if (index >= 0 && index < 36000)
            *capture = {.joystickEvent = HatEvent(static_cast<int>(type / AxisEvent) - 9, index / 4500)};
    } else if (type >= AxisEvent) {
        TrackAxis(travel[type / AxisEvent], value);
    }
}

void ActionBindings::TrackAxis(AxisTravel& axis, float value) {
    const bool negative = value < 0;
    const float size = std::abs(value);
    if (!axis.start)
        axis.start = axis.last = value;
    if ((std::exchange(axis.last, value) < 0) != negative) // a quick hand is told of at the ends only
        axis.minimum[0] = axis.minimum[1] = 0;
    if (size < axis.minimum[negative]) {
        axis.minimum[negative] = size;
        quietTime = 0;
    }
    if (size > axis.maximum[negative]) {
        axis.maximum[negative] = size;
        axis.seenDirection = negative ? 2 : 1;
        quietTime = 0;
    }
}

// An axis counts when it was moved one way and then left alone. With two of them nobody knows which was
// meant, and the wait begins anew. What stood at an end is a lever, which may go from there to the other end.
bool ActionBindings::FindMovedAxis(CaptureRecord& record) {
    for (std::size_t event = 0; event < travel.size(); ++event) {
        const AxisTravel& axis = travel[event];
        const float start = axis.start.value_or(0.0f);
        const bool isLever = std::abs(start) > 0.5f;
        for (int negative : {0, 1}) {
            if (axis.maximum[negative] - axis.minimum[negative] <= 0.3f)
                continue;
            if (record.joystickEvent == static_cast<int>(event) && (isLever || std::abs(axis.last) > 0.5f))
                continue; // it was moved from one end to the other
            if (record.joystickEvent >= 0) {
                record = {};
                BeginAxisCapture();
                return false;
            }
            const bool oneWay = (axis.maximum[negative] > 0.5f) != (axis.maximum[!negative] > 0.5f);
            record.joystickEvent = static_cast<int>(event);
            record.negative = negative;
            record.joystickType = isLever ? (start < 0 ? 1 : 2) : oneWay ? 0 : axis.seenDirection;
        }
    }
    return record.joystickEvent >= 0;
}
