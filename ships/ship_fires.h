#pragma once

#include "effects/fire_emitter.h"
#include "stations/damage_system.h"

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
    void Render(); // with the ship's world matrix

private:
    Ship& ship;
    std::vector<std::shared_ptr<FireEmitter>> emitters;
};

// Smoke and sparks: where, which way and how strongly stands in keys behind the effect's own (see
// content/files/Models/Kestrel).
class DamageParticles : public DamageSystem::Effect {
public:
    ~DamageParticles() override { DamageParticles::SwitchOff(); }

    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;

    void SetShown(bool on); // not where the hull itself looks broken

protected:
    FlameParams look;
    std::shared_ptr<FireEmitter> emitter; // while it is on

private:
    bool shown = true;
};

// A fire that can be put out. Then it stays out until the place has been repaired.
class DamageFire : public DamageParticles {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector& hitPoint) override;

    void PutOut();
    bool IsBurning() const { return emitter && emitter->IsEnabled(); }
};
