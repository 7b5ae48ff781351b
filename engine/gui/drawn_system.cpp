#include "engine/gui/font.h"
#include "engine/gui/system.h"

void N5wgSystem::BeginRender() {
    // 0 to 100, downwards, becomes the whole target. The middle of a pixel has whole numbers: half a pixel
    // less, and the texels of a picture that stands on whole pixels fall on them.
    const N5fFont::ScreenSize target = N5fFont::GetScreenSize();
    N5mMatrix matrix;
    DevSetTransform(TransformProjection, matrix.Set(0.02f, 0, 0, 0, -0.02f, 0, 0, 0, 1, -1 - 1 / target.width,
                                                    1 + 1 / target.height, 0.5f));
    DevSetTransform(TransformView, matrix.SetIdentity());
    DevSetTransform(TransformWorld, matrix);

    DevApplyStagePreset(0);
    DevSetRenderState(StateLighting, 0);
    DevSetDepthTest(0);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    IDirect3DDevice9* device = DevGetDevice();
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    device->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);

    // The texture alone.
    device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG2);
    device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_DIFFUSE);
    device->SetTextureStageState(0, D3DTSS_COLORARG2, D3DTA_TEXTURE);
    device->SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG2);
    device->SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_DIFFUSE);
    device->SetTextureStageState(0, D3DTSS_ALPHAARG2, D3DTA_TEXTURE);
    device->SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_DISABLE);
    device->SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
}

void N5wgSystem::EndRender() {
    DevSetRenderState(StateCull, D3DCULL_CW);
    DevSetDepthTest(1);
}
