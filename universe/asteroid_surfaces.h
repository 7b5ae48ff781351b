#pragma once

#include "engine/core/vector.h"

// The rocks of an asteroid field as ground for what stands on them.
class AsteroidSurfaces {
public:
    struct Asteroid {
        TVector<double> centre;
        double radius = 0;
    };

    virtual bool FindAsteroid(int index, Asteroid& asteroid) const = 0; // false for an unknown index

    // Where the segment meets the asteroid's surface, if it does.
    virtual bool TraceAsteroid(int index, const TVector<double>& start, const TVector<double>& end,
                               TVector<double>& hit) const = 0;

protected:
    ~AsteroidSurfaces() = default;
};
