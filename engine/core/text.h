#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// The game's text: bytes of its code page with a zero behind the last one. Texts of up to 62 letters lie in
// the object itself, longer ones in a block of their own. Copies share nothing.
class N5String {
public:
    N5String() { local[0] = 0; }
    N5String(const char* text)
        : N5String(std::string_view(text ? text : "")) {}
    N5String(std::string_view text);
    N5String(const std::string& text)
        : N5String(std::string_view(text)) {}
    explicit N5String(char c)
        : N5String(std::string_view(&c, 1)) {}
    N5String(const N5String& other)
        : N5String(other.View()) {}
    N5String(N5String&& other) noexcept;
    ~N5String();

    N5String& operator=(const N5String& other);
    N5String& operator=(N5String&& other) noexcept;

    // Letters that the caller fills in through CharPtr.
    static N5String WithLength(std::uint32_t length);

    // As printf.
    static N5String Format(const char* format, ...) __attribute__((format(printf, 1, 2)));

    // ---- Reading

    char* CharPtr() { return size <= LocalSize ? local : block; }
    const char* CharPtr() const { return size <= LocalSize ? local : block; }
    std::uint32_t Length() const { return size - 1; }
    bool IsEmpty() const { return size == 1; }
    std::string_view View() const { return {CharPtr(), Length()}; }
    operator std::string_view() const { return View(); }
    char operator[](std::uint32_t index) const { return CharPtr()[index]; }

    // `count` letters from `start`, or as many as there are.
    N5String Substring(std::uint32_t start, std::uint32_t count = 0xFFFFFFFF) const;

    // Where the text ends with the other one, or -1: "Count4Projected" has "Projected" at 6,
    // "ProjectedCount4" does not have it at all.
    int Find(std::string_view ending) const;

    // Order without regard to the case of A to Z: negative, 0 or positive. A text stands before its longer
    // forms.
    int CompareCString(const char* text) const;

    // ---- Changing

    N5String& Append(std::string_view other);
    N5String& operator+=(std::string_view other) { return Append(other); }

    // ---- Byte by byte, case counts

    friend bool operator==(const N5String& a, const N5String& b) { return a.View() == b.View(); }
    friend bool operator==(const N5String& a, const char* b) { return a.View() == b; }
    friend bool operator==(const N5String& a, std::string_view b) { return a.View() == b; }
    friend bool operator==(const N5String& a, const std::string& b) { return a.View() == b; }
    friend bool operator<(const N5String& a, const N5String& b) { return a.View() < b.View(); }

    friend N5String operator+(const N5String& a, std::string_view b) { return Concat(a.View(), b); }
    friend N5String operator+(const N5String& a, const N5String& b) { return Concat(a.View(), b.View()); }
    friend N5String operator+(const N5String& a, const char* b) { return Concat(a.View(), b); }
    friend N5String operator+(const N5String& a, const std::string& b) { return Concat(a.View(), b); }
    friend N5String operator+(const char* a, const N5String& b) { return Concat(a, b.View()); }
    static N5String Concat(std::string_view a, std::string_view b);

private:
    static constexpr std::uint32_t LocalSize =
        63; // the largest size, with its zero, that stays in the object

    union {
        char local[64];
        char* block;
    };
    std::uint32_t size = 1; // with the zero
};

// Of A to Z.
inline char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }

// The same but for the case of its letters.
inline bool IsSameWord(std::string_view one, std::string_view other) {
    return std::ranges::equal(one, other, {}, Lower, Lower);
}

template <>
struct std::hash<N5String> {
    std::size_t operator()(const N5String& text) const { return std::hash<std::string_view>()(text.View()); }
};
