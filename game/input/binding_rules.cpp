/*
 * Decides which input may carry which action, and moves an action from its old input to a new one.
 * A Bind method asks first whether the input suits the action and whether a fixed action stands in
 * the way, then has a Leave method take the action off its old place, and writes the slot last.
 * Keys and mouse share one place for an action while the controller has its own, so an action can
 * stand on a key and on a joystick at once. The slots are the state they share.
 */
#include "game/input/action_bindings.h"

#include <utility>

namespace {

constexpr std::uint32_t Button = TakesPress | TakesRelease, Step = TakesPress;

// What an input can tell an action.
std::uint32_t MouseAbilities(int event) {
    if (event >= 0 && event < 8)
        return Button;
    return event == 10 ? Step : 0; // the wheel
}

std::uint32_t JoystickAbilities(int event) {
    if (event >= 1 && event <= 8)
        return TakesAxis;
    return (event >= 12 && event <= 47) || (event >= 49 && event <= 80) ? Button : 0;
}

// The wheel tells of no release, so it gets actions that take a press and don't wait for a
// release. A button serves an action that takes a press, whether or not it wants the release too.
// An axis needs TakesAxis, and abilities of 0 suit nothing.
bool Suits(std::uint32_t abilities, std::uint32_t action) {
    if (abilities == Step)
        return (action & TakesPress) && !(action & TakesRelease);
    return abilities == Button ? action & TakesPress : action & abilities;
}

// The first slot with the action: its place and direction, or -1.
template <typename Slots>
std::pair<int, int> Find(const Slots& slots, int action) {
    for (std::size_t i = 0; i < slots.size(); ++i) {
        for (int negative : {0, 1}) {
            if (slots[i][negative] == action)
                return {static_cast<int>(i), negative};
        }
    }
    return {-1, 0};
}

void Give(int* out, int value) {
    if (out)
        *out = value;
}

} // namespace

int ActionBindings::FindKeyForAction(int action, int* negative) const {
    Give(negative, 0);
    for (std::size_t key = 0; key < slots.keys.size(); ++key) {
        if (slots.keys[key].positive == action)
            return static_cast<int>(key);
    }
    return -1;
}

std::vector<int> ActionBindings::FindFreeDigits() const {
    // Scan codes: 2 is the key 1, and 11 is the key 0, which stands after 9.
    constexpr int one = 2, zero = 11;
    std::vector<int> free;
    for (int key = one; key <= zero; ++key)
        if (slots.keys[static_cast<std::size_t>(key)].positive == Action::None)
            free.push_back(key);
    return free;
}

int ActionBindings::FindMouseEventForAction(int action, int* negative) const {
    const auto [event, direction] = Find(slots.mouse, action);
    Give(negative, direction);
    return event;
}

int ActionBindings::FindJoystickEventForAction(int action, int* negative, int* type) const {
    const auto [event, direction] = Find(slots.joystick, action);
    Give(negative, direction);
    // Without an event there is no type to read, and -1 must not become an index.
    Give(type, event < 0 ? 0 : slots.joystickTypes[event]);
    return event;
}

bool ActionBindings::IsFixed(int action) const {
    return action > 0 && !(GetActionFlags(action) & Redefinable);
}

bool ActionBindings::LeaveKeyAndMouse(int action) {
    // Both places are looked up before either is cleared, so a refusal changes nothing. A fixed
    // action with no key or mouse input yet passes, and so can get its first one.
    const int key = FindKeyForAction(action);
    const auto [event, negative] = Find(slots.mouse, action);
    if ((key >= 0 || event >= 0) && IsFixed(action))
        return false;
    if (key >= 0)
        slots.keys[key].positive = Action::None;
    if (event >= 0)
        slots.mouse[event][negative] = Action::None;
    return true;
}

bool ActionBindings::LeaveJoystick(int action) {
    const auto [event, negative] = Find(slots.joystick, action);
    if (event < 0)
        return true;
    if (IsFixed(action))
        return false;
    // A lever is bound from end to end.
    if (std::exchange(slots.joystickTypes[event], 0) != 0)
        slots.joystick[event] = {};
    slots.joystick[event][negative] = Action::None;
    return true;
}

bool ActionBindings::BindKey(int scanCode, int action) {
    // The order matters: GetKeyName turns away codes outside 0 to 255 before they index the slots,
    // and LeaveKeyAndMouse comes last because it already changes them.
    if (!Suits(Button, GetActionFlags(action)) || !GetKeyName(scanCode) ||
        IsFixed(slots.keys[scanCode].positive) || !LeaveKeyAndMouse(action))
        return false;
    slots.keys[scanCode].positive = action;
    return true;
}

bool ActionBindings::BindMouseEvent(int event, int action, int negative) {
    if (!Suits(MouseAbilities(event), GetActionFlags(action)) || !GetMouseEventName(event, negative) ||
        IsFixed(slots.mouse[event][negative]) || !LeaveKeyAndMouse(action))
        return false;
    slots.mouse[event][negative] = action;
    return true;
}

bool ActionBindings::BindJoystickEvent(int event, int action, int negative, int type) {
    if (!Suits(JoystickAbilities(event), GetActionFlags(action)) ||
        IsFixed(slots.joystick[event][negative]) || !LeaveJoystick(action))
        return false;
    const bool wasLever = std::exchange(slots.joystickTypes[event], type) != 0, isLever = type != 0;
    // A lever holds its action at both ends: type 1 on event 2 fills [2][0] and [2][1]. When a
    // lever becomes a plain axis its other end is emptied, or the old action would stay there.
    if (wasLever || isLever)
        slots.joystick[event][!negative] = isLever ? action : +Action::None;
    slots.joystick[event][negative] = action;
    if (isLever) // it was moved to be chosen, not to fly
        OnShipGivenBack();
    return true;
}
