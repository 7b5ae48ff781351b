#pragma once

#include "effects/streaks.h"
#include "engine/core/task.h"

#include <array>

// Dust that rushes past a pilot, so that he sees how fast he is where nothing else tells. Not in air, and
// only while he looks out of his ship.
class SpaceDust : public N5aTask {
public:
    SpaceDust()
        : N5aTask("SpaceDust", 1, 1) {}

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    const StreakPen pen{"Resources\\spaceParticle.tga"};
    std::array<TVector<double>, 80> grains; // metres, in the world
    std::vector<Streak> streaks;            // of this frame, as they are seen
};
