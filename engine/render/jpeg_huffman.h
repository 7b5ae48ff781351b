#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// The bits between two markers. Past the last one it gives zeros and says so.
class JpegBits {
public:
    explicit JpegBits(std::span<const std::uint8_t> file, std::size_t position)
        : file(file)
        , position(position) {}

    // At least 32 bits lie ready after this, as long as there are any.
    void Fill() {
        while (count <= 56 && !ended) {
            // A byte 0xFF is data only when a zero follows, which is not.
            const bool stuffed =
                position + 1 < file.size() && file[position] == 0xFF && file[position + 1] == 0;
            if (position >= file.size() || (file[position] == 0xFF && !stuffed)) {
                ended = true;
                return;
            }
            bits |= static_cast<std::uint64_t>(file[position]) << (56 - count);
            position += stuffed ? 2 : 1;
            count += 8;
        }
    }

    std::uint32_t Peek(int length) const { return static_cast<std::uint32_t>(bits >> (64 - length)); }

    void Drop(int length) {
        bits <<= length;
        count -= length;
    }

    // The next bits as a coefficient: the lower half of the values stands for the negative ones.
    int TakeSigned(int length) {
        if (length == 0)
            return 0;
        const auto value = static_cast<int>(Peek(length));
        Drop(length);
        return value < 1 << (length - 1) ? value - (1 << length) + 1 : value;
    }

    // More bits were taken than there were.
    bool Overrun() const { return count < 0; }

    // Behind what was read ahead: the next marker is not before this place.
    std::size_t Position() const { return position; }

private:
    std::span<const std::uint8_t> file;
    std::size_t position;
    std::uint64_t bits = 0;
    int count = 0;
    bool ended = false;
};

class JpegHuffmanTable {
public:
    // `counts` says how many codes there are of each length from 1 to 16. False when they don't fit.
    bool Build(std::span<const std::uint8_t> counts, std::span<const std::uint8_t> codeValues);
    bool IsBuilt() const { return built; }

    // The next value, or -1 for bits that are no code. Fill the bits before.
    int Next(JpegBits& bits) const {
        const Short& code = shorts[bits.Peek(ShortBits)];
        if (code.length) {
            bits.Drop(code.length);
            return code.value;
        }
        return NextLong(bits);
    }

private:
    static constexpr int ShortBits = 10;
    struct Short {
        std::uint8_t length, value;
    };

    int NextLong(JpegBits& bits) const;

    std::array<Short, 1 << ShortBits> shorts = {};
    std::array<std::uint8_t, 256> values = {};
    std::array<int, 17> firstCode = {}, firstValue = {}, codeCount = {}; // by length
    bool built = false;
};
