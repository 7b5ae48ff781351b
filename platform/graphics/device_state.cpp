/*
 * Gives a new device state its Direct3D 9 start values and maps each change of a render or stage
 * state to the Change bits it makes stale. The constructors fill in what differs from zero, since
 * the members with braces in the header already start zeroed. The two mapping functions hold no
 * state themselves; the device's setters call them once a value really differs and gather the bits
 * until a draw uses them.
 */
#include "platform/graphics/device_state.h"

namespace graphics {
namespace {

// Render states are stored as DWORDs, so float states are kept by their bit pattern;
// DeviceState::AsFloat copies those bits back and gets 1.0f.
constexpr DWORD one = 0x3F800000; // 1.0f

struct StartValue {
    DWORD state, value;
};

// Lists the states whose start value is not zero. A state left out, such as
// D3DRS_ALPHABLENDENABLE, stays 0 through the braces on the render array. The state number serves
// as an index into that array, so it must stay below 210.
constexpr StartValue startValues[] = {
    {D3DRS_ZENABLE, 1},
    {D3DRS_FILLMODE, D3DFILL_SOLID},
    {D3DRS_SHADEMODE, D3DSHADE_GOURAUD},
    {D3DRS_ZWRITEENABLE, 1},
    {D3DRS_LASTPIXEL, 1},
    {D3DRS_SRCBLEND, D3DBLEND_ONE},
    {D3DRS_DESTBLEND, D3DBLEND_ZERO},
    {D3DRS_CULLMODE, D3DCULL_CCW},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
    {D3DRS_FOGEND, one},
    {D3DRS_FOGDENSITY, one},
    {D3DRS_STENCILFAIL, D3DSTENCILOP_KEEP},
    {D3DRS_STENCILZFAIL, D3DSTENCILOP_KEEP},
    {D3DRS_STENCILPASS, D3DSTENCILOP_KEEP},
    {D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
    {D3DRS_STENCILMASK, 0xFFFFFFFF},
    {D3DRS_STENCILWRITEMASK, 0xFFFFFFFF},
    {D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
    {D3DRS_CLIPPING, 1},
    {D3DRS_LIGHTING, 1},
    {D3DRS_COLORVERTEX, 1},
    {D3DRS_LOCALVIEWER, 1},
    {D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_COLOR1},
    {D3DRS_SPECULARMATERIALSOURCE, D3DMCS_COLOR2},
    {D3DRS_AMBIENTMATERIALSOURCE, D3DMCS_MATERIAL},
    {D3DRS_EMISSIVEMATERIALSOURCE, D3DMCS_MATERIAL},
    {D3DRS_POINTSIZE, one},
    {D3DRS_POINTSIZE_MIN, one},
    {D3DRS_POINTSCALE_A, one},
    {D3DRS_MULTISAMPLEANTIALIAS, 1},
    {D3DRS_MULTISAMPLEMASK, 0xFFFFFFFF},
    {D3DRS_POINTSIZE_MAX, 0x42800000}, // 64.0f
    {D3DRS_COLORWRITEENABLE, 15},
    {D3DRS_BLENDOP, D3DBLENDOP_ADD},
    {D3DRS_POSITIONDEGREE, 3},
    {D3DRS_NORMALDEGREE, 1},
    {D3DRS_MINTESSELLATIONLEVEL, one},
    {D3DRS_MAXTESSELLATIONLEVEL, one},
    {D3DRS_ADAPTIVETESS_Z, one},
    {D3DRS_CCW_STENCILFAIL, D3DSTENCILOP_KEEP},
    {D3DRS_CCW_STENCILZFAIL, D3DSTENCILOP_KEEP},
    {D3DRS_CCW_STENCILPASS, D3DSTENCILOP_KEEP},
    {D3DRS_CCW_STENCILFUNC, D3DCMP_ALWAYS},
    {D3DRS_COLORWRITEENABLE1, 15},
    {D3DRS_COLORWRITEENABLE2, 15},
    {D3DRS_COLORWRITEENABLE3, 15},
    {D3DRS_BLENDFACTOR, 0xFFFFFFFF},
    {D3DRS_SRCBLENDALPHA, D3DBLEND_ONE},
    {D3DRS_DESTBLENDALPHA, D3DBLEND_ZERO},
    {D3DRS_BLENDOPALPHA, D3DBLENDOP_ADD},
};

} // namespace

// Also what fills the gaps when the list of lights grows to reach a higher index: such lights are
// valid but off.
Light::Light() {
    values.Type = D3DLIGHT_DIRECTIONAL;
    values.Diffuse = {1, 1, 1, 0};
    values.Direction = {0, 0, 1};
}

DeviceState::DeviceState() {
    for (const StartValue& start : startValues)
        render[start.state] = start.value;
    // Only the first stage works at the start: its colour is texture times current, and its alpha
    // is the texture's. The others are disabled until a program sets them.
    for (unsigned i = 0; i < stageCount; ++i) {
        auto& stage = stages[i];
        stage[D3DTSS_COLOROP] = i == 0 ? D3DTOP_MODULATE : D3DTOP_DISABLE;
        stage[D3DTSS_ALPHAOP] = i == 0 ? D3DTOP_SELECTARG1 : D3DTOP_DISABLE;
        stage[D3DTSS_COLORARG1] = stage[D3DTSS_ALPHAARG1] = D3DTA_TEXTURE;
        stage[D3DTSS_COLORARG2] = stage[D3DTSS_ALPHAARG2] = D3DTA_CURRENT;
        stage[D3DTSS_COLORARG0] = stage[D3DTSS_ALPHAARG0] = stage[D3DTSS_RESULTARG] = D3DTA_CURRENT;
        // Stage i reads texture coordinate set i, so stage 3 starts with set 3.
        stage[D3DTSS_TEXCOORDINDEX] = i;
    }
    // The mip filter is not named here and stays 0, which is D3DTEXF_NONE: no mip levels are used
    // until a program asks for them.
    for (auto& sampler : samplers) {
        sampler[D3DSAMP_ADDRESSU] = sampler[D3DSAMP_ADDRESSV] = sampler[D3DSAMP_ADDRESSW] = D3DTADDRESS_WRAP;
        sampler[D3DSAMP_MAGFILTER] = sampler[D3DSAMP_MINFILTER] = D3DTEXF_POINT;
        sampler[D3DSAMP_MAXANISOTROPY] = 1;
    }
    // The matrices have no initializer in the header, so without these two loops they would hold
    // indeterminate values.
    for (D3DMATRIX* matrix : {&world, &view, &projection})
        D3DXMatrixIdentity(matrix);
    for (D3DMATRIX& matrix : textureMatrices)
        D3DXMatrixIdentity(&matrix);
}

// Returns a set of Change bits, which the caller adds to those already waiting. A state that takes
// part in more than one derived thing must name them all, or the next draw keeps using a stale
// one.
std::uint32_t ChangeOfRenderState(DWORD state) {
    switch (state) {
    case D3DRS_ZENABLE:
        return ChangedDepth;
    case D3DRS_ZWRITEENABLE:
    case D3DRS_ZFUNC:
        return ChangedDepth;
    case D3DRS_FILLMODE:
    case D3DRS_CULLMODE:
    case D3DRS_DEPTHBIAS:
    case D3DRS_SLOPESCALEDEPTHBIAS:
    case D3DRS_ANTIALIASEDLINEENABLE:
    case D3DRS_DITHERENABLE:
        return ChangedRaster;
    // Yields two bits, 1 << 10 and 1 << 0, together 1025: turning a clip plane on or off touches
    // the vertex stage as well as the raster state.
    case D3DRS_CLIPPLANEENABLE:
        return ChangedRaster | ChangedVertexStage;
    case D3DRS_SHADEMODE:
        return ChangedVertexStage | ChangedPixelStage;
    case D3DRS_ALPHABLENDENABLE:
    case D3DRS_SRCBLEND:
    case D3DRS_DESTBLEND:
    case D3DRS_BLENDOP:
    case D3DRS_BLENDFACTOR:
    case D3DRS_SEPARATEALPHABLENDENABLE:
    case D3DRS_SRCBLENDALPHA:
    case D3DRS_DESTBLENDALPHA:
    case D3DRS_BLENDOPALPHA:
    case D3DRS_COLORWRITEENABLE:
        return ChangedBlending;
    case D3DRS_STENCILENABLE:
    case D3DRS_STENCILFAIL:
    case D3DRS_STENCILZFAIL:
    case D3DRS_STENCILPASS:
    case D3DRS_STENCILFUNC:
    case D3DRS_STENCILREF:
    case D3DRS_STENCILMASK:
    case D3DRS_STENCILWRITEMASK:
    case D3DRS_TWOSIDEDSTENCILMODE:
    case D3DRS_CCW_STENCILFAIL:
    case D3DRS_CCW_STENCILZFAIL:
    case D3DRS_CCW_STENCILPASS:
    case D3DRS_CCW_STENCILFUNC:
        return ChangedStencil;
    // These are plain numbers that ChangedConstants covers, so changing one leaves both shader
    // stages as they are. The alpha reference belongs here, while the alpha comparison below marks
    // the pixel stage.
    case D3DRS_ALPHAREF:
    case D3DRS_FOGCOLOR:
    case D3DRS_FOGSTART:
    case D3DRS_FOGEND:
    case D3DRS_FOGDENSITY:
    case D3DRS_POINTSIZE:
    case D3DRS_POINTSIZE_MIN:
    case D3DRS_POINTSIZE_MAX:
    case D3DRS_POINTSCALE_A:
    case D3DRS_POINTSCALE_B:
    case D3DRS_POINTSCALE_C:
        return ChangedShared;
    case D3DRS_ALPHATESTENABLE:
    case D3DRS_ALPHAFUNC:
    case D3DRS_POINTSPRITEENABLE:
        return ChangedPixelStage;
    case D3DRS_FOGENABLE:
    case D3DRS_FOGTABLEMODE:
    case D3DRS_FOGVERTEXMODE:
    case D3DRS_RANGEFOGENABLE:
    case D3DRS_SPECULARENABLE:
        return ChangedVertexStage | ChangedPixelStage;
    case D3DRS_TEXTUREFACTOR:
        return ChangedStageConstants;
    case D3DRS_AMBIENT:
        return ChangedLights;
    case D3DRS_LIGHTING:
    case D3DRS_COLORVERTEX:
    case D3DRS_LOCALVIEWER:
    case D3DRS_NORMALIZENORMALS:
    case D3DRS_DIFFUSEMATERIALSOURCE:
    case D3DRS_SPECULARMATERIALSOURCE:
    case D3DRS_AMBIENTMATERIALSOURCE:
    case D3DRS_EMISSIVEMATERIALSOURCE:
    case D3DRS_POINTSCALEENABLE:
        return ChangedVertexStage;
    // The value is still stored and can be read back, but nothing is marked for the next draw.
    // D3DRS_LASTPIXEL is one such state.
    default:
        return 0;
    }
}

// Bump matrices, luminance values and the stage's constant are numbers to upload. The rest, such
// as operations, arguments and coordinate indices, mark both shader stages, which is also the
// cautious answer for a state not named here.
std::uint32_t ChangeOfStageState(DWORD state) {
    switch (state) {
    case D3DTSS_BUMPENVMAT00:
    case D3DTSS_BUMPENVMAT01:
    case D3DTSS_BUMPENVMAT10:
    case D3DTSS_BUMPENVMAT11:
    case D3DTSS_BUMPENVLSCALE:
    case D3DTSS_BUMPENVLOFFSET:
    case D3DTSS_CONSTANT:
        return ChangedStageConstants;
    default:
        return ChangedVertexStage | ChangedPixelStage;
    }
}

} // namespace graphics
