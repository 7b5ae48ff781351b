#pragma once

// Flames over the hull of a ship that computers fly: for half a minute after a hit went through its armour.
class HullFire {
public:
    void Ignite() { burning = 1; }
    void PutOut() { burning = intensity = 0; }
    void Update(float time);

    bool IsBurning() const { return burning >= 0.001f; }
    float GetIntensity() const { return intensity; } // 0 to 1

    bool present = false; // the type has it
    float fake = 0;       // burns so strongly without damage

private:
    float burning = 0;
    float intensity = 0;
};
