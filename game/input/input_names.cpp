/*
 * Turns bindings into words for the player: names of inputs, titles of actions and groups, and
 * texts in which a mark such as an action's name in brackets gives way to the input that is bound
 * to it. An action is looked up in the bindings, its event becomes a name, and that name is made
 * longer for a sentence or shorter for a button before it goes into the text. Whether the
 * controller's name is tried first hangs on namesController. Controller names are put together at
 * run time and kept in joystickEventName, which the next such name overwrites.
 */
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"
#include "platform/input.h"

#include <array>
#include <cstring>
#include <optional>
#include <utility>

namespace {

// Names by scan code, made at compile time. A code that no row fills stays null, and BindKey
// refuses such a key; 41 is one.
struct KeyNames {
    const char* of[256] = {};
    constexpr KeyNames() {
        Row(1, {"Escape", "1", "2", "3", "4", "5", "6", "7", "8", "9", "0"});
        Row(14, {"BACKSPACE", "TAB", "Q", "W", "E", "R", "T", "Y", "U", "I", "O", "P", "[", "]"});
        Row(29, {"Left Control", "A", "S", "D", "F", "G", "H", "J", "K", "L", ";", "'"});
        Row(42, {"Left Shift"});
        Row(44, {"Z", "X", "C", "V", "B", "N", "M"});
        Row(54, {"Right Shift"});
        Row(56, {"Left Alt", "SPACE"});
        Row(59, {"F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10"});
        Row(71, {"NUMPAD7", "NUMPAD8", "NUMPAD9"});
        Row(75, {"NUMPAD4", "NUMPAD5", "NUMPAD6"});
        Row(79, {"NUMPAD1", "NUMPAD2", "NUMPAD3", "NUMPAD0"});
        Row(87, {"F11", "F12"});
        Row(157, {"Right Control"});
        Row(184, {"Right Alt"});
        Row(199, {"Home", "Up", "PageUp"});
        Row(203, {"Left"});
        Row(205, {"Right"});
        Row(207, {"End", "Down", "PageDown"});
    }

private:
    // The names take codes one after another from the first: the row at 14 puts TAB at 15 and Q at
    // 16. As keyNames is constexpr, a row that ran past 255 would stop the build.
    constexpr void Row(int code, std::initializer_list<const char*> names) {
        for (const char* name : names)
            of[code++] = name;
    }
};
constexpr KeyNames keyNames;

const char* Text(const std::string& id) { return Localise("menu_redefine_" + id); }

// The name is the word written in GAME_ACTIONS. Titles are looked up by it and marks in texts
// contain it, so renaming an action there calls for the same change in the string table and in the
// texts. A number that has no action gives null.
const char* ActionName(int action) {
    switch (action) {
#define ACTION(id, name, flags)                                                                              \
    case id:                                                                                                 \
        return #name;
        GAME_ACTIONS(ACTION)
#undef ACTION
    }
    return nullptr;
}

// The place in this list is the number of the group, and GetGroupTitle makes its string id from
// it. Another order here would put titles over the wrong groups.
constexpr int groups[] = {Action::YawLeft,      Action::AutoLanding,   Action::Shassi,
                          Action::PrimaryFire,  Action::SelectByMouse, Action::ShowPager,
                          Action::NextViewMode, Action::QuickSave};

// For a lever the type says at which end it starts, and negative plays no part.
std::string DirectionText(int negative, int type) {
    if (type == 1)
        return Text("negative_then_positive");
    if (type == 2)
        return Text("positive_then_negative");
    return Text(negative ? "negative" : "positive");
}

std::optional<std::string> JoystickEventName(int event, int negative, int type) {
    static const char* const axes[] = {"X ", "Y ", "Z ", "RX ", "RY ", "RZ "};
    const auto number = [](int value) { return std::to_string(value) + " "; };
    if (event >= 1 && event <= 6)
        return FillIn(Text("joy_axis"), axes[event - 1]) + DirectionText(negative, type);
    if (event == 7 || event == 8)
        return FillIn(Text("joy_slider"), number(event - 7)) + DirectionText(negative, type);
    // A hat takes nine numbers. Event 23 is 11 after the first, so it is hat 1, place 2, both
    // counted from 0.
    if (event >= 12 && event <= 47)
        return FillIn(FillIn(Text("joy_pov"), number((event - 12) / 9)), number((event - 12) % 9));
    if (event >= 49 && event <= 80)
        return FillIn(Text("joy_button"), number(event - 49));
    return std::nullopt;
}

} // namespace

