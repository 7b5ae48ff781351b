/*
 * Reads and changes text files made of sections in brackets with key=value lines beneath. Readers
 * load the file, step a ProfileWalk to the section and key and copy out what it shows. Writers
 * hand ChangeProfile a function that edits the text; under one lock it is applied to an open
 * batch's text in memory or else to a fresh copy of the file, which is replaced only if the text
 * changed. Readers don't look into batches, so they see a batch's changes only after its Write.
 */
#include "platform/files.h"

#include "platform/files/names.h"
#include "platform/files/replace.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

namespace {

std::string_view Trimmed(std::string_view text) {
    const char* blanks = " \t\r\n\v\f";
    std::size_t start = text.find_first_not_of(blanks);
    if (start == std::string_view::npos)
        return {};
    return text.substr(start, text.find_last_not_of(blanks) - start + 1);
}

// Walks over a profile's text line by line and says what each line is.
class ProfileWalk {
public:
    enum Kind { Other, Section, Entry }; // other: blank lines and comments

    explicit ProfileWalk(std::string_view text)
        : text(text) {
        // A UTF-8 byte order mark is skipped, or it would become part of the first line.
        if (text.starts_with("\xEF\xBB\xBF"))
            next = 3;
    }

    bool Step() {
        if (next >= text.size())
            return false;
        start = next;
        // The range from start to next includes the line break. If the last line has none, find
        // gives npos and min makes next the text's size.
        next = std::min(text.find('\n', start), text.size() - 1) + 1;
        Read(Trimmed(text.substr(start, next - start)));
        return true;
    }

    // Steps to the line that opens the section.
    bool FindSection(std::string_view wanted) {
        while (Step()) {
            if (kind == Section && CompareNames(name, wanted) == 0)
                return true;
        }
        return false;
    }

    // Steps to a key of the section that the walk stands in; without one it stops at the section's end.
    bool FindKey(std::string_view wanted) {
        // On failure the walk has already taken the next section's header, so another FindKey
        // would search that section. Look for one key per FindSection.
        while (Step() && kind != Section) {
            if (kind == Entry && CompareNames(name, wanted) == 0)
                return true;
        }
        return false;
    }

    Kind kind = Other;
    // The names and values are views into the walk's text, so they and the offsets below no longer
    // hold once that text is edited.
    std::string_view name;  // of the section or key
    std::string_view value; // of an entry
    bool hasValue = false;  // an entry without "=" has none
    std::size_t start = 0;  // where the line begins
    std::size_t next = 0;   // where the next one begins

private:
    void Read(std::string_view line) {
        kind = Other;
        if (line.empty() || line.front() == ';')
            return;
        if (line.front() == '[') {
            kind = Section;
            // Without a "]" find gives npos, and the name runs to the end of the line. Text after
            // the "]" is ignored.
            name = Trimmed(line.substr(1, line.find(']') - 1));
            return;
        }
        kind = Entry;
        // The first "=" splits: "a = b=c" has the name "a" and the value "b=c". A ";" further on
        // belongs to the value.
        std::size_t equals = line.find('=');
        hasValue = equals != std::string_view::npos;
        name = Trimmed(line.substr(0, equals));
        value = hasValue ? Trimmed(line.substr(equals + 1)) : std::string_view();
    }

    std::string_view text;
};

std::atomic<ProfileListener> listener = nullptr;

bool TellListener(const std::string& path, bool written) {
    // Loaded once, so that it can't turn null between the test and the call.
    if (ProfileListener call = listener)
        call(path, written);
    return written;
}

// One thread changes profiles at a time, so that no change gets lost.
std::mutex writing;
std::map<std::string, std::string> batches; // the texts so far, by path

// Nothing when the file is there but can't be read: a new one would lose what it holds.
std::optional<std::string> ReadForChange(const std::string& path) {
    std::optional<std::string> text = ReadWholeFile(path);
    return text || FileExists(path) ? text : std::string();
}

// The path must be resolved, as batches are found by it. A change that leaves the text as it was
// succeeds without a write, so deleting a key from a missing file doesn't create the file.
template <typename Change>
bool ChangeFile(const std::string& path, Change change) {
    std::lock_guard guard(writing);
    if (auto batch = batches.find(path); batch != batches.end()) {
        change(batch->second);
        return true;
    }
    std::optional<std::string> before = ReadForChange(path);
    if (!before)
        return false;
    std::string text = *before;
    change(text);
    return text == *before || ReplaceFile(path, text, false);
}

template <typename Change>
bool ChangeProfile(std::string_view file, Change change) {
    std::string path = ResolvePath(file);
    // ChangeFile has released the lock by the time the listener runs; a listener that changes a
    // profile itself would otherwise wait for its own thread.
    return TellListener(path, ChangeFile(path, change));
}

// One line only, so that a value can't bring sections and keys of its own.
std::string OneLine(std::string_view text) { return std::string(text.substr(0, text.find_first_of("\r\n"))); }

// The end of the section's last entry, so that new keys stand before the blank lines that follow it.
std::size_t EndOfEntries(ProfileWalk section) {
    // Right behind the header, which is where a key goes in a section without entries. The walk is
    // a copy, so the caller's own stays at the header.
    std::size_t end = section.next;
    while (section.Step() && section.kind != ProfileWalk::Section) {
        if (section.kind == ProfileWalk::Entry)
            end = section.next;
    }
    return end;
}

} // namespace

