#pragma once

#include "weaponry/shots.h"

class Ball;
class N5tNode;

// Its shots push the ball, the harder the farther they have come, and burst where they end. It fires only
// inside of a field. The type's Model is that of a shot, its TextureName the light behind it.
class FootballWeapon final : public Maser {
public:
    static constexpr int NoTeam = -1;
    int team = NoTeam; // of a computer's player: the ball flies towards that team's goal

    ~FootballWeapon() override;
    bool Fire(const ShotTarget& target) override;
    float GetShotSpeed() const override { return Maser::GetShotSpeed() * 5 / 6; }

private:
    void LoadLook(const dmWeaponInfo& type) override;
    void DrawBody(const Shot& shot) const override;
    void OnShotHit(const Shot& shot, const RayHit& hit) override;
    bool LooksAlways() const override { return true; }
    bool LookForHit(Shot& shot) override;
    void KickBall(Ball& ball, const Shot& shot);
    void Burst(const TVector<double>& place) const;

    N5tNode* body = nullptr; // held
};
