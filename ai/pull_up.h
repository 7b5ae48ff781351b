#pragma once

#include "engine/core/vector.h"

class AIShip;

// The end of an order above ground. The player gets his ship back in a flight that he can leave alone for a
// while: it climbs gently and slowly, past hills, buildings and gates. Else whoever had himself flown down to
// something would go on into it.
class PullUp {
public:
    explicit PullUp(AIShip& pilot)
        : pilot(pilot) {}

    bool Step();                 // in each frame after the last order; false when he has the ship again
    void Forget() { lasts = 0; } // there is another order

private:
    bool IsNeeded() const;
    bool NeedsWings() const;
    N5mVector ChooseWay() const;

    AIShip& pilot;
    float lasts = 0; // seconds
    N5mVector way;
};
