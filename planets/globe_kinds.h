#pragma once

#include "planets/globe.h"

#include <memory>

// The kinds of globes. The folder's "planet.ini" says what they look like.

// With sea and air. The picture shows its land.
std::unique_ptr<Globe> MakeLandGlobe(const std::string& folder, double radius, TextureHolder land);
void ShowPlanes(Globe& landGlobe, const PlanetPlanes& planes); // as soon as they are ready
// The same land as a map of its heights, with lines of latitude and longitude.
std::unique_ptr<Globe> MakeMapGlobe(const std::string& folder, double radius, TextureHolder land);
void SetMapLight(Globe& mapGlobe, float light);
constexpr double LargeBillowsFrom = 700; // kilometres over a giant: smaller ones aren't seen
std::unique_ptr<Globe> MakeGasGlobe(const std::string& folder, double radius);
struct Ring {
    double inner = 0, outer = 0; // in radii of the globe, on which it throws a shadow
};
// The constants of its pixel shader for a height and a radius in kilometres; what the colours of its air are
// multiplied by. The clouds from near by have the same.
std::vector<D3DXVECTOR4> GetGasLook(double height, double radius, const N5mVector& air, const Ring& ring,
                                    bool hasBillows = true);
std::unique_ptr<Globe> MakeRockGlobe(const std::string& folder,
                                     double radius); // its pictures are those of a MountainSurface
