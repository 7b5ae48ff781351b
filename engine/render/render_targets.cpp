/*
 * Keeps textures to draw into in pools, one for flat and one for cube textures. Acquire finds or
 * makes the entry for a size, format and kind, adds a set to its users and makes the textures that
 * are lacking; Release takes the set out and shrinks the shared textures to what the remaining
 * users need. Around a device reset, ReleaseAll empties the slots and RecreateAll fills them
 * again, so sets and indexes stay valid while the textures change. The overloads of Make and Drop
 * hide the difference between the two kinds of texture.
 */
#include "engine/render/render_targets.h"

#include "engine/render/device.h"

#include <algorithm>
#include <memory>

namespace {

// How the two kinds of texture are made and released.

IDirect3DTexture9* Make(const TargetPoolEntry<IDirect3DTexture9>& entry, const char* scopeName) {
    const DeviceScope scope(scopeName);
    // Starts as null, which Grow takes for failure.
    IDirect3DTexture9* texture = nullptr;
    DevCreateTexture(entry.width, entry.height, 1, entry.formatBit, texture,
                     entry.kind == 1 ? TextureRenderTarget | TextureDefaultPool : TextureDefaultPool, "");
    return texture;
}

// The width serves as the edge length; height and kind play no part.
IDirect3DCubeTexture9* Make(const TargetPoolEntry<IDirect3DCubeTexture9>& entry, const char*) {
    IDirect3DCubeTexture9* texture = nullptr;
    DevGetDevice()->CreateCubeTexture(entry.width, 1, D3DUSAGE_RENDERTARGET, DevFormatToD3D(entry.formatBit),
                                      D3DPOOL_DEFAULT, &texture, nullptr);
    return texture;
}

void Drop(IDirect3DTexture9*& texture) { DevReleaseTexture(texture); }

// Null must be bearable here, since a slot is empty between ReleaseAll and RecreateAll. Setting it
// to null is what makes RecreateAll fill it.
void Drop(IDirect3DCubeTexture9*& texture) {
    if (texture)
        texture->Release();
    texture = nullptr;
}

template <typename Texture>
class TargetPool {
public:
    using Set = TargetSet<Texture>;
    using Entry = TargetPoolEntry<Texture>;

    // The caller owns the set until Release. With a user that needs 2 shared textures, a new one
    // asking for 3 adds a single texture to the entry.
    Set* Acquire(UINT width, UINT height, DWORD formatBit, int kind, UINT ownCount, UINT sharedCount) {
        Entry& entry = EntryOf(width, height, formatBit, kind);
        Set* set = new Set{&entry, {}, sharedCount};
        // Joins the users before anything is made, so that Release can undo a half-finished set.
        entry.users.push_back(set);
        if (!Grow(entry, set->own, ownCount, "rTargets Active") ||
            !Grow(entry, entry.shared, sharedCount, "rTargets Temporal")) {
            Release(set);
            return nullptr;
        }
        return set;
    }

    void Release(Set* set) {
        if (!set)
            return;
        Entry& entry = *set->entry;
        // Must come before the maximum is taken, or the leaving set would still count. If users
        // need 1, 2 and 4 and the last one leaves, 2 stay.
        std::erase(entry.users, set);
        UINT needed = 0;
        for (const Set* user : entry.users)
            needed = std::max(needed, user->sharedNeeded);
        Shrink(entry.shared, needed);
        Shrink(set->own, 0);
        // Without users the need was 0, so the shared textures are gone already. The entry itself
        // would not release them.
        if (entry.users.empty())
            std::erase_if(entries, [&entry](const auto& other) { return other.get() == &entry; });
        delete set;
    }

    UINT ReleaseAll() {
        return ForEach([](Entry&, Texture*& texture) { Drop(texture); });
    }

    // Skips slots that are filled. One that can't be made stays null and is still counted, so the
    // number does not tell of success.
    UINT RecreateAll() {
        return ForEach([](Entry& entry, Texture*& texture) {
            if (!texture)
                texture = Make(entry, "rTargets Temporal");
        });
    }

private:
    Entry& EntryOf(UINT width, UINT height, DWORD formatBit, int kind) {
        for (const auto& entry : entries)
            if (entry->width == width && entry->height == height && entry->formatBit == formatBit &&
                entry->kind == kind)
                return *entry;
        // Held by pointer, because sets keep the address of their entry while the vector grows.
        entries.push_back(std::make_unique<Entry>(Entry{width, height, formatBit, kind, {}, {}}));
        return *entries.back();
    }

    // False when one can't be made; those before it stay.
    static bool Grow(const Entry& entry, std::vector<Texture*>& textures, UINT count, const char* scope) {
        while (textures.size() < count) {
            Texture* texture = Make(entry, scope);
            if (!texture)
                return false;
            textures.push_back(texture);
        }
        return true;
    }

    // Takes from the end, so the indexes below the new count keep their textures.
    static void Shrink(std::vector<Texture*>& textures, UINT count) {
        while (textures.size() > count) {
            Drop(textures.back());
            textures.pop_back();
        }
    }

    // Visits shared textures once an entry, not once a user: 2 shared ones and two sets with 1 of
    // their own count 4.
    template <typename Work>
    UINT ForEach(Work work) {
        UINT count = 0;
        const auto visit = [&](Entry& entry, std::vector<Texture*>& textures) {
            for (Texture*& texture : textures)
                work(entry, texture);
            count += UINT(textures.size());
        };
        for (const auto& entry : entries) {
            visit(*entry, entry->shared);
            for (Set* set : entry->users)
                visit(*entry, set->own);
        }
        return count;
    }

    std::vector<std::unique_ptr<Entry>> entries;
};

TargetPool<IDirect3DTexture9> pool;
TargetPool<IDirect3DCubeTexture9> cubePool;

} // namespace

RenderTargetSet* AcquireRenderTargets(UINT width, UINT height, DWORD formatBit, UINT ownCount,
                                      UINT sharedCount, int kind) {
    return pool.Acquire(width, height, formatBit, kind, ownCount, sharedCount);
}
void ReleaseRenderTargets(RenderTargetSet* set) { pool.Release(set); }
UINT ReleaseAllRenderTargets() { return pool.ReleaseAll(); }
UINT RecreateAllRenderTargets() { return pool.RecreateAll(); }

void CopyTexture(IDirect3DTexture9& from, IDirect3DTexture9& to, const RECT* part) {
    IDirect3DSurface9 *source = nullptr, *target = nullptr;
    from.GetSurfaceLevel(0, &source);
    to.GetSurfaceLevel(0, &target);
    // The same rectangle on both sides, so nothing is scaled or moved.
    DevGetDevice()->StretchRect(source, part, target, part, D3DTEXF_POINT);
    // GetSurfaceLevel added a reference to each surface, which has to be given back.
    source->Release();
    target->Release();
}

CubeRenderTargetSet* AcquireCubeRenderTargets(UINT edgeLength, DWORD formatBit, UINT ownCount,
                                              UINT sharedCount) {
    return cubePool.Acquire(edgeLength, edgeLength, formatBit, 1, ownCount, sharedCount);
}
void ReleaseCubeRenderTargets(CubeRenderTargetSet* set) { cubePool.Release(set); }
UINT ReleaseAllCubeRenderTargets() { return cubePool.ReleaseAll(); }
UINT RecreateAllCubeRenderTargets() { return cubePool.RecreateAll(); }
