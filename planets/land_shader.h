#pragma once

#include "engine/core/vector.h"
#include "planets/body_view.h"

// What "vsh\land.vsh" needs: it places what lies on a planet or above it, and works out the air in between.

struct LandVertex {
    N5mVector position; // metres from an origin
    N5mVector normal;   // in the planet's axes
    float u, v;         // on the map
    float x, y;         // on the ground, in metres
    float height;       // above the sea

    float reliefU = 0, reliefV = 0; // on the map, from where the lattice touches the globe

    // Only of ground that has a relief (planets/terrain_materials.h).
    float rough = 0; // how much of it there is
    float green = 0;
    float winter = 0;         // -1 in summer, 1 in winter
    float unslanted = 0;      // how much of the slopes is the relief's affair, and not the normal's
    float leaning = 0;        // how far east on the relief a metre to the north leads
    std::uint32_t colour = 0; // of the land from space
};
extern const D3DVERTEXELEMENT9 LandVertexLayout[];

struct LandShading {
    TVector<double> origin; // of the positions, metres from the planet's centre
    double radius;          // metres
    float tileLength;       // of the third one, metres
    float slopes;           // how much they are shaded, 0 to 1
    float airDepth = 0;     // of all the air, straight up
    float lowered = 0;      // how much lower hills are drawn, 0 to 1
    float level = 0;        // to which they are lowered; metres above the sea
    float globeAir = 0;     // how much of the air is that of the globe, 0 to 1
};
// Leads from metres round an origin into kilometres before the eye.
N5mMatrix PlaceLand(const BodyView& view, const TVector<double>& origin);
// From c0 on. It begins at the camera: shaders subtract the camera's place from the origin, which is
// returned. Products with the whole way would be too coarse to tell the sea's waves from its ground.
N5mVector SetLandMatrix(const BodyView& view, const TVector<double>& origin);
void SetLandConstants(const BodyView& view, const LandShading& shading);
// Of what ice could throw back: it would dazzle under a high sun. Where that is low, as at the poles, it is
// as white as it can be.
float GetIceLight(float sunHeight);
