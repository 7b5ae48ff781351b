#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"

#include <string>

// A square picture round a body that always faces the camera: glows and bursts. Its light is added.
class FacingPicture {
public:
    explicit FacingPicture(const std::string& path); // nothing is drawn without the file

    explicit operator bool() const { return picture != nullptr; }

    struct Look {
        double halfSide = 0; // kilometres
        double nearer = 0;   // than the body's centre, kilometres
        D3DCOLORVALUE light{1, 1, 1, 1};
        float towardsSun = 0; // how much brighter it is there, 0 to 1
    };
    void Draw(const BodyView& view, const Look& look) const;

private:
    TextureHolder picture;
    ShaderPair shaders;
    VertexBufferHolder vertices;
};
