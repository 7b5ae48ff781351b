/*
 * Answers two questions about a device state from fixed rules: whether given capabilities cover a
 * value, and which value counts as usual. The Supports functions switch on the state to pick a
 * capability field and bit, and let a state without a rule pass as supported. The Usual functions
 * are lookups in which an empty result means that the state is to be left alone, and a state not
 * listed gets 0. Nothing here touches a device or keeps anything between calls, so they may come
 * in any order.
 */
#include "engine/render/state_support.h"

#include <bit>

namespace {

// A value from first to last needs the capability bit that stands as far from firstBit.
bool HasBitFor(DWORD caps, DWORD value, DWORD first, DWORD last, DWORD firstBit = 0) {
    // A value outside the range passes, so two ranges can be joined with && and each judges only
    // its own values. Inside it, the shift brings the value's bit to the bottom: value 6 with
    // first 1 and firstBit 0 looks at bit 5.
    return value < first || value > last || caps >> (firstBit + value - first) & 1;
}

constexpr DWORD Bit(DWORD index) { return 1u << index; }

} // namespace

// The flag tests return a masked DWORD that turns into bool, so any bit left over counts as yes.
// Many cases accept 0 without a look at the capabilities, since leaving a feature off needs no
// support.
bool SupportsRenderState(const D3DCAPS9& caps, DWORD state, DWORD value) {
    const DWORD raster = caps.RasterCaps, misc = caps.PrimitiveMiscCaps, vertex = caps.VertexProcessingCaps;
    constexpr DWORD adaptive = Bit(2) | Bit(3);
    switch (state) {
    case D3DRS_SHADEMODE:
        return value != D3DSHADE_GOURAUD || caps.ShadeCaps != 0;
    case D3DRS_SRCBLEND:
        return HasBitFor(caps.SrcBlendCaps, value, 1, 13);
    case D3DRS_DESTBLEND:
        return HasBitFor(caps.DestBlendCaps, value, 1, 13);
    case D3DRS_ZFUNC:
    case D3DRS_ALPHAFUNC:
        return HasBitFor(caps.ZCmpCaps, value, 1, 8);
    case D3DRS_DITHERENABLE:
        return value == 0 || raster & Bit(0);
    case D3DRS_SPECULARENABLE:
        return value == 0 || caps.ShadeCaps & Bit(9);
    case D3DRS_FOGTABLEMODE:
        return value == 0 || raster & (Bit(20) | Bit(21));
    case D3DRS_RANGEFOGENABLE:
        return value == 0 || raster & Bit(16);
    case D3DRS_STENCILFAIL:
    case D3DRS_STENCILZFAIL:
    case D3DRS_STENCILPASS:
        return HasBitFor(caps.StencilCaps, value, 1, 8);
    case D3DRS_LOCALVIEWER:
        return value == 0 || vertex & Bit(5);
    case D3DRS_VERTEXBLEND:
        return value <= caps.MaxVertexBlendMatrices;
    case D3DRS_POINTSIZE:
    case D3DRS_POINTSIZE_MIN:
        // The DWORD carries the bits of a float and has to be turned back before the comparison;
        // read as an integer, 1.0f would be 1065353216.
        return std::bit_cast<float>(value) <= caps.MaxPointSize;
    case D3DRS_MULTISAMPLEANTIALIAS:
    case D3DRS_MULTISAMPLEMASK:
        return raster & Bit(27);
    case D3DRS_INDEXEDVERTEXBLENDENABLE:
        return value == 0 || caps.MaxVertexBlendMatrixIndex != 0;
    case D3DRS_COLORWRITEENABLE:
        // Only the lowest four bits count. Writing all four channels, 15, needs no capability,
        // while a mask such as 7 needs the bit.
        return (value & 15) == 15 || misc & Bit(7);
    case D3DRS_TWEENFACTOR:
        return value == 0 || vertex & Bit(6);
    case D3DRS_BLENDOP:
        return misc & Bit(11);
    case D3DRS_SCISSORTESTENABLE:
        return raster & Bit(24);
    case D3DRS_SLOPESCALEDEPTHBIAS:
        return raster & Bit(25);
    case D3DRS_MINTESSELLATIONLEVEL:
    case D3DRS_MAXTESSELLATIONLEVEL:
    case D3DRS_ADAPTIVETESS_X:
    case D3DRS_ADAPTIVETESS_Y:
    case D3DRS_ADAPTIVETESS_Z:
    case D3DRS_ADAPTIVETESS_W:
        return caps.DevCaps2 & adaptive;
    case D3DRS_ENABLEADAPTIVETESSELLATION:
        return value == 0 || caps.DevCaps2 & adaptive;
    case D3DRS_CCW_STENCILFAIL:
    case D3DRS_CCW_STENCILZFAIL:
    case D3DRS_CCW_STENCILPASS:
    case D3DRS_CCW_STENCILFUNC:
        return caps.StencilCaps & Bit(8);
    case D3DRS_COLORWRITEENABLE1:
    case D3DRS_COLORWRITEENABLE2:
    case D3DRS_COLORWRITEENABLE3:
        return misc & Bit(14);
    case D3DRS_BLENDFACTOR:
        return caps.SrcBlendCaps & Bit(13);
    case D3DRS_DEPTHBIAS:
        return value == 0 || raster & Bit(26);
    case D3DRS_SEPARATEALPHABLENDENABLE:
        return value == 0 || misc & Bit(17);
    case D3DRS_SRCBLENDALPHA:
    case D3DRS_DESTBLENDALPHA:
    case D3DRS_BLENDOPALPHA:
        return misc & Bit(17);
    default:
        return true;
    }
}

