#pragma once

#include "effects/engine_fire.h"
#include "effects/sheath.h"
#include "objects/flight/ship_prototype.h"
#include "ships/ship.h"
#include "weaponry/weapons.h"

#include <string>
#include <vector>

// What all ships of a type have in common beyond their flight, from the same description file. Lists are
// numbered without gaps. The damage that they can take stands in the section "Damage", see
// objects/damage_system.h.
class Ship::Prototype : public DynamicShip::Prototype {
public:
    Prototype(const N5String& file, const std::string& settings);

    struct Light {
        N5mVector position;
        float intensity = 1;
        N5String nodeName; // with which it moves; empty for none
    };

    // A leg of the landing gear. It moves along its node's Z axis or turns about the Y axis.
    struct Leg {
        N5String nodeName;
        bool shifts = false;
        float open = 0; // metres or radians
        float closed = 1;
    };

    struct CannonPlace {
        N5String barrel, root, tower; // nodes
        float towerRange = 0;         // radians
        float barrelRange = 0;
        float towerSpeed = 1;
        float barrelSpeed = 1;
    };

    struct Armour { // how much a damage node takes before the hull suffers
        float energyArmour = 0;
        float armour = 0;
    };

    struct Action {
        enum Kind { Rotate, Translate } kind;
        N5String nodeName;
        N5mVector axis;         // of the turn, or the way
        float angle = 0;        // degrees
        float from = 0, to = 0; // parts of the animation's length
    };
    struct Animation {
        N5String name;
        float length = 0; // seconds
        std::vector<Action> actions;
    };

    float boosterRefillRate = 0.1f; // parts of the afterburner's charge in a second
    float boosterUseRate = 0.05f;
    float energyFillRate = 0.01f; // a second

    PhotonFire::Prototype orbitalFire;
    PlanetaryFire::Prototype planetaryFire;
    Booster::Prototype boosterFire;
    struct ManoeuvreFire {
        int channel;
        PlanetaryFire::Prototype flame;
    };
    std::vector<ManoeuvreFire> manoeuvreFires;
    N5String traceTexture, flatTraceTexture; // of the light behind the engines

    N5String engineSound = "sound\\FX\\Vantrel\\PlanetaryEngine2.ogg";
    N5String verticalSound = "sound\\FX\\Vantrel\\maneuverEngineUp_Down.ogg";
    N5String orbitalSound = "sound\\FX\\Vantrel\\OrbitalEngine.ogg";
    N5String manoeuvreSound = "sound\\FX\\Vantrel\\ManeurEngine.ogg";

    std::vector<Light> lights;
    std::vector<Animation> animations;
    std::vector<WeaponPort> ports;
    std::vector<Leg> legs;
    std::vector<CannonPlace> cannons;

    std::vector<Armour> armour; // by damage node
    float hull = 1;             // what the hull takes until the ship explodes
    float damageFactor = 1;     // for the player's display

    // Flames over the whole hull, for ships that computers fly. Those without show their damage in its
    // places.
    struct HullFlames {
        N5mVector position{0, -1, -4};
        float radius1 = 5, radius2 = 3;
        float length = 25;
        int count = 30;
    } hullFire;
    Sheath::Prototype airGlow, shieldGlow;

protected:
    void CheckModel(N5tNode& model) const override;

private:
    void ReadManoeuvreFires();
    void ReadSounds();
    void ReadLights();
    void ReadAnimations();
    void ReadPorts();
    void ReadLegs();
    void ReadCannons();
    void ReadDamage(const std::string& settings);
};
