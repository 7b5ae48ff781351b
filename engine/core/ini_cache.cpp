/*
 * Answers questions about ini files from memory and notes which values somebody has asked for. The
 * free functions all go to one shared IniCache: it looks for the file under the name given, reads
 * it whole if it isn't kept yet, then looks up section and key. The typed getters end in
 * IniFindValue, so whatever they find is marked as read; NoteUnread later goes through the marks.
 * A write to a profile drops the file from the cache, and the next question reads it afresh.
 */
#include "engine/core/ini_cache.h"

#include "engine/core/file_trouble.h"
#include "engine/core/number_text.h"
#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "platform/files.h"
#include "platform/log.h"

#include <algorithm>
#include <filesystem>
#include <limits>
#include <map>
#include <mutex>

namespace {

// Compares names by their lower-case letters, so "AuxFire" and "auxfire" are the same key of a
// map. With is_transparent a map can be searched by a string_view, without a string being built
// for each question.
struct IgnoringCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const {
        return std::ranges::lexicographical_compare(a, b, {}, Lower, Lower);
    }
};

template <class Value>
using ByName = std::map<std::string, Value, IgnoringCase>;

struct Value {
    std::string text;
    bool wasRead = false;
};

using Section = ByName<Value>;

struct IniFile {
    // Forget and NoteUnread go by this path, because the key in the map is just the name that
    // somebody asked with.
    std::string path; // as the system knows it
    ByName<Section> sections;
};

// Of equal sections and keys the first one counts.
IniFile ReadIniFile(std::string_view name) {
    IniFile file{ResolvePath(name), {}};
    for (const std::string& sectionName : ReadProfileSectionNames(name)) {
        const auto [section, isNew] = file.sections.try_emplace(sectionName);
        // A section name that comes again is skipped whole: nothing is merged into the first one.
        if (!isNew)
            continue;
        // Only the first "=" divides a line: "a=b=c" is the key "a" with the text "b=c". A line
        // without "=" is dropped.
        for (const std::string& line : ReadProfileSection(name, sectionName))
            if (const std::size_t equals = line.find('='); equals != std::string::npos)
                section->second.try_emplace(line.substr(0, equals), Value{line.substr(equals + 1)});
    }
    return file;
}

// The public methods take the mutex; FindSection and Load count on its being held. It isn't
// recursive, so a method that holds it must not call another one that takes it. Pointers from
// FindSection and Load are good only under the lock, since Forget may erase what they point to.
class IniCache {
public:
    static IniCache& Instance() {
        static IniCache cache;
        return cache;
    }

    bool Find(std::string_view fileName, std::string_view sectionName, std::string_view key,
              std::string& out) {
        const std::lock_guard guard(mutex);
        Section* const section = FindSection(fileName, sectionName);
        if (!section)
            return false;
        const auto value = section->find(key);
        if (value == section->end())
            return false;
        // NoteUnread goes by this mark. The output is written only after all three lookups
        // succeed, which keeps the caller's default otherwise.
        value->second.wasRead = true;
        out = value->second.text;
        return true;
    }

    bool HasSection(std::string_view fileName, std::string_view sectionName) {
        const std::lock_guard guard(mutex);
        const Section* section = FindSection(fileName, sectionName);
        return section && !section->empty();
    }

    // The keys come in the order of the map, by their lower-case letters, not in the order of the
    // file.
    std::vector<std::string> ListKeys(std::string_view fileName, std::string_view sectionName) {
        const std::lock_guard guard(mutex);
        std::vector<std::string> keys;
        if (const Section* const section = FindSection(fileName, sectionName))
            for (const auto& [key, value] : *section)
                keys.push_back(key);
        return keys;
    }

    // Marks the values as if somebody had asked for each, which leaves NoteUnread nothing to
    // report in this section.
    void Expect(std::string_view fileName, std::string_view sectionName) {
        const std::lock_guard guard(mutex);
        if (Section* const section = FindSection(fileName, sectionName))
            for (auto& [key, value] : *section)
                value.wasRead = true;
    }

