/*
 * Declares the COM objects a program holds for its textures and surfaces. TextureOf owns the
 * storage and answers what is the same for all kinds, and the three texture classes add the
 * locking calls of their interfaces. A Surface owns no pixels: it names one face and level in the
 * storage and keeps that storage's owner alive by a counted reference.
 */
#pragma once

#include "platform/graphics.h"
#include "platform/graphics/texture_storage.h"

namespace graphics {

// The type is a template argument so that the class and the answer of GetType agree, which
// StorageOf relies on for its casts.
template <typename Interface, D3DRESOURCETYPE type>
class TextureOf : public Interface {
public:
    explicit TextureOf(std::unique_ptr<TextureStorage> storage)
        : storage(std::move(storage)) {}

    TextureStorage& Storage() { return *storage; }
    D3DRESOURCETYPE GetType() override { return type; }
    DWORD GetLevelCount() override { return storage->Levels(); }

protected:
    // Const, so it points to the same storage for the whole life of the texture. Surfaces hold
    // plain references to that storage and would dangle if it were replaced.
    const std::unique_ptr<TextureStorage> storage;
};

class PlaneTexture final : public TextureOf<IDirect3DTexture9, D3DRTYPE_TEXTURE> {
public:
    using TextureOf::TextureOf;
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) override;
    HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) override;
    HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) override;
    HRESULT UnlockRect(UINT level) override { return storage->Unlock(0, level); }
};

class CubeTexture final : public TextureOf<IDirect3DCubeTexture9, D3DRTYPE_CUBETEXTURE> {
public:
    using TextureOf::TextureOf;
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) override;
    HRESULT GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT level, IDirect3DSurface9** surface) override;
    HRESULT LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* rect,
                     DWORD flags) override;
    // The face isn't checked here, since Unlock refuses one that is out of range.
    HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT level) override { return storage->Unlock(face, level); }
};

class VolumeTexture final : public TextureOf<IDirect3DVolumeTexture9, D3DRTYPE_VOLUMETEXTURE> {
public:
    using TextureOf::TextureOf;
    HRESULT LockBox(UINT level, D3DLOCKED_BOX* locked, const D3DBOX* box, DWORD flags) override {
        // The interface names the locked box before the wanted one, and Lock takes it last. The
        // box goes on as it is, because a volume needs no conversion from rectangles.
        return storage->Lock(0, level, box, flags, locked);
    }
    HRESULT UnlockBox(UINT level) override { return storage->Unlock(0, level); }
};

// One level of one face. It keeps its texture alive. Surfaces without a texture own one that nobody sees.
class Surface final : public IDirect3DSurface9 {
public:
    Surface(IUnknown* owner, TextureStorage& storage, unsigned face, unsigned level);
    // Gives back the reference taken in the constructor. This may destroy the owner and the
    // storage with it, so nothing may use the storage afterwards.
    ~Surface() override { owner->Release(); }

    TextureStorage& Storage() const { return storage; }
    unsigned Face() const { return face; }
    unsigned Level() const { return level; }
    TextureStorage::Size Size() const { return storage.LevelSize(level); }
    // Two surface objects for the same level are the same place, so storage, face and level are
    // compared and not the surfaces' own addresses.
    bool IsSamePlace(const Surface& other) const {
        return &storage == &other.storage && face == other.face && level == other.level;
    }

    HRESULT GetDesc(D3DSURFACE_DESC* desc) override;
    HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) override;
    HRESULT UnlockRect() override { return storage.Unlock(face, level); }

private:
    // Counted by hand: one AddRef in the constructor and one Release in the destructor.
    IUnknown* owner;
    TextureStorage& storage;
    const unsigned face, level;
};

// The whole surface as a rectangle with exclusive ends: 640x480 gives 0, 0, 640, 480.
inline RECT Everything(const Surface& surface) {
    return {0, 0, LONG(surface.Size().width), LONG(surface.Size().height)};
}

// Null for null.
TextureStorage* StorageOf(IDirect3DBaseTexture9* texture);

} // namespace graphics
