#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

// Two growable arrays. Indices are not tested: keep them below Count. Neither owns what its pointers point
// to.

// For lists. The second argument is part of the name only: 1 for pointers and plain records, 0 for objects.
template <typename T, int N = std::is_class_v<T> ? 0 : 1>
class TArray {
    static_assert(!std::is_same_v<T, bool>, "make it a TArray<char>: every element must have an address");

public:
    std::uint32_t Add(T element) {
        elements.push_back(std::move(element));
        return Count() - 1;
    }

    T RemoveAt(std::uint32_t index) {
        T element = std::move(elements[index]);
        elements.erase(elements.begin() + index);
        return element;
    }

    void Clear() { elements.clear(); }
    void SetCount(std::uint32_t count) { elements.resize(count); }

    std::uint32_t Count() const { return static_cast<std::uint32_t>(elements.size()); }
    bool IsEmpty() const { return elements.empty(); }
    T& GetAt(std::uint32_t index) { return elements[index]; }
    const T& GetAt(std::uint32_t index) const { return elements[index]; }
    T& operator[](std::uint32_t index) { return elements[index]; }
    const T& operator[](std::uint32_t index) const { return elements[index]; }
    T* Data() { return elements.data(); }
    const T* Data() const { return elements.data(); }

    // The first element that equals this one, or -1.
    int IndexOf(const T& element) const {
        for (std::uint32_t i = 0; i < Count(); ++i)
            if (elements[i] == element)
                return static_cast<int>(i);
        return -1;
    }

    // A walk that calls into game code goes by index: whatever changes the array moves its elements.
    auto begin() { return elements.begin(); }
    auto end() { return elements.end(); }
    auto begin() const { return elements.begin(); }
    auto end() const { return elements.end(); }

private:
    std::vector<T> elements;
};

// For stacks and buffers that change all the time. Room grows by N elements and is given back in steps of G *
// N, so that moving up and down around a step does not allocate. Elements are copied byte for byte.
template <typename T, std::uint32_t N, std::uint32_t G = 2>
class TArrayInc {
    static_assert(std::is_trivially_copyable_v<T>);

public:
    TArrayInc() { Resize(N); }
    TArrayInc(const TArrayInc& other) { *this = other; }
    TArrayInc(TArrayInc&& other) noexcept
        : TArrayInc() {
        swap(other);
    }
    ~TArrayInc() { std::free(data); }

    TArrayInc& operator=(const TArrayInc& other) {
        if (this != &other) {
            Resize(other.capacity);
            count = other.count;
            std::memcpy(static_cast<void*>(data), other.data, count * sizeof(T));
        }
        return *this;
    }
    TArrayInc& operator=(TArrayInc&& other) noexcept {
        swap(other);
        return *this;
    }

    std::uint32_t Add(T element) {
        if (count == capacity) [[unlikely]]
            Resize(capacity + N);
        data[count] = element;
        return count++;
    }

    T RemoveAt(std::uint32_t index) {
        const T element = data[index];
        const bool shrinks = capacity - count >= G * N;
        std::memmove(static_cast<void*>(data + index), data + index + 1, (count - index - 1) * sizeof(T));
        --count;
        if (shrinks) [[unlikely]]
            Resize(capacity - G * N);
        return element;
    }
    T RemoveLast() {
        if (capacity - count >= G * N) [[unlikely]]
            return RemoveAt(count - 1);
        return data[--count];
    }

    // Empties it and keeps N elements of room.
    void Clear() {
        count = 0;
        if (capacity != N)
            Resize(N);
    }

    std::uint32_t Count() const { return count; }
    std::uint32_t Capacity() const { return capacity; }
    bool IsEmpty() const { return count == 0; }
    T& GetAt(std::uint32_t index) { return data[index]; }
    const T& GetAt(std::uint32_t index) const { return data[index]; }
    T& operator[](std::uint32_t index) { return data[index]; }
    const T& operator[](std::uint32_t index) const { return data[index]; }
    T& Last() { return data[count - 1]; }
    T* Data() { return data; }
    const T* Data() const { return data; }
    T* begin() { return data; }
    T* end() { return data + count; }
    const T* begin() const { return data; }
    const T* end() const { return data + count; }

private:
    void swap(TArrayInc& other) noexcept {
        std::swap(count, other.count);
        std::swap(capacity, other.capacity);
        std::swap(data, other.data);
    }

    void Resize(std::uint32_t elements) {
        void* block = std::realloc(static_cast<void*>(data), std::size_t{elements} * sizeof(T));
        if (!block)
            throw std::bad_alloc();
        data = static_cast<T*>(block);
        capacity = elements;
    }

    std::uint32_t count = 0;
    std::uint32_t capacity = 0;
    T* data = nullptr;
};
