#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/mist.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// Clouds from near by, above the camera or below it. From space they are painted on the globe.
class CloudLayer {
public:
    CloudLayer(const std::string& folder, double radius); // kilometres

    explicit operator bool() const { return textures[0] != nullptr; }
    // How much of it is seen from a height, from 0 to 1; the globe shows the rest.
    static double GetPart(double height);
    void Draw(const BodyView& view) const;

private:
    // The alpha of a picture.
    struct Cover {
        explicit Cover(const std::string& path);
        double At(double u, double v) const; // it goes on at its edges
        int size = 0;
        std::vector<std::uint8_t> values;
    };
    double GetDensity(const TVector<double>& up) const; // 0 to 1
    void DrawMist(const BodyView& view, const TVector<double>& up, double away) const;

    const double radius; // metres
    ShaderPair shaders;
    std::array<TextureHolder, 4> textures;
    VertexBufferHolder vertices; // laid anew under the camera in each picture
    IndexBufferHolder indices;
    const Cover cover, bumps, billows; // for whoever flies through them
    const Mist mist;
};
