#pragma once

#include "ai/ai_ship.h"
#include "ships/hull_damage.h"
#include "ships/hull_fire.h"
#include "ships/landing_gear.h"
#include "ships/ship_air.h"
#include "ships/ship_docking.h"
#include "ships/ship_emblems.h"
#include "ships/ship_fires.h"
#include "ships/ship_flames.h"
#include "ships/ship_glow.h"
#include "ships/ship_look.h"
#include "ships/ship_power.h"
#include "ships/ship_sounds.h"
#include "ships/tower_ai.h"

// What a ship is made of. They go in the opposite order: the pilot's tasks stop weapons and engines.
struct Ship::Parts {
    explicit Parts(Ship& ship)
        : systems(ship)
        , power(ship)
        , fires(ship)
        , damage(ship)
        , hullFire(ship)
        , air(ship)
        , gear(ship)
        , look(ship)
        , emblems(ship)
        , flames(ship)
        , glow(ship)
        , sounds(ship)
        , weapons(ship)
        , docking(ship)
        , pilot(ship) {
        weapons.energySource = &power.energy;
    }

    ShipSystems systems;
    ShipPower power;
    ShipFires fires; // of the damage
    HullDamage damage;
    HullFire hullFire;
    ShipAir air;
    LandingGear gear;
    ShipLook look;
    ShipEmblems emblems;
    ShipFlames flames;
    ShipGlow glow;
    ShipSounds sounds;
    Weapons weapons;
    ShipDocking docking;
    std::vector<ShipTowerAI> gunners; // for each cannon
    AIShip pilot;
};
