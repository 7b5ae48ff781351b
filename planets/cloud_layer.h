#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <array>
#include <string>

// Clouds from near by, above the camera or below it. From space they are painted on the globe.
class CloudLayer {
public:
    CloudLayer(const std::string& folder, double radius); // kilometres

    explicit operator bool() const { return textures[0] != nullptr; }
    // How much of it is seen from a height, from 0 to 1; the globe shows the rest.
    static double GetPart(double height);
    void Draw(const BodyView& view) const;

private:
    const double radius; // metres
    ShaderPair shaders;
    std::array<TextureHolder, 4> textures;
    VertexBufferHolder vertices; // laid anew under the camera in each picture
    IndexBufferHolder indices;
};
