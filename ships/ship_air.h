#pragma once

#include "engine/core/vector.h"

class Ship;
class TarnLocation;

// What is around a ship: air that brakes and heats it, a star's fire, gravity, the ground below.
class ShipAir {
public:
    explicit ShipAir(Ship& ship)
        : ship(ship) {}

    void Update(float time);
    void LookAround();    // for a first frame, before which nothing was updated
    void MeasureHeight(); // of a ship that was just put elsewhere
    float GetRacingSpeed() const;

    float heat = 0;                 // from 1 on it burns the hull
    float explosionTemperature = 0; // the higher, the slower the ship races through air; 0: as it likes
    int fakeFire = 0;               // scripts want the ship to glow ...
    float fakeFireIntensity = 0;    // ... so strongly

private:
    float FindHeat(const TarnLocation& location, const TVector<double>& place, float speed) const;
    void HeatUp(float time);
    void TellCrossings(float densityBefore, float heatBefore, float dangerBefore);
    void BurnHull(float time);
    void StopInGround();

    Ship& ship;
    float heatAround = 0, heatAhead = 0; // here, and where a player is soon
    bool isFirst = true;
};

// Metres above the surface below which the air crushes ships; 0 where it never does.
float FindCrushingHeight(const TarnLocation& location, const TVector<double>& place);
