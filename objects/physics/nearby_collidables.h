#pragma once

#include "engine/core/vector.h"

#include <cstdint>
#include <vector>

class Collidable;

// Which collidables an object may meet on its way, without asking each of them. It knows them as they stand
// when it is made; when one is moved afterwards, it has to be told where that is.
class NearbyCollidables {
public:
    struct Box {
        TVector<double> low, high;

        static Box Around(const TVector<double>& centre, double radius);
        void Include(const Box& other);
        bool Touches(const Box& other) const;
    };

    void Clear();
    void Add(std::uint32_t index, const Box& place); // those without a place are always near
    void AddEverywhere(std::uint32_t index);
    void Sort(); // after the last one

    // In the order of their numbers.
    const std::vector<std::uint32_t>& Find(const Box& way);

    void Move(std::uint32_t index, const Box& place);

private:
    struct Entry {
        Box place;
        std::uint32_t index;
    };
    std::vector<Entry> entries; // by the lower end of their place along X
    std::vector<std::uint32_t> everywhere;
    std::vector<std::uint32_t> found;
    std::vector<std::uint32_t> entryOf; // by a collidable's number
    double widest = 0;
};
