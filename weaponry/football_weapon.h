#pragma once

#include "weaponry/shots.h"

class Ball;

// Its shots push the ball, the harder the farther they have come. It fires only inside of a field.
class FootballWeapon final : public Maser {
public:
    static constexpr int NoTeam = -1;
    int team = NoTeam; // of a computer's player: the ball flies towards that team's goal

    bool Fire(const ShotTarget& target) override;

private:
    bool LooksAlways() const override { return true; }
    bool LookForHit(Shot& shot) override;
    void KickBall(Ball& ball, const Shot& shot);
};
