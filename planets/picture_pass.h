#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/state_scope.h"

// While it lives, one picture is drawn with a pair of shaders, whichever way its triangles face.
class PicturePass {
public:
    enum Mix {
        Cut,    // all or nothing, by its alpha
        Blend,  // by its alpha
        Premul, // the same, but its colours have it in them
        Add     // as light
    };
    PicturePass(const ShaderPair& shaders, IDirect3DTexture9* picture, StateScope::Depth depth, Mix mix);
    ~PicturePass();
    PicturePass(const PicturePass&) = delete;
    PicturePass& operator=(const PicturePass&) = delete;

    StateScope states;
};
