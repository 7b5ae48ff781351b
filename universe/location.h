#pragma once

#include "engine/core/vector.h"

class ArtificialObjectList;
class AsteroidSurfaces;
class Collidable;

// A place that the player can be in. Its centre is the origin of everything that stands there. Positions are
// in metres, radii in kilometres.
class TarnLocation {
public:
    virtual ~TarnLocation() = default;

    virtual float Radius() const = 0; // of the ground

    // The height above the surface and, when asked for, what the surface belongs to.
    virtual float SurfaceDistance(const TVector<double>& position, Collidable** surface) = 0;

    // How fast things at a position turn about the Y axis, in radians per second.
    virtual float RotationRate(const TVector<double>& /*position*/) const { return 0; }

    virtual void ApplyAltitudeFog(const TVector<double>& /*position*/) {}

    virtual ArtificialObjectList* GetObjects() { return nullptr; }
    virtual const AsteroidSurfaces* GetAsteroids() const { return nullptr; }
};