    void NoteSections(std::string_view fileName, std::span<const char* const> known) {
        const std::lock_guard guard(mutex);
        const IniFile* const file = Load(fileName);
        if (!file)
            return;
        for (const auto& [name, section] : file->sections) {
            // Cuts the digits off the end: "AuxFire3" becomes "AuxFire". For a name of digits
            // alone find_last_not_of gives npos, npos + 1 is 0 and the word is empty. The known
            // words are compared as they are, so they have to be given without a number at the
            // end.
            const std::string_view word =
                std::string_view(name).substr(0, name.find_last_not_of("0123456789") + 1);
            if (std::ranges::none_of(known, [&](const char* other) { return IsSameWord(word, other); }))
                LogOnce(std::string(fileName) + ": nothing reads [" + name + "]");
        }
    }

    // A section that nobody has looked into may still be of use.
    void NoteUnread(std::string_view folder) {
        const std::lock_guard guard(mutex);
        const std::filesystem::path wanted = ResolvePath(folder);
        // Only files that lie directly in the folder match, not those in folders below it.
        for (const auto& [fileName, file] : files)
            if (std::filesystem::path(file.path).parent_path() == wanted)
                for (const auto& [sectionName, section] : file.sections)
                    if (std::ranges::any_of(section, [](const auto& entry) { return entry.second.wasRead; }))
                        for (const auto& [key, value] : section)
                            if (!value.wasRead)
                                LogOnce(fileName + ": nothing reads " + key + " in [" + sectionName + "]");
    }

private:
    // The listener is set when the cache is first used; before that there is nothing to forget. It
    // reaches the cache through Instance(), so it must not run until this constructor has
    // returned. Forget takes the mutex, so no method may write a profile while it holds the lock.
    IniCache() {
        SetProfileListener([](std::string_view path, bool written) {
            Instance().Forget(path);
            written ? ForgetUnwritableFile(path) : ReportUnwritableFile(path);
        });
    }

    // Whatever name it was read by. A profile may come back with its letters in another case.
    void Forget(std::string_view path) {
        const std::lock_guard guard(mutex);
        // One file may be kept under several names, such as a relative and a full path. Comparing
        // the resolved paths drops all of these entries at once.
        std::erase_if(files, [path](const auto& file) { return IsSameWord(file.second.path, path); });
    }

    Section* FindSection(std::string_view fileName, std::string_view sectionName) {
        IniFile* const file = Load(fileName);
        if (!file)
            return nullptr;
        const auto section = file->sections.find(sectionName);
        return section == file->sections.end() ? nullptr : &section->second;
    }

    // A file that isn't there is looked for again next time.
    IniFile* Load(std::string_view name) {
        // Each spelling of a path gets its own entry with its own marks; only letter case makes no
        // difference.
        if (const auto known = files.find(name); known != files.end())
            return &known->second;
        if (name.empty())
            return nullptr;
        if (!FileExists(name)) {
            NoteMissingFile(name);
            return nullptr;
        }
        // The file is read with the mutex held, so other threads wait and none reads it a second
        // time under this name. A map doesn't move its entries when others are added, so the
        // pointer holds until Forget erases the entry.
        return &files.emplace(name, ReadIniFile(name)).first->second;
    }

    std::mutex mutex;
    ByName<IniFile> files;
};

// A text that isn't a proper number is logged but still converted and stored, with true as the
// result: "25O" gives 25 and "0,08" gives 0. Only a missing key or an empty text leaves the output
// alone.
template <class Number, class Convert>
bool GetNumber(Number& out, std::string_view file, std::string_view section, std::string_view key,
               Convert convert) {
    std::string text;
    if (!IniFindValue(file, section, key, text) || text.empty())
        return false;
    if (!HoldsNumber(text))
        IniNoteMistake(file, section, key, "should be a number");
    out = static_cast<Number>(convert(text));
    return true;
}

// LeadingNumber gives an infinity for "1e999"; the clamp turns it into the largest finite value.
// For float the clamp has to come before the cast, as a double beyond the range of float has no
// defined conversion.
template <class Number>
Number ToFinite(std::string_view text) {
    constexpr double most = std::numeric_limits<Number>::max();
    return static_cast<Number>(std::clamp(LeadingNumber(text), -most, most));
}

} // namespace

bool IniFindValue(std::string_view file, std::string_view section, std::string_view key, std::string& out) {
    return IniCache::Instance().Find(file, section, key, out);
}

