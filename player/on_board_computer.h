#pragma once

// The voice that warns the player.
class OnBoardComputer {
public:
    virtual ~OnBoardComputer() = default;

    virtual void Update(float frameTime) = 0;
    virtual void SetMuted(bool muted) = 0;
};
