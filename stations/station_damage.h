#pragma once

#include "effects/puffs.h"
#include "objects/damage_effects.h"
#include "ships/ship_fires.h"

#include <memory>
#include <string>

class Weapons;

// What damage does to stations, ports and cruisers, beside that which it does to all objects.

// Smoke and sparks. Like those of ships, but each effect keeps its own.
class StationParticles : public DamageParticles {
public:
    void SwitchOn(const N5mVector&) override;
    void Update(float time) override { emitter->Update(time); }
    void Render() override { emitter->Render(); }
};

class StationFire : public StationParticles {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
};

// Clouds of smoke, as large as a ship. Its keys are those of PuffParams, with Axis, Position, Normal, Freq
// (the seconds between two clouds) and Texture.
class StationSmoke : public DamageSystem::Effect {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override { emitter.reset(); }
    void Update(float time) override { emitter->Update(time); }
    void Render() override { emitter->Render(); }

private:
    PuffParams params;
    PuffEmitter::Place place{{}, {0, 1, 0}, {0, 1, 0}};
    float period = 5;
    std::string texture;
    std::unique_ptr<PuffEmitter> emitter;
};

// An explosion, and pieces of the hull that fly off: those of the node "oblomki_part".
class StationPart : public BreakPart {
public:
    void SwitchOn(const N5mVector& hitPoint) override;

private:
    N5tNode* FindPart() const override { return FindNamedPart(); }
};

// A lamp of the hull goes dark; the key's value says which, counted from 0.
class StationLight : public DamageSystem::Effect {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override { Light(false); }
    void SwitchOff() override { Light(true); }

private:
    void Light(bool works) const;
    int light = 0;
};

// Which of the owner's guns an effect breaks; its node carries it from now on.
int ReadBrokenWeapon(DamageSystem::Node& node, const Weapons& weapons, const N5String& file,
                     const N5String& section, const N5String& key);
