#pragma once

#include "engine/core/matrix.h"

class Ship;

// The frame of whoever stands somewhere in a location: Y points away from its centre.
N5mMatrix GetHorizonFrame(const TVector<double>& position);

// Looks where a film wants it: places in the location.
struct FilmCamera {
    TVector<double> position, direction{0, 0, 1}, up{0, 1, 0};
    float fov = 1.5707964f; // radians
    float nearPlane = 10;
    float farPlane = 60000;

    N5mMatrix GetProjectionMatrix() const;
};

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
