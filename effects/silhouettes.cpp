/*
 * Lets drawing through only where the stencil doesn't hold 1; leaving the scope switches the test
 * off and sets its comparison back, while the reference value stays 1.
 */
#include "effects/silhouettes.h"

#include "engine/render/device.h"

OutlineScope::OutlineScope() {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_STENCILENABLE, 1);
    device.SetRenderState(D3DRS_STENCILFUNC, D3DCMP_NOTEQUAL);
    device.SetRenderState(D3DRS_STENCILREF, 1);
    device.SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_KEEP);
}

OutlineScope::~OutlineScope() {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetRenderState(D3DRS_STENCILENABLE, 0);
    device.SetRenderState(D3DRS_STENCILFUNC, D3DCMP_ALWAYS);
}
