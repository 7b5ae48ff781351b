#pragma once

#include "effects/streaks.h"
#include "engine/core/task.h"

#include <array>

// What flies off where a shot hits something: streaks that fall and fade within a moment.
class Sparks : public N5aTask {
public:
    // The place in metres; the surface's normal, the direction back to who shot, both of unit length; and how
    // the surface moves, which the sparks do, too.
    Sparks(const TVector<double>& position, const N5mVector& normal, const N5mVector& toShooter,
           const N5mVector& velocity);

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    static constexpr unsigned Count = 20;

    const StreakPen pen;
    TVector<double> position;
    const N5mVector velocity;
    N5mVector fall;                       // metres per second, per second
    std::array<N5mVector, Count> streaks; // metres per second
    float age = 0;                        // seconds
};
