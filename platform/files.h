#pragma once

#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files. Every name that the game uses passes through here: "\" and "/" are the same, a run of separators
// counts as one, and letter case is ignored. Names are the game's own bytes, whatever their code page.

// The name under which the system knows a path: the existing file or folder if there is one, else the path as
// given inside the part of it that exists.
std::string ResolvePath(std::string_view path);

// The resolved path from the root on.
std::string FullPath(std::string_view path);

bool FileExists(std::string_view path); // a file, not a folder
bool FolderExists(std::string_view path);

// An open file. Modes are those of the C library: "rb", "r+b", "wb", "ab", with "t" for text.
// Reading text drops the carriage return before a line feed; writing adds none.
class File {
public:
    File() = default;
    File(std::string_view path, const char* mode);
    File(File&& other) noexcept;
    File& operator=(File&& other) noexcept;
    ~File();

    explicit operator bool() const { return handle != nullptr; }

    std::size_t Read(void* data, std::size_t size); // bytes read
    bool Write(const void* data, std::size_t size);
    bool Write(std::string_view text) { return Write(text.data(), text.size()); }
    bool Print(const char* format, ...) __attribute__((format(printf, 2, 3)));
    bool ReadLine(std::string& line); // without its line feed; false at the end of the file

    bool Seek(std::int64_t offset, int origin = SEEK_SET);
    std::int64_t Tell() const;
    std::int64_t Size() const;

    bool Close(); // false when something that was written did not reach the file

private:
    std::FILE* handle = nullptr;
    bool text = false;
};

// Whole files. Nothing comes back when the file can't be read.
std::optional<std::string> ReadWholeFile(std::string_view path);
std::optional<std::string> ReadWholeText(std::string_view path); // CR LF becomes LF

// Writes a whole file beside the old one and then renames it over it: a save is complete or not there.
bool WriteWholeFile(std::string_view path, std::string_view data);

// Opens, appends and closes. For logs.
bool AppendToFile(std::string_view path, std::string_view text);

// Files and folders that match the last part of the pattern ("Sound\*.wav", "*.*" is everything), sorted by
// name without regard to case. "." and ".." are left out.
enum FileAttributes : std::uint32_t {
    FILE_ATTRIBUTE_READONLY = 1,
    FILE_ATTRIBUTE_HIDDEN = 2,
    FILE_ATTRIBUTE_SYSTEM = 4,
    FILE_ATTRIBUTE_DIRECTORY = 16,
    FILE_ATTRIBUTE_NORMAL = 128,
};
struct FoundFile {
    std::string name; // without the folder
    std::uint32_t attributes = 0;
    std::int64_t size = 0;
    std::int64_t lastWrite = 0; // nanoseconds since 1970
};
std::vector<FoundFile> FindFiles(std::string_view pattern);
std::optional<FoundFile> FileFacts(std::string_view path);

enum class FolderResult { Created, Existed, Failed };
FolderResult CreateFolder(std::string_view path); // the last part only, its parent must be there
bool DeleteFile(std::string_view path);
bool RemoveFolder(std::string_view path); // an empty one

// True when a name that came from a player, a script or another machine stays inside the folder that it is
// added to: not absolute, no drive, no "..", no control characters, not empty.
bool StaysInFolder(std::string_view name);

// Profile strings: "[section]" and "key=value" lines. Section and key names ignore case; blanks round names
// and values don't count; a line that begins with ";" is a comment, a ";" further on belongs to the value; of
// equal sections or keys the first counts. A value in a pair of quotes loses them when read alone and keeps
// them when its section is read as a whole.
std::optional<std::string> ReadProfileString(std::string_view file, std::string_view section,
                                             std::string_view key);
std::string ReadProfileString(std::string_view file, std::string_view section, std::string_view key,
                              std::string_view defaultText);
std::vector<std::string> ReadProfileSectionNames(std::string_view file);
std::vector<std::string> ReadProfileSection(std::string_view file,
                                            std::string_view section); // "key=value" lines

std::string_view WithoutQuotes(std::string_view value); // as it is read alone

// Writing changes the one line and leaves all others as they are. A missing file is created.
bool WriteProfileString(std::string_view file, std::string_view section, std::string_view key,
                        std::string_view value);
bool DeleteProfileKey(std::string_view file, std::string_view section, std::string_view key);
bool DeleteProfileSection(std::string_view file, std::string_view section); // for tests

// Gathers the changes of one profile, which reach the disk together at its end: hundreds of keys in a few
// milliseconds. Reads see the old file until then.
class ProfileBatch {
public:
    explicit ProfileBatch(std::string_view file);
    ~ProfileBatch() { Write(); }
    ProfileBatch(const ProfileBatch&) = delete;
    ProfileBatch& operator=(const ProfileBatch&) = delete;

    bool Write(); // ends it early, to hear whether that worked

private:
    std::string path;
    bool open = false;
};

// Called with the resolved name of a profile after each of these changes, on the thread that made it: for the
// one who keeps copies of what he read, and tells when a change was lost.
using ProfileListener = void (*)(std::string_view path, bool written);
void SetProfileListener(ProfileListener listener);
