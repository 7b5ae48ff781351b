/*
 * Turns the compressed bits of a JPEG scan into code values and coefficients. FillUp keeps the
 * unread bits at the top of a 64-bit word, and both lookups take them from there. Build must
 * succeed before a table is used: it fills a table for short codes and, for longer ones, the first
 * code of each length. A lookup takes at most 31 bits, so one Fill before it is enough.
 */
#include "engine/render/jpeg_huffman.h"

#include <algorithm>

void JpegBits::FillUp() {
    // Mostly there are four bytes without a 0xFF among them.
    if (position + 4 <= file.size()) {
        const std::uint8_t* next = file.data() + position;
        const std::uint32_t four =
            static_cast<std::uint32_t>(next[0]) << 24 | next[1] << 16 | next[2] << 8 | next[3];
        const std::uint32_t zeroWhereFF = ~four;
        // Tests all four bytes at once: a 0xFF inverted is 0, and subtracting 1 from it borrows
        // into its top bit, which the mask finds.
        if (((zeroWhereFF - 0x01010101) & ~zeroWhereFF & 0x80808080) == 0) {
            bits |= static_cast<std::uint64_t>(four) << (32 - count);
            position += 4;
            count += 32;
            return;
        }
    }
    while (count <= 56 && !ended) {
        // A byte 0xFF is data only when a zero follows, which is not.
        const bool stuffed = position + 1 < file.size() && file[position] == 0xFF && file[position + 1] == 0;
        if (position >= file.size() || (file[position] == 0xFF && !stuffed)) {
            ended = true;
            return;
        }
        bits |= static_cast<std::uint64_t>(file[position]) << (56 - count);
        position += stuffed ? 2 : 1;
        count += 8;
    }
}

namespace {

// The lower half of a length's values stands for the negative ones.
int Signed(std::uint32_t value, int length) {
    const int number = static_cast<int>(value);
    // With length 3, the values 4 to 7 stay as they are, and 0 to 3 become -7 to -4: 2 gives 2 - 8
    // + 1 = -5.
    return length > 0 && number < 1 << (length - 1) ? number - (1 << length) + 1 : number;
}

} // namespace

bool JpegHuffmanTable::Build(std::span<const std::uint8_t> counts, std::span<const std::uint8_t> codeValues) {
    *this = JpegHuffmanTable();
    std::copy(codeValues.begin(), codeValues.end(), values.begin());
    int code = 0, value = 0;
    for (int length = 1; length <= 16; ++length, code <<= 1) {
        const auto at = static_cast<std::size_t>(length);
        const int count = counts[at - 1];
        // Only 1 << length codes exist at a length: three codes of length 1 fail, as 0 + 3 > 2.
        if (code + count > 1 << length)
            return false;
        firstCode[at] = code;
        firstValue[at] = value;
        codeCount[at] = count;
        for (int i = 0; i < count; ++i, ++code, ++value)
            if (length <= ShortBits)
                AddShort(static_cast<std::uint32_t>(code), length, values[static_cast<std::size_t>(value)]);
    }
    return built = true;
}

void JpegHuffmanTable::AddShort(std::uint32_t code, int length, std::uint8_t value) {
    const int following = ShortBits - length, bits = value & 15;
    // Every ending of the code gets an entry. Length 4 and value 0x03 fill 64 entries; the upper 3
    // of the 6 remaining bits are the coefficient, and 7 is the length to drop.
    for (std::uint32_t rest = 0; rest < 1u << following; ++rest) {
        Short& entry = shorts[code << following | rest];
        entry.value = value;
        entry.withCoefficient = bits <= following;
        entry.length = static_cast<std::uint8_t>(entry.withCoefficient ? length + bits : length) & 127;
        if (entry.withCoefficient)
            entry.coefficient = static_cast<std::int16_t>(Signed(rest >> (following - bits), bits));
    }
}

int JpegHuffmanTable::NextInSteps(JpegBits& bits, int& coefficient) const {
    const Short& code = shorts[bits.Peek(ShortBits)];
    int value = code.length ? code.value : -1, length = code.length;
    while (value < 0) {
        // The short table has ruled out codes of up to 10 bits, so the search starts at 11.
        length = std::max(length, ShortBits) + 1;
        if (length > 16)
            return -1;
        const auto at = static_cast<std::size_t>(length);
        // Codes of one length are consecutive numbers, so the distance from the first is the index
        // among its values.
        const int place = static_cast<int>(bits.Peek(length)) - firstCode[at];
        if (place >= 0 && place < codeCount[at])
            value = values[static_cast<std::size_t>(firstValue[at] + place)];
    }
    bits.Drop(length);
    const int following = value & 15;
    // Peek(0) would shift by 64, which is undefined, so no following bits means 0.
    coefficient = following ? Signed(bits.Peek(following), following) : 0;
    bits.Drop(following);
    return value;
}
