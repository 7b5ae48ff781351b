/*
 * Reads model files in two encodings behind one interface: OpenReader looks at the first four
 * bytes and returns a binary or a text reader, and callers then ask either for the same values in
 * the same order. A reader only moves forward, apart from a one-word look ahead in the text
 * reader. Reading past the end throws DamagedModel, so callers don't check single values.
 * ReadCount and Expect test a count against what is left before anything is allocated for it. The
 * text reader keeps a view, so the content must outlive it.
 */
#include "engine/render/model_file.h"

#include "engine/core/number_text.h"
#include "platform/bytes.h"

#include <algorithm>
#include <cstring>

namespace N5tFile {
namespace {

constexpr std::size_t longestString = 259;

constexpr std::uint32_t headerKinds[] = {NodeKind("N5FB"), NodeKind("N5FT"), NodeKind("N5DI")};
constexpr std::uint32_t chunkKinds[] = {
    NodeKind("MDLS"), NodeKind("GROP"), NodeKind("GANI"), NodeKind("OBJT"), NodeKind("OBJI"),
    NodeKind("OBJP"), NodeKind("OBJR"), NodeKind("SWCH"), NodeKind("CALL"), NodeKind("REFC"),
    NodeKind("LGHT"), NodeKind("DUMY"), NodeKind("BONE"), NodeKind("VIEW"), NodeKind("ANIM")};

// All file headers become the one HeaderKind, chunks keep their own kind, and anything else
// becomes 0.
std::uint32_t KnownKind(std::uint32_t kind) {
    if (std::ranges::find(headerKinds, kind) != std::end(headerKinds))
        return HeaderKind;
    return std::ranges::find(chunkKinds, kind) != std::end(chunkKinds) ? kind : 0;
}

[[noreturn]] void EndsTooEarly() { throw DamagedModel("The file ends too early"); }

// The factor is about 1/255, so 255 becomes 1.
float ColourPart(float part) { return part * 0.003921569f; }

// ---- Binary: numbers as they lie in memory

class READMODEBIN final : public READMODE {
public:
    explicit READMODEBIN(std::string_view content)
        : bytes(content) {}

    Chunk ReadChunkHeader() override {
        // Taken before kind and length are read, because the length counts from here and includes
        // those eight bytes: a chunk at 100 with length 50 ends at 150.
        const std::size_t start = bytes.Position();
        const auto kind = static_cast<std::uint32_t>(ReadInt());
        const auto length = static_cast<std::uint32_t>(ReadInt());
        const std::uint32_t known = KnownKind(kind);
        // The length of an unknown kind is not used: such a chunk ends right behind its header.
        return {known, known ? start + length : bytes.Position()};
    }
    bool IsChunkEnd(const Chunk& chunk) override { return bytes.Position() >= chunk.end; }

    int ReadInt() override { return Checked(bytes.Int32()); }
    float ReadFloat() override { return Checked(bytes.Float()); }
    std::uint16_t ReadShort() override { return Checked(bytes.Word()); }
    std::uint8_t ReadByte() override { return Checked(bytes.Byte()); }
    D3DCOLORVALUE ReadColor() override {
        float parts[4];
        for (float& part : parts)
            part = ColourPart(ReadByte());
        return {parts[0], parts[1], parts[2], parts[3]};
    }
    std::string ReadString() override {
        std::string text;
        while (const char c = static_cast<char>(ReadByte())) {
            // A name of 259 characters passes and one more throws. If the closing zero is missing,
            // ReadByte ends the loop by throwing at the end of the file.
            if (text.size() == longestString)
                throw DamagedModel("A name is too long");
            text += c;
        }
        return text;
    }

    void ReadVertices(std::uint8_t* vertices, const MeshHeader& header) override {
        const std::size_t size = 4 * header.WordsInFile(), stride = header.Stride();
        // When the file fills the whole stride, one copy does for all vertices. Otherwise each
        // vertex is copied to its own place, and the rest of its stride stays untouched.
        if (size == stride) {
            Copy(vertices, size * header.vertexCount);
            return;
        }
        for (UINT i = 0; i < header.vertexCount; ++i)
            Copy(vertices + i * stride, size);
    }

    void Expect(std::uint64_t values, unsigned valueSize) const override {
        // Dividing what is left, rather than multiplying the count, can't overflow.
        if (values > bytes.Left() / valueSize)
            EndsTooEarly();
    }
    std::size_t Position() const override { return bytes.Position(); }

private:
    template <class Number>
    Number Checked(Number number) const {
        // Asked after the read, so a number that ran over the end is thrown away before a caller
        // sees it.
        if (bytes.Overrun())
            EndsTooEarly();
        return number;
    }
    void Copy(std::uint8_t* to, std::size_t size) {
        const auto from = bytes.Take(size);
        if (from.size() != size)
            EndsTooEarly();
        std::copy(from.begin(), from.end(), to);
    }

    ByteReader bytes;
};

// ---- Text: words between blanks and commas, chunks as "{ TAG ... }"

class READMODETXT final : public READMODE {
public:
    explicit READMODETXT(std::string_view content)
        : text(content) {}

