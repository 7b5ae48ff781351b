#pragma once

#include "engine/core/arrays.h"

// Lists every live object of a class, in the order in which they were made. The class derives from it with
// its own name: class Exterior : public AllCollection<Exterior>. Main thread only; a walk that calls game
// code goes by index.
template <class T>
class AllCollection {
public:
    static inline TArray<T*> Array;

    AllCollection(const AllCollection&) = delete;
    AllCollection& operator=(const AllCollection&) = delete;

protected:
    AllCollection() { Array.Add(static_cast<T*>(this)); }
    ~AllCollection() {
        const int index = Array.IndexOf(static_cast<T*>(this));
        if (index >= 0)
            Array.RemoveAt(static_cast<std::uint32_t>(index));
    }
};
