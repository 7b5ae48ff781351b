/*
 * Answers the Direct3D 9 calls on textures and surfaces by passing them on to a TextureStorage.
 * Rectangles become boxes one slice deep, a plane texture stands for face 0, and cubes and
 * surfaces pass on their own face. Pointers and levels are checked here where nothing below would
 * do it, while Lock checks the rest. Surfaces share the storage of the texture they come from and
 * hold a reference to it.
 */
#include "platform/graphics/textures.h"

namespace graphics {
namespace {

HRESULT LockRows(TextureStorage& storage, unsigned face, unsigned level, D3DLOCKED_RECT* locked,
                 const RECT* rect, DWORD flags) {
    if (!locked)
        return D3DERR_INVALIDCALL;
    D3DBOX box{};
    if (rect) {
        // A negative left or top is refused before it turns into a large unsigned number. Right
        // and bottom need no such test: -1 becomes 4294967295, which lies outside any level, so
        // Lock refuses it.
        if (rect->left < 0 || rect->top < 0)
            return D3DERR_INVALIDCALL;
        box = {UINT(rect->left), UINT(rect->top), UINT(rect->right), UINT(rect->bottom), 0, 1};
    }
    D3DLOCKED_BOX all;
    const HRESULT result = storage.Lock(face, level, rect ? &box : nullptr, flags, &all);
    // The caller's structure is written only on success and keeps its old contents otherwise.
    if (SUCCEEDED(result))
        *locked = {all.RowPitch, all.pBits};
    return result;
}

HRESULT DescribeLevel(TextureStorage& storage, unsigned level, D3DSURFACE_DESC* desc) {
    if (!desc || level >= storage.Levels())
        return D3DERR_INVALIDCALL;
    *desc = storage.Describe(level, D3DRTYPE_SURFACE);
    return D3D_OK;
}

} // namespace

HRESULT PlaneTexture::GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) {
    return DescribeLevel(*storage, level, desc);
}

HRESULT PlaneTexture::GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) {
    if (!surface || level >= storage->Levels())
        return D3DERR_INVALIDCALL;
    *surface = new Surface(this, *storage, 0, level);
    return D3D_OK;
}

HRESULT PlaneTexture::LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) {
    return LockRows(*storage, 0, level, locked, rect, flags);
}

HRESULT CubeTexture::GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) {
    return DescribeLevel(*storage, level, desc);
}

HRESULT CubeTexture::GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT level, IDirect3DSurface9** surface) {
    // Checked here because a surface keeps its face and level for life and uses them later without
    // asking again.
    if (!surface || face > D3DCUBEMAP_FACE_NEGATIVE_Z || level >= storage->Levels())
        return D3DERR_INVALIDCALL;
    *surface = new Surface(this, *storage, face, level);
    return D3D_OK;
}

HRESULT CubeTexture::LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* rect,
                              DWORD flags) {
    return LockRows(*storage, face, level, locked, rect, flags);
}

Surface::Surface(IUnknown* owner, TextureStorage& storage, unsigned face, unsigned level)
    : owner(owner)
    , storage(storage)
    , face(face)
    , level(level) {
    // The storage belongs to the owner, so this reference keeps it valid for the surface. The
    // destructor gives it back.
    owner->AddRef();
}

HRESULT Surface::GetDesc(D3DSURFACE_DESC* desc) { return DescribeLevel(storage, level, desc); }

HRESULT Surface::LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) {
    return LockRows(storage, face, level, locked, rect, flags);
}

TextureStorage* StorageOf(IDirect3DBaseTexture9* texture) {
    if (!texture)
        return nullptr;
    // The type that each class reports decides the cast, so a new kind of texture needs a case
    // here, or it would be taken for a plane one.
    switch (texture->GetType()) {
    case D3DRTYPE_CUBETEXTURE:
        return &static_cast<CubeTexture*>(texture)->Storage();
    case D3DRTYPE_VOLUMETEXTURE:
        return &static_cast<VolumeTexture*>(texture)->Storage();
    default:
        return &static_cast<PlaneTexture*>(texture)->Storage();
    }
}

} // namespace graphics