    Chunk ReadChunkHeader() override {
        Word(); // the brace
        const std::string_view tag = Word();
        std::uint32_t kind = 0;
        // Only a tag of four letters can be a kind; any other leaves 0, which is unknown. Copying
        // the bytes gives the same number as the binary reader gets from the file.
        if (tag.size() == sizeof kind)
            std::memcpy(&kind, tag.data(), sizeof kind);
        return {kind == NodeKind("REFC") ? 0 : KnownKind(kind), 0}; // references are binary only
    }
    // Looks one word ahead. A closing brace is consumed, so a second call after true would already
    // ask about the enclosing chunk. Any other word is put back for the next read.
    bool IsChunkEnd(const Chunk&) override {
        const std::size_t before = position;
        if (Word() == "}")
            return true;
        position = before;
        return false;
    }

    int ReadInt() override { return LeadingInteger(Word()); }
    float ReadFloat() override { return static_cast<float>(LeadingNumber(Word())); }
    std::uint16_t ReadShort() override { return static_cast<std::uint16_t>(ReadInt()); }
    std::uint8_t ReadByte() override { return static_cast<std::uint8_t>(ReadInt()); }
    D3DCOLORVALUE ReadColor() override {
        float parts[4];
        // Read as a float, so fractions count: 127.5 gives 0.5.
        for (float& part : parts)
            part = ColourPart(ReadFloat());
        return {parts[0], parts[1], parts[2], parts[3]};
    }
    std::string ReadString() override {
        const std::string_view word = Word();
        if (word.size() > longestString)
            throw DamagedModel("A name is too long");
        return std::string(word);
    }

    void ReadVertices(std::uint8_t* vertices, const MeshHeader& header) override {
        for (UINT i = 0; i < header.vertexCount; ++i) {
            std::uint8_t* to = vertices + i * std::size_t(header.Stride());
            for (const VertexWord word : header.vertex) {
                if (word == VertexWord::NotInFile)
                    continue;
                // Both kinds take four bytes, but the text has to be converted to the right one:
                // "1" is stored as 0x3F800000 for a float and as 1 for an integer.
                if (word == VertexWord::Float)
                    Store(to, ReadFloat());
                else
                    Store(to, ReadInt());
                to += 4;
            }
        }
    }

    void Expect(std::uint64_t values, unsigned) const override {
        // The last value needs no blank after it, hence the 1: "1 2 3" has five characters and
        // room for (5 + 1) / 2 = 3 values.
        if (values > (text.size() - position + 1) / 2) // a letter and a blank each
            EndsTooEarly();
    }
    std::size_t Position() const override { return position; }

private:
    template <class Number>
    static void Store(std::uint8_t* to, Number number) {
        static_assert(sizeof number == 4);
        std::memcpy(to, &number, sizeof number);
    }

    static bool Separates(char c) { return static_cast<unsigned char>(c) <= ' ' || c == ','; }

    // Up to the given letter, which is skipped.
    std::string_view Until(char end) {
        const std::size_t start = position, found = text.find(end, position);
        // If the letter isn't found, the minimum puts the position at the end of the text, and the
        // result is all that was left. The text can't be empty here, as callers have already seen
        // a character.
        position = std::min(found, text.size() - 1) + 1;
        return text.substr(start, std::min(found, text.size()) - start);
    }

    std::string_view Word() {
        // Goes round again after a comment, since more blanks or another comment may follow.
        for (;;) {
            while (position < text.size() && Separates(text[position]))
                ++position;
            if (position == text.size())
                EndsTooEarly();
            if (text[position] != ';')
                break;
            Until('\r'); // a comment
        }
        if (text[position] == '"') {
            ++position;
            return Until('"');
        }
        const std::size_t start = position;
        // Only blanks and commas end a bare word, so a brace needs a blank before it: "3}" is a
        // single word, and a semicolon inside a word starts no comment.
        while (position < text.size() && !Separates(text[position]))
            ++position;
        return text.substr(start, position - start);
    }

    const std::string_view text;
    std::size_t position = 0;
};

} // namespace

N5mVector READMODE::ReadVector() {
    // Separate declarators are evaluated from left to right, which keeps the reads in file order.
    const float x = ReadFloat(), y = ReadFloat(), z = ReadFloat();
    return {x, y, z};
}

N5mMatrix READMODE::ReadMatrix() {
    const N5mVector x = ReadVector(), y = ReadVector(), z = ReadVector(), t = ReadVector();
    return {x, y, z, t};
}

UINT READMODE::ReadCount(unsigned valuesEach, unsigned valueSize) {
    const int count = ReadInt();
    if (count < 0)
        throw DamagedModel("A number of things is below 0");
    // Multiplied in 64 bits, so a large count can't wrap and slip through: 1000 things of 3 values
    // each ask for 3000.
    Expect(static_cast<std::uint64_t>(count) * valuesEach, valueSize);
    return static_cast<UINT>(count);
}

std::unique_ptr<READMODE> OpenReader(std::string_view content) {
    // The mark is only looked at, not consumed. Everything else counts as text, even empty
    // content, where the first word asked for throws.
    if (content.starts_with("N5FB"))
        return std::make_unique<READMODEBIN>(content);
    return std::make_unique<READMODETXT>(content);
}

} // namespace N5tFile
