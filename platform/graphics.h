#pragma once

#include "platform/graphics_math.h"
#include "platform/graphics_states.h"
#include "platform/graphics_types.h"

#include <atomic>
#include <memory>

struct ShaderCode;

// The graphics device: Direct3D 9's calls with their names, numbers and result codes, drawn by OpenGL.
//
// Threads: textures, buffers, shaders and declarations may be created, locked, filled and released on any
// thread at any time. Everything else needs the device; its calls wait for each other, and a thread that
// draws a whole frame keeps the others out with BeginScene .. EndScene. So never wait inside a scene for a
// thread that draws. Draws, clears and copies work outside of a scene too, but each of them then fetches the
// OpenGL context anew, which costs more than the draw.

// Counted by its holders; made with one holder. The last Release deletes it.
class IUnknown {
public:
    DWORD AddRef() { return ++holders; }
    DWORD Release() {
        DWORD left = --holders;
        if (left == 0)
            delete this;
        return left;
    }

    IUnknown(const IUnknown&) = delete;
    IUnknown& operator=(const IUnknown&) = delete;

protected:
    IUnknown() = default;
    virtual ~IUnknown() = default;

private:
    std::atomic<DWORD> holders{1};
};

// ---- resources

// One level of a texture, the back buffer, a depth-stencil surface, or plain memory.
class IDirect3DSurface9 : public IUnknown {
public:
    virtual HRESULT GetDesc(D3DSURFACE_DESC* desc) = 0;
    virtual HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) = 0;
    virtual HRESULT UnlockRect() = 0;
};

class IDirect3DBaseTexture9 : public IUnknown {
public:
    virtual D3DRESOURCETYPE GetType() = 0;
    virtual DWORD GetLevelCount() = 0;
};

class IDirect3DTexture9 : public IDirect3DBaseTexture9 {
public:
    virtual HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) = 0;
    virtual HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) = 0;
    virtual HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) = 0;
    virtual HRESULT UnlockRect(UINT level) = 0;
};

class IDirect3DCubeTexture9 : public IDirect3DBaseTexture9 {
public:
    virtual HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) = 0;
    virtual HRESULT GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT level, IDirect3DSurface9** surface) = 0;
    virtual HRESULT LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* rect,
                             DWORD flags) = 0;
    virtual HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT level) = 0;
};

class IDirect3DVolumeTexture9 : public IDirect3DBaseTexture9 {
public:
    virtual HRESULT LockBox(UINT level, D3DLOCKED_BOX* locked, const D3DBOX* box, DWORD flags) = 0;
    virtual HRESULT UnlockBox(UINT level) = 0;
};

// Contents survive every lock, also of write-only buffers. A size of 0 locks up to the end.
class IDirect3DVertexBuffer9 : public IUnknown {
public:
    virtual HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) = 0;
    virtual HRESULT Unlock() = 0;
};

class IDirect3DIndexBuffer9 : public IUnknown {
public:
    virtual HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) = 0;
    virtual HRESULT Unlock() = 0;
};

class IDirect3DVertexDeclaration9 : public IUnknown {};
class IDirect3DVertexShader9 : public IUnknown {};
class IDirect3DPixelShader9 : public IUnknown {};

// ---- the device

class IDirect3DDevice9 : public IUnknown {
public:
    // Loss and reset. A reset makes new back and depth buffers and sets them as targets. Everything else,
    // states and resources of all pools, lives on.
    virtual HRESULT TestCooperativeLevel() = 0;
    virtual HRESULT Reset(D3DPRESENT_PARAMETERS* parameters) = 0;
    virtual HRESULT GetDeviceCaps(D3DCAPS9* caps) = 0;

