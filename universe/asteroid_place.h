#pragma once

#include "objects/asteroid_surfaces.h"
#include "objects/physics/collidable.h"
#include "objects/physics/turning_ground.h"
#include "universe/asteroid_field.h"
#include "universe/place.h"
#include "world/location.h"

// Asteroids as things to fly into and to shoot at, while somebody is where they are: all places count from
// zero.
class CollidableAsteroid : public Collidable, public TurningGround {
public:
    CollidableAsteroid(GameScene& game, const std::string& path, CGAsteroids::IsFree isFree);

    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override;
    CollisionKinds GetCollisionKind() const override { return CollidesAsAsteroids; }
    void OnHit(const WeaponHit& hit) override; // one weapon destroys them
    void Remove(const CGAsteroids::Asteroid& asteroid);

    void Draw(const TarnLocation::View& view, const N5mMatrix& projection, CGAsteroids::Part part);
    bool FindTurn(const TVector<double>& place, double seconds, Turn& turn) override;
    // To the surface of the nearest one that stands in a cell so near; infinite when there is none.
    double FindDistance(const TVector<double>& place, double reach) const;
    double GetTime() const; // by which they turn, also after a saved game

    CGAsteroids field;

private:
    GameScene& game;
};

// A field of asteroids. It has no other ground.
class TarnAsteroid : public Place, public AsteroidSurfaces {
public:
    TarnAsteroid(GameScene& game, dmAsteroid& description);

    void Activate() override;
    void Deactivate() override { asteroids.LeaveCollisions(); }

    float Radius() const override { return 0; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    const AsteroidSurfaces* GetAsteroids() const override { return this; }

    int GetAsteroidCount() const override { return asteroids.field.GetSpecialCount(); }
    bool FindAsteroid(int index, Asteroid& asteroid) const override;
    bool TraceAsteroid(int index, const TVector<double>& start, const TVector<double>& end,
                       TVector<double>& hit) const override;

protected:
    void DrawGround(const View& view, const N5mMatrix& projection) override;
    void DrawFaintGround(const View& view, const N5mMatrix& projection) override;

private:
    CollidableAsteroid asteroids;
};
