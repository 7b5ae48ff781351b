/*
 * Declares the one class that stands for a Direct3D 9 device and keeps what its calls share.
 * Setters and draws meet in the state, the targets and a set of change bits, which tell the
 * renderer what to bring up to date. A context with a lock lies beneath: a scene holds that lock
 * from BeginScene to EndScene, and private helpers expect it to be held. Presenting moves between
 * three surfaces, the back buffer, the front buffer and a picture fitted to the window.
 */
#pragma once

#include "platform/graphics/draw_list.h"
#include "platform/graphics/gl_context.h"
#include "platform/graphics/renderer.h"
#include "platform/graphics/results.h"

#include <optional>

namespace graphics {

// The class is final, and the functions of platform/draws.h cast any IDirect3DDevice9 to it
// unchecked.
class Device final : public IDirect3DDevice9 {
public:
    // Null when there is no OpenGL or the parameters ask for something that does not exist.
    static Device* Create(HWND window, D3DPRESENT_PARAMETERS& parameters);
    ~Device() override;

    // D3DERR_DEVICELOST means wait, D3DERR_DEVICENOTRESET means that Reset can be called now.
    HRESULT TestCooperativeLevel() override;
    // Writes the size, format and count that were really made back into the parameters. After a
    // failure they are as the caller passed them.
    HRESULT Reset(D3DPRESENT_PARAMETERS* parameters) override;
    HRESULT GetDeviceCaps(D3DCAPS9* caps) override;

    // The shared handle is ignored here and in the other Create methods. None of them takes the
    // context's lock, so they can run beside a scene of another thread.
    HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                          IDirect3DTexture9** texture, void* shared) override;
    HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DCubeTexture9** texture, void* shared) override;
    HRESULT CreateVolumeTexture(UINT width, UINT height, UINT depth, UINT levels, DWORD usage,
                                D3DFORMAT format, D3DPOOL pool, IDirect3DVolumeTexture9** texture,
                                void* shared) override;
    HRESULT CreateVertexBuffer(UINT length, DWORD usage, DWORD fvf, D3DPOOL pool,
                               IDirect3DVertexBuffer9** buffer, void* shared) override;
    HRESULT CreateIndexBuffer(UINT length, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DIndexBuffer9** buffer, void* shared) override;
    HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE samples,
                                      DWORD quality, BOOL discard, IDirect3DSurface9** surface,
                                      void* shared) override;
    HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                        IDirect3DSurface9** surface, void* shared) override;
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                    IDirect3DVertexDeclaration9** declaration) override;
    // Takes shared ShaderCode in place of the usual pointer to tokens, and refuses code of the
    // wrong stage.
    HRESULT CreateVertexShader(std::shared_ptr<const ShaderCode> code,
                               IDirect3DVertexShader9** shader) override;
    HRESULT CreatePixelShader(std::shared_ptr<const ShaderCode> code,
                              IDirect3DPixelShader9** shader) override;

    HRESULT UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* target) override;
    HRESULT StretchRect(IDirect3DSurface9* source, const RECT* sourceRect, IDirect3DSurface9* target,
                        const RECT* targetRect, D3DTEXTUREFILTERTYPE filter) override;
    HRESULT GetRenderTargetData(IDirect3DSurface9* source, IDirect3DSurface9* target) override;
    // Gives the picture presented last, wherever it lies at the moment, and scales it if the
    // target has another size.
    HRESULT GetFrontBufferData(UINT swapChain, IDirect3DSurface9* target) override;

    // There is one back buffer, so swap chain, index and type are ignored.
    HRESULT GetBackBuffer(UINT swapChain, UINT index, D3DBACKBUFFER_TYPE type,
                          IDirect3DSurface9** surface) override;
    HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* surface) override;
    HRESULT GetRenderTarget(DWORD index, IDirect3DSurface9** surface) override;
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) override;
    HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) override;

    // Each successful call needs an EndScene on the same thread, as other threads cannot take the
    // lock until then. Present makes up for one that was left out.
    HRESULT BeginScene() override;
    HRESULT EndScene() override;
    HRESULT Clear(DWORD count, const D3DRECT* rects, DWORD flags, D3DCOLOR colour, float depth,
                  DWORD stencil) override;
    // Shows the whole back buffer in the window of the context: the arguments are ignored.
    HRESULT Present(const RECT* source, const RECT* target, HWND window, const void* region) override;
    void SetGammaRamp(UINT swapChain, DWORD flags, const D3DGAMMARAMP* ramp) override;
    void GetGammaRamp(UINT swapChain, D3DGAMMARAMP* ramp) override;

    HRESULT SetRenderState(DWORD state, DWORD value) override;
    HRESULT GetRenderState(DWORD state, DWORD* value) override;
    HRESULT SetTextureStageState(DWORD stage, DWORD state, DWORD value) override;
    HRESULT GetTextureStageState(DWORD stage, DWORD state, DWORD* value) override;
    HRESULT SetSamplerState(DWORD sampler, DWORD state, DWORD value) override;
    HRESULT GetSamplerState(DWORD sampler, DWORD state, DWORD* value) override;
    HRESULT SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) override;
    HRESULT GetTexture(DWORD sampler, IDirect3DBaseTexture9** texture) override;
    HRESULT SetTransform(DWORD state, const D3DMATRIX* matrix) override;
    HRESULT GetTransform(DWORD state, D3DMATRIX* matrix) override;
    HRESULT SetClipPlane(DWORD index, const float* plane) override;
    HRESULT SetMaterial(const D3DMATERIAL9* material) override;
    HRESULT GetMaterial(D3DMATERIAL9* material) override;
    HRESULT SetLight(DWORD index, const D3DLIGHT9* light) override;
    HRESULT LightEnable(DWORD index, BOOL enable) override;
    HRESULT GetLightEnable(DWORD index, BOOL* enable) override;

    HRESULT SetVertexShader(IDirect3DVertexShader9* shader) override;
    HRESULT GetVertexShader(IDirect3DVertexShader9** shader) override;
    HRESULT SetPixelShader(IDirect3DPixelShader9* shader) override;
    HRESULT GetPixelShader(IDirect3DPixelShader9** shader) override;
    HRESULT SetVertexShaderConstantF(UINT start, const float* data, UINT vectors) override;
    HRESULT GetVertexShaderConstantF(UINT start, float* data, UINT vectors) override;
    HRESULT SetPixelShaderConstantF(UINT start, const float* data, UINT vectors) override;
    HRESULT GetPixelShaderConstantF(UINT start, float* data, UINT vectors) override;

    HRESULT SetFVF(DWORD fvf) override;
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) override;
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) override;
    HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) override;
    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT startVertex, UINT primitives) override;
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, LONG baseVertex, UINT minIndex, UINT vertices,
                                 UINT startIndex, UINT primitives) override;

    std::size_t PrepareNextDraw(); // see platform/draws.h
    HRESULT DrawIndexedParts(D3DPRIMITIVETYPE type, LONG baseVertex, std::span<const IndexPart> parts);
    void StartDraws();
    // False when this way of drawing is not possible, for example when picture and target differ
    // in size.
    bool DrawLit(IDirect3DTexture9* picture, IDirect3DTexture9& light);

