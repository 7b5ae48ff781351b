/*
 * Carries each input event to the game's callback. OnEvent looks up the bound action in slots and
 * passes it on as a button, a mouse movement or the strength of an axis, and Call adds the
 * modifier flags at the end. FindHeldActions asks the devices instead of the events; LetGo and
 * PressAgain compare its answer with what the game was told (told, waiting, heeded) and send the
 * calls that are due. Without an input system nothing counts as held.
 */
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

// These hear how far a stick is pushed. For all others it is a button, which is down from half its way on.
static bool TakesStrength(int action) {
    return (action >= Action::YawLeft && action <= Action::RollRight) || action == Action::Engine_Fwd;
}
static bool IsDown(float strength) { return strength > 0.5f; }

// Yaw left and right, say: each says what the other one has become, too.
static bool IsPair(int one, int other) { return one > 0 && one / 2 == other / 2; }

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
    // None is -1 and gets 0 here, so OnButton drops the action of an unbound input without a test
    // of its own.
    return action >= 0 && action < Action::Count ? actionFlags[action] : 0;
}

int ActionBindings::FindPressedAction(std::uint32_t type, std::int32_t index) const {
    if (type == KeyDown && index >= 0 && index < 256)
        return slots.keys[index].positive;
    // The multiple of ControllerButtonEvent is the button, counted from 1, and bit 8 tells a press
    // from a release. Button 1 is joystick event 49, button 32 is 80.
    const std::uint32_t button = type / ControllerButtonEvent;
    return type & 8 && button >= 1 && button <= 32 ? slots.joystick[FirstButtonEvent - 1 + button].positive
                                                   : +Action::None;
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
        // A turn of the wheel is a press that no release follows. It goes to the action bound to
        // its direction, and then OnMouseMove reports the same turn as Action::MouseWheel.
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
    if (!inputSystem)
        return actions;
    const N5InputSystem::Held& now = inputSystem->GetHeld();
    const auto add = [&](const auto& held, const Slot* inputs) {
        for (std::size_t i = 0; i < held.size(); ++i)
            if (held[i])
                actions.push_back(inputs[i].positive);
    };
    add(now.keys, slots.keys.data());
    add(now.mouseButtons, slots.mouse.data());
    add(now.controllerButtons, &slots.joystick[FirstButtonEvent]);
    for (int hat = 0; hat < static_cast<int>(now.hats.size()); ++hat)
        if (const int direction = ReadHat(now.hats[static_cast<std::size_t>(hat)]); direction >= 0)
            actions.push_back(slots.joystick[HatEvent(hat, direction)].positive);
    // Actions that take a strength are left out, as they have no pressed state on an axis. An axis
    // without a reading counts as 0; for a lever that is a strength of 0.5, which is not yet down,
    // because IsDown wants more than half.
    for (int event = 1; event <= AxisCount; ++event)
        for (const int negative : {0, 1})
            if (const int action = slots.joystick[event][negative];
                !TakesStrength(action) &&
                IsDown(GetStrength(event, negative, now.axes[event - 1].value_or(0))))
                actions.push_back(action);
    return actions;
}

bool ActionBindings::IsHeld(int action) const { return std::ranges::count(FindHeldActions(), action) > 0; }

void ActionBindings::Call(int action, std::uint32_t flags, float value, int extra) {
    if (action <= 0 || !callback)
        return;
    // A press is only noted while a device confirms it. A turn of the wheel holds nothing, so
    // LetGo won't look for its release.
    if (flags & (ActionPressed | ActionReleased))
        told[static_cast<std::size_t>(action)] = flags & ActionPressed && IsHeld(action);
    if (modifierHeld)
        flags |= ActionModifier;
    if (secondModifierHeld)
        flags |= ActionSecondModifier;
    callback(action, flags, value, extra, context);
}

// An action may have a key and a button, and a file of keys may give it more: the last one lets it go.
void ActionBindings::OnInput(int action, bool pressed, float value, std::uint32_t flags, int extra) {
    if (pressed || !IsHeld(action))
        OnButton(action, pressed, value, flags, extra);
}

