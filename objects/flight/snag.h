#pragma once

#include "engine/core/vector.h"

class DynamicShip;

// What a ship hangs on: something built on which it finds no rest, with a foot or a wing on a tower, say,
// beside which the others find no ground.
class Snag {
public:
    explicit Snag(DynamicShip& ship)
        : ship(ship) {}

    void Touch(const N5mVector& place); // from the ship's middle
    void Step(float time, float sinceTouch);
    bool Holds() const { return heldFor > 0; }
    // After a while, unless it lies level, the ship is pushed off there: by so much in this time.
    bool PushesOff(const N5mVector& tilt, float time, N5mVector& push) const;
    // Where that is of no use, it leaves with this velocity: upwards and away, as far as it is long, so that
    // it comes down beside that.
    bool LetsGo(N5mVector& velocity);
    bool BacksOut() const { return backsOutFor > 0; } // upright

private:
    DynamicShip& ship;
    N5mVector by;       // from the ship's middle to the place that touched something last
    float heldFor = 0;  // seconds
    float stuckFor = 0; // seconds of these in one place
    TVector<double> stuckAt;
    float backsOutFor = 0; // seconds, until a moment after the solver has freed it
};