std::string_view WithoutQuotes(std::string_view value) {
    // The size is checked so that a lone quote isn't taken for both ends of a pair.
    if (value.size() >= 2 && (value.front() == '"' || value.front() == '\'') && value.back() == value.front())
        return value.substr(1, value.size() - 2);
    return value;
}

std::optional<std::string> ReadProfileString(std::string_view file, std::string_view section,
                                             std::string_view key) {
    std::optional<std::string> text = ReadWholeFile(file);
    if (!text)
        return std::nullopt;
    ProfileWalk walk(*text);
    // A line "x=" gives an empty text, but a line "x" gives nothing, so only the latter leads to
    // the default text in the overload below.
    if (!walk.FindSection(section) || !walk.FindKey(key) || !walk.hasValue)
        return std::nullopt;
    return std::string(WithoutQuotes(walk.value));
}

std::string ReadProfileString(std::string_view file, std::string_view section, std::string_view key,
                              std::string_view defaultText) {
    std::optional<std::string> value = ReadProfileString(file, section, key);
    return value ? *value : std::string(defaultText);
}

std::vector<std::string> ReadProfileSectionNames(std::string_view file) {
    std::vector<std::string> names;
    // The text needs a variable that outlives the walk, which holds only views of it.
    std::string text = ReadWholeFile(file).value_or("");
    for (ProfileWalk walk(text); walk.Step();) {
        if (walk.kind == ProfileWalk::Section)
            names.emplace_back(walk.name);
    }
    return names;
}

std::vector<std::string> ReadProfileSection(std::string_view file, std::string_view section) {
    std::vector<std::string> lines;
    std::string text = ReadWholeFile(file).value_or("");
    ProfileWalk walk(text);
    if (!walk.FindSection(section))
        return lines;
    while (walk.Step() && walk.kind != ProfileWalk::Section) {
        if (walk.kind != ProfileWalk::Entry)
            continue;
        // "a = 1" comes out as "a=1". Quotes stay, unlike in ReadProfileString.
        std::string line(walk.name);
        if (walk.hasValue)
            line.append("=").append(walk.value);
        lines.push_back(std::move(line));
    }
    return lines;
}

bool WriteProfileString(std::string_view file, std::string_view section, std::string_view key,
                        std::string_view value) {
    return ChangeProfile(file, [&](std::string& text) {
        std::string ending = text.find("\r\n") != std::string::npos ? "\r\n" : "\n";
        std::string line = OneLine(key) + "=" + OneLine(value) + ending;
        // Has to come before the walk is made, whose views an append could leave dangling. Without
        // it the new line would join an unfinished last one.
        if (!text.empty() && text.back() != '\n')
            text += ending;
        ProfileWalk walk(text);
        if (!walk.FindSection(section)) {
            text += "[" + OneLine(section) + "]" + ending + line;
            return;
        }
        // Taken before FindKey, which moves the walk. In "[A]\nx=1\n\n[B]\n" the end for A is 8,
        // so a new y=2 goes right below x=1 and above the blank line.
        std::size_t end = EndOfEntries(walk);
        if (walk.FindKey(key))
            text.replace(walk.start, walk.next - walk.start, line);
        else
            text.insert(end, line);
    });
}

bool DeleteProfileKey(std::string_view file, std::string_view section, std::string_view key) {
    return ChangeProfile(file, [&](std::string& text) {
        ProfileWalk walk(text);
        if (walk.FindSection(section) && walk.FindKey(key))
            text.erase(walk.start, walk.next - walk.start);
    });
}

bool DeleteProfileSection(std::string_view file, std::string_view section) {
    return ChangeProfile(file, [&](std::string& text) {
        ProfileWalk walk(text);
        if (!walk.FindSection(section))
            return;
        std::size_t start = walk.start;
        std::size_t end = walk.next;
        // Stops at the next header without moving end past it, so comments and blank lines up to
        // there go with the section.
        while (walk.Step() && walk.kind != ProfileWalk::Section)
            end = walk.next;
        text.erase(start, end - start);
    });
}

ProfileBatch::ProfileBatch(std::string_view file)
    : path(ResolvePath(file)) {
    std::lock_guard guard(writing);
    // emplace leaves an entry that is already there, so a second batch for the same path isn't
    // open: its changes join the first one's text, and the first one's Write saves them.
    if (std::optional<std::string> text = ReadForChange(path))
        open = batches.emplace(path, std::move(*text)).second;
    // Else the single changes tell that they fail.
}

bool ProfileBatch::Write() {
    if (!open)
        return false;
    open = false;
    bool written = false;
    {
        std::lock_guard guard(writing);
        // Only the batch that made the entry gets here, and only once, so extract finds it. From
        // then on changes go to the file again, but they wait for the lock until this text is
        // written.
        std::string text = std::move(batches.extract(path).mapped());
        written = text == ReadForChange(path) || ReplaceFile(path, text, false);
    }
    return TellListener(path, written);
}

// Null turns the calls off. A call that has already loaded the old listener may still be running.
void SetProfileListener(ProfileListener called) { listener = called; }
