/*
 * Plain constants and structures, with small constexpr helpers that pack several values into one
 * DWORD. The vertex part feeds the layout code: a format code is unpacked into D3DVERTEXELEMENT9
 * entries, while a declaration is an array of them closed by D3DDECL_END. Order and size of fields
 * matter as much as the values, since elements are compared as raw bits and declaration types
 * serve as table indices.
 */
#pragma once

#include "platform/types.h"

// Formats, records and result codes of the graphics device. The numbers are Direct3D 9's: files, scripts and
// effect descriptions hold them.

using D3DCOLOR = DWORD; // 0xAARRGGBB

// Each part is cut to its low 8 bits, so 256 becomes 0 instead of spilling into its neighbour.
// (255, 16, 32, 48) gives 0xFF102030.
constexpr D3DCOLOR D3DCOLOR_ARGB(DWORD a, DWORD r, DWORD g, DWORD b) {
    return (a & 255) << 24 | (r & 255) << 16 | (g & 255) << 8 | (b & 255);
}

constexpr HRESULT D3D_OK = 0;
constexpr HRESULT D3DERR_OUTOFVIDEOMEMORY = HRESULT(0x8876017C);
constexpr HRESULT D3DERR_NOTFOUND = HRESULT(0x88760866);
constexpr HRESULT D3DERR_DEVICELOST = HRESULT(0x88760868);
constexpr HRESULT D3DERR_DEVICENOTRESET = HRESULT(0x88760869);
constexpr HRESULT D3DERR_NOTAVAILABLE = HRESULT(0x8876086A);
constexpr HRESULT D3DERR_INVALIDCALL = HRESULT(0x8876086C);
constexpr HRESULT D3DXERR_INVALIDDATA = HRESULT(0x88760B59);

// The first character goes into the lowest byte, so on little-endian machines the number reads as
// the text in memory: DXT1 is 0x31545844. The cast to BYTE keeps a negative char from filling the
// higher bytes with ones.
constexpr DWORD FourCharacterCode(char a, char b, char c, char d) {
    return DWORD(BYTE(a)) | DWORD(BYTE(b)) << 8 | DWORD(BYTE(c)) << 16 | DWORD(BYTE(d)) << 24;
}

// The names list the channels from the highest bits down. A8R8G8B8 thus has blue in its lowest
// byte, and little-endian memory holds blue, green, red, alpha.
enum D3DFORMAT : DWORD {
    D3DFMT_UNKNOWN = 0,
    D3DFMT_R8G8B8 = 20,
    D3DFMT_A8R8G8B8 = 21,
    D3DFMT_X8R8G8B8 = 22,
    D3DFMT_R5G6B5 = 23,
    D3DFMT_A1R5G5B5 = 25,
    D3DFMT_A4R4G4B4 = 26,
    D3DFMT_A8 = 28,
    D3DFMT_L8 = 50,
    D3DFMT_V8U8 = 60,
    D3DFMT_L6V5U5 = 61,
    D3DFMT_D24S8 = 75,
    D3DFMT_D24X8 = 77,
    D3DFMT_D16 = 80,
    D3DFMT_VERTEXDATA = 100,
    D3DFMT_INDEX16 = 101,
    D3DFMT_R32F = 114,
    // These store blocks of 4 by 4 pixels, 8 bytes each for DXT1 and 16 for the others, so sizes
    // can't be counted in bytes per pixel.
    D3DFMT_DXT1 = FourCharacterCode('D', 'X', 'T', '1'),
    D3DFMT_DXT2 = FourCharacterCode('D', 'X', 'T', '2'),
    D3DFMT_DXT3 = FourCharacterCode('D', 'X', 'T', '3'),
    D3DFMT_DXT4 = FourCharacterCode('D', 'X', 'T', '4'),
    D3DFMT_DXT5 = FourCharacterCode('D', 'X', 'T', '5'),
};

// Numbered from 0 by their order alone, so nothing may be inserted or moved.
enum D3DPOOL : DWORD { D3DPOOL_DEFAULT, D3DPOOL_MANAGED, D3DPOOL_SYSTEMMEM, D3DPOOL_SCRATCH };

