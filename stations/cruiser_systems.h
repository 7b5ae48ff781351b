#pragma once

#include "objects/damage_system.h"

#include <string>
#include <string_view>
#include <vector>

class Cruiser;

// What a cruiser is made of. Its weapons count on from the last one.
struct CruiserSystem {
    enum Id : int {
        None = -1,
        Engines = 0,
        XGenerator = 1,
        Communications = 2,
        ForceField = 3,
        Hangar = 4,
        NamedCount = 5,
        AllWeapons = 5,
        FirstWeapon = 6
    };

    static std::string GetName(int id);     // "Engines" ... "Weapons", "Weapon0"
    static int Find(std::string_view name); // without regard to case
};

std::vector<DamageSystem::EffectKind> CruiserDamageKinds();

// Breaks the system that its name says, or a weapon: then the key's value is its number.
class CruiserSystemDamage : public DamageSystem::Effect {
public:
    bool IsSystemEffect() const override { return true; }
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override { Break(true); }
    void SwitchOff() override { Break(false); }

    int GetSystem() const { return system; }

private:
    void Break(bool broken) const;

    int system = CruiserSystem::Engines;
};