// Keys that type something have the name that stands on the player's own keyboard.
const char* ActionBindings::GetKeyName(int scanCode) const {
    // One string for each sign from 0 to 127, its second char left zero as the end. GetKeyName can
    // so return a pointer that stays valid without a buffer.
    static constexpr auto signs = [] {
        std::array<char[2], 128> names{};
        for (std::size_t i = 0; i < names.size(); ++i)
            names[i][0] = static_cast<char>(i);
        return names;
    }();
    const char* const name = scanCode >= 0 && scanCode < 256 ? keyNames.of[scanCode] : nullptr;
    // Names of one letter are the keys that type something. Scan code 16 is "Q" in the table but
    // types A on a French keyboard. Where no sign is found the name from the table stays.
    const char sign = name && !name[1] ? GetKeySign(scanCode) : '\0';
    return sign ? signs[static_cast<std::size_t>(sign)] : name;
}

const char* ActionBindings::GetMouseEventName(int event, int negative) const {
    static const char* const buttons[] = {"Mouse btn.0", "Mouse btn.1", "Mouse btn.2", "Mouse btn.3",
                                          "Mouse btn.4", "Mouse btn.5", "Mouse btn.6", "Mouse btn.7"};
    if (event >= 0 && event < 8)
        return buttons[event];
    if (event == MouseWheelEvent)
        return negative ? "Mouse wheel down" : "Mouse wheel up";
    return nullptr;
}

const char* ActionBindings::GetJoystickEventName(int event, int negative, int type) const {
    const std::optional<std::string> name = JoystickEventName(event, negative, type);
    if (!name)
        return nullptr;
    // The text is kept in the object because the caller gets a bare pointer. It holds until the
    // next controller name is made, so copy it if two are needed at once.
    joystickEventName = *name;
    return joystickEventName.c_str();
}

std::string ActionBindings::GetControllerName(int action) const {
    int negative = 0, type = 0;
    const int event = FindJoystickEventForAction(action, &negative, &type);
    std::string name = JoystickEventName(event, negative, type).value_or("");
    // Numbers and axes bring a space after them, which would show at the end of a name. An unbound
    // action has an empty name here; npos + 1 is then 0, and nothing is erased.
    name.erase(name.find_last_not_of(' ') + 1);
    return name;
}

const char* ActionBindings::GetInputName(int action) const {
    // An action without a controller input falls back to its key or mouse name. The local string
    // dies on return, so it is copied to the member first.
    if (const std::string name = namesController ? GetControllerName(action) : ""; !name.empty())
        return (joystickEventName = name).c_str();
    return GetKeyOrMouseName(action);
}

const char* ActionBindings::GetKeyOrMouseName(int action) const {
    // The Bind methods leave an action on a key or on the mouse, not on both, so the key can be
    // asked first without hiding a mouse input.
    if (const int key = FindKeyForAction(action); key >= 0)
        return GetKeyName(key);
    int negative = 0;
    const int mouse = FindMouseEventForAction(action, &negative);
    return mouse >= 0 ? GetMouseEventName(mouse, negative) : nullptr;
}

// In a sentence a mouse button has a longer name than in the list of keys.
static std::string InSentence(const char* input) {
    static constexpr std::pair<const char*, const char*> buttons[] = {
        {"Mouse btn.0", "the left mouse button"},
        {"Mouse btn.1", "the right mouse button"},
        {"Mouse btn.2", "the middle mouse button"}};
    for (const auto& [name, words] : buttons)
        if (!std::strcmp(input, name))
            return words;
    return input;
}

