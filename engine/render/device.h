#pragma once

#include "engine/core/matrix.h"
#include "engine/render/texture_format.h"
#include "platform/draws.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

// The one graphics device of the program, with what the engine remembers about it.
//
// Results are 0 for success, E_FAIL for a number that has no meaning here, or the device's own error. Colours
// are words with red in the low byte (DevMakeColor), unless D3DCOLOR says that blue is there.

// ---- The device

enum DepthKind { DepthNone = 0, Depth16 = 1, Depth24 = 2, Depth24Stencil8 = 3 };

// backBufferFormatBit is a TextureFormatBit. vertexProcessingKind 0 trusts the card with vertex shaders; 1
// and 2 put them on the processor when the card knows none of 1.0 or 1.1. Without a refresh rate the
// preferred one is taken if the screen has it at this size, else 60. Without a window the device draws into a
// hidden one.
HRESULT DevCreateDevice(HWND window, UINT width, UINT height, bool windowed, DWORD backBufferFormatBit,
                        int depthKind, int vertexProcessingKind, UINT refreshRate, UINT preferredRefreshRate);
// Writes a list of all textures and buffers that were never released to "FreeTextures.log".
HRESULT DevReleaseDevice();

IDirect3DDevice9* DevGetDevice(); // null before the device is made and after its release
IDirect3D9* DevGetDirect3D();
// What a reset uses. Change the size or the mode here, then reset the device.
D3DPRESENT_PARAMETERS& DevGetPresentParameters();
void DevSetWindowed(bool windowed); // in the present parameters
void DevGetBackBufferSize(UINT& width, UINT& height);
DWORD DevGetVideoMemory();      // bytes
DWORD DevGetSupportedFormats(); // TextureFormatBits
bool DevSupportsVertexShader(DWORD major, DWORD minor);
bool DevSupportsPixelShader(DWORD major, DWORD minor);

// A lost device is released from its default-pool resources and reset when it is ready.
enum DeviceState { DeviceUsable = 0, DeviceLost = 1, DeviceReadyForReset = 2 };
int DevCheckDevice();

// ---- A frame

HRESULT DevBeginScene();
HRESULT DevEndScene();
HRESULT DevPresent();
enum ClearFlag : DWORD { ClearStencil = 1, ClearTarget = 2, ClearDepth = 4 };
HRESULT DevClear(DWORD flags, DWORD colour);
DWORD DevGetPrimitiveCount(); // drawn since the last DevPresent

// ---- States

enum RenderStateKind { StateFill = 1, StateAmbient = 2, StateDepth = 3, StateCull = 4, StateLighting = 5 };
// Fill: 1 points, 2 lines, 3 solid. Ambient: a D3DCOLOR. Cull: 1 none, 2 clockwise, 3 counter-clockwise.
HRESULT DevSetRenderState(int kind, DWORD value);
void DevSetDepthTest(int on); // 1 tests and writes the depth, everything else does neither

void DevSetLinearFog(DWORD colour, float start, float end);
void DevGetFog(DWORD& colour, float& start, float& end);
void DevSetFogEnabled(int on);

void DevSetMaterial(const D3DMATERIAL9& material);
// The next free light. Pushes and pops pair like brackets.
void DevPushLight(const D3DLIGHT9& light);
void DevPopLight();

HRESULT DevSetTexture(IDirect3DBaseTexture9* texture, DWORD stage);
void DevEnableTextureTransform(bool enable, DWORD stage); // of two coordinates
// Ready-made settings of the fixed-function texture stages, for what is drawn without an effect. The game
// itself gets by with two of them:
//    0  texture times colour, blended by alpha: what everybody finds, and leaves behind
//   12  the texture as it is, blended by alpha
// The others shade by a bump map and a unit vector (1, 3, 4, 7; 13 only sets that), darken what is there
// (2, 5), show surroundings (6, bent by bumps 8), and lay textures over each other (9, 10, 11, 14, 15).
void DevApplyStagePreset(int preset, const N5mVector* vector = nullptr);

constexpr DWORD DevMakeColor(DWORD r, DWORD g, DWORD b, DWORD a) { return r | g << 8 | b << 16 | a << 24; }
constexpr D3DCOLOR DevToD3DColor(DWORD colour) { // and back
    return (colour & 0xFF00FF00) | (colour & 0xFF) << 16 | (colour >> 16 & 0xFF);
}
// A unit vector as the colour that texture stages take dot products with.
D3DCOLOR DevPackNormalColor(float x, float y, float z, float w);

