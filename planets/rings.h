#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <algorithm>
#include <array>
#include <string>

// A ring of dust round a globe's axis. Its two faces are seen; near by they dissolve into dust.
class PlanetRings {
public:
    // Between these radii in kilometres, round a globe that shades it.
    PlanetRings(const std::string& folder, double inner, double outer, double globe);

    explicit operator bool() const { return picture != nullptr; }
    void Draw(const BodyView& view) const;
    // Kilometres from the camera to the nearest of its faces that is seen.
    double FindNearest(const TVector<double>& camera) const { return std::max(GetDistance(camera), Nearest); }
    D3DCOLORVALUE GetLight(const BodyView& view) const; // on what lies where the camera is

    static constexpr double HalfThickness = 120; // kilometres

private:
    static constexpr double Nearest = 60; // kilometres
    struct Sheet {
        double height, part; // kilometres over its plane; how much is seen of it
    };
    std::array<Sheet, 3> GetSheets(double height) const; // the farther ones first
    double GetDistance(const TVector<double>& camera) const;

    double inner, outer, globe;
    TextureHolder picture;         // from the inner edge to the outer one
    TextureHolder grooves, clumps; // what is seen from near by, repeated along the ring and across
    ShaderPair shaders;
    VertexBufferHolder vertices;
};
