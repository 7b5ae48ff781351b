#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <string>

// A star from near by: a disc that always faces the camera and boils.
class StarDisc {
public:
    StarDisc(const std::string& folder, double radius);

    double GetReach() const { return reach; } // kilometres, with its crown, before it grows
    // Grows by a factor. The seconds run on from 0 to 10 and start anew.
    void Draw(const BodyView& view, double growth, float brightness, double seconds) const;

private:
    const double reach;
    TextureHolder surface, waves;
    ShaderPair shaders;
    VertexBufferHolder vertices;
};
