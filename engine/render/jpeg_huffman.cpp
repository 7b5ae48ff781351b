#include "engine/render/jpeg_huffman.h"

#include <algorithm>

bool JpegHuffmanTable::Build(std::span<const std::uint8_t> counts, std::span<const std::uint8_t> codeValues) {
    *this = JpegHuffmanTable();
    std::copy(codeValues.begin(), codeValues.end(), values.begin());
    int code = 0, value = 0;
    for (int length = 1; length <= 16; ++length, code <<= 1) {
        const int count = counts[static_cast<std::size_t>(length) - 1];
        if (code + count > 1 << length)
            return false;
        const auto at = static_cast<std::size_t>(length);
        firstCode[at] = code;
        firstValue[at] = value;
        codeCount[at] = count;
        if (length <= ShortBits)
            for (int i = 0; i < count; ++i) {
                const Short entry = {static_cast<std::uint8_t>(length),
                                     values[static_cast<std::size_t>(value + i)]};
                std::fill_n(shorts.begin() + ((code + i) << (ShortBits - length)), 1 << (ShortBits - length),
                            entry);
            }
        code += count;
        value += count;
    }
    return built = true;
}

int JpegHuffmanTable::NextLong(JpegBits& bits) const {
    for (int length = ShortBits + 1; length <= 16; ++length) {
        const auto at = static_cast<std::size_t>(length);
        const int place = static_cast<int>(bits.Peek(length)) - firstCode[at];
        if (place >= 0 && place < codeCount[at]) {
            bits.Drop(length);
            return values[static_cast<std::size_t>(firstValue[at] + place)];
        }
    }
    return -1;
}
