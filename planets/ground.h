#pragma once

#include "engine/core/matrix.h"
#include "objects/physics/collidable.h"
#include "planets/ground_map.h"

#include <string>

// A further kind of collision, for all who touch the ground and don't sink to the bed of the sea.
constexpr CollisionKinds CollidesAsWater = 1 << 6;

// The surface of a planet, to stand on. Metres from the planet's centre, in its own axes.
class PlanetGround : public Collidable {
public:
    // The radius is that of the sea. The number stands for the land of a planet that has no map.
    PlanetGround(const std::string& folder, double radius, int number = 0,
                 GroundMap::Kind kind = GroundMap::Ground);

    double GetAltitude(const TVector<double>& position) const; // above ground or water
    bool IsSea(const TVector<double>& position) const;         // below it
    // The ground turns under the positions that it is asked for, by so many radians about the Y axis.
    void SetTurn(double angle) { turn = angle; }
    const GroundMap& GetMap() const { return map; }
    double GetRadius() const { return radius; } // of the sea

    bool GetBounds(TVector<double>& centre, double& boundingRadius) const override;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    CollisionKinds GetCollisionKind() const override { return CollidesAsGround; }

    TVector<double> ToGround(const TVector<double>& position) const; // as it lies at the turn 0
    TVector<double> FromGround(const TVector<double>& place) const;  // and back
    double GetTurnAngle() const { return turn; }
    N5mMatrix GetTurn() const { return N5mMatrix().RotationY(turn); }
    TVector<double> OnGround(const TVector<double>& direction) const; // of unit length, at the turn 0

private:
    // Above the ground, or above a level that covers it where it lies lower.
    double GetHeightOver(const TVector<double>& position, double level) const;
    N5mVector GetNormal(const TVector<double>& position, double level, double step) const;

    GroundMap map;
    double radius;
    double turn = 0;
};
