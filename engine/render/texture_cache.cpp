/*
 * Finds textures by path and loads those that are missing, on two levels. Each cache looks through
 * its own entries first; a miss goes to LoadOnce, which shares living textures between all caches
 * through weak pointers. These keep nothing alive: a texture goes when its last holder drops it.
 * Failed loads get no entry, so the next request tries again.
 */
#include "engine/render/texture_cache.h"

#include "engine/render/texture_holder.h"
#include "engine/render/texture_loading.h"
#include "platform/files.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <tuple>

namespace {

using SharedTexture = std::shared_ptr<IDirect3DTexture9>;

// Models paint their hulls with the same few pictures, and each has a cache of its own.
SharedTexture LoadOnce(const char* path, std::uint32_t code, std::uint32_t mips) {
    using File = std::tuple<std::string, std::int64_t, std::int64_t>; // path, size and time
    // Guards `living` alone. Files are loaded without it, so a slow load doesn't hold up other
    // threads.
    static std::mutex lock;
    static std::map<std::tuple<File, std::uint32_t, std::uint32_t, std::uint32_t>,
                    std::weak_ptr<IDirect3DTexture9>>
        living;
    const std::optional<FoundFile> facts = FileFacts(path);
    if (!facts)
        return TextureHolder(LoadTextureFileAs(path, code, mips)); // which says what is wrong
    // A file that was changed on disk has another size or time and so another key. The code, the
    // mips and the thread's texture options belong to the key because the same file may give a
    // different texture under each.
    const std::tuple key(File(FullPath(path), facts->size, facts->lastWrite), code, mips,
                         GetThreadTextureOptions());
    // Looking up adds an empty pointer for an unknown key, so even this needs the lock. Such
    // leftovers are expired and go with the next sweep.
    const auto find = [&] { return living[key].lock(); };
    {
        const std::lock_guard guard(lock);
        if (SharedTexture known = find())
            return known;
    }
    SharedTexture loaded = TextureHolder(LoadTextureFileAs(path, code, mips));
    const std::lock_guard guard(lock);
    std::erase_if(living, [](const auto& each) { return each.second.expired(); });
    // Two threads may load the same file at once. The later one finds the first one's texture here
    // and drops its own.
    if (SharedTexture known = find()) // another thread was quicker
        return known;
    living[key] = loaded;
    return loaded;
}

} // namespace

IDirect3DTexture9* TextureCache::FindPath(const N5String& path) {
    for (TextureCacheEntry& entry : entries) {
        if (entry.path.CompareCString(path.CharPtr()) != 0)
            continue;
        // Being found makes the current owner one of the entry's owners, once, so the texture
        // stays until that owner is released too.
        if (std::find(entry.owners.begin(), entry.owners.end(), owner) == entry.owners.end())
            entry.owners.push_back(owner);
        return entry.texture.get();
    }
    return nullptr;
}

// A file in the first folder comes before what the second folder has given already.
IDirect3DTexture9* TextureCache::Find(const char* name, const char* folder) {
    const N5String path = N5String::Concat(folder, name);
    if (IDirect3DTexture9* texture = FindPath(path))
        return texture;
    return owner && !secondFolder.IsEmpty() && !FileExists(path) ? FindPath(secondFolder + name) : nullptr;
}

IDirect3DTexture9* TextureCache::LoadPath(const N5String& path, std::uint32_t code, std::uint32_t mips) {
    const SharedTexture texture = LoadOnce(path.CharPtr(), code, mips);
    // No search for an older entry happens here; GetAs does that before it loads.
    if (texture)
        entries.push_back({path, texture, {owner}});
    return texture.get();
}

IDirect3DTexture9* TextureCache::LoadAs(const char* name, const char* folder, std::uint32_t code,
                                        std::uint32_t mips) {
    IDirect3DTexture9* texture = LoadPath(N5String::Concat(folder, name), code, mips);
    return texture || secondFolder.IsEmpty() ? texture : LoadPath(secondFolder + name, code, mips);
}

IDirect3DTexture9* TextureCache::Load(const char* name, const char* folder) {
    return LoadAs(name, folder, ImageNone, 1);
}

IDirect3DTexture9* TextureCache::GetAs(const char* name, std::uint32_t code, std::uint32_t mips,
                                       const char* folder) {
    // A hit goes by path alone. Code and mips matter only when the texture has to be loaded.
    IDirect3DTexture9* texture = Find(name, folder);
    return texture ? texture : LoadAs(name, folder, code, mips);
}

IDirect3DTexture9* TextureCache::Get(const char* name, const char* folder) {
    return GetAs(name, ImageNone, 1, folder);
}

void TextureCache::ReleaseOwner(const void* formerOwner) {
    // An entry goes when its last owner does, and with it this cache's share of the texture. Null
    // is an owner like the others, so entries made without one outlast the release of a scene.
    std::erase_if(entries, [formerOwner](TextureCacheEntry& entry) {
        std::erase(entry.owners, formerOwner);
        return entry.owners.empty();
    });
}
