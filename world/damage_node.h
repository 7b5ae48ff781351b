#pragma once

// The damage that one part of a ship, a station or a port has taken; 0 is intact.
struct DamageNode {
    float EnergyArmour = 0;
    float Armour = 0;
};