// Doesn't ask whether another input still holds the action, as OnInput does; LetGo and ReleaseAll
// rely on this to release at once.
void ActionBindings::OnButton(int action, bool pressed, float value, std::uint32_t flags, int extra) {
    // Set before Call, so the press of a modifier already carries its own flag and its release no
    // longer does.
    if (action == Action::ModifyKey)
        modifierHeld = pressed;
    if (action == Action::ModifyKey_LAlt)
        secondModifierHeld = pressed;
    if (GetActionFlags(action) & (pressed ? TakesPress : TakesRelease))
        Call(action, flags | (pressed ? ActionPressed : ActionReleased), value, extra);
}

void ActionBindings::OnMouseMove(std::uint32_t axis, float value) {
    std::uint32_t flags = ActionMouseMoved;
    if (value < 0)
        flags |= ActionNegative;
    const float size = std::abs(value);
    // The wheel's action was already called by OnEvent. A movement of -3 in X calls the negative
    // action of mouse event 8 with 3 and ActionNegative, and then Action::MouseX with the same.
    if (axis + MouseX != MouseWheel)
        Call(slots.mouse[8 + axis][value <= 0], flags, size);
    Call(Action::MouseX + static_cast<int>(axis), flags, size);
}

// What the action on one side of an axis hears of its place, from 0 to 1.
float ActionBindings::GetStrength(int event, int negative, float place) const {
    // At place -0.4 an axis of type 0 gives 0.4 to its negative side and 0 to the positive one.
    // Levers ignore the side: at place 0.5, type 1 gives 0.75 and type 2 gives 0.25.
    switch (slots.joystickTypes[event]) {
    case 0:
        return std::max(negative ? -place : place, 0.0f);
    case 1:
        return (place + 1) * 0.5f;
    case 2:
        return 0.5f - place * 0.5f;
    default:
        return 0;
    }
}

void ActionBindings::OnAxis(int event, float value, std::uint32_t flags) {
    const bool isLever = slots.joystickTypes[event] != 0;
    // A lever that only trembles mustn't take back what a key has done since.
    constexpr float tremble = 0.01f;
    const std::optional<float> before = heeded[event];
    // The old place stays in heeded, so slow movement adds up: from 0.500, a reading of 0.506 is
    // ignored, but 0.512 is passed on.
    if (isLever && before && std::abs(value - *before) < tremble)
        return;
    // Written before the calls below, so that a PressLater from within the callback can clear it
    // and isn't overwritten.
    heeded[event] = value; // unless the game says otherwise
    const Slot& actions = slots.joystick[event];
    const int side = value <= 0;
    // From 0.8 to -0.3 in one event, the positive side must still hear 0, or its action would stay
    // on. For a pair the call for the negative side says that already, and only the record is
    // cleared. The first reading of an axis tells both sides.
    if (!isLever && (!before || strengths[event][!side] > 0)) { // it may have jumped over its middle
        if (IsPair(actions[side], actions[!side]))
            strengths[event][!side] = 0;
        else
            TellStrength(event, !side, value, flags);
    }
    TellStrength(event, side, value, flags);
}

void ActionBindings::TellStrength(int event, int negative, float place, std::uint32_t flags) {
    const int action = slots.joystick[event][negative];
    const bool isLever = slots.joystickTypes[event] != 0;
    // A lever has one strength for its whole way, kept at index 0. With one record for each side,
    // crossing the middle would compare it with an old value.
    const float strength = GetStrength(event, negative, place),
                before = std::exchange(strengths[event][isLever ? 0 : negative], strength);
    flags |= ActionAxisMoved;
    // A strength is passed on with each call; a button only when it crosses the half: 0.4 to 0.6
    // is a press, 0.6 to 0.8 is nothing.
    if (TakesStrength(action))
        Call(action, flags | (!isLever && negative && place != 0 ? +ActionNegative : 0u), strength);
    else if (IsDown(strength) != IsDown(before))
        OnInput(action, IsDown(strength), 0, flags);
}

