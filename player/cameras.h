#pragma once

#include "engine/core/matrix.h"

class Ship;

// The frame of whoever stands somewhere in a location: Y points away from its centre.
N5mMatrix GetHorizonFrame(const TVector<double>& position);

// Where an eye that looks at a ship may be, in the ship's frame: one that touches the ground sees below it.
N5mVector KeepOverGround(const Ship& ship, const N5mVector& eye);

// Circles round the wreck of the player's ship.
class WreckCamera {
public:
    explicit WreckCamera(Ship& wreck)
        : wreck(wreck) {}

    void Rotate(const N5mVector& by); // yaw and pitch in radians, and metres
    N5mMatrix GetViewMatrix() const;  // from the wreck's frame into the eye

    float GetDistance() const { return distance; }

private:
    static constexpr float Nearest = 10, Farthest = 100;

    Ship& wreck;
    float distance = (Nearest + Farthest) / 2;
    float yaw = 0, pitch = 0;
};

float WrapAngle(float angle); // by one turn, into -pi to pi
