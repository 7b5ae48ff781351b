#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <string>

struct dmPlanet;

// What the pictures of a planet's air are multiplied by for an eye in a height, in kilometres: "Color1" at
// its ground, "Color0" from the top of its air on. Black stands for white.
N5mVector GetAirColour(const dmPlanet& planet, double height, double top);

// The air beside a globe, as far as it can be seen: from space a thin ring, from within the whole sky. How
// much of it a look meets depends on the angle to the ground alone, so it is worked out for a few angles in
// each picture. What lies over the ground is the globe's own affair.
class Atmosphere {
public:
    // The folder's "planet.ini" names the picture: the colours by how much is hidden and by the sun's height.
    // The radius is that of the ground, in kilometres.
    Atmosphere(const std::string& folder, double radius);

    void Draw(const BodyView& view) const;

    // The height in which the air gets thinner by a factor of e, in radii.
    static constexpr double Thinning = 0.0035;

private:
    double radius;
    float depth; // of all the air, straight up
    ShaderPair shaders;
    VertexBufferHolder vertices;
    IndexBufferHolder indices;
    TextureHolder picture;
};