    // Resources
    virtual HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format,
                                  D3DPOOL pool, IDirect3DTexture9** texture, void* shared) = 0;
    virtual HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                      IDirect3DCubeTexture9** texture, void* shared) = 0;
    virtual HRESULT CreateVolumeTexture(UINT width, UINT height, UINT depth, UINT levels, DWORD usage,
                                        D3DFORMAT format, D3DPOOL pool, IDirect3DVolumeTexture9** texture,
                                        void* shared) = 0;
    virtual HRESULT CreateVertexBuffer(UINT length, DWORD usage, DWORD fvf, D3DPOOL pool,
                                       IDirect3DVertexBuffer9** buffer, void* shared) = 0;
    virtual HRESULT CreateIndexBuffer(UINT length, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                      IDirect3DIndexBuffer9** buffer, void* shared) = 0;
    virtual HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format,
                                              D3DMULTISAMPLE_TYPE samples, DWORD quality, BOOL discard,
                                              IDirect3DSurface9** surface, void* shared) = 0;
    virtual HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                                IDirect3DSurface9** surface, void* shared) = 0;
    virtual HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                            IDirect3DVertexDeclaration9** declaration) = 0;
    // The code comes from AssembleShader or CompileShader, see platform/shaders.h.
    virtual HRESULT CreateVertexShader(std::shared_ptr<const ShaderCode> code,
                                       IDirect3DVertexShader9** shader) = 0;
    virtual HRESULT CreatePixelShader(std::shared_ptr<const ShaderCode> code,
                                      IDirect3DPixelShader9** shader) = 0;

    // Copies
    virtual HRESULT UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* target) = 0;
    virtual HRESULT StretchRect(IDirect3DSurface9* source, const RECT* sourceRect, IDirect3DSurface9* target,
                                const RECT* targetRect, D3DTEXTUREFILTERTYPE filter) = 0;
    virtual HRESULT GetRenderTargetData(IDirect3DSurface9* source, IDirect3DSurface9* target) = 0;
    // The picture presented last, without the gamma ramp.
    virtual HRESULT GetFrontBufferData(UINT swapChain, IDirect3DSurface9* target) = 0;

    // Targets. Draws and clears reach the whole render target, also where a larger depth surface is set.
    virtual HRESULT GetBackBuffer(UINT swapChain, UINT index, D3DBACKBUFFER_TYPE type,
                                  IDirect3DSurface9** surface) = 0;
    virtual HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* surface) = 0;
    virtual HRESULT GetRenderTarget(DWORD index, IDirect3DSurface9** surface) = 0;
    virtual HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) = 0;
    virtual HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) = 0;

    // A frame
    virtual HRESULT BeginScene() = 0;
    virtual HRESULT EndScene() = 0;
    virtual HRESULT Clear(DWORD count, const D3DRECT* rects, DWORD flags, D3DCOLOR colour, float depth,
                          DWORD stencil) = 0;
    virtual HRESULT Present(const RECT* source, const RECT* target, HWND window, const void* region) = 0;
    virtual void SetGammaRamp(UINT swapChain, DWORD flags, const D3DGAMMARAMP* ramp) = 0;
    virtual void GetGammaRamp(UINT swapChain, D3DGAMMARAMP* ramp) = 0;

    // States
    virtual HRESULT SetRenderState(DWORD state, DWORD value) = 0;
    virtual HRESULT GetRenderState(DWORD state, DWORD* value) = 0;
    virtual HRESULT SetTextureStageState(DWORD stage, DWORD state, DWORD value) = 0;
    virtual HRESULT GetTextureStageState(DWORD stage, DWORD state, DWORD* value) = 0;
    virtual HRESULT SetSamplerState(DWORD sampler, DWORD state, DWORD value) = 0;
    virtual HRESULT GetSamplerState(DWORD sampler, DWORD state, DWORD* value) = 0;
    virtual HRESULT SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) = 0;
    virtual HRESULT GetTexture(DWORD sampler, IDirect3DBaseTexture9** texture) = 0;
    virtual HRESULT SetTransform(DWORD state, const D3DMATRIX* matrix) = 0;
    virtual HRESULT GetTransform(DWORD state, D3DMATRIX* matrix) = 0;
    virtual HRESULT SetClipPlane(DWORD index, const float* plane) = 0;
    virtual HRESULT SetMaterial(const D3DMATERIAL9* material) = 0;
    virtual HRESULT GetMaterial(D3DMATERIAL9* material) = 0;
    virtual HRESULT SetLight(DWORD index, const D3DLIGHT9* light) = 0;
    virtual HRESULT LightEnable(DWORD index, BOOL enable) = 0;
    virtual HRESULT GetLightEnable(DWORD index, BOOL* enable) = 0; // for tests

    // Shaders; null means the fixed-function stages.
    virtual HRESULT SetVertexShader(IDirect3DVertexShader9* shader) = 0;
    virtual HRESULT GetVertexShader(IDirect3DVertexShader9** shader) = 0;
    virtual HRESULT SetPixelShader(IDirect3DPixelShader9* shader) = 0;
    virtual HRESULT GetPixelShader(IDirect3DPixelShader9** shader) = 0;
    virtual HRESULT SetVertexShaderConstantF(UINT start, const float* data, UINT vectors) = 0;
    virtual HRESULT GetVertexShaderConstantF(UINT start, float* data, UINT vectors) = 0;
    virtual HRESULT SetPixelShaderConstantF(UINT start, const float* data, UINT vectors) = 0;
    virtual HRESULT GetPixelShaderConstantF(UINT start, float* data, UINT vectors) = 0;

    // Vertices and draws. SetFVF (0) leaves the declaration; a declaration replaces the vertex format.
    virtual HRESULT SetFVF(DWORD fvf) = 0;
    virtual HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) = 0;
    virtual HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset,
                                    UINT stride) = 0;
    virtual HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) = 0;
    virtual HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT startVertex, UINT primitives) = 0;
    virtual HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, LONG baseVertex, UINT minIndex, UINT vertices,
                                         UINT startIndex, UINT primitives) = 0;
};

