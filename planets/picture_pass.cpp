/*
 * Sets states, picture and shaders when it is made and clears picture and shaders when it goes, so
 * drawing has to happen while it lives.
 */
#include "planets/picture_pass.h"

#include "engine/render/device.h"

PicturePass::PicturePass(const ShaderPair& shaders, IDirect3DTexture9* picture, StateScope::Depth depth,
                         Mix mix) {
    states.SetDepth(depth);
    states.Plain();
    states.Clamp(0);
    states.Filter(0, D3DTEXF_LINEAR, D3DTEXF_POINT);
    if (mix == Cut) {
        states.Render(D3DRS_ALPHABLENDENABLE, 0);
        states.Render(D3DRS_ALPHATESTENABLE, 1);
        states.Render(D3DRS_ALPHAFUNC, D3DCMP_GREATER);
        // With "greater", alphas from 111 on are drawn whole and the rest not at all.
        states.Render(D3DRS_ALPHAREF, 110);
    } else {
        states.Blend(mix == Premul ? D3DBLEND_ONE : D3DBLEND_SRCALPHA,
                     mix == Add ? D3DBLEND_ONE : D3DBLEND_INVSRCALPHA);
    }
    DevSetTexture(picture, 0);
    shaders.Bind();
}

PicturePass::~PicturePass() {
    ShaderPair::Unbind();
    DevSetTexture(nullptr, 0);
}