enum : DWORD {
    D3DUSAGE_RENDERTARGET = 0x1,
    D3DUSAGE_DEPTHSTENCIL = 0x2,
    D3DUSAGE_WRITEONLY = 0x8,
    D3DUSAGE_SOFTWAREPROCESSING = 0x10,
    D3DUSAGE_DYNAMIC = 0x200,
};

enum : DWORD {
    D3DLOCK_READONLY = 0x10,
    D3DLOCK_NOOVERWRITE = 0x1000,
    D3DLOCK_DISCARD = 0x2000,
    D3DLOCK_NO_DIRTY_UPDATE = 0x8000,
};

enum D3DRESOURCETYPE : DWORD {
    D3DRTYPE_SURFACE = 1,
    D3DRTYPE_VOLUME = 2,
    D3DRTYPE_TEXTURE = 3,
    D3DRTYPE_VOLUMETEXTURE = 4,
    D3DRTYPE_CUBETEXTURE = 5,
    D3DRTYPE_VERTEXBUFFER = 6,
    D3DRTYPE_INDEXBUFFER = 7,
};

enum D3DDEVTYPE : DWORD { D3DDEVTYPE_HAL = 1 };
enum D3DMULTISAMPLE_TYPE : DWORD { D3DMULTISAMPLE_NONE = 0 };
enum D3DSWAPEFFECT : DWORD { D3DSWAPEFFECT_DISCARD = 1, D3DSWAPEFFECT_FLIP = 2, D3DSWAPEFFECT_COPY = 3 };
enum D3DBACKBUFFER_TYPE : DWORD { D3DBACKBUFFER_TYPE_MONO = 0 };

constexpr DWORD D3DPRESENT_INTERVAL_DEFAULT = 0;
constexpr DWORD D3DPRESENT_INTERVAL_ONE = 1;
constexpr DWORD D3DPRESENT_INTERVAL_IMMEDIATE = 0x80000000;

enum : DWORD {
    D3DCREATE_FPU_PRESERVE = 0x2,
    D3DCREATE_MULTITHREADED = 0x4,
    D3DCREATE_PUREDEVICE = 0x10,
    D3DCREATE_SOFTWARE_VERTEXPROCESSING = 0x20,
    D3DCREATE_HARDWARE_VERTEXPROCESSING = 0x40,
    D3DCREATE_MIXED_VERTEXPROCESSING = 0x80,
};

enum : DWORD { D3DCLEAR_TARGET = 1, D3DCLEAR_ZBUFFER = 2, D3DCLEAR_STENCIL = 4 };

enum D3DPRIMITIVETYPE : DWORD {
    D3DPT_POINTLIST = 1,
    D3DPT_LINELIST = 2,
    D3DPT_LINESTRIP = 3,
    D3DPT_TRIANGLELIST = 4,
    D3DPT_TRIANGLESTRIP = 5,
    D3DPT_TRIANGLEFAN = 6,
};

// Also numbered by order, from 0 to 5. OpenGL's cube map targets follow each other in the same
// order, positive X first.
enum D3DCUBEMAP_FACES : DWORD {
    D3DCUBEMAP_FACE_POSITIVE_X,
    D3DCUBEMAP_FACE_NEGATIVE_X,
    D3DCUBEMAP_FACE_POSITIVE_Y,
    D3DCUBEMAP_FACE_NEGATIVE_Y,
    D3DCUBEMAP_FACE_POSITIVE_Z,
    D3DCUBEMAP_FACE_NEGATIVE_Z,
};

struct D3DRECT {
    LONG x1, y1, x2, y2;
};

// Depth comes last, after Bottom, which matters when a box is filled from a brace list.
struct D3DBOX {
    UINT Left, Top, Right, Bottom, Front, Back;
};

// Row y starts at pBits plus y times Pitch, and Pitch may be more than the pixels need. For block
// formats y counts rows of blocks: 64 pixels of DXT1 are 16 blocks, at least 128 bytes.
struct D3DLOCKED_RECT {
    LONG Pitch; // bytes from one row (of blocks) to the next
    void* pBits;
};

struct D3DLOCKED_BOX {
    LONG RowPitch, SlicePitch;
    void* pBits;
};