bool SupportsStageState(const D3DCAPS9& caps, DWORD state, DWORD value) {
    switch (state) {
    case D3DTSS_COLOROP:
    case D3DTSS_ALPHAOP:
        // Operation 1 is judged by bit 0 and operation 26 by bit 25.
        return HasBitFor(caps.TextureOpCaps, value, 1, 26);
    case D3DTSS_CONSTANT:
        return caps.PrimitiveMiscCaps & Bit(15);
    default:
        return true;
    }
}

bool SupportsSamplerState(const D3DCAPS9& caps, DWORD state, DWORD value) {
    const DWORD filters = caps.TextureFilterCaps;
    switch (state) {
    case D3DSAMP_ADDRESSU:
    case D3DSAMP_ADDRESSV:
    case D3DSAMP_ADDRESSW:
        // Modes 1 to 4 use bits 0 to 3, but mode 5 uses bit 5 and not the next one, so it needs a
        // range of its own.
        return HasBitFor(caps.TextureAddressCaps, value, 1, 4) &&
               HasBitFor(caps.TextureAddressCaps, value, 5, 5, 5);
    case D3DSAMP_MAGFILTER:
        // The capability bits leave no gap for the values 4 and 5: 1 to 3 look at bits 24 to 26,
        // and 6 and 7 at bits 27 and 28. Hence the second range.
        return HasBitFor(filters, value, 1, 3, 24) && HasBitFor(filters, value, 6, 7, 27);
    case D3DSAMP_MINFILTER:
        return HasBitFor(filters, value, 1, 3, 8) && HasBitFor(filters, value, 6, 7, 11);
    case D3DSAMP_MIPFILTER:
        // Only 1 and 2 have bits here, 16 and 17. The values 3, 6 and 7 lie outside that range and
        // would pass, so they are refused one by one.
        return HasBitFor(filters, value, 1, 2, 16) && value != 3 && value != 6 && value != 7;
    case D3DSAMP_MIPMAPLODBIAS:
        return value == 0 || caps.RasterCaps & Bit(13);
    case D3DSAMP_MAXANISOTROPY:
        return value <= caps.MaxAnisotropy;
    default:
        return true;
    }
}

// ---- Usual values

