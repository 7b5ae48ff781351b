#pragma once

class Ship;

// Fuel for the engines, energy for the weapons, and the afterburner's charge.
class ShipPower {
public:
    explicit ShipPower(Ship& ship)
        : ship(ship) {}

    void Update(float time);

    float GetCapacity() const; // of the energy store

    float fuel = 1;    // 0 to 1
    float energy = 66; // up to the capacity; the weapons take from it

private:
    void BurnFuel(float time);
    void FillEnergy(float time);
    void ChargeAfterburner(float time);

    Ship& ship;
    bool energyLow = false;
};
