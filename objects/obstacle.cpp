/*
 * Keeps the shared list in step with the obstacles' lifetimes.
 */
#include "objects/obstacle.h"

#include <algorithm>

Obstacle::List Obstacle::Array;

Obstacle::Obstacle() { Array.Add(this); }

Obstacle::~Obstacle() {
    const auto found = std::ranges::find(Array, this);
    // One already taken out is passed over.
    if (found != Array.end())
        Array.RemoveAt(static_cast<std::uint32_t>(found - Array.begin()));
}