// ---- Transforms

enum TransformKind { TransformView = 1, TransformProjection = 2, TransformWorld = 3, TransformTexture0 = 4 };
// The flag makes a projection one with perspective. Kinds 4 to 11 are the texture stages'.
HRESULT DevSetTransform(int kind, const N5mMatrix& matrix, int flag = 0);
HRESULT DevGetTransform(int kind, N5mMatrix& out, int* outFlag = nullptr); // kinds 1 to 3

// A 4x3 matrix with the column that it lacks: 0, 0, 0, 1, or 0, 0, 1, 0 for a projection with perspective.
D3DMATRIX DevExpandMatrix(const N5mMatrix& matrix, bool perspective = false);

// The stack of world matrices. A multiplied matrix is applied before the one below it.
// The new top becomes the world transform and is copied to out; it is the identity when the stack is empty.
void DevPushWorldMatrix(N5mMatrix& out, const N5mMatrix& matrix, int multiply);
void DevPushWorldMatrix(const N5mMatrix& matrix, int multiply);
void DevPopWorldMatrix(N5mMatrix& out);
void DevPopWorldMatrix();

// ---- Drawing

// What a vertex holds: its position, normal, colours and texture coordinate sets, in this order. The bits of
// sets are numbers to the device: those of 1 and 2 together mean 3.
enum VertexFormatBit : DWORD {
    VertexPosition = 1,
    VertexNormal = 2,
    VertexDiffuse = 4,
    VertexSpecular = 8,
    VertexTexture1 = 16,
    VertexTexture2 = 32,
    VertexTransformed = 64, // a position on the screen
    VertexTexture3 = 128,
    VertexTexture4 = 256,
    VertexTexture5 = 512,
    VertexTexture6 = 1024,
    VertexTexture7 = 2048,
    VertexTexture8 = 4096,
};
DWORD DevVertexFormatToFVF(DWORD format);

// In all of these, flag bit 0 makes the format an index that DevLoadVertexShader gave. Types are those of
// D3DPRIMITIVETYPE; any other value draws a triangle list.
void DevSetVertexFormat(DWORD format, DWORD flags = 0);
void DevSetVertexStream(IDirect3DVertexBuffer9* buffer, UINT stride, DWORD format, DWORD flags = 0);
void DevSetIndexBuffer(IDirect3DIndexBuffer9* buffer);
HRESULT DevDrawPrimitive(DWORD type, UINT startVertex, UINT primitiveCount);
HRESULT DevDrawIndexed(DWORD type, UINT minIndex, UINT vertexCount, UINT startIndex, UINT primitiveCount);
void DevDrawIndexedParts(DWORD type, std::span<const IndexPart> parts); // at once
HRESULT DevDrawVertexBuffer(IDirect3DVertexBuffer9* buffer, UINT stride, DWORD format, DWORD type,
                            UINT startVertex, UINT primitiveCount, DWORD flags = 0);

// ---- Shaders from assembly files, for drawing without an effect. Index 0 is none.

HRESULT DevLoadVertexShader(const char* path, const D3DVERTEXELEMENT9* declaration, DWORD& index);
HRESULT DevReleaseVertexShader(DWORD index);
HRESULT DevSetVertexShaderConstants(UINT startRegister, const float* data, UINT count); // of four floats
IDirect3DVertexShader9* DevGetVertexShaderEntry(DWORD index);

HRESULT DevLoadPixelShader(const char* path, DWORD& index);
HRESULT DevReleasePixelShader(DWORD index);
HRESULT DevSetPixelShader(DWORD index);
HRESULT DevSetPixelShaderConstants(UINT startRegister, const float* data, UINT count);
IDirect3DPixelShader9* DevGetPixelShaderEntry(DWORD index);

// ---- Brightness

struct GammaTable {
    float red[256], green[256], blue[256]; // 0 to 1
    float exponent;
};
void DevSetGammaTable(const GammaTable& table); // all but the exponent
void DevGetGammaTable(GammaTable& out);
void DevSetGammaExponent(float exponent);
void DevApplyGamma();   // every colour goes by the red table
void DevRestoreGamma(); // as it was before the device was made