// A centred hat keeps its last direction: the action hears of the release again with the next press.
void ActionBindings::OnHat(int hat, std::int32_t reading) {
    int& last = lastHatDirection[hat];
    // A reading of 13500 is direction 3; on hat 1 that is joystick event 12 + 9 + 3 = 24.
    const auto action = [&](int direction) { return slots.joystick[HatEvent(hat, direction)].positive; };
    if (last != -1)
        OnInput(action(last), false, 0, 0, last);
    if (ReadHat(reading) < 0)
        return;
    last = ReadHat(reading);
    OnInput(action(last), true, 0, 0, last);
}

void ActionBindings::LetGo() {
    if (told.none())
        return;
    std::bitset<Action::Count> held;
    for (const int action : FindHeldActions())
        if (action > 0)
            held.set(static_cast<std::size_t>(action));
    for (int action = 0; action < Action::Count; ++action)
        if (const auto at = static_cast<std::size_t>(action); told[at] && !held[at])
            OnButton(action, false, 0);
    // Needed beside the releases above: for an action without TakesRelease OnButton makes no call,
    // so Call never clears its bit.
    told &= held;
}

void ActionBindings::ReleaseAll() {
    waiting.set();
    const auto release = [this](std::span<const Slot> inputs) {
        for (const Slot& input : inputs)
            for (const int action : {input.positive, input.negative})
                OnButton(action, false, 0);
    };
    release(slots.keys);
    release(slots.mouse);
    release(slots.joystick);
    const int throttle = FindJoystickEventForAction(Action::Engine_Fwd); // what it has given stays
    for (int event = 1; event <= AxisCount; ++event)
        if (heeded[event] && slots.joystickTypes[event] == 0 && event != throttle) {
            // The move to the centre takes the strength back to 0. Forgetting the place afterwards
            // makes PressAgain pass on where the stick really stands, even if that is 0.
            OnAxis(event, 0);
            heeded[event].reset();
        }
}

void ActionBindings::PressLater(int action) {
    // The action must be a real id below Action::Count: bitset::set throws for None.
    waiting.set(static_cast<std::size_t>(action));
    for (int event = 1; event <= AxisCount; ++event)
        if (slots.joystick[event].positive == action || slots.joystick[event].negative == action)
            heeded[event].reset();
}

void ActionBindings::OnShipGivenBack() {
    for (int action = Action::YawLeft; action <= Action::Engine_Rev; ++action)
        PressLater(action);
    PressLater(Action::Physics_Special_Key);
    // Has to follow the calls of PressLater, which forget the place of each axis they concern.
    // With its present place noted as heeded, a lever is no news to PressAgain until it moves.
    for (int event = 1; event <= AxisCount && inputSystem; ++event)
        if (slots.joystickTypes[event] != 0)
            heeded[event] = inputSystem->GetHeld().axes[event - 1];
}

void ActionBindings::PressAgain() {
    if (!inputSystem)
        return;
    for (int event = 1; event <= AxisCount; ++event)
        if (const std::optional<float> place = inputSystem->GetHeld().axes[event - 1];
            place && place != heeded[event])
            OnAxis(event, *place, ActionAgain);
    if (waiting.none())
        return;
    // Emptied before the presses: what the callback hands to PressLater meanwhile is kept for the
    // next call.
    const auto now = std::exchange(waiting, {});
    // The next event of a hat releases the direction noted here, so it must be the one that is
    // held now.
    std::ranges::transform(inputSystem->GetHeld().hats, lastHatDirection.begin(), ReadHat);
    const auto press = [held = FindHeldActions(), &now, this](bool modifiers) {
        // Only actions that hear their release are pressed again, so a held key doesn't repeat a
        // single command such as ShowPager. The test of the flags comes first because it also
        // drops None, which must not index now.
        for (const int action : held)
            if (GetActionFlags(action) & TakesRelease && now[static_cast<std::size_t>(action)] &&
                (action == Action::ModifyKey || action == Action::ModifyKey_LAlt) == modifiers)
                OnButton(action, true, 0, ActionAgain);
    };
    press(true); // the others ask for them
    press(false);
}
