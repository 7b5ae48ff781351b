#pragma once

#include "engine/core/vector.h"

// The rocks of an asteroid field as ground for what stands on them.
class AsteroidSurfaces {
public:
    struct Asteroid {
        TVector<double> centre;
        double radius = 0;
    };

    virtual int GetAsteroidCount() const = 0;                           // with those that are gone
    virtual bool FindAsteroid(int index, Asteroid& asteroid) const = 0; // false for one that isn't there
    // Ends when the action returns false.
    template <class Do> // (int index, const Asteroid& asteroid)
    void ForEachAsteroid(Do action) const {
        Asteroid asteroid;
        for (int i = 0; i < GetAsteroidCount(); ++i)
            if (FindAsteroid(i, asteroid) && !action(i, asteroid))
                return;
    }

    // Where the segment meets the asteroid's surface, if it does.
    virtual bool TraceAsteroid(int index, const TVector<double>& start, const TVector<double>& end,
                               TVector<double>& hit) const = 0;

protected:
    ~AsteroidSurfaces() = default;
};
