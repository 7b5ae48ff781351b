#pragma once

// The damage that one part of a ship, a station or a port has taken; 0 is intact.
struct DamageNode {
    float EnergyArmour = 0;
    float Armour = 0;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [EnergyArmour, Armour] = state;
        visit.Required("EnergyArmour", EnergyArmour);
        visit.Required("Armour", Armour);
    }
};
