#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// Walks through the bytes of a file that nobody has checked yet. Reading past the end gives zeros and is
// remembered, so a reader can take a whole record first and ask once whether all of it was there.
class ByteReader {
public:
    explicit ByteReader(std::span<const std::uint8_t> bytes)
        : bytes(bytes) {}
    explicit ByteReader(std::string_view text)
        : bytes(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()) {}

    std::uint8_t Byte() { return Little<std::uint8_t>(); }
    std::uint16_t Word() { return Little<std::uint16_t>(); }
    std::uint32_t UInt32() { return Little<std::uint32_t>(); }
    std::int32_t Int32() { return static_cast<std::int32_t>(UInt32()); }

    float Float() {
        const std::uint32_t bits = UInt32();
        float value;
        std::memcpy(&value, &bits, sizeof value);
        return value;
    }

    // The next bytes, which stay in the file's memory; nothing when fewer are left.
    std::span<const std::uint8_t> Take(std::size_t count) {
        if (count > Left()) {
            position = bytes.size();
            overrun = true;
            return {};
        }
        position += count;
        return bytes.subspan(position - count, count);
    }

    void Skip(std::size_t count) { Take(count); }

    void Seek(std::size_t offset) {
        overrun = overrun || offset > bytes.size();
        position = offset > bytes.size() ? bytes.size() : offset;
    }

    std::size_t Position() const { return position; }
    std::size_t Left() const { return bytes.size() - position; }

    // More was read than the file holds.
    bool Overrun() const { return overrun; }

private:
    template <class Number>
    Number Little() {
        Number value = 0;
        int shift = 0;
        for (const std::uint8_t byte : Take(sizeof(Number))) {
            value = static_cast<Number>(value | static_cast<std::uint32_t>(byte) << shift);
            shift += 8;
        }
        return value;
    }

    std::span<const std::uint8_t> bytes;
    std::size_t position = 0;
    bool overrun = false;
};

// Writes messages and files: numbers with their low byte first, records of them without gaps.
class ByteWriter {
public:
    template <class T>
    requires(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>) ByteWriter& operator<<(T value) {
        const auto* const from = reinterpret_cast<const std::uint8_t*>(&value);
        bytes.insert(bytes.end(), from, from + sizeof value);
        return *this;
    }

    template <class Bytes>
    ByteWriter& Append(const Bytes& added) {
        bytes.insert(bytes.end(), added.begin(), added.end());
        return *this;
    }
    ByteWriter& Text(const std::string& text, std::size_t size) { // always so many bytes, the last one 0
        const std::string_view whole = std::string_view(text).substr(0, size - 1);
        return Append(whole).Skip(size - whole.size());
    }
    ByteWriter& Text(const std::string& text) { return Text(text, text.size() + 1); }
    ByteWriter& Skip(std::size_t count) { // zeros
        bytes.insert(bytes.end(), count, 0);
        return *this;
    }

    std::vector<std::uint8_t> bytes;
};
