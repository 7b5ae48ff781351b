/*
 * Reads the kinds of trees and their sizes from a binary file, strictly in the order in which they
 * are stored. Read checks the numbers as it goes, but decides only at the end: either the whole
 * forest is returned or an empty one, without types, for which Forest plants nothing.
 */
#include "planets/forest_file.h"

#include "engine/core/file_trouble.h"
#include "platform/bytes.h"
#include "platform/files.h"
#include "platform/log.h"

namespace {

constexpr std::size_t MostDetails = 10, LongestName = 260;
constexpr float Tallest = 100; // metres

ForestFile::Quad ReadQuad(ByteReader& file) {
    ForestFile::Quad quad;
    for (ForestFile::Corner& corner : quad) {
        // The order of the list is that of the bytes in the file, eight to a corner.
        for (std::uint8_t* byte : {&corner.east, &corner.north, &corner.up, &corner.unused, &corner.u,
                                   &corner.v, &corner.aside, &corner.top})
            *byte = file.Byte();
    }
    return quad;
}

// Relative to the file's folder; nothing for an empty name.
std::string ReadName(ByteReader& file, const std::string& folder) {
    std::string name;
    // A zero ends the name; one that reaches 260 letters counts as empty.
    while (const char letter = static_cast<char>(file.Byte()))
        if (name += letter; name.size() == LongestName)
            return {};
    return name.empty() ? name : folder + name;
}

ForestFile::TreeType ReadType(ByteReader& file) {
    ForestFile::TreeType type;
    type.tree[0] = ReadQuad(file);
    ReadQuad(file); // nothing draws it
    type.tree[1] = ReadQuad(file);
    const std::uint32_t count = file.UInt32();
    // Quads beyond the tenth are still read, so that the next type begins at the right byte. The
    // test for overrun ends the loop when a damaged count is huge.
    for (std::uint32_t i = 0; i < count && !file.Overrun(); ++i)
        if (const ForestFile::Quad quad = ReadQuad(file); i < MostDetails)
            type.details.push_back(quad);
    return type;
}

} // namespace

ForestFile ForestFile::Read(const std::string& path) {
    const std::optional<std::string> bytes = ReadWholeFile(path);
    if (!bytes) {
        NoteMissingFile(path);
        return {};
    }
    ByteReader file(*bytes);
    constexpr std::uint32_t magic = 'G' | 'T' << 8 | 'F' << 16 | 'D' << 24;
    bool isSound = file.UInt32() == magic;
    ForestFile forest;
    const std::uint32_t count = file.UInt32();
    // Without a separator npos + 1 is 0, which leaves the folder empty.
    const std::string folder = path.substr(0, path.find_last_of("\\/") + 1);
    forest.sprites = ReadName(file, folder);
    forest.trees = ReadName(file, folder);
    file.Skip(8);
    for (float* size :
         {&forest.height, &forest.width, &forest.light, &forest.spriteWidth, &forest.spriteHeight}) {
        *size = file.Float();
        // Written so that a NaN fails too.
        isSound = isSound && *size >= 0 && *size <= (size == &forest.light ? 255 : Tallest);
    }
    for (std::uint32_t i = 0; i < count && !file.Overrun(); ++i)
        forest.types.push_back(ReadType(file));
    if (isSound && forest.height > 0 && !file.Overrun())
        return forest;
    LogOnce(path + ": nothing grows: it is damaged, or its trees are larger than 100 metres");
    return {};
}
