/*
 * Reads tags, numbers, strings and keys from an animation file, with `isText` choosing between the
 * two encodings. Open finds the encoding out by trying the first tag as binary. Binary values come
 * straight from the file; text goes through `line` and `at`, which SkipTo moves to the next wanted
 * letter. Failed reads of values gather in `isDamaged` until Rewind, so a caller may read several
 * and ask once.
 */
#include "engine/render/animation_file.h"

#include "engine/render/node.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>

namespace {

constexpr const char* digits = "0123456789";
constexpr const char* letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

std::uint32_t TagOf(const char (&text)[4]) { return std::bit_cast<std::uint32_t>(text); }

} // namespace

bool N5skAnimFile::Open(const char* path) {
    file = File(path, "rb");
    // ReadTag goes by `isText`, so it must be false for this trial. Whatever does not begin with
    // the binary tag, an empty file too, counts as text.
    isText = false;
    isText = ReadTag() != NodeKind("ANIM");
    Rewind();
    return static_cast<bool>(file);
}

void N5skAnimFile::Rewind() {
    file.Seek(0);
    isDamaged = false;
    // The last line read is still in memory; without this, a text would go on from the rest of it.
    SkipLine();
}

void N5skAnimFile::SkipLine() { at = line.size(); }

// To the next of these letters in a text.
bool N5skAnimFile::SkipTo(const char* wanted) {
    while ((at = line.find_first_of(wanted, at)) == line.npos) {
        at = 0;
        if (!file.ReadLine(line))
            return false;
    }
    return true;
}

// ---- Values

template <class Number>
Number N5skAnimFile::ReadBinary() {
    Number number{};
    if (file.Read(&number, sizeof number) == sizeof number)
        return number;
    isDamaged = true;
    return {};
}

// A number in a text begins at its first digit, whatever stands before that, and may have a minus sign.
template <class Number>
Number N5skAnimFile::ReadDecimal() {
    Number number{};
    if (!SkipTo(digits)) {
        isDamaged = true;
        return number;
    }
    // SkipTo stops at the digit, so the start steps back over a minus: in "x -12" it goes from the
    // 1 to the sign.
    const char* start = line.data() + at - (at > 0 && line[at - 1] == '-');
    const auto [end, error] = std::from_chars(start, line.data() + line.size(), number);
    at = static_cast<std::size_t>(end - line.data());
    isDamaged |= error != std::errc();
    return number;
}

std::uint32_t N5skAnimFile::ReadTag() {
    char tag[4];
    if (!isText) {
        std::uint32_t length; // the chunks say themselves how much they hold
        return file.Read(tag, sizeof tag) == sizeof tag && file.Read(&length, sizeof length) == sizeof length
                   ? TagOf(tag)
                   : 0;
    }
    if (!SkipTo("{"))
        return 0;
    // In "{ ANIM" the view holds " ANIM", just the five letters needed. It stays valid after
    // SkipLine, which changes `at` alone.
    const std::string_view text = std::string_view(line).substr(at + 1);
    SkipLine();
    if (text.size() < 5 || text[0] != ' ')
        return 0;
    text.copy(tag, sizeof tag, 1);
    return TagOf(tag);
}

std::uint32_t N5skAnimFile::ReadUInt32() {
    // Read as a signed 64-bit number, since from_chars takes no minus for unsigned types: -1
    // becomes 4294967295.
    return isText ? static_cast<std::uint32_t>(ReadDecimal<std::int64_t>()) : ReadBinary<std::uint32_t>();
}

std::uint8_t N5skAnimFile::ReadByte() {
    return isText ? static_cast<std::uint8_t>(ReadUInt32()) : ReadBinary<std::uint8_t>();
}

float N5skAnimFile::ReadFloat() {
    const float number = isText ? static_cast<float>(ReadDecimal<double>()) : ReadBinary<float>();
    isDamaged |= !std::isfinite(number);
    return number;
}

std::string N5skAnimFile::ReadString() {
    std::string text;
    if (!isText) {
        while (const char letter = ReadBinary<char>())
            text += letter;
    } else if (!SkipTo(letters)) {
        isDamaged = true;
    } else {
        const std::size_t end = std::min(line.find_first_of(std::string_view("\0\r,", 3), at), line.size());
        text = line.substr(at, end - at);
        at = std::min(end + 1, line.size());
    }
    return text;
}

// ---- Keys

// Changes the numbers that the key has in the file, one by one. In a text they share a line.
template <class Change>
N5skKey N5skAnimFile::ReadNumbers(const N5skKey& key, unsigned keyFlags, Change change) {
    constexpr std::size_t always = 10, withOrientation = 14;
    // Needs a key to be 15 floats without gaps: 0 to 9 are position, rotation and scale, 10 to 13
    // scaleOrientation, 14 uniformScale. Numbers that the flags leave out keep what `key` had.
    auto numbers = std::bit_cast<std::array<float, 15>>(key);
    for (std::size_t i = 0; i < numbers.size() && !isDamaged; ++i) {
        if (i >= always && !(keyFlags & (i < withOrientation ? HasScaleOrientation : HasUniformScale)))
            continue;
        // Looks ahead in this line first, since SkipTo would go on into the next line and take
        // another key's numbers.
        if (isText && line.find_first_of(digits, at) == line.npos)
            isDamaged = true;
        else
            change(numbers[i]);
    }
    SkipLine();
    return std::bit_cast<N5skKey>(numbers);
}

N5skKey N5skAnimFile::ReadKey(unsigned keyFlags) {
    return ReadNumbers(N5skKey(), keyFlags, [&](float& number) { number = ReadFloat(); });
}

N5skKey N5skAnimFile::ReadNextKey(const N5skKey& before, unsigned keyFlags, float minimum, float maximum) {
    const float step = (maximum - minimum) / 65535;
    return ReadNumbers(before, keyFlags, [&](float& number) {
        number += minimum + (isText ? ReadFloat() : static_cast<float>(ReadByte())) * step;
    });
}
