#pragma once

#include "engine/render/static_buffers.h"
#include "planets/cloudy_sphere.h"
#include "planets/ground_map.h"

#include <vector>

struct LandVertex;

// The surface of a planet's clouds round a camera: a lattice that reaches up to the horizon. From near by it
// has a relief. Directions lie in the planet's axes and are of unit length; lengths are metres.
class CloudSheet {
public:
    CloudSheet(const CloudySphere& sphere, const GroundMap& map, double radius);

    static constexpr double LayerHeight = 7000, Thickness = 700; // over the sea; of the thickest
    static constexpr double NoRelief = 30000;                    // from such a height on
    static constexpr double ReliefFull = 6500, ReliefEnd = 9200; // from below the camera
    static constexpr double FadesBefore = 150;                   // the camera, above the layer
    static double GetReliefPart(double height);                  // how much of it is seen from there

    void Follow(const TVector<double>& camera);
    void Draw() const; // with the shaders and pictures that are bound

    const TVector<double>& GetMiddle() const { return up; } // its points are places from there
    double GetTop(const CloudySphere::Place& place) const;  // over the layer
    struct Surface {
        double height, visible; // how much a camera near by leaves of it
    };
    Surface GetSurface(const TVector<double>& way, const TVector<double>& camera) const;

private:
    struct Spread {
        int half = 0;        // points from its middle to its edge
        double relief = 0;   // from the middle up to which it has heights
        double farthest = 0; // an angle, from the planet's centre
        double growth = 1.7; // how fast its cells grow from the middle on
    };
    static double Offset(const Spread& spread, int point, double radius);
    void Anchor(const TVector<double>& towards);
    void Lay(const Spread& spread, double x, double y);
    LandVertex PointAt(double x, double y, double middleX, double middleY, const Spread& spread) const;
    static void SmoothRelief(std::vector<LandVertex>& points, int side);
    void LeanOn(std::vector<LandVertex>& points, int side) const;
    double GetFreePart(const TVector<double>& way, double away) const; // that mountains leave of them

    const CloudySphere& sphere;
    const GroundMap& map;
    const double radius;
    VertexBufferHolder vertices;
    IndexBufferHolder indices;
    UINT vertexCount = 0, triangleCount = 0;

    // Where the lattice touches the planet.
    bool isLaid = false;      // for a camera near by, who may move on a little
    bool isSwollen = false;   // with a relief
    bool isFromSpace = false; // for a camera far away
    TVector<double> up, right, ahead;
    TVector<double> seenFrom; // space
    double anchorU = 0;
    double middleX = 0, middleY = 0;
    std::vector<float> relief; // over the layer, line by line
};
