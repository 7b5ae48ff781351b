#pragma once

#include "planets/globe.h"
#include "planets/ground.h"
#include "planets/ground_shadows.h"
#include "planets/landscape.h"
#include "planets/mountain_surface.h"

#include <memory>

// What a moon looks like: a globe from far away, and its ground from near by.
class DxSmall {
public:
    DxSmall(const std::string& folder, const PlanetGround& ground);

    // Only for the location in which the player is there is more than the globe.
    void Enter() { active = true; }
    void Leave();
    void Draw(const BodyView& view);
    bool IsLow() const { return low; } // the last picture showed the ground from near by
    // The ground is there at once for a player who begins at this place, in kilometres.
    void Prepare(const TVector<double>& position);
    // For one who comes later: draws it from all heights, where nobody sees it.
    void DrawUnseen();

private:
    double GetHeight(const TVector<double>& position) const { // in radii
        return position.Length() * 1000 / ground.GetRadius() - 1;
    }

    const PlanetGround& ground;
    const MountainSurface surface;
    std::unique_ptr<Globe> globe; // as large as the ground is on the average
    Landscape landscape;
    GroundShadows shadows{0.8f, 6}; // no air brightens them
    bool active = false, low = false;
};
