#pragma once

#include "effects/streaks.h"
#include "engine/core/task.h"

#include <array>

// Twenty streaks that leave a place together, fall and fade within a moment.
class SparkBurst {
public:
    struct Kind {
        float duration;      // seconds
        float speed;         // metres per second
        float width, length; // metres; seconds of its way
    };
    // What struck the surface came from there. Both directions are of unit length.
    SparkBurst(const Kind& kind, const N5mVector& from, const N5mVector& normal, const N5mVector& fall);

    bool Advance(float time); // false when it is over
    void Collect(std::vector<Streak>& seen) const;

private:
    static constexpr unsigned Count = 20;

    Kind kind;
    N5mVector fall;                       // metres per second, per second
    std::array<N5mVector, Count> streaks; // metres per second
    float age = 0;                        // seconds
};

// What flies off where a shot hits something.
class Sparks : public N5aTask {
public:
    // The place in metres; the surface's normal, the direction back to who shot, both of unit length; and how
    // the surface moves, which the sparks do, too.
    Sparks(const TVector<double>& position, const N5mVector& normal, const N5mVector& toShooter,
           const N5mVector& velocity);

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    const StreakPen pen{"Resources\\sparks.tga"};
    TVector<double> position;
    const N5mVector velocity;
    SparkBurst burst;
};
