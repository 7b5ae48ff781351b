/*
 * Makes the device's resources and copies between them. The Create methods check their arguments,
 * build a storage or buffer on the shared GlObjects and hand out an object around it. The copies
 * take the context's lock and see to it that an awaited clear has run before pixels are moved.
 * Those that overwrite a target first save a presented picture that still lies in it, and reading
 * the front buffer looks for that picture in either of the two buffers.
 */
#include "platform/graphics/device.h"

#include "platform/graphics/fit_picture.h"

namespace graphics {
namespace {

// Storage that could not be made arrives here as null. The caller's pointer is then left as it
// was.
template <typename Texture, typename Interface>
HRESULT GiveOut(std::unique_ptr<TextureStorage> storage, Interface** texture) {
    if (!storage)
        return D3DERR_INVALIDCALL;
    *texture = new Texture(std::move(storage));
    return D3D_OK;
}

// The usage decides which ability counts: a format that can be sampled but not drawn to passes
// without D3DUSAGE_RENDERTARGET and fails with it.
bool IsTextureFormat(D3DFORMAT format, DWORD usage) {
    const FormatFacts* facts = FindFormat(format);
    return facts && (usage & D3DUSAGE_RENDERTARGET ? facts->isTarget : facts->isTexture);
}

// Empty and reversed rectangles fail. By the time of the casts right and bottom are known to be
// above zero, so they cannot wrap: for 640 by 480, a right edge of 640 passes and 641 does not.
bool IsInside(const RECT& rect, TextureStorage::Size size) {
    return rect.left >= 0 && rect.top >= 0 && rect.left < rect.right && rect.top < rect.bottom &&
           unsigned(rect.right) <= size.width && unsigned(rect.bottom) <= size.height;
}

} // namespace

// Creating touches nothing but memory, so it takes no lock: loaders need not wait for a frame.

HRESULT Device::CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format,
                              D3DPOOL pool, IDirect3DTexture9** texture, void*) {
    if (!texture || !IsTextureFormat(format, usage))
        return D3DERR_INVALIDCALL;
    return GiveOut<PlaneTexture>(
        TextureStorage::Create(objects, TextureKind::Plane, {width, height, 1}, levels, usage, format, pool),
        texture);
}

HRESULT Device::CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                  IDirect3DCubeTexture9** texture, void*) {
    if (!texture || !IsTextureFormat(format, usage))
        return D3DERR_INVALIDCALL;
    return GiveOut<CubeTexture>(
        TextureStorage::Create(objects, TextureKind::Cube, {edge, edge, 1}, levels, usage, format, pool),
        texture);
}

// The check with IsTextureFormat has to stay before the look at blockEdge, because FindFormat
// gives null for an unknown format.
HRESULT Device::CreateVolumeTexture(UINT width, UINT height, UINT depth, UINT levels, DWORD usage,
                                    D3DFORMAT format, D3DPOOL pool, IDirect3DVolumeTexture9** texture,
                                    void*) {
    // Compressed volumes are nowhere used, and OpenGL does not have them.
    if (!texture || usage & D3DUSAGE_RENDERTARGET || !IsTextureFormat(format, usage) ||
        FindFormat(format)->blockEdge > 1)
        return D3DERR_INVALIDCALL;
    return GiveOut<VolumeTexture>(TextureStorage::Create(objects, TextureKind::Volume, {width, height, depth},
                                                         levels, usage, format, pool),
                                  texture);
}

// Usage, vertex format and pool make no difference to the buffer. A length of zero is refused.
HRESULT Device::CreateVertexBuffer(UINT length, DWORD, DWORD, D3DPOOL, IDirect3DVertexBuffer9** buffer,
                                   void*) {
    if (!buffer || !length)
        return D3DERR_INVALIDCALL;
    *buffer = new VertexBuffer(objects, length);
    return D3D_OK;
}

HRESULT Device::CreateIndexBuffer(UINT length, DWORD, D3DFORMAT format, D3DPOOL,
                                  IDirect3DIndexBuffer9** buffer, void*) {
    // Indices of 32 bits are refused, so drawing can count on 16.
    if (!buffer || !length || format != D3DFMT_INDEX16)
        return D3DERR_INVALIDCALL;
    *buffer = new IndexBuffer(objects, length);
    return D3D_OK;
}

// A lone surface is level 0, face 0 of a plane texture with a single level, made just for it. That
// way surfaces and textures share one kind of storage. Depth buffers and the device's own buffers
// come from here, too.
Held<Surface> Device::MakeSurface(TextureStorage::Size size, DWORD usage, D3DFORMAT format, D3DPOOL pool) {
    auto storage = TextureStorage::Create(objects, TextureKind::Plane, size, 1, usage, format, pool);
    if (!storage)
        return {};
    auto owner = Held<PlaneTexture>::Adopt(new PlaneTexture(std::move(storage)));
    return Held<Surface>::Adopt(new Surface(owner.Get(), owner->Storage(), 0, 0));
}