// ---- The card

HRESULT DevGetAdapterId(DWORD* vendorId, DWORD* deviceId);
const char* DevFindAdapterName(DWORD vendorId, DWORD deviceId); // null for cards that nobody listed
int DevAdapterNameContains(const char* text);                   // 1 or 0; case counts

// ---- Textures
//
// Textures and buffers are made and released on any thread. The layer keeps a list of them.

D3DFORMAT DevFormatToD3D(DWORD formatBit);
DWORD DevFormatFromD3D(D3DFORMAT format);

enum TextureFlag : DWORD { TextureRenderTarget = 1, TextureDefaultPool = 2 };
// 0 levels make the full chain. E_FAIL for a format that the card doesn't have.
HRESULT DevCreateTexture(UINT width, UINT height, UINT levels, DWORD formatBit, IDirect3DTexture9*& texture,
                         DWORD flags = 0, const char* name = nullptr);
HRESULT DevReleaseTexture(IDirect3DTexture9*& texture); // and forgets the pointer; null is fine

// Bytes of all levels, and what they would be with four bytes a pixel.
DWORD DevGetTextureSize(IDirect3DTexture9* texture, int* compressed = nullptr, DWORD* rgbaBytes = nullptr);
struct TextureLevelDesc {
    DWORD format; // a TextureFormatBit
    UINT width, height;
};
HRESULT DevGetTextureLevelDesc(TextureLevelDesc& out, IDirect3DTexture9* texture, UINT level);
HRESULT DevLockTexture(IDirect3DTexture9* texture, UINT level, void*& bits, UINT& pitch);
HRESULT DevUnlockTexture(IDirect3DTexture9* texture, UINT level);

// ---- Buffers. Pool code 0: managed, 1: managed and never read, 2: plain memory.

HRESULT DevCreateVertexBuffer(UINT length, DWORD format, IDirect3DVertexBuffer9*& buffer, DWORD poolCode = 0,
                              DWORD flags = 0);
HRESULT DevCreateIndexBuffer(UINT length, IDirect3DIndexBuffer9*& buffer, DWORD poolCode = 0,
                             DWORD flags = 0); // 16-bit indices
// Holds these vertices. Null when it can't be made.
IDirect3DVertexBuffer9* DevMakeVertexBuffer(const void* vertices, UINT length, DWORD format);
HRESULT DevReleaseBuffer(IDirect3DVertexBuffer9*& buffer);
HRESULT DevReleaseBuffer(IDirect3DIndexBuffer9*& buffer);
HRESULT DevLockBuffer(IDirect3DVertexBuffer9* buffer, void*& data, UINT offset = 0, UINT size = 0);
HRESULT DevLockBuffer(IDirect3DIndexBuffer9* buffer, void*& data, UINT offset = 0, UINT size = 0);
HRESULT DevUnlockBuffer(IDirect3DVertexBuffer9* buffer);
HRESULT DevUnlockBuffer(IDirect3DIndexBuffer9* buffer);

// ---- Textures that were made on the device itself, as from DDS files

void DevTrackTexture(IDirect3DTexture9* texture, const char* name); // DevReleaseTexture takes them all

// ---- Scopes: what a thread is making textures for. Memory is counted by them.

HRESULT DevPushScope(const char* name);
HRESULT DevPopScope(const char* name); // the thread's last one, whatever its name
std::string DevGetScopeText();         // "Planet: Clouds: "

struct TextureContext {
    std::string text; // of the scopes in which the textures were made
    DWORD bytes;      // of those that live
};
std::vector<TextureContext> DevGetTextureContexts();

class DeviceScope {
public:
    explicit DeviceScope(const char* newName)
        : name(newName) {
        DevPushScope(name);
    }
    ~DeviceScope() { DevPopScope(name); }
    DeviceScope(const DeviceScope&) = delete;
    DeviceScope& operator=(const DeviceScope&) = delete;

private:
    const char* name;
};

// ---- The picture presented last, as a BMP file of 24 bits a pixel

std::shared_ptr<IDirect3DSurface9> DevCopyScreen(); // any thread may save it; null when there is no memory
HRESULT DevSaveScreenshot(const char* path);
inline HRESULT SaveScreenBitmap(const char* path) { return DevSaveScreenshot(path); }
