#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/cloud_sheet.h"
#include "planets/cloudy_sphere.h"
#include "planets/ground_map.h"
#include "planets/mist.h"
#include "planets/planet_planes.h"

#include <memory>
#include <string>

class StateScope;

// The clouds of a planet, from space down to below them. From near by they have a relief, and from
// within they are mist.
class Clouds {
public:
    // The radius in kilometres; what the colours of the air before them are multiplied by; the size of their
    // planes.
    Clouds(const std::string& folder, const GroundMap& map, double radius, const N5mVector& air = {1, 1, 1},
           int planeSize = 1024);

    explicit operator bool() const { return bool(sphere); } // whether the planet has any
    // A picture of them for a camera far above, which has to be followed. Null without any.
    PlanetPlanes* GetPlanes() const { return planes.get(); }
    void Draw(const BodyView& view);
    // As from space, from above and from within, where nobody sees it: later nobody waits for a shader.
    void Prepare(const BodyView& view);
    // What is seen round a camera in them. Its alpha says how much that hides; closed clouds have more
    // than 1.
    D3DCOLORVALUE GetMist(const BodyView& view) const;
    double GetTopAt(const TVector<double>& towards) const; // with its wisps; metres over the sea
    // How much they hide, 0 to 1, of what stands far beyond them on a way from a camera, in metres.
    double GetCover(const TVector<double>& camera, const TVector<double>& way) const;

    // Metres over the sea, and of the thickest.
    static constexpr double LayerHeight = CloudSheet::LayerHeight, Thickness = CloudSheet::Thickness;

private:
    void HideLights(const BodyView& view) const; // that stand beyond them
    // How much they hide of a light that is so many metres away on a way up or down.
    double HideAbove(const TVector<double>& camera, const TVector<double>& way, double away) const;
    double HideBelow(const TVector<double>& camera, const TVector<double>& way, double away) const;

    // How much of them is seen painted.
    float GetPlanesPart(const BodyView& view) const;
    float GetPlanesPartAbove(const BodyView& view) const;
    float GetPlanesPartBelow(const BodyView& view) const;
    // Of the new picture and of the one before, as far as they suit a camera below.
    std::array<float, 2> GetPartsBelow(const BodyView& view) const;
    void DrawSheet(const BodyView& view, float planesPart) const;
    void BindPlanes(StateScope& states, DWORD firstStage, UINT firstRegister, float newPart,
                    float part) const;
    void DrawPlanes(const BodyView& view) const;
    void DrawLayers(const BodyView& view, double seenFrom) const; // with the details of such a height
    void DrawFromBelow(const BodyView& view, float planesPart) const;
    void DrawLattice() const;

    const double radius; // metres
    const double airDepth;
    const CloudySphere sphere;
    const ShaderPair shaders, shadersCoarse, shadersAfar;
    const PlanetPlanes::Shaders shadersPainted;
    const ShaderPair shadersBelow, shadersBelowMixed; // of the layers, and of both ways at a time
    const PlanetPlanes::Shaders shadersBelowPainted;
    const TextureHolder air;
    const Mist mist;
    const bool isFineBelow; // the planes, for a camera on the ground
    std::unique_ptr<PlanetPlanes> planes;
    CloudSheet sheet;
};
