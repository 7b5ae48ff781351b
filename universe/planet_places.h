#pragma once

#include "planets/atmosphere.h"
#include "planets/cloud_layer.h"
#include "planets/cloud_puffs.h"
#include "planets/forest.h"
#include "planets/globe_kinds.h"
#include "planets/ground.h"
#include "planets/haze.h"
#include "planets/landscape.h"
#include "planets/mist.h"
#include "planets/ring_dust.h"
#include "planets/rings.h"
#include "planets/sea.h"
#include "planets/star_disc.h"
#include "planets/star_explosion.h"
#include "universe/asteroid_place.h"
#include "universe/ground_shadows.h"
#include "world/location.h"

// The bodies of a star system as places to be in.

class TarnPlanet : public Place {
public:
    TarnPlanet(GameApp& game, dmPlanet& planet);

    float Radius() const override { return planet.Radius; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    N5mVector Gravity(const TVector<double>& position) const override;
    bool GetSkyLight(Light& light) const override;
    DWORD AmbientColor(const TVector<double>& position) const override;

    void Activate() override;
    void Deactivate() override;

protected:
    // Asteroids round the planet: where they may be. Null when there are none.
    virtual CGAsteroids::IsFree GetBelt() const;
    void DrawGround(const View& view, const N5mMatrix& projection) override;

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

// One to land on.
class TarnWorld : public TarnPlanet {
public:
    TarnWorld(GameApp& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void Advance(float time) override;
    void AdvanceAfar(float time) override;
    void DrawBody(const BodyView& view) override;
    void DrawAround(const BodyView& view) override;

    void PrepareSurfaceAt(const TVector<double>& position) override;
    float AvoidanceMargin() const override { return 100; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    N5mVector AtmosphereDensity(const TVector<double>& position) const override;
    float AtmosphereFactor(const TVector<double>& position) const override;
    float SpaceFactor(const TVector<double>& position) const override;
    float RotationRate(const TVector<double>& position) const override;
    int DetailLevel(const TVector<double>& position) const override;
    bool StandsOnGround() const override { return low; }
    void ApplyAltitudeFog(const TVector<double>& position) override;

private:
    void TurnGround(double angle);
    void DrawUnseen(const TVector<double>& camera); // kilometres
    unsigned GetLandscapeDetail() const;
    void DrawAurora(const BodyView& view) const;
    void DrawMap(const BodyView& view);
    void DrawClouds(const BodyView& view);
    void DrawShroud(const BodyView& view) const;

    std::unique_ptr<Globe> globe, mapGlobe; // the latter once it is asked for
    Atmosphere air;
    const Haze haze;
    BodyView seen;              // in the last picture
    const FacingPicture shroud; // a glow that is seen from far away
    PlanetGround ground;
    Landscape landscape;
    Sea sea;
    CloudLayer clouds;
    CloudPuffs puffs;
    Forest forest;
    GroundShadows shadows;
    bool active = false, low = false;
    double unturned = 0; // radians by which the ground has turned and orientations on it haven't yet
};

// One of gas, perhaps with rings.
class TarnGig : public TarnPlanet {
public:
    TarnGig(GameApp& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void DrawBody(const BodyView& view) override;
    void DrawAround(const BodyView& view) override;
    double OuterRadius() const override { return rings ? 2.9 * planet.Radius : planet.Radius; }
    float AvoidanceMargin() const override { return 50; }
    void PrepareSurfaceAt(const TVector<double>& position) override;
    bool StandsOnGround() const override { return low; }
    N5mVector AtmosphereDensity(const TVector<double>& position) const override;

private:
    CGAsteroids::IsFree GetBelt() const override;
    // How dense the ring is at a place, in kilometres, from 0 to 1.
    double GetRingDensity(const TVector<double>& place) const;

    void DrawMist(const BodyView& view) const;

    PlanetRings rings;
    RingDust dust;
    std::unique_ptr<Globe> globe;
    Atmosphere air;
    const GroundMap billows;
    Landscape clouds; // from near by
    const Mist mist;
    bool active = false, low = false;
};

// A moon.
class TarnSmall : public TarnPlanet {
public:
    TarnSmall(GameApp& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void DrawBody(const BodyView& view) override;
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    bool StandsOnGround() const override { return low; }

private:
    PlanetGround ground;
    std::unique_ptr<Globe> globe; // as large as the ground is on the average
    Landscape landscape;
    bool active = false, low = false;
};

// A star, which may burst.
class TarnStar : public TarnPlanet {
public:
    TarnStar(GameApp& game, dmPlanet& planet);

    void AdvanceAfar(float time) override;
    void DrawAround(const BodyView& view) override;
    void DrawAsSun(BodyView view, const N5mVector& towardsSun); // as if it stood there, from everywhere
    float SurfaceDistance(const TVector<double>&, Collidable** surface) override;
    N5mVector Gravity(const TVector<double>&) const override { return planet.Gravity; }
    bool GetSkyLight(Light& light) const override;
    void ExplodeStar() override { planet.ExplodeStar = 1; }
    bool IsStarFlashing() const override { return flashing; }
    float StarFlashLevel() const override { return flashLevel; }
    bool IsWhite() const override { return white; }

private:
    void Burst(float seconds);
    void Draw(const BodyView& view, double scale) const;

    StarDisc disc;
    StarExplosion explosion;
    double phase = 0; // seconds of its boiling, up to 10
    float brightness = 1;
    bool flashing = false, white = false;
    float flashLevel = 0;
};
