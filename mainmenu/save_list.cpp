#include "mainmenu/save_list.h"

#include "engine/core/text.h"
#include "engine/render/device.h"
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "engine/script/values.h"
#include "engine/script/vm.h"
#include "game/saved_file.h"
#include "platform/files.h"

#include <algorithm>
#include <optional>

namespace {

constexpr unsigned HeaderBlock = 1;

// What a saved game tells about itself: variables of its header. Each is taken away once it is read, so that
// the next save doesn't inherit it.
class SaveHeader {
public:
    explicit SaveHeader(const std::string& path)
        : globals(N5cVM::Instance()->GetGlobalTable()) {
        try {
            N5cVM::Instance()->RunFile(path, HeaderBlock);
        } catch (const N5cException&) {
            // The player has seen why. The save is listed by what its header got done.
            isDamaged = true;
        }
    }

    std::optional<std::string> TakeText(const char* name) {
        const N5cHandle value = Take(name);
        N5String text;
        if (!value || value->ToString(text) != ScriptResult::Success)
            return {};
        return std::string(text.View());
    }
    int TakeNumber(const char* name) { return static_cast<int>(Take(name).GetNumber()); }

    bool isDamaged = false;

private:
    N5cHandle Take(const char* name) {
        if (!globals.HasMember(name))
            return {};
        const N5cHandle key = N5cHandle::New<N5cString>(name);
        N5cHandle value = globals.MemberByKey(key);
        value = N5cHandle(value->Value(), true);
        globals->RemoveMember(*key);
        return value;
    }

    N5cHandle globals;
};

// Nothing for a save that is not to be listed. A damaged one is, by its file's name: else nobody could delete
// it, and would hear of it whenever he opens the list.
std::optional<SaveEntry> ReadCompiledSave(const std::string& path, const std::string& fileName) {
    SaveHeader header(path);
    std::optional<std::string> description = header.TakeText("SaveDescription");
    SaveEntry save;
    save.damaged = header.isDamaged;
    if (!description && save.damaged)
        description = fileName;
    save.compiled = true;
    save.system = header.TakeText("SaveSystem").value_or("");
    save.planet = header.TakeText("SavePlanet").value_or("");
    save.base = header.TakeText("SaveBase").value_or("");
    save.userComment = header.TakeText("SaveUserComment").value_or("");
    save.missionName = header.TakeText("SaveMissionName").value_or("");
    save.automatic = header.TakeNumber("IsAutoSave") != 0;
    save.quick = header.TakeNumber("IsQuickSave") != 0;
    const bool hidden = header.TakeNumber("SaveIgnoreInMenu") != 0;
    if (!description || hidden)
        return {};
    save.description = *description;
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

std::string FindNewestSave(const std::string& folder) {
    for (const SaveEntry& save : FindSaves(folder, true))
        if (save.compiled && !save.damaged && IsSaveSound(save.path))
            return save.path;
    return {};
}

// As much as there is room for stands in the last line: the time is what tells one stop from the other.
std::string LoadGameListBox::BreakLine(std::string text) const {
    constexpr std::string_view comma = ", ";
    std::size_t start = 0;
    while (start != text.npos && !HasRoomFor(std::string_view(text).substr(start)))
        if (start = text.find(comma, start); start != text.npos)
            start += comma.size();
    if (start > 0 && start != text.npos)
        text[start - 1] = '\n';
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