private:
    explicit Device(std::unique_ptr<GlContext> context);

    Renderer& OnCard();                    // under the lock: makes the context current
    Renderer& BesideClear(bool usesDepth); // for a draw: the awaited clear goes on waiting if it can
    // Only to be called while a clear is waiting.
    void FinishClear();
    HRESULT MakeBackBuffer(const D3DPRESENT_PARAMETERS& wanted);
    void FitWindow();
    // More than a question: it also notes that the window had focus, and marks the device as in
    // need of a reset.
    bool LosesFocus();
    // The surface must not be null, as its size is read.
    void TakeTarget(Held<Surface> surface);
    // To be called before drawing to the target. Set coversAll only if every pixel will be
    // replaced, otherwise the old ones are lost.
    void KeepPresented(const Surface& target, bool coversAll);
    // False means that nothing was handed to the painter, and Present shows the picture with
    // OpenGL.
    bool Paint(UINT width, UINT height);
    // The surface still belongs to the device: it is the back buffer or the fitted picture.
    const Surface* FitToWindow(UINT width, UINT height);
    // Empty when the storage cannot be made, so callers have to check.
    Held<Surface> MakeSurface(TextureStorage::Size size, DWORD usage, D3DFORMAT format, D3DPOOL pool);

    enum class Cooperation : std::uint8_t { Fine, Lost, Resettable };

    // Declared first and so destroyed last, after the members that work with it.
    std::unique_ptr<GlContext> context;
    std::shared_ptr<GlObjects> objects;
    std::unique_ptr<Renderer> renderer;
    std::unique_ptr<DrawList> drawList;
    std::unique_ptr<WindowPainter> painter; // of a software renderer
    // As made, not as wanted: sizes and formats that were left open are filled in.
    D3DPRESENT_PARAMETERS parameters{};
    D3DGAMMARAMP ramp = StraightRamp();
    Cooperation cooperation = Cooperation::Fine;
    // Since the last reset. Without it a fullscreen window would be lost before it ever came to
    // the front.
    bool hadFocus = false;
    // Read and written under the lock.
    bool inScene = false;
    bool showsBackBuffer = false; // what was presented is still there, and nowhere else

    DeviceState state;
    // Bits are added whenever state or targets change. Everything counts as changed at first,
    // since the renderer has seen nothing yet.
    std::uint32_t changes = ChangedEverything;
    VertexFormats vertexFormats;
    // Where draws go now. Colour is set from the first successful Reset on, depth may be null.
    Targets targets;
    // Of a whole target, until somebody draws to it or reads it: who draws elsewhere first would make
    // software renderers go through that target twice.
    struct AwaitedClear {
        // Held here as well, so the surfaces live until the clear has run, even if the program
        // sets others in the meantime.
        Targets targets;
        DWORD flags;
        D3DCOLOR colour;
        float depth;
        DWORD stencil;
    };
    std::optional<AwaitedClear> awaitedClear; // only within a scene
    // The first two have the same size and format and may exchange their storages, so a reference
    // to a storage can have other contents after KeepPresented.
    Held<Surface> backBuffer, frontBuffer, depthBuffer;
    Held<Surface> fittedPicture; // for a painter whose window has another size, or gamma
};

} // namespace graphics
