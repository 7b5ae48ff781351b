#pragma once

#include "universe/asteroid_place.h"
#include "universe/place.h"
#include "world/location.h"

#include <memory>

// What all planets, moons and stars of a system have.
class TarnPlanet : public Place {
public:
    TarnPlanet(GameScene& game, dmPlanet& planet);

    float Radius() const override { return planet.Radius; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    float BeltDistance(const TVector<double>& position) const override;
    N5mVector Gravity(const TVector<double>& position) const override;
    bool GetSkyLight(Light& light) const override;
    DWORD AmbientColor(const TVector<double>& position) const override;

    void Activate() override;
    void Deactivate() override;

protected:
    // Asteroids round the planet: where they may be. Null when there are none.
    virtual CGAsteroids::IsFree GetBelt() const;
    void DrawGround(const View& view, const N5mMatrix& projection) override;
    void DrawFaintGround(const View& view, const N5mMatrix& projection) override;

    // Towards the centre: all of it up to a height, nothing from another one on. Kilometres.
    struct Pull {
        float strength = 0; // metres per second^2
        float fullTo = 0, noneFrom = 1;
    } pull;
    double GetHeight(const TVector<double>& position) const { // kilometres above the sea
        return position.Length() * 0.001 - planet.Radius;
    }

    dmPlanet& planet;

private:
    const float reach; // of the light that it throws back, in radii
    std::unique_ptr<CollidableAsteroid> belt;
};
