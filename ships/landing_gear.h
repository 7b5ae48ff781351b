#pragma once

class Ship;

// Goes down and up by itself once it was told to.
class LandingGear {
public:
    explicit LandingGear(Ship& ship)
        : ship(ship) {}

    void Toggle(); // also on its way
    void Update(float time);
    void PutDown(); // at once
    void SetPosition(float newPosition) {
        motion = Resting;
        position = newPosition;
    }

    float GetPosition() const { return position; }                                            // 0 down, 1 up
    bool IsLowered() const { return motion == Resting ? position == 0 : motion == Lowering; } // or will be

private:
    enum Motion { Resting, Lowering, Raising };

    Ship& ship;
    Motion motion = Resting;
    float position = 1;
};
