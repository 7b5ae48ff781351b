#pragma once

#include "planets/globe.h"
#include "planets/ground.h"
#include "planets/landscape.h"

#include <memory>

// What a moon looks like: a globe from far away, and its ground for whoever comes near.
class DxSmall {
public:
    DxSmall(const std::string& folder, const PlanetGround& ground);

    // Only for the location in which the player is there is more than the globe.
    void Enter() { active = true; }
    void Leave();
    void Draw(const BodyView& view);
    bool IsLow() const { return low; } // the last picture showed the ground from near by

private:
    const PlanetGround& ground;
    std::unique_ptr<Globe> globe; // as large as the ground is on the average
    Landscape landscape;
    bool active = false, low = false;
};
