#pragma once

#include <utility>

namespace graphics {

// Keeps one count on a counted object for as long as it points to it.
template <typename T>
class Held {
public:
    Held() = default;
    explicit Held(T* object)
        : object(object) {
        if (object)
            object->AddRef();
    }
    Held(const Held& other)
        : Held(other.object) {}
    Held(Held&& other) noexcept
        : object(std::exchange(other.object, nullptr)) {}
    Held& operator=(Held other) noexcept {
        std::swap(object, other.object);
        return *this;
    }
    ~Held() {
        if (object)
            object->Release();
    }

    // Takes over the count that the maker of a new object holds.
    static Held Adopt(T* object) {
        Held held;
        held.object = object;
        return held;
    }

    T* Get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }

    // For calls that give an object out together with a count.
    T* Counted() const {
        if (object)
            object->AddRef();
        return object;
    }

private:
    T* object = nullptr;
};

} // namespace graphics
