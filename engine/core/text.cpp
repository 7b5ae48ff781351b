/*
 * Text that keeps short contents in the object and long ones in a block from malloc. The size,
 * which counts the closing zero, alone decides which of the two is in use, so it must change
 * together with the storage. WithLength makes the room for new texts, and other methods fill it
 * in.
 */
#include "engine/core/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>
#include <stdexcept>

namespace {

char* Allocate(std::uint32_t size) {
    if (void* block = std::malloc(size))
        return static_cast<char*>(block);
    throw std::bad_alloc();
}

std::uint32_t CheckedLength(std::size_t length) {
    // Keeps length + 1 within 32 bits and positions within an int.
    if (length >= 0x7FFFFFFF)
        throw std::length_error("a text of more than 2 GB");
    return static_cast<std::uint32_t>(length);
}

} // namespace

N5String::N5String(std::string_view text)
    : N5String(WithLength(CheckedLength(text.size()))) {
    if (!text.empty())
        std::memcpy(CharPtr(), text.data(), text.size());
}

N5String::N5String(N5String&& other) noexcept {
    // Copies the letters or the block's pointer, whichever the union holds. The other becomes
    // empty so that its destructor does not free the block.
    std::memcpy(local, other.local, sizeof(local));
    size = other.size;
    other.size = 1;
    other.local[0] = 0;
}

N5String::~N5String() {
    if (size > LocalSize)
        std::free(block);
}

N5String& N5String::operator=(const N5String& other) {
    // The copy is made first: if memory runs out, this text is unchanged.
    if (this != &other)
        *this = N5String(other);
    return *this;
}

N5String& N5String::operator=(N5String&& other) noexcept {
    if (this != &other) {
        this->~N5String();
        new (this) N5String(std::move(other));
    }
    return *this;
}

N5String N5String::WithLength(std::uint32_t length) {
    N5String text;
    // 62 letters make size 63 and stay local; 63 letters need a block. The size is set only
    // afterwards, so a failed allocation leaves nothing to free.
    if (length >= LocalSize)
        text.block = Allocate(length + 1);
    text.size = length + 1;
    text.CharPtr()[length] = 0;
    return text;
}

N5String N5String::Format(const char* format, ...) {
    va_list arguments, again;
    va_start(arguments, format);
    // The measuring pass uses up the first list, so writing needs a second.
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    N5String text = WithLength(static_cast<std::uint32_t>(std::max(length, 0)));
    if (length > 0)
        std::vsnprintf(text.CharPtr(), text.size, format, again);
    va_end(again);
    return text;
}

N5String N5String::Substring(std::uint32_t start, std::uint32_t count) const {
    // substr throws for a start beyond the end.
    return start < Length() ? N5String(View().substr(start, count)) : N5String();
}

int N5String::Find(std::string_view ending) const {
    return View().ends_with(ending) ? static_cast<int>(Length() - ending.size()) : -1;
}

int N5String::CompareCString(const char* text) const {
    const std::string_view mine = View(), other = text;
    for (std::size_t i = 0; i < std::min(mine.size(), other.size()); ++i) {
        const int difference =
            static_cast<unsigned char>(Lower(mine[i])) - static_cast<unsigned char>(Lower(other[i]));
        if (difference != 0)
            return difference;
    }
    return mine.size() == other.size() ? 0 : mine.size() < other.size() ? -1 : 1;
}

N5String& N5String::Append(std::string_view other) {
    if (size <= LocalSize && size + other.size() <= LocalSize) {
        // memmove, as the other text may be part of this one.
        std::memmove(local + Length(), other.data(), other.size());
        size += static_cast<std::uint32_t>(other.size());
        // Length() already counts the new letters here.
        local[Length()] = 0;
    } else if (!other.empty()) {
        *this = Concat(View(), other); // the other text may lie in this one
    }
    return *this;
}

N5String N5String::Concat(std::string_view a, std::string_view b) {
    N5String text = WithLength(CheckedLength(a.size() + b.size()));
    std::copy(a.begin(), a.end(), text.CharPtr());
    std::copy(b.begin(), b.end(), text.CharPtr() + a.size());
    return text;
}