// ---- adapter and modes

constexpr UINT D3DADAPTER_DEFAULT = 0;
constexpr UINT D3D_SDK_VERSION = 31;

class IDirect3D9 : public IUnknown {
public:
    virtual HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) = 0;
    virtual UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) = 0;
    virtual HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode) = 0;
    virtual HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) = 0;
    virtual HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, DWORD usage,
                                      D3DRESOURCETYPE resource, D3DFORMAT format) = 0;
    virtual HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) = 0;
    // Without a window the device draws into a hidden one of its own.
    virtual HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND window, DWORD behaviour,
                                 D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** device) = 0;
};

IDirect3D9* Direct3DCreate9(UINT version);

// Total memory of the adapter in bytes, from 512 MiB to 2 GiB - 1. The device measures it; before, it is the
// least.
DWORD GetLocalVideoMemory();

// What the card itself says, without a device; 0 when it doesn't tell, as software renderers.
unsigned MeasureVideoMegabytes();
// For tests and settings: report this much; 0 for what was measured.
void OverrideLocalVideoMemory(DWORD bytes);

// For tests: the device is lost once; TestCooperativeLevel says so, and says the next time that it can be
// reset.
void ForceDeviceLoss();

// ---- files

// Textures from DDS files: managed, with the file's own size, format and levels; the first row is the top
// one.
HRESULT D3DXCreateTextureFromFile(IDirect3DDevice9* device, const char* path, IDirect3DTexture9** texture);
HRESULT D3DXCreateCubeTextureFromFile(IDirect3DDevice9* device, const char* path,
                                      IDirect3DCubeTexture9** texture);

enum D3DXIMAGE_FILEFORMAT : DWORD { D3DXIFF_BMP = 0, D3DXIFF_DDS = 4 };

// BMP: 24 bits a pixel.
HRESULT D3DXSaveSurfaceToFile(const char* path, D3DXIMAGE_FILEFORMAT format, IDirect3DSurface9* surface);
// DDS, all levels and faces.
HRESULT D3DXSaveTextureToFile(const char* path, D3DXIMAGE_FILEFORMAT format, IDirect3DBaseTexture9* texture);
