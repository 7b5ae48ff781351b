/*
 * Fills the record by which a Direct3D game learns what the device can do. The flags are put
 * together from the constants below, and the counts come from the sizes of the device state, so
 * that both stay in step. Only the largest point size is given by the caller; the rest is the same
 * on every machine.
 */
#include "platform/graphics/adapter.h"

#include "platform/graphics/device_state.h"

namespace graphics {
namespace {

// A flag has its meaning only in the field named above its group: 0x400 is
// DrawsTransformedVertices in DevCaps, but TempArgument in PrimitiveMiscCaps. The compiler does
// not notice a flag in the wrong field, as all are plain DWORD values.
enum : DWORD {
    // DevCaps
    DrawsTransformedVertices = 0x400,
    HardwareTransformAndLight = 0x10000,
    HardwareRasterization = 0x80000,
    PureDevice = 0x100000,
    // DevCaps2
    StreamOffset = 1,
    // PrimitiveMiscCaps
    MaskZ = 0x2,
    CullNone = 0x10,
    CullClockwise = 0x20,
    CullCounterClockwise = 0x40,
    ColourWriteEnable = 0x80,
    TempArgument = 0x400,
    BlendOperation = 0x800,
    PerStageConstant = 0x8000,
    FogAndSpecularAlpha = 0x10000,
    SeparateAlphaBlend = 0x20000,
    // RasterCaps
    Dither = 0x1,
    DepthTest = 0x10,
    FogVertex = 0x80,
    FogTable = 0x100,
    MipMapLodBias = 0x2000,
    FogRange = 0x10000,
    Anisotropy = 0x20000,
    EyeDepthFog = 0x100000,
    ScreenDepthFog = 0x200000,
    SlopeScaleDepthBias = 0x2000000,
    DepthBias = 0x4000000,
    // ShadeCaps
    ColourGouraud = 0x8,
    SpecularGouraud = 0x200,
    AlphaGouraud = 0x4000,
    FogGouraud = 0x80000,
    // TextureCaps
    Perspective = 0x1,
    TextureAlpha = 0x4,
    Projected = 0x400,
    CubeMap = 0x800,
    VolumeMap = 0x2000,
    MipMap = 0x4000,
    MipVolumeMap = 0x8000,
    MipCubeMap = 0x10000,
    // TextureFilterCaps: point, linear, anisotropic each
    MinFilters = 0x700,
    MipFilters = 0x30000,
    MagFilters = 0x7000000,
    // VertexProcessingCaps
    TextureGeneration = 0x1,
    MaterialSources = 0x2,
    DirectionalLights = 0x8,
    PositionalLights = 0x10,
    LocalViewer = 0x20,
    // FVFCaps
    PointSizeInVertices = 0x100000,
};

// Turns an enumeration value that counts from 1 into its flag: 1 gives 1, 5 gives 16. Zero must
// not be passed, since the shift would be out of range.
constexpr DWORD Bit(DWORD value) { return 1u << (value - 1); }

constexpr DWORD allComparisons = 0xFF;
constexpr DWORD allStencilOperations = 0xFF, twoSidedStencil = 0x100;
// Bit(n + 1) - 1 sets the flags of the values 1 to n. D3DBLEND_BLENDFACTOR is 14, so this is
// 0x4000 - 1 = 0x3FFF.
constexpr DWORD allBlendFactors = Bit(D3DBLEND_BLENDFACTOR + 1) - 1;
constexpr DWORD bothFactors = Bit(D3DBLEND_BOTHSRCALPHA) | Bit(D3DBLEND_BOTHINVSRCALPHA);
constexpr DWORD allAddressModes = 0x3F;
// The same trick up to D3DTOP_LERP, which is 26, gives 0x3FFFFFF; taking out D3DTOP_PREMODULATE,
// 17, leaves 0x3FEFFFF.
constexpr DWORD allTextureOperations = (Bit(D3DTOP_LERP + 1) - 1) & ~Bit(D3DTOP_PREMODULATE);

} // namespace

D3DCAPS9 Capabilities(float largestPoint) {
    // Fields that are not set below stay zero and so report nothing.
    D3DCAPS9 caps{};
    caps.DevCaps = DrawsTransformedVertices | HardwareTransformAndLight | HardwareRasterization | PureDevice;
    caps.DevCaps2 = StreamOffset;
    caps.PrimitiveMiscCaps = MaskZ | CullNone | CullClockwise | CullCounterClockwise | ColourWriteEnable |
                             TempArgument | BlendOperation | PerStageConstant | FogAndSpecularAlpha |
                             SeparateAlphaBlend;
    caps.RasterCaps = Dither | DepthTest | FogVertex | FogTable | MipMapLodBias | FogRange | Anisotropy |
                      EyeDepthFog | ScreenDepthFog | SlopeScaleDepthBias | DepthBias;
    caps.ShadeCaps = ColourGouraud | SpecularGouraud | AlphaGouraud | FogGouraud;
    caps.ZCmpCaps = caps.AlphaCmpCaps = allComparisons;
    caps.StencilCaps = allStencilOperations | twoSidedStencil;
    caps.SrcBlendCaps = allBlendFactors;
    // The two "both" factors set source and destination at once and are valid only as a source
    // factor.
    caps.DestBlendCaps = allBlendFactors & ~bothFactors;
    caps.TextureCaps =
        Perspective | TextureAlpha | Projected | CubeMap | VolumeMap | MipMap | MipVolumeMap | MipCubeMap;
    caps.TextureFilterCaps = caps.CubeTextureFilterCaps = caps.VolumeTextureFilterCaps =
        MinFilters | MipFilters | MagFilters;
    caps.TextureAddressCaps = caps.VolumeTextureAddressCaps = allAddressModes;
    caps.TextureOpCaps = allTextureOperations;
    // The low bits of this field are a number, the count of texture coordinate sets, and share it
    // with the flags above them.
    caps.FVFCaps = stageCount | PointSizeInVertices;
    caps.VertexProcessingCaps =
        TextureGeneration | MaterialSources | DirectionalLights | PositionalLights | LocalViewer;
    caps.MaxTextureWidth = caps.MaxTextureHeight = 8192;
    caps.MaxVolumeExtent = 512;
    caps.MaxAnisotropy = 16;
    caps.MaxTextureBlendStages = caps.MaxSimultaneousTextures = stageCount;
    caps.MaxActiveLights = lightCount;
    caps.MaxUserClipPlanes = clipPlaneCount;
    caps.MaxPointSize = largestPoint;
    caps.MaxPrimitiveCount = 0xFFFFF;
    // By this limit a game sees that indices have 16 bits.
    caps.MaxVertexIndex = 0xFFFF;
    caps.MaxStreams = streamCount;
    caps.MaxStreamStride = 2048;
    caps.VertexShaderVersion = D3DVS_VERSION(2, 0);
    caps.MaxVertexShaderConst = vertexConstantCount;
    caps.PixelShaderVersion = D3DPS_VERSION(2, 0);
    return caps;
}

} // namespace graphics
