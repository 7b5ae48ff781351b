#pragma once

#include "effects/fire_emitter.h"
#include "objects/damage_system.h"

#include <memory>
#include <vector>

class Ship;

// Fire, smoke and sparks that come out of a ship's damage. One that is put out burns down by itself.
class ShipFires {
public:
    explicit ShipFires(Ship& ship)
        : ship(ship) {}

    std::shared_ptr<FireEmitter> Add(const FlameParams& look);
    void Update(float time);
    void Render();                      // with the ship's world matrix
    void Forget() { emitters.clear(); } // also what still burns down

private:
    Ship& ship;
    std::vector<std::shared_ptr<FireEmitter>> emitters;
};

// Smoke and sparks: where, which way and how strongly stands in keys behind the effect's own (see
// content/files/Models/Kestrel). With "fire" in its name it is a fire that eats the armour.
class DamageParticles : public DamageSystem::Effect {
public:
    ~DamageParticles() override { DamageParticles::SwitchOff(); }

    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;
    void Update(float time) override;

    void SetShown(bool on); // not where the hull itself looks broken

    // A fire that is put out stays out until the place has been repaired.
    void PutOut();
    bool IsBurning() const { return isFire && emitter && emitter->IsEnabled(); }

protected:
    FlameParams look;
    std::shared_ptr<FireEmitter> emitter; // while it is on
    bool isFire = false;

private:
    bool shown = true;
    bool eatsArmour = false;
    float burningTime = 0; // seconds
};

// A fire that is only seen.
class DamageFire : public DamageParticles {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
};
