/*
 * Answers the questions objects ask of a location with simple formulas, so that a test can work
 * out by hand where an object has to be. Tests change the hill, the rate and the ground between
 * updates, and the next query uses the new values. One object serves as planet and asteroid field,
 * and it owns the list of artificial objects.
 */
#pragma once

#include "objects/artificial_object_list.h"
#include "objects/asteroid_surfaces.h"
#include "objects/location.h"
#include "objects/physics/collidable.h"

// A planet of 6 km with a hill everywhere, that can tilt and turn, and one asteroid.
class TestLocation : public TarnLocation, public AsteroidSurfaces {
public:
    struct Ground : Collidable {
        bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
            return false;
        }
        // Null means that the ground is level.
        const N5mMatrix* GetGroundMatrix() const override { return tilts ? &matrix : nullptr; }
        N5mMatrix matrix;
        bool tilts = false;
    };

    explicit TestLocation(GameApp& game)
        : objects(game) {}

    float Radius() const override { return 6; }
    // Works in metres, unlike Radius: at (0, 0, 6060) with a hill of 50 the distance is 10. It is
    // negative below the surface.
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override {
        if (surface)
            *surface = &ground;
        return static_cast<float>(position.Length() - 6000 - hill);
    }
    float RotationRate(const TVector<double>&) const override { return rate; }
    ArtificialObjectList* GetObjects() override { return &objects; }
    const AsteroidSurfaces* GetAsteroids() const override { return this; }

    int GetAsteroidCount() const override { return 4; }
    // The asteroid is filled in whatever the index, but only 3 is reported as found.
    bool FindAsteroid(int index, Asteroid& asteroid) const override {
        asteroid = {{1000, 0, 0}, 100};
        return index == 3;
    }
    // From (1000, 0, 0) to (1000, 100, 0) the hit is (1000, 50, 0), half the radius.
    bool TraceAsteroid(int, const TVector<double>& start, const TVector<double>& end,
                       TVector<double>& hit) const override {
        hit = start + (end - start) * 0.5;
        return end.y > 0; // the other half is missing
    }

    Ground ground;
    double hill = 50;
    float rate = 0;
    ArtificialObjectList objects;
};
