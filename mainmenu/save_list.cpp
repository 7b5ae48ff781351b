#include "mainmenu/save_list.h"

#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "engine/script/code_words.h"
#include "engine/script/exception.h"
#include "platform/files.h"
#include "world/world.h"

#include <algorithm>
#include <optional>

namespace {

// Nothing for a save that is not to be listed. One with a damaged header is, by its file's name: else nobody
// could delete it, and would hear of it whenever he opens the list. Its game may still be whole.
std::optional<SaveEntry> ReadCompiledSave(const std::string& path, const std::string& fileName) {
    SavedValues values(path, HeaderBlock);
    std::optional<SaveHeader> header = ReadSaveHeader(values);
    if (!header && values.IsDamaged())
        header = {.description = fileName};
    if (!header || header->ignoreInMenu)
        return {};
    SaveEntry save{*header};
    save.compiled = true;
    save.unread = values.IsDamaged();
    save.damaged = save.unread && (values.IsForeign() || !ReadSavedState(path));
    return save;
}

std::optional<SaveEntry> ReadSave(const std::string& path, const std::string& fileName) {
    try {
        if (IsCompiledScriptFile(path))
            return ReadCompiledSave(path, fileName);
    } catch (const N5cException&) {
        return {}; // can't be opened
    }
    SaveEntry save;
    save.description = fileName;
    return save;
}

bool StandsBefore(const SaveEntry& save, const SaveEntry& other, bool textSavesLast) {
    if (save.compiled)
        return other.lastWrite <= save.lastWrite || !other.compiled;
    if (textSavesLast)
        return !other.compiled && N5String(other.path).CompareCString(save.path.c_str()) >= 0;
    return other.lastWrite <= save.lastWrite;
}

} // namespace

std::vector<SaveEntry> FindSaves(const std::string& folder, bool textSavesLast) {
    std::vector<SaveEntry> saves;
    for (const FoundFile& file : FindFiles(folder + "*.n5c")) {
        std::optional<SaveEntry> save = ReadSave(folder + file.name, file.name);
        if (!save)
            continue;
        save->path = folder + file.name;
        save->lastWrite = file.lastWrite;
        const auto place = std::find_if(saves.begin(), saves.end(), [&](const SaveEntry& other) {
            return StandsBefore(*save, other, textSavesLast);
        });
        saves.insert(place, std::move(*save));
    }
    return saves;
}

// In a statement an argument stands before its function, a value before its name, and a path from its end to
// its start: LocationSystems[...]['Locations'][...]['Location']['Objects']['PlayerShip'].
std::string FindObstacle(const std::string& path, const dmWorld* world) {
    const std::optional<ScriptCode> state = ReadSavedState(path);
    if (!state)
        return Localise("menu_game_damaged");
    const auto count = static_cast<std::uint32_t>(state->size());
    std::vector<std::string_view> texts;
    for (std::uint32_t at = 0; at < count; at += ScriptInstructionSize(state->data(), count, at)) {
        const auto word = static_cast<ScriptWord>((*state)[at]);
        if (word == ScriptWord::PushString)
            texts.push_back(TextAt(*state, at));
        const auto end = texts.end();
        if (word == ScriptWord::LoadVar && texts.size() > 1 && end[-1] == "include_once" &&
            !FileExists(end[-2]))
            return FillIn(Localise("menu_game_without_mission"), end[-2]);
        if (word != ScriptWord::Assign)
            continue;
        if (world && texts.size() > 7 && end[-7] == "PlayerShip" && end[-6] == "Objects") {
            if (!world->FindLocation(end[-4]))
                return Localise("menu_game_without_ship");
            const auto model = std::find(texts.begin() + 1, end, "Model"); // its parts may have others
            if (model != end && !world->FindEquipment(model[-1]))
                return FillIn(Localise("menu_game_without_type"), model[-1]);
        }
        texts.clear();
    }
    return {};
}

std::string FindNewestSave(const std::string& folder, const dmWorld* world) {
    for (const SaveEntry& save : FindSaves(folder, true))
        if (save.compiled && !save.damaged && FindObstacle(save.path, world).empty())
            return save.path;
    return {};
}

// Two lines at most: a list doesn't show a row that is higher than itself. As much as there is room for
// stands in the last one: the time is what tells one stop from the other.
std::string LoadGameListBox::BreakLine(std::string text) const {
    std::ranges::replace(text, '\n', ' ');
    if (HasRoomFor(text))
        return text;
    const auto findComma = [&](std::size_t before) {
        return std::string_view(text).substr(0, before).rfind(", ");
    };
    std::size_t last = text.npos;
    for (std::size_t comma = findComma(text.npos); comma != text.npos; comma = findComma(comma)) {
        if (!HasRoomFor(std::string_view(text).substr(comma + 2)))
            break;
        last = comma;
    }
    if (last != text.npos)
        text[last + 1] = '\n';
    return text;
}

void LoadGameListBox::AddSave(SaveEntry save) {
    AddItem(BreakLine(save.description));
    saves.push_back(std::move(save));
}

const SaveEntry* LoadGameListBox::GetSelectedSave() const {
    const int row = GetSelection();
    return row >= 0 && row < GetCount() ? &saves[static_cast<std::size_t>(row)] : nullptr;
}

void LoadGameListBox::ClearSaves() {
    Clear();
    saves.clear();
}

void LoadGameListBox::GetItemColor(int index, bool selected, DWORD& text, DWORD&) {
    const SaveEntry& save = saves[static_cast<std::size_t>(index)];
    if (selected)
        return;
    if (save.automatic)
        text = DevMakeColor(55, 255, 155, 255);
    else if (save.quick)
        text = DevMakeColor(50, 190, 235, 255);
}
