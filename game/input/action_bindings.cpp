#include "game/input/action_bindings.h"

#include "game/input/default_inputs.h"
#include "game/input/input_system.h"
#include "platform/input.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

// From 0 to 7, clockwise from up; -1 for a centred hat.
static int ReadHat(std::int32_t reading) { return reading < 0 || reading >= 36000 ? -1 : reading / 4500; }

ActionBindings::ActionBindings() {
#define ACTION(id, name, flags)                                                                              \
    {                                                                                                        \
        using namespace action_kinds;                                                                        \
        actionFlags[id] = flags;                                                                             \
    }
    GAME_ACTIONS(ACTION)
#undef ACTION
    for (int raw : {Action::MouseX, Action::MouseY, Action::MouseWheel})
        actionFlags[raw] = RawMouse;
    for (int key : {Action::Pause, Action::OpenConsole})
        actionFlags[key] = TakesPress;
    SetDefaults();
}

void ActionBindings::SetActionCallback(ActionCallback newCallback, void* newContext) {
    callback = newCallback;
    context = newContext;
}

void ActionBindings::SetInputSystem(N5InputSystem* system) { inputSystem = system; }

std::uint32_t ActionBindings::GetActionFlags(int action) const {
    return action >= 0 && action < Action::Count ? actionFlags[action] : 0;
}

void ActionBindings::SetDefaults() { slots = DefaultSlots(); }

ActionBindings::Slots ActionBindings::DefaultSlots() {
    Slots slots;
    for (const DefaultInput& input : DefaultKeys())
        slots.keys[input.event] = {input.positive, input.negative};
    for (const DefaultInput& input : DefaultMouse())
        slots.mouse[input.event] = {input.positive, input.negative};
    for (const DefaultInput& input : DefaultJoystick())
        slots.joystick[input.event] = {input.positive, input.negative};
    return slots;
}

// Dispatching

int ActionBindings::Dispatch(std::uint32_t type, std::int32_t index, float value, void* bindings) {
    static_cast<ActionBindings*>(bindings)->OnEvent(type, index, value);
    return 0;
}

void ActionBindings::OnEvent(std::uint32_t type, std::int32_t index, float value) {
    if (type == KeyDown || type == KeyUp) {
        if (index >= 0 && index < 256)
            OnInput(slots.keys[index].positive, type == KeyDown, 0);
    } else if (type < MouseX) {
        OnInput(slots.mouse[type % MousePressed].positive, type >= MousePressed, value);
    } else if (type <= MouseWheel) {
        if (type == MouseWheel)
            OnButton(slots.mouse[MouseWheelEvent][value <= 0], true, value);
        OnMouseMove(type - MouseX, value);
    } else if (type >= ControllerButtonEvent) {
        const std::uint32_t button = type / ControllerButtonEvent;
        if (button <= 32)
            OnInput(slots.joystick[FirstButtonEvent - 1 + button].positive, type & 8, 0);
    } else if (type >= AxisEvent) {
        const int control = static_cast<int>(type / AxisEvent);
        if (control <= 8)
            OnAxis(control, value);
        else if (control <= 12)
            OnHat(control - 9, index);
    }
}

std::vector<int> ActionBindings::FindHeldActions() const {
    std::vector<int> actions;
    const auto add = [&](const auto& held, const Slot* inputs) {
        for (std::size_t i = 0; i < held.size(); ++i)
            if (held[i])
                actions.push_back(inputs[i].positive);
    };
    if (inputSystem) {
        add(inputSystem->GetHeld().keys, slots.keys.data());
        add(inputSystem->GetHeld().mouseButtons, slots.mouse.data());
        add(inputSystem->GetHeld().controllerButtons, &slots.joystick[FirstButtonEvent]);
        for (int hat = 0; const std::int32_t reading : inputSystem->GetHeld().hats) {
            if (const int direction = ReadHat(reading); direction >= 0)
                actions.push_back(slots.joystick[HatEvent(hat, direction)].positive);
            ++hat;
        }
    }
    return actions;
}

bool ActionBindings::IsHeld(int action) const {
    return std::ranges::count(FindHeldActions(), action) > 0;
}

void ActionBindings::Call(int action, std::uint32_t flags, float value, int extra) {
    if (action <= 0 || !callback)
        return;
    if (modifierHeld)
        flags |= ActionModifier;
    if (secondModifierHeld)
        flags |= ActionSecondModifier;
    callback(action, flags, value, extra, context);
}

// An action may have a key and a button, and a file of keys may give it more: the last one lets it go.
void ActionBindings::OnInput(int action, bool pressed, float value) {
    if (pressed || std::ranges::count(FindHeldActions(), action) == 0)
        OnButton(action, pressed, value);
}

