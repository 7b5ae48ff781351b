#pragma once

#include "universe/place.h"
#include "world/location.h"

// A field of asteroids. It has no ground of its own.
class TarnAsteroid : public Place {
public:
    TarnAsteroid(GameApp& game, dmAsteroid& field)
        : Place(game, field) {}

    float Radius() const override { return 0; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
};
