/*
 * Obstacles enter a shared list when constructed and leave it when destroyed.
 */
#pragma once

#include "engine/core/arrays.h"
#include "engine/core/vector.h"

// Whatever ships must fly around.
class Obstacle {
public:
    virtual TVector<double> GetPosition() const = 0;
    virtual float GetRadius() const = 0;

    using List = TArrayInc<Obstacle*, 65536, 2>;
    static List Array; // all of them

    // An implicit copy wouldn't enter itself in Array.
    Obstacle(const Obstacle&) = delete;
    Obstacle& operator=(const Obstacle&) = delete;

protected:
    Obstacle();
    virtual ~Obstacle();
};