struct D3DSURFACE_DESC {
    D3DFORMAT Format;
    D3DRESOURCETYPE Type;
    DWORD Usage;
    D3DPOOL Pool;
    D3DMULTISAMPLE_TYPE MultiSampleType;
    DWORD MultiSampleQuality;
    UINT Width, Height;
};

struct D3DDISPLAYMODE {
    UINT Width, Height, RefreshRate;
    D3DFORMAT Format;
};

struct D3DPRESENT_PARAMETERS {
    UINT BackBufferWidth, BackBufferHeight;
    D3DFORMAT BackBufferFormat;
    UINT BackBufferCount;
    D3DMULTISAMPLE_TYPE MultiSampleType;
    DWORD MultiSampleQuality;
    D3DSWAPEFFECT SwapEffect;
    HWND hDeviceWindow;
    BOOL Windowed;
    BOOL EnableAutoDepthStencil;
    D3DFORMAT AutoDepthStencilFormat;
    DWORD Flags;
    UINT FullScreen_RefreshRateInHz;
    UINT PresentationInterval;
};

struct D3DGAMMARAMP {
    WORD red[256], green[256], blue[256];
};

struct D3DVECTOR {
    float x, y, z;
};

struct D3DCOLORVALUE {
    float r, g, b, a;
};

// Ambient stands before Specular here, but after it in D3DLIGHT9, so the colours can't be copied
// across as one piece.
struct D3DMATERIAL9 {
    D3DCOLORVALUE Diffuse, Ambient, Specular, Emissive;
    float Power;
};

enum D3DLIGHTTYPE : DWORD { D3DLIGHT_POINT = 1, D3DLIGHT_SPOT = 2, D3DLIGHT_DIRECTIONAL = 3 };

struct D3DLIGHT9 {
    D3DLIGHTTYPE Type;
    D3DCOLORVALUE Diffuse, Specular, Ambient;
    D3DVECTOR Position, Direction;
    float Range, Falloff;
    float Attenuation0, Attenuation1, Attenuation2;
    float Theta, Phi;
};
// 4 bytes of type, 48 for three colours, 24 for two vectors and 28 for seven floats, with no
// padding.
static_assert(sizeof(D3DLIGHT9) == 104);

// Vectors are rows: a point times the matrix. The translation stands in the fourth row.
struct D3DMATRIX {
    // Two names for the same 16 floats: _41 is m[3][0], the x of the translation. A point's new x
    // is x * _11 + y * _21 + z * _31 + _41.
    union {
        struct {
            float _11, _12, _13, _14;
            float _21, _22, _23, _24;
            float _31, _32, _33, _34;
            float _41, _42, _43, _44;
        };
        float m[4][4];
    };
};

struct D3DADAPTER_IDENTIFIER9 {
    char Driver[512];
    char Description[512];
    DWORD VendorId, DeviceId, SubSysId, Revision;
};

// Only what is implemented is reported, so that callers refuse the rest.
struct D3DCAPS9 {
    DWORD DevCaps, DevCaps2;
    DWORD PrimitiveMiscCaps, RasterCaps, ShadeCaps;
    DWORD ZCmpCaps, AlphaCmpCaps, StencilCaps;
    DWORD SrcBlendCaps, DestBlendCaps;
    DWORD TextureCaps, TextureFilterCaps, CubeTextureFilterCaps, VolumeTextureFilterCaps;
    DWORD TextureAddressCaps, VolumeTextureAddressCaps;
    DWORD TextureOpCaps, FVFCaps, VertexProcessingCaps;
    DWORD MaxTextureWidth, MaxTextureHeight, MaxVolumeExtent, MaxAnisotropy;
    DWORD MaxTextureBlendStages, MaxSimultaneousTextures;
    DWORD MaxActiveLights, MaxUserClipPlanes;
    DWORD MaxVertexBlendMatrices, MaxVertexBlendMatrixIndex;
    float MaxPointSize;
    DWORD MaxPrimitiveCount, MaxVertexIndex, MaxStreams, MaxStreamStride;
    DWORD VertexShaderVersion, MaxVertexShaderConst, PixelShaderVersion;
};

