/*
 * Wraps a C stream in File, which owns it and closes it when destroyed, and builds the whole-file
 * helpers on top. Paths are resolved once, on opening. In text mode bytes pass through a filter in
 * Read, which ReadLine and ReadToEnd use too; a File that failed to open answers calls with
 * failure values.
 */
#include "platform/files.h"

#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

File::File(std::string_view path, const char* mode) {
    std::string systemMode;
    for (; *mode; mode++) {
        // The "t" is kept as a flag, since the C library here makes no difference for text.
        if (*mode == 't')
            text = true;
        else
            systemMode += *mode;
    }
    const std::string name = ResolvePath(path);
    struct stat facts;
    if (stat(name.c_str(), &facts) == 0 && (S_ISDIR(facts.st_mode) || S_ISFIFO(facts.st_mode)))
        return; // the C library opens folders for reading, and at a pipe it waits for the other end
    // The added "e" closes the file in programs started by exec: "rt" opens as "re".
    handle = std::fopen(name.c_str(), (systemMode + "e").c_str());
}

File::File(File&& other) noexcept
    : handle(std::exchange(other.handle, nullptr))
    , text(other.text) {}

// After the swap, the file that was open here lives on in other until that one is closed.
File& File::operator=(File&& other) noexcept {
    std::swap(handle, other.handle);
    std::swap(text, other.text);
    return *this;
}

File::~File() { Close(); }

std::size_t File::Read(void* data, std::size_t size) {
    if (!handle)
        return 0;
    if (!text)
        return std::fread(data, 1, size, handle);

    char* letters = static_cast<char*>(data);
    std::size_t count = 0;
    while (count < size) {
        int letter = getc_unlocked(handle);
        if (letter == '\r') {
            // One letter of look-ahead: "a\r\nb" gives three bytes, while a lone carriage return
            // stays and the letter after it is put back.
            int next = getc_unlocked(handle);
            if (next == '\n')
                letter = next;
            else if (next != EOF)
                std::ungetc(next, handle);
        }
        if (letter == EOF)
            break;
        letters[count++] = static_cast<char>(letter);
    }
    return count;
}

bool File::Write(const void* data, std::size_t size) {
    return handle && (size == 0 || std::fwrite(data, 1, size, handle) == size);
}

bool File::Print(const char* format, ...) {
    if (!handle)
        return false;
    va_list values;
    va_start(values, format);
    int written = std::vfprintf(handle, format, values);
    va_end(values);
    return written >= 0;
}

// A last line without a line feed still counts; an empty line gives true with an empty string.
bool File::ReadLine(std::string& line) {
    line.clear();
    char letter;
    while (Read(&letter, 1) == 1) {
        if (letter == '\n')
            return true;
        line += letter;
    }
    return !line.empty();
}

bool File::Seek(std::int64_t offset, int origin) { return handle && fseeko(handle, offset, origin) == 0; }

std::int64_t File::Tell() const { return handle ? ftello(handle) : -1; }

std::int64_t File::Size() const {
    struct stat facts;
    // Flushing first makes the size include what is still in the buffer.
    if (!handle || std::fflush(handle) != 0 || fstat(fileno(handle), &facts) != 0)
        return -1;
    return facts.st_size;
}

bool File::Close() {
    if (!handle)
        return false;
    // Asked before fclose, which ends the stream and its error flag.
    bool sound = !std::ferror(handle);
    return std::fclose(std::exchange(handle, nullptr)) == 0 && sound;
}

static std::optional<std::string> ReadToEnd(File file) {
    if (!file)
        return std::nullopt;
    std::string data;
    std::int64_t expected = file.Size();
    // One byte more than expected lets a single short read prove the end: 100 bytes are asked for
    // as 101. Files that report no size are read in steps of 65536.
    std::size_t step = expected > 0 ? static_cast<std::size_t>(expected) + 1 : 65536;
    for (std::size_t count = 0;;) {
        data.resize(count + step);
        std::size_t got = file.Read(data.data() + count, step);
        count += got;
        if (got < step) {
            data.resize(count);
            return data;
        }
        step = 65536;
    }
}

std::optional<std::string> ReadWholeFile(std::string_view path) { return ReadToEnd(File(path, "rb")); }
std::optional<std::string> ReadWholeText(std::string_view path) { return ReadToEnd(File(path, "rt")); }

bool AppendToFile(std::string_view path, std::string_view text) {
    File file(path, "ab");
    // Close is part of the result because buffered text may fail only then.
    return file.Write(text) && file.Close();
}
