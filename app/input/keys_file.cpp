/*
 * Keeps the player's bindings in an ini file, a section for each device and numbered keys for its
 * slots. Load begins with the defaults and lets valid entries replace them, and Save turns the
 * slots back into entries that Load can read. Both rest on one rule: a missing key means the
 * default, so a slot that was emptied needs an entry of its own.
 */
#include "app/input/action_bindings.h"
#include "engine/core/ini_cache.h"
#include "platform/files.h"

namespace {

constexpr const char* KeysFile = "./Keys.ini";

std::string Key(std::size_t event, const char* what) { return "Key" + std::to_string(event) + what; }

// A missing or out-of-range entry leaves the value as it was, which is the default here. With an
// end of 3 the file may say -1 to 2, and a 3 is ignored.
void Read(int& value, int end, const char* section, const std::string& key) {
    int read;
    if (IniGetInt(read, KeysFile, section, key) && read >= -1 && read < end)
        value = read;
}

template <typename Slots>
void ReadSlots(Slots& slots, const char* section) {
    for (std::size_t i = 0; i < slots.size(); ++i) {
        Read(slots[i].positive, Action::Count, section, Key(i, "Pos"));
        Read(slots[i].negative, Action::Count, section, Key(i, "Neg"));
    }
}

} // namespace

void ActionBindings::Load() {
    SetDefaults();
    ReadSlots(slots.keys, "KeyEvents");
    ReadSlots(slots.mouse, "MouseEvents");
    ReadSlots(slots.joystick, "JoystickEvents");
    for (std::size_t i = 0; i < slots.joystickTypes.size(); ++i)
        Read(slots.joystickTypes[i], 3, "JoystickEvents", Key(i, "Type"));
}

void ActionBindings::Save() const {
    const Slots defaults = DefaultSlots();
    // If the default is action 5, not a fixed one, and the slot now has 0, -1 is stored, and Load
    // takes that instead of 5. Deleting the key otherwise keeps an older entry from coming back.
    const auto write = [this](const char* section, const std::string& key, int action, int byDefault) {
        if (action > 0 && !IsFixed(action))
            WriteProfileString(KeysFile, section, key, std::to_string(action));
        else if (action <= 0 && byDefault > 0 && !IsFixed(byDefault))
            WriteProfileString(KeysFile, section, key, "-1"); // else the default would come back
        else
            DeleteProfileKey(KeysFile, section, key);
    };
    const auto writeSlots = [&](const char* section, const auto& current, const auto& byDefault) {
        for (std::size_t i = 0; i < current.size(); ++i) {
            write(section, Key(i, "Pos"), current[i].positive, byDefault[i].positive);
            write(section, Key(i, "Neg"), current[i].negative, byDefault[i].negative);
        }
    };

    ProfileBatch batch(KeysFile);
    writeSlots("KeyEvents", slots.keys, defaults.keys);
    writeSlots("MouseEvents", slots.mouse, defaults.mouse);
    writeSlots("JoystickEvents", slots.joystick, defaults.joystick);
    for (std::size_t i = 0; i < slots.joystickTypes.size(); ++i) {
        if (slots.joystickTypes[i] != 0)
            WriteProfileString(KeysFile, "JoystickEvents", Key(i, "Type"),
                               std::to_string(slots.joystickTypes[i]));
        else
            DeleteProfileKey(KeysFile, "JoystickEvents", Key(i, "Type"));
    }
}