// Where there is little room it has a shorter one.
static std::string ShortName(std::string_view input) {
    // The first entry that begins the input wins, and what follows it is kept: "NUMPAD7" becomes
    // "Num7" and "Mouse btn.4" becomes "Mouse 4". The entry "Mouse btn." must therefore stay
    // behind those for buttons 0 to 2.
    static constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"Escape", "Esc"},
        {"BACKSPACE", "Backspace"},
        {"Left Control", "Ctrl"},
        {"Right Control", "RCtrl"},
        {"Left Shift", "LShift"},
        {"Right Shift", "RShift"},
        {"Left Alt", "LAlt"},
        {"Right Alt", "RAlt"},
        {"SPACE", "Space"},
        {"TAB", "Tab"},
        {"PageUp", "PgUp"},
        {"PageDown", "PgDn"},
        {"Mouse wheel up", "Wheel up"},
        {"NUMPAD", "Num"},
        {"Mouse wheel down", "Wheel down"},
        {"Mouse btn.0", "Left mouse"},
        {"Mouse btn.1", "Right mouse"},
        {"Mouse btn.2", "Middle mouse"},
        {"Mouse btn.", "Mouse "}};
    for (const auto& [name, shorter] : names)
        if (input.starts_with(name))
            return std::string(shorter) + std::string(input.substr(name.size()));
    return std::string(input);
}

// "[SelectEnemy]" and so on, each with what the action is replaced by.
template <class GetWords>
static std::string ReplaceMarks(std::string text, const std::string& before, const std::string& after,
                                const GetWords& getWords) {
    for (int action = 0; action < Action::Count; ++action) {
        const char* const name = ActionName(action);
        if (!name)
            continue;
        // With its brackets a mark matches a whole name: "[Up]" is not found within "[Geo_Up]".
        const std::string mark = before + name + after;
        // The search begins again at the start after each replacement, so the words put in must
        // not contain the mark itself, or the loop would not end.
        for (std::size_t place; (place = text.find(mark)) != text.npos;)
            text.replace(place, mark.size(), getWords(action));
    }
    return text;
}

std::string ActionBindings::GetShortInputName(int action) const {
    const char* const input = GetInputName(action);
    return input ? ShortName(input) : "";
}

std::string ActionBindings::GetShortKeyName(int action) const {
    // Leaves namesController aside, so this is the key or mouse name even while a controller is in
    // use.
    const char* const input = GetKeyOrMouseName(action);
    return input ? ShortName(input) : "";
}

std::string ActionBindings::NameInputs(std::string text) const {
    constexpr std::string_view hand = "[Steering]"; // in missions
    for (std::size_t place; (place = text.find(hand)) != text.npos;)
        text.replace(place, hand.size(), Localise(namesController ? "hint_stick" : "hint_mouse"));
    return ReplaceMarks(std::move(text), "[", "]", [this](int action) {
        const char* const input = GetInputName(action);
        // An action with no input is told of by its title. ReplaceMarks passes over actions
        // without a name, so there is a title to ask for.
        return InSentence(input ? input : GetActionTitle(action));
    });
}

std::string ActionBindings::NameInputsOnButton(std::string text) const {
    // The space and the round brackets belong to the mark, so they go with it when nothing is
    // bound: "Fire ([PrimaryFire])" becomes "Fire (Left mouse)" or just "Fire".
    return ReplaceMarks(std::move(text), " ([", "])", [this](int action) {
        const std::string input = GetShortInputName(action);
        return input.empty() ? input : " (" + input + ")";
    });
}

const char* ActionBindings::GetActionTitle(int action) const {
    const char* name = ActionName(action);
    return name ? Text(name) : nullptr;
}

int ActionBindings::GetGroupCount() const { return std::size(groups); }

int ActionBindings::GetGroupFirstAction(int group) const {
    return group >= 0 && group < GetGroupCount() ? groups[group] : 0;
}

const char* ActionBindings::GetGroupTitle(int group) const { return Text("group" + std::to_string(group)); }
