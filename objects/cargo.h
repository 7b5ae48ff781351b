#pragma once

#include <cstdint>

// The hold that each ship has. What is in it stands in the ship's record.
class Cargo {
public:
    virtual ~Cargo() = default;

    std::int32_t first = 0;
    std::int32_t second = 0;
};