// The high half tells the kind of shader, the low half the version: vertex shader 3.0 is
// 0xFFFE0300, pixel shader 2.0 is 0xFFFF0200. Versions compare by size only within one kind, and
// minor must stay below 256.
constexpr DWORD D3DVS_VERSION(DWORD major, DWORD minor) { return 0xFFFE0000 | major << 8 | minor; }
constexpr DWORD D3DPS_VERSION(DWORD major, DWORD minor) { return 0xFFFF0000 | major << 8 | minor; }

// ---- vertices

enum : DWORD {
    D3DFVF_XYZ = 0x002,
    D3DFVF_XYZRHW = 0x004,
    D3DFVF_NORMAL = 0x010,
    D3DFVF_PSIZE = 0x020,
    D3DFVF_DIFFUSE = 0x040,
    D3DFVF_SPECULAR = 0x080,
    // A distance to shift by, not a flag. The bits from there on hold a count of sets, so TEX1 and
    // TEX2 combined mean three sets, not the first and the second.
    D3DFVF_TEXCOUNT_SHIFT = 8,
    D3DFVF_TEX1 = 0x100,
    D3DFVF_TEX2 = 0x200,
};

// How many floats the given texture coordinate set has; two unless said.
constexpr DWORD D3DFVF_TEXCOORDSIZE(DWORD floats, DWORD set) {
    // Two bits for each set, starting at bit 16: three floats in set 1 give 1 << 18. LayoutOf
    // reads them back with the same shift. The set must be below 8, or the shift leaves the 32
    // bits.
    return (floats == 1 ? 3u : floats == 3 ? 1u : floats == 4 ? 2u : 0u) << (16 + set * 2);
}

// FactsOf and the attribute formats of the vertex inputs are tables indexed by these numbers, so a
// new type needs an entry in both. UNUSED lies beyond their ends, and FactsOf gives it 0 bytes.
enum D3DDECLTYPE : BYTE {
    D3DDECLTYPE_FLOAT1 = 0,
    D3DDECLTYPE_FLOAT2 = 1,
    D3DDECLTYPE_FLOAT3 = 2,
    D3DDECLTYPE_FLOAT4 = 3,
    D3DDECLTYPE_D3DCOLOR = 4,
    D3DDECLTYPE_UBYTE4 = 5,
    D3DDECLTYPE_SHORT2 = 6,
    D3DDECLTYPE_SHORT4 = 7,
    D3DDECLTYPE_UBYTE4N = 8,
    D3DDECLTYPE_SHORT2N = 9,
    D3DDECLTYPE_SHORT4N = 10,
    D3DDECLTYPE_USHORT2N = 11,
    D3DDECLTYPE_USHORT4N = 12,
    D3DDECLTYPE_UNUSED = 17,
};

// MakeLayout refuses whatever is greater than SAMPLE, so a usage added behind it would have to
// move that limit.
enum D3DDECLUSAGE : BYTE {
    D3DDECLUSAGE_POSITION = 0,
    D3DDECLUSAGE_BLENDWEIGHT = 1,
    D3DDECLUSAGE_BLENDINDICES = 2,
    D3DDECLUSAGE_NORMAL = 3,
    D3DDECLUSAGE_PSIZE = 4,
    D3DDECLUSAGE_TEXCOORD = 5,
    D3DDECLUSAGE_TANGENT = 6,
    D3DDECLUSAGE_BINORMAL = 7,
    D3DDECLUSAGE_TESSFACTOR = 8,
    D3DDECLUSAGE_POSITIONT = 9,
    D3DDECLUSAGE_COLOR = 10,
    D3DDECLUSAGE_FOG = 11,
    D3DDECLUSAGE_DEPTH = 12,
    D3DDECLUSAGE_SAMPLE = 13,
};

// These 8 bytes have no gaps, and FindAlike turns them into one 64-bit number. A field that
// changed the size would stop that from compiling.
struct D3DVERTEXELEMENT9 {
    WORD Stream, Offset;
    BYTE Type, Method, Usage, UsageIndex;
};

// MakeLayout looks only at the stream number 0xFF to find the end; a declaration without this
// entry would be read past its array.
constexpr D3DVERTEXELEMENT9 D3DDECL_END() { return {0xFF, 0, D3DDECLTYPE_UNUSED, 0, 0, 0}; }