void IniNoteMistake(std::string_view file, std::string_view section, std::string_view key,
                    std::string_view mistake) {
    constexpr std::size_t most = 60; // letters
    std::string text;
    // Fetches the text again for the message. Without such a key it stays empty, and the message
    // shows nothing behind the "=".
    IniFindValue(file, section, key, text);
    LogOnce(std::string(file) + ": [" + std::string(section) + "] " + std::string(key) + "=" +
            text.substr(0, most) + " " + std::string(mistake));
}

void IniNoteUnread(std::string_view folder) { IniCache::Instance().NoteUnread(folder); }

void IniNoteSections(std::string_view file, std::span<const char* const> known) {
    IniCache::Instance().NoteSections(file, known);
}

// Asking is what sets the mark; the text itself is thrown away. One key found here makes the
// section count as looked into, so NoteUnread then names its other unread keys.
void IniExpect(std::string_view file, std::string_view section, std::span<const char* const> keys) {
    std::string text;
    for (const char* key : keys)
        IniFindValue(file, section, key, text);
}

void IniExpect(std::string_view file, std::string_view section) {
    IniCache::Instance().Expect(file, section);
}

bool IniHasSection(std::string_view file, std::string_view section) {
    return IniCache::Instance().HasSection(file, section);
}

std::vector<std::string> IniListKeys(std::string_view file, std::string_view section) {
    return IniCache::Instance().ListKeys(file, section);
}

bool IniGetFloat(float& out, std::string_view file, std::string_view section, std::string_view key) {
    return GetNumber(out, file, section, key, ToFinite<float>);
}

bool IniGetDouble(double& out, std::string_view file, std::string_view section, std::string_view key) {
    return GetNumber(out, file, section, key, ToFinite<double>);
}

bool IniGetInt(int& out, std::string_view file, std::string_view section, std::string_view key) {
    return GetNumber(out, file, section, key, LeadingInteger);
}

// Whole numbers other than 0 are true. "0.5" is false, because LeadingInteger stops at the point,
// and a word such as "yes" is logged and gives false.
bool IniGetBool(bool& out, std::string_view file, std::string_view section, std::string_view key) {
    return GetNumber(out, file, section, key,
                     [](std::string_view text) { return LeadingInteger(text) != 0; });
}

std::optional<std::size_t> IniFindWord(std::string_view file, std::string_view section, std::string_view key,
                                       std::span<const char* const> words) {
    std::string text, list;
    if (!IniFindValue(file, section, key, text) || text.empty())
        return std::nullopt;
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (IsSameWord(text, words[i]))
            return i;
        // The list grows as the words are passed over, so it is complete just when none of them
        // matched and the log needs it.
        list += (i > 0 ? ", " : "") + std::string(words[i]);
    }
    IniNoteMistake(file, section, key, "should be one of " + list);
    return std::nullopt;
}

bool IniGetVector(N5mVector& out, std::string_view file, std::string_view section, std::string_view key) {
    const std::string name(key);
    // Filled apart from the output, so that a missing Y or Z doesn't leave the caller with half a
    // vector. The first missing key ends the search.
    N5mVector vector;
    if (!IniGetFloat(vector.x, file, section, name + "X") ||
        !IniGetFloat(vector.y, file, section, name + "Y") ||
        !IniGetFloat(vector.z, file, section, name + "Z"))
        return false;
    out = vector;
    return true;
}

bool IniGetString(std::string& out, std::string_view file, std::string_view section, std::string_view key) {
    // IniFindValue doesn't touch its output when it finds nothing, so an old text would survive
    // without this.
    out.clear();
    return IniFindValue(file, section, key, out);
}

std::string IniGetText(std::string_view file, std::string_view section, std::string_view key,
                       std::string_view other) {
    std::string text;
    // A key with an empty text counts as found: the other text is used only when the key is
    // missing.
    return std::string(IniFindValue(file, section, key, text) ? WithoutQuotes(text) : other);
}

bool IniGetN5String(N5String& out, std::string_view file, std::string_view section, std::string_view key) {
    std::string text;
    const bool found = IniFindValue(file, section, key, text);
    // Assigned whether found or not: without a value the text is still empty, and so the output
    // becomes empty too.
    out = text;
    return found;
}
