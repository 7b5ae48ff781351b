#pragma once

#include "weaponry/laser.h"

// A beam that looks for meteors by itself: in a cone round the aim, as wide at its end as the type's area of
// damage. The farther it reaches, the harder it hits. Whoever is not the player fires it at nothing.
class MeteorWeapon final : public Laser {
public:
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool Fire(const ShotTarget& aim) override;

private:
    bool FollowsHit() const override { return false; }
    float GetHitStrength(float length) const override { return length / GetRange(); }
    bool FindMeteor(const TVector<double>& aim, TVector<double>& found) const;

    float coneRadius = 0; // metres
};
