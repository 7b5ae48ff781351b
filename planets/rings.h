#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <string>

// A ring of dust round a globe's axis. Its two faces are seen; near by they fade into what lies between.
class PlanetRings {
public:
    // Between these radii in kilometres, round a globe that shades it.
    PlanetRings(const std::string& folder, double inner, double outer, double globe);

    explicit operator bool() const { return picture != nullptr; }
    void Draw(const BodyView& view) const;
    // Kilometres from the camera at which its faces begin to be seen, and from which on all of them are.
    struct Reach {
        double none, all;
    };
    Reach GetReach(const TVector<double>& camera) const;

    static constexpr double HalfThickness = 120; // kilometres

private:
    double inner, outer, globe;
    TextureHolder picture;         // from the inner edge to the outer one
    TextureHolder grooves, clumps; // what is seen from near by, repeated along the ring and across
    ShaderPair shaders;
    VertexBufferHolder vertices;
};
