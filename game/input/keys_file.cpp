/*
 * Loads and saves which action each event of the keyboard, mouse and joystick sets off, as text in
 * a profile file. Load starts from the defaults and lets usable entries replace single slots, so a
 * missing or spoilt entry does no harm beyond its own slot. Save must therefore write an emptied
 * slot explicitly. Both build the entry names with Key.
 */
#include "engine/core/number_text.h"
#include "game/input/action_bindings.h"
#include "platform/files.h"

#include <string>
#include <unordered_map>

namespace {

constexpr const char* KeysFile = "./Keys.ini";

// Event 12 with "Pos" gives Key12Pos.
std::string Key(std::size_t event, const char* what) { return "Key" + std::to_string(event) + what; }

// As the file is now: players copy theirs from other machines while the game runs.
class KeysSection {
public:
    // A line is split at its first equals sign, and lines without one are skipped. When a key
    // comes twice the first line wins, because emplace doesn't replace.
    explicit KeysSection(const char* section) {
        for (const std::string& line : ReadProfileSection(KeysFile, section))
            if (const std::size_t equals = line.find('='); equals != line.npos)
                values.emplace(line.substr(0, equals), line.substr(equals + 1));
    }

    // Leaves the value as it was unless the entry is a number from -1 to end - 1. With end 3, "2"
    // is taken and "3" is ignored.
    void Read(int& value, int end, const std::string& key) const {
        const auto found = values.find(key);
        if (found == values.end() || !HoldsNumber(found->second))
            return;
        const int read = LeadingInteger(found->second);
        if (read >= -1 && read < end)
            value = read;
    }

    template <typename Slots>
    void ReadSlots(Slots& slots) const {
        for (std::size_t i = 0; i < slots.size(); ++i) {
            Read(slots[i].positive, Action::Count, Key(i, "Pos"));
            Read(slots[i].negative, Action::Count, Key(i, "Neg"));
        }
    }

private:
    std::unordered_map<std::string, std::string> values;
};

} // namespace

void ActionBindings::Load() {
    SetDefaults();
    KeysSection("KeyEvents").ReadSlots(slots.keys);
    KeysSection("MouseEvents").ReadSlots(slots.mouse);
    // Kept, because the slots and the types come from the same section.
    const KeysSection joystick("JoystickEvents");
    joystick.ReadSlots(slots.joystick);
    for (std::size_t i = 0; i < slots.joystickTypes.size(); ++i)
        joystick.Read(slots.joystickTypes[i], 3, Key(i, "Type"));
}

void ActionBindings::Save() const {
    const Slots defaults = DefaultSlots();
    // With a default of 5, a slot changed to 7 is written as 7 and an emptied one as -1. Fixed
    // actions and slots that are empty by default get no entry, and an old one is removed.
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
