#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// The bits between two markers. Past the last one it gives zeros and says so.
class JpegBits {
public:
    JpegBits(std::span<const std::uint8_t> file, std::size_t position)
        : file(file)
        , position(position) {}

    // At least 32 bits lie ready after this, as long as there are any.
    void Fill() {
        if (count < 32)
            FillUp();
    }

    std::uint32_t Peek(int length) const { return static_cast<std::uint32_t>(bits >> (64 - length)); }

    void Drop(int length) {
        bits <<= length;
        count -= length;
    }

    // More bits were taken than there were.
    bool Overrun() const { return count < 0; }

    // Behind what was read ahead: the next marker is not before this place.
    std::size_t Position() const { return position; }

private:
    void FillUp();

    std::span<const std::uint8_t> file;
    std::size_t position;
    std::uint64_t bits = 0;
    int count = 0;
    bool ended = false;
};

// A code stands for a byte; the byte's low half says how many bits of a coefficient follow the code.
class JpegHuffmanTable {
public:
    // `counts` says how many codes there are of each length from 1 to 16. False when they don't fit.
    bool Build(std::span<const std::uint8_t> counts, std::span<const std::uint8_t> codeValues);
    bool IsBuilt() const { return built; }

    // The next byte and its coefficient, or -1 for bits that are no code. Fill the bits before.
    int Next(JpegBits& bits, int& coefficient) const {
        const Short& code = shorts[bits.Peek(ShortBits)];
        if (code.withCoefficient) {
            bits.Drop(code.length);
            coefficient = code.coefficient;
            return code.value;
        }
        return NextInSteps(bits, coefficient);
    }

private:
    static constexpr int ShortBits = 10;

    // What the next bits begin with, when a whole code is among them.
    struct Short {
        std::int16_t coefficient;
        std::uint8_t value;
        std::uint8_t length : 7;
        std::uint8_t withCoefficient : 1; // it is there as a whole too, and counted in the length
    };

    void AddShort(std::uint32_t code, int length, std::uint8_t value);
    int NextInSteps(JpegBits& bits, int& coefficient) const;

    std::array<Short, 1 << ShortBits> shorts = {};
    std::array<std::uint8_t, 256> values = {};
    std::array<int, 17> firstCode = {}, firstValue = {}, codeCount = {}; // by length
    bool built = false;
};
