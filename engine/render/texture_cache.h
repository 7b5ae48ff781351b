#pragma once

#include "engine/core/text.h"
#include "platform/graphics.h"

#include <cstdint>
#include <memory>
#include <vector>

// Textures by their path, letter case aside, shared by owners (scenes). The cache owns the textures and has
// no lock: one that several threads reach is used under its owner's. Caches that load the same file in the
// same way have one texture together, so nobody changes it.
class TextureCache {
public:
    TextureCache() = default;
    TextureCache(const TextureCache&) = delete;
    TextureCache& operator=(const TextureCache&) = delete;

    // To be set before loading: who the textures are for, and where to look when the first folder
    // doesn't have them. What was asked for without an owner lives as long as the cache.
    const void* owner = nullptr;
    N5String secondFolder;

    // Null when it can't be loaded. Folders end in a separator. Code and mips are those of LoadTextureFileAs.
    IDirect3DTexture9* Get(const char* name, const char* folder);
    IDirect3DTexture9* GetAs(const char* name, std::uint32_t code, std::uint32_t mips, const char* folder);

    IDirect3DTexture9* Find(const char* name, const char* folder); // null when it isn't cached yet
    IDirect3DTexture9* Load(const char* name, const char* folder);
    IDirect3DTexture9* LoadAs(const char* name, const char* folder, std::uint32_t code, std::uint32_t mips);

    // Releases what nobody else owns.
    void ReleaseOwner(const void* formerOwner);

private:
    struct TextureCacheEntry {
        N5String path;
        std::shared_ptr<IDirect3DTexture9> texture;
        std::vector<const void*> owners;
    };

    IDirect3DTexture9* FindPath(const N5String& path);
    IDirect3DTexture9* LoadPath(const N5String& path, std::uint32_t code, std::uint32_t mips);

    std::vector<TextureCacheEntry> entries;
};
