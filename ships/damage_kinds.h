#pragma once

#include "objects/damage_effects.h"

#include <span>

class Ship;

// What damage does to ships, beside that which it does to all objects.

std::span<const DamageSystem::EffectKind> ShipDamageKinds();

// Breaks the system that its name says. Of a weapon slot the key's value is the number.
class DamageShipSystem : public DamageSystem::Effect {
public:
    bool IsSystemEffect() const override { return true; }
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;

    int GetSystem() const { return system; }

private:
    int system = -1; // none
};

// A part of the model breaks off: a group "oblomki_part", of the node if it has one, or all of the node.
class ExplodePart : public BreakPart {
public:
    void SwitchOn(const N5mVector& hitPoint) override;
    void SwitchOff() override;

private:
    N5tNode* FindPart() const override;
};

// A light goes dark; the key's value says which, counted from 0.
class DamageLight : public DamageSystem::Effect {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;

private:
    void Light(bool works);
    int light = 0;
};
