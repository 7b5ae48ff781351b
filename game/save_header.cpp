/*
 * Turns the description of a saved game into a script of variable declarations, and fills it again
 * from the values that such a script has left. Both ways walk the same table, so what is written
 * under a name is also looked for under it. A reader first makes a SavedValues, which runs the
 * block, and then hands it over here.
 */
#include "game/save_header.h"

#include "engine/script/native.h"
#include "game/saved_file.h"

namespace {

constexpr std::size_t Longest = 1000; // letters: a stranger's text doesn't hold up the page

// The loops take a row apart by position, as name, text and flag, so the order of these fields
// matters. Where a flag is set, the text isn't touched.
constexpr struct {
    const char* name;
    std::string SaveHeader::*text;
    bool SaveHeader::*flag = nullptr; // instead of a text
} Values[] = {
    {"IsAutoSave", nullptr, &SaveHeader::automatic},
    {"IsQuickSave", nullptr, &SaveHeader::quick},
    {"SaveDescription", &SaveHeader::description},
    {"SaveSystem", &SaveHeader::system},
    {"SavePlanet", &SaveHeader::planet},
    {"SaveBase", &SaveHeader::base},
    {"SaveUserComment", &SaveHeader::userComment},
    {"SaveIgnoreInMenu", nullptr, &SaveHeader::ignoreInMenu},
    {"SaveMissionName", &SaveHeader::missionName},
};

} // namespace

std::string WriteSaveHeader(const SaveHeader& header) {
    std::string script;
    for (const auto& [name, text, flag] : Values)
        script += (script.empty() ? "" : "\t\t\t\t\t\t\t\t\t") + std::string("var ") + name + "='" +
                  (flag ? header.*flag ? "1" : "0" : std::string(EscapeScriptText(header.*text))) + "';";
    return script;
}

std::optional<SaveHeader> ReadSaveHeader(SavedValues& values) {
    SaveHeader header;
    bool isDescribed = false;
    for (const auto& [name, text, flag] : Values) {
        const N5cHandle value = values.Find(name);
        N5String found;
        if (flag)
            header.*flag = value.GetNumber() != 0;
        else if (value && value->ToString(found) == ScriptResult::Success) {
            header.*text = found.View().substr(0, Longest);
            // An empty description counts too: it is enough that the variable is there and gives a
            // text.
            isDescribed = isDescribed || text == &SaveHeader::description;
        }
    }
    return isDescribed ? std::optional(header) : std::nullopt;
}