HRESULT Device::CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format,
                                          D3DMULTISAMPLE_TYPE samples, DWORD, BOOL,
                                          IDirect3DSurface9** surface, void*) {
    const FormatFacts* facts = FindFormat(format);
    // The surface pointer is checked before anything is made. If the making fails instead, the
    // caller gets null in it along with the error.
    if (!surface || !facts || !facts->isDepth || samples != D3DMULTISAMPLE_NONE)
        return D3DERR_INVALIDCALL;
    *surface = MakeSurface({width, height, 1}, D3DUSAGE_DEPTHSTENCIL, format, D3DPOOL_DEFAULT).Counted();
    return *surface ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT Device::CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                            IDirect3DSurface9** surface, void*) {
    const FormatFacts* facts = FindFormat(format);
    // Depth formats have a method of their own. The usage of 0 below means that such a surface is
    // not made as a render target.
    if (!surface || !facts || facts->isDepth)
        return D3DERR_INVALIDCALL;
    *surface = MakeSurface({width, height, 1}, 0, format, pool).Counted();
    return *surface ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT Device::CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                        IDirect3DVertexDeclaration9** declaration) {
    // A null layout stands for elements that cannot be used, and is refused together with a
    // missing result pointer.
    std::shared_ptr<const VertexLayout> layout = MakeLayout(elements);
    if (!layout || !declaration)
        return D3DERR_INVALIDCALL;
    *declaration = new VertexDeclaration(std::move(layout));
    return D3D_OK;
}

HRESULT Device::CreateVertexShader(std::shared_ptr<const ShaderCode> code, IDirect3DVertexShader9** shader) {
    if (!code || code->stage != ShaderCode::Stage::Vertex || !shader)
        return D3DERR_INVALIDCALL;
    // Has to come before the line below, which moves the code away.
    drawList->AddShader(code);
    *shader = new VertexShader(objects, std::move(code));
    return D3D_OK;
}

HRESULT Device::CreatePixelShader(std::shared_ptr<const ShaderCode> code, IDirect3DPixelShader9** shader) {
    if (!code || code->stage != ShaderCode::Stage::Pixel || !shader)
        return D3DERR_INVALIDCALL;
    drawList->AddShader(code);
    *shader = new PixelShader(objects, std::move(code));
    return D3D_OK;
}

// ---- copies

HRESULT Device::UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* target) {
    LockGuard guard(*context);
    if (!source || !target)
        return D3DERR_INVALIDCALL;
    // The clear may be of the texture that is copied from or to. Run later, it would wipe out the
    // copy.
    if (awaitedClear)
        OnCard();
    changes |= ChangedTargets; // the copy may be what is drawn to
    return StorageOf(source)->CopyTo(*StorageOf(target));
}

HRESULT Device::StretchRect(IDirect3DSurface9* source, const RECT* sourceRect, IDirect3DSurface9* target,
                            const RECT* targetRect, D3DTEXTUREFILTERTYPE filter) {
    LockGuard guard(*context);
    const auto* from = static_cast<Surface*>(source);
    const auto* to = static_cast<Surface*>(target);
    // Both sides have to be colour targets, and a surface cannot be stretched onto itself, not
    // even from one part to another.
    if (!from || !to || !from->Storage().IsTarget() || !to->Storage().IsTarget() ||
        from->Storage().Format().isDepth || to->Storage().Format().isDepth || from->IsSamePlace(*to))
        return D3DERR_INVALIDCALL;
    const RECT all = Everything(*to), fromRect = sourceRect ? *sourceRect : Everything(*from),
               toRect = targetRect ? *targetRect : all;
    if (!IsInside(fromRect, from->Size()) || !IsInside(toRect, to->Size()))
        return D3DERR_INVALIDCALL;
    // Only a rectangle equal to the whole target lets the presented picture move by exchange; a
    // smaller one leaves old pixels around it, which need the copy. Comparing bytes works because
    // a RECT is four numbers without gaps.
    KeepPresented(*to, std::memcmp(&toRect, &all, sizeof all) == 0);
    // D3DTEXF_NONE and D3DTEXF_POINT lie below D3DTEXF_LINEAR and give hard pixels, the rest are
    // smoothed.
    OnCard().Stretch(changes, *from, fromRect, *to, toRect, filter >= D3DTEXF_LINEAR);
    return D3D_OK;
}

HRESULT Device::GetRenderTargetData(IDirect3DSurface9* source, IDirect3DSurface9* target) {
    LockGuard guard(*context);
    const auto* from = static_cast<Surface*>(source);
    const auto* to = static_cast<Surface*>(target);
    if (!from || !to || !from->Storage().IsTarget() || from->Storage().Format().isDepth)
        return D3DERR_INVALIDCALL;
    // The clear may be of the source, and has to be in its pixels before they are read.
    if (awaitedClear)
        OnCard();
    return from->Storage().ReadInto(from->Face(), from->Level(), to->Storage(), to->Face(), to->Level());
}

// A surface of another size gets the picture as a screen of that size would show it.
HRESULT Device::GetFrontBufferData(UINT, IDirect3DSurface9* target) {
    LockGuard guard(*context);
    const auto* to = static_cast<Surface*>(target);
    if (!to)
        return D3DERR_INVALIDCALL;
    Renderer& card = OnCard();
    // Until something is drawn over it, the presented picture is only in the back buffer, and the
    // front buffer still has an older one.
    const Surface& shown = showsBackBuffer ? *backBuffer : *frontBuffer;
    const TextureStorage::Size wanted = to->Size(), size = shown.Size();
    if (wanted.width == size.width && wanted.height == size.height)
        return shown.Storage().ReadInto(0, 0, to->Storage(), to->Face(), to->Level());
    // The caller's surface need not be a target, so the picture is scaled into a temporary one and
    // read from there.
    Held<Surface> scaled = MakeSurface(wanted, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT);
    if (!scaled)
        return D3DERR_INVALIDCALL;
    card.Stretch(changes, shown, Everything(shown), *scaled,
                 FitPicture(size.width, size.height, wanted.width, wanted.height), true);
    return scaled->Storage().ReadInto(0, 0, to->Storage(), to->Face(), to->Level());
}

} // namespace graphics