void ActionBindings::OnButton(int action, bool pressed, float value, std::uint32_t flags) {
    if (action == Action::ModifyKey)
        modifierHeld = pressed;
    if (action == Action::ModifyKey_LAlt)
        secondModifierHeld = pressed;
    if (GetActionFlags(action) & (pressed ? TakesPress : TakesRelease))
        Call(action, flags | (pressed ? ActionPressed : ActionReleased), value);
}

void ActionBindings::OnMouseMove(std::uint32_t axis, float value) {
    std::uint32_t flags = ActionMouseMoved;
    if (value < 0)
        flags |= ActionNegative;
    const float size = std::abs(value);
    if (axis + MouseX != MouseWheel)
        Call(slots.mouse[8 + axis][value <= 0], flags, size);
    Call(Action::MouseX + static_cast<int>(axis), flags, size);
}

void ActionBindings::OnAxis(int event, float value) {
    // A lever that only trembles mustn't take back what a key has done since.
    constexpr float tremble = 0.01f;
    if (const std::optional<float> before = heeded[event]; before && slots.joystickTypes[event] != 0)
        if (value == *before || (std::abs(value) < 1 && std::abs(value - *before) < tremble))
            return;
    const bool crosses = heeded[event] && (*heeded[event] > 0) != (value > 0);
    heeded[event] = value; // unless the game says otherwise
    const int action = slots.joystick[event][value <= 0];
    // A stick that is let go jumps over its middle, where nothing may listen.
    if (crosses && action == Action::None && slots.joystickTypes[event] == 0)
        return Call(slots.joystick[event][value > 0], ActionAxisMoved | (value > 0 ? ActionNegative : 0), 0);
    switch (slots.joystickTypes[event]) {
    case 0:
        if (value < 0)
            return Call(action, ActionAxisMoved | ActionNegative, -value);
        return Call(action, ActionAxisMoved, value);
    case 1:
        return Call(action, ActionAxisMoved, (value + 1) * 0.5f);
    case 2:
        return Call(action, ActionAxisMoved, 0.5f - value * 0.5f);
    default:
        return Call(action, ActionAxisMoved, 0);
    }
}

// A centred hat keeps its last direction: the action hears of the release again with the next press.
void ActionBindings::OnHat(int hat, std::int32_t reading) {
    int& last = lastHatDirection[hat];
    const auto action = [&](int direction) { return slots.joystick[HatEvent(hat, direction)].positive; };
    if (last != -1)
        Call(action(last), ActionReleased, 0, last);
    if (ReadHat(reading) < 0)
        return;
    last = ReadHat(reading);
    Call(action(last), ActionPressed, 0, last);
}

void ActionBindings::ReleaseAll() {
    waiting.set();
    const auto release = [this](std::span<const Slot> inputs) {
        for (const Slot& input : inputs)
            OnButton(input.positive, false, 0);
    };
    release(slots.keys);
    release(slots.mouse);
    release(std::span(slots.joystick).subspan(HatEvent(0, 0)));
    for (int event = 1; event <= AxisCount; ++event)
        if (heeded[event] && slots.joystickTypes[event] == 0) { // levers stand where they are
            OnAxis(event, 0);
            heeded[event].reset();
        }
}

void ActionBindings::PressLater(int action) {
    waiting.set(static_cast<std::size_t>(action));
    for (int event = 1; event <= AxisCount; ++event)
        if (slots.joystick[event].positive == action || slots.joystick[event].negative == action)
            heeded[event].reset();
}

void ActionBindings::OnEnginesStopped() {
    for (int action = Action::YawLeft; action <= Action::Engine_Rev; ++action)
        PressLater(action);
}

// Modifiers first: the others ask for them.
void ActionBindings::PressAgain() {
    if (waiting.none())
        return;
    const auto now = std::exchange(waiting, {});
    if (inputSystem) {
        std::ranges::transform(inputSystem->GetHeld().hats, lastHatDirection.begin(), ReadHat);
        for (int event = 1; event <= AxisCount; ++event)
            if (const std::optional<float> place = inputSystem->GetHeld().axes[event - 1];
                place && place != heeded[event])
                OnAxis(event, *place);
    }
    const auto press = [held = FindHeldActions(), &now, this](bool modifiers) {
        for (const int action : held)
            if (GetActionFlags(action) & TakesRelease && now[static_cast<std::size_t>(action)] &&
                (action == Action::ModifyKey || action == Action::ModifyKey_LAlt) == modifiers)
                OnButton(action, true, 0, ActionAgain);
    };
    press(true);
    press(false);
}