std::optional<DWORD> UsualRenderState(DWORD state) {
    switch (state) {
    // The frame that is being drawn decides about these.
    case D3DRS_FOGENABLE:
    case D3DRS_FOGCOLOR:
    case D3DRS_FOGTABLEMODE:
    case D3DRS_FOGSTART:
    case D3DRS_FOGEND:
    case D3DRS_FOGDENSITY:
    case D3DRS_RANGEFOGENABLE:
    case D3DRS_FOGVERTEXMODE:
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
    case D3DRS_AMBIENT:
    case D3DRS_CLIPPLANEENABLE:
    case D3DRS_MULTISAMPLEANTIALIAS:
    case D3DRS_MULTISAMPLEMASK:
    case D3DRS_SCISSORTESTENABLE:
        // Empty is not the same as 0: a 0 would switch off the fog or the stencil test that the
        // frame has set up.
        return std::nullopt;

    // These usual values are not the device's defaults: alpha blending, for one, is off on a new
    // Direct3D 9 device.
    case D3DRS_ZENABLE:
    case D3DRS_ZWRITEENABLE:
    case D3DRS_LASTPIXEL:
    case D3DRS_ALPHABLENDENABLE:
    case D3DRS_SPECULARENABLE:
    case D3DRS_CLIPPING:
    case D3DRS_LIGHTING:
    case D3DRS_COLORVERTEX:
    case D3DRS_LOCALVIEWER:
        return 1;
    case D3DRS_SHADEMODE:
        return D3DSHADE_GOURAUD;
    case D3DRS_CULLMODE:
        return D3DCULL_CW;
    case D3DRS_FILLMODE:
        return D3DFILL_SOLID;
    case D3DRS_ZFUNC:
        return D3DCMP_LESSEQUAL;
    case D3DRS_ALPHAFUNC:
        return D3DCMP_ALWAYS;
    case D3DRS_SRCBLEND:
        return D3DBLEND_SRCALPHA;
    case D3DRS_DESTBLEND:
        return D3DBLEND_INVSRCALPHA;
    case D3DRS_SRCBLENDALPHA:
        return D3DBLEND_ONE;
    case D3DRS_DESTBLENDALPHA:
        return D3DBLEND_ZERO;
    case D3DRS_BLENDOP:
    case D3DRS_BLENDOPALPHA:
        return D3DBLENDOP_ADD;
    case D3DRS_DIFFUSEMATERIALSOURCE:
        return D3DMCS_COLOR1;
    case D3DRS_SPECULARMATERIALSOURCE:
    case D3DRS_AMBIENTMATERIALSOURCE:
        return D3DMCS_COLOR2;
    case D3DRS_NORMALDEGREE:
        return 1;
    case D3DRS_POSITIONDEGREE:
        return 3;
    case D3DRS_COLORWRITEENABLE:
    case D3DRS_COLORWRITEENABLE1:
    case D3DRS_COLORWRITEENABLE2:
    case D3DRS_COLORWRITEENABLE3:
        return 15;
    case D3DRS_TEXTUREFACTOR:
    case D3DRS_BLENDFACTOR:
        return 0xFFFFFFFF;
    case D3DRS_POINTSIZE:
    case D3DRS_POINTSCALE_A:
    case D3DRS_MINTESSELLATIONLEVEL:
    case D3DRS_MAXTESSELLATIONLEVEL:
        // The device takes these as the bits of a float, so a plain 1 would be a tiny fraction and
        // not the size 1.
        return std::bit_cast<DWORD>(1.0f);
    case D3DRS_POINTSIZE_MAX:
        return std::bit_cast<DWORD>(64.0f);
    default:
        return 0;
    }
}

std::optional<DWORD> UsualStageState(DWORD stage, DWORD state) {
    switch (state) {
    case D3DTSS_COLOROP:
    case D3DTSS_ALPHAOP:
        // The disabled operation at stage 1 ends the chain there, so only stage 0 takes part.
        return stage == 0 ? D3DTOP_MODULATE : D3DTOP_DISABLE;
    case D3DTSS_COLORARG1:
    case D3DTSS_ALPHAARG1:
        // The later stages are disabled, so their arguments can stay as they are. The optional is
        // spelled out because ?: finds no common type for D3DTA_DIFFUSE and nullopt.
        return stage == 0 ? std::optional<DWORD>(D3DTA_DIFFUSE) : std::nullopt;
    case D3DTSS_COLORARG2:
    case D3DTSS_ALPHAARG2:
        return stage == 0 ? std::optional<DWORD>(D3DTA_TEXTURE) : std::nullopt;
    case D3DTSS_BUMPENVMAT00:
    case D3DTSS_BUMPENVMAT10:
        return std::bit_cast<DWORD>(1.0f);
    case D3DTSS_TEXCOORDINDEX:
        return stage;
    case D3DTSS_RESULTARG:
        return D3DTA_CURRENT;
    default:
        return 0;
    }
}

std::optional<DWORD> UsualSamplerState(DWORD state) {
    switch (state) {
    case D3DSAMP_ADDRESSU:
    case D3DSAMP_ADDRESSV:
    case D3DSAMP_ADDRESSW:
        return D3DTADDRESS_WRAP;
    case D3DSAMP_MAGFILTER:
    case D3DSAMP_MINFILTER:
    case D3DSAMP_MIPFILTER:
        return D3DTEXF_LINEAR;
    case D3DSAMP_MAXANISOTROPY:
        return 1;
    default:
        return 0;
    }
}
