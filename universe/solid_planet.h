#pragma once

#include "planets/ground.h"
#include "universe/tarn_planet.h"

// One with ground, which turns together with what stands on it.
class SolidPlanet : public TarnPlanet {
public:
    SolidPlanet(GameScene& game, dmPlanet& planet, GroundMap::Kind kind);

    void Activate() override;
    void Deactivate() override;
    void Advance(float time) override;
    void AdvanceAfar(float time) override;
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    float RotationRate(const TVector<double>& position) const override;
    double SolidRadius() const override { return 0.99 * Radius(); } // below the deepest valley

protected:
    PlanetGround ground;

private:
    void TurnGround(double angle);
    double GetFreePart(const TVector<double>& place) const; // how much the ground turns below it, 0 to 1

    bool active = false;
    double unturned = 0; // radians by which the ground has turned and orientations on it haven't yet
};
