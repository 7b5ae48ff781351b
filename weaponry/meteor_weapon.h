#pragma once

#include "weaponry/laser.h"

// A beam that looks for meteors by itself: in a cone round the aim, as wide at its end as the type's area of
// damage. The farther it reaches, the harder it hits. Whoever is not the player fires it at the sky.
class MeteorWeapon final : public Laser {
public:
    void Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) override;
    bool StopFiring() override;
    void SetTarget(LiveObject*) override {} // it meets whatever is in its way

private:
    bool PickGoal() override;
    float GetShineTime() const override { return 0.7f; }
    bool TurnsWithOwner() const override { return false; }
    float GetHitStrength(float length) const override { return length / GetRange(); }
    TVector<double> GetFlashPlace() const override;
    bool AimAtMeteor();
    void AimAtSky();

    float coneRadius = 0; // metres
};
