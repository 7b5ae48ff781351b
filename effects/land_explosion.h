#pragma once

#include "engine/core/task.h"
#include "engine/core/vector.h"

// A column of smoke that rises where something exploded in a planet's air.
class LandExplosion : public N5aTask {
public:
    // Metres, from the centre of the planet.
    LandExplosion(const TVector<double>& position, bool inAtmosphere);
    ~LandExplosion() override;

    void OnAdded() override;
    void Update() override;

private:
    const TVector<double> position;
    const bool inAtmosphere;
    bool holdsSmoke = false;
    double startTime = 0; // of the game
    int puffs = 0;        // made so far
};
