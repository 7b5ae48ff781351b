/*
 * Helpers for steps that produce the game's files: they copy, read and write whole files, quote a
 * path for a shell, and turn numbers and text into bytes. A file that cannot be read or written
 * throws, as does text that cannot be converted.
 */
#include "content/make/steps.h"

#include <fstream>
#include <iconv.h>
#include <iterator>

void CopyFiles(const Path& content, const Path& game) {
    const Path source = content / "files";
    for (const auto& entry : std::filesystem::recursive_directory_iterator(source)) {
        if (!entry.is_regular_file())
            continue;
        const Path target = game / entry.path().lexically_relative(source);
        // copy_file makes no directories, so they have to be there first.
        std::filesystem::create_directories(target.parent_path());
        std::filesystem::copy_file(entry.path(), target, std::filesystem::copy_options::overwrite_existing);
    }
}

std::string ReadText(const Path& file) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream)
        throw std::runtime_error(file.string() + " cannot be read");
    return {std::istreambuf_iterator<char>(stream), {}};
}

void WriteBytes(const Path& file, std::string_view bytes) {
    std::filesystem::create_directories(file.parent_path());
    std::ofstream stream(file, std::ios::binary);
    if (!stream.write(bytes.data(), static_cast<std::streamsize>(bytes.size())))
        throw std::runtime_error(file.string() + " cannot be written");
}

std::string Quoted(const Path& path) {
    std::string quoted = "'";
    // Nothing can be escaped inside single quotes, so a quote closes them, follows escaped and
    // opens them again: it's becomes 'it'\''s'.
    for (const char letter : path.string())
        quoted += letter == '\'' ? std::string("'\\''") : std::string(1, letter);
    return quoted + "'";
}

// The lowest byte comes first on every machine: 0x100F becomes 0F 10 00 00.
void AppendWord(std::string& bytes, std::uint32_t word) {
    for (int shift = 0; shift < 32; shift += 8)
        bytes += static_cast<char>(word >> shift);
}

std::string ToGameText(std::string_view utf8) {
    iconv_t converter = iconv_open("CP1251", "UTF-8");
    // As many bytes as the source has are enough, since CP1251 takes one for each letter and UTF-8
    // at least one. The unused rest is cut off below.
    std::string source(utf8), result(utf8.size(), '\0');
    char *in = source.data(), *out = result.data();
    std::size_t inLeft = source.size(), outLeft = result.size();
    const bool failed = iconv(converter, &in, &inLeft, &out, &outLeft) == static_cast<std::size_t>(-1);
    iconv_close(converter);
    if (failed)
        throw std::runtime_error("no letters of the game's code page: " + source);
    result.resize(result.size() - outLeft);
    return result;
}
