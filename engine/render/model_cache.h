#pragma once

#include "engine/core/text.h"
#include "engine/render/scene.h"

#include <memory>
#include <mutex>
#include <vector>

// Models by name, letter case aside. What was asked for once stays until the cache goes. Any thread may ask.
class ModelCache {
public:
    // The one for everybody. The main thread makes it by its first call, before loader threads need it.
    static ModelCache& Instance();
    static void Destroy();

    ModelCache() = default;
    ~ModelCache();
    ModelCache(const ModelCache&) = delete;
    ModelCache& operator=(const ModelCache&) = delete;

    // Loaded on the first call. Null when the file can't be read.
    N5tNode* GetModel(const char* path, DWORD openFlags = 0);
    N5tScene* GetScene(const char* path, DWORD openFlags = 0);

    bool Contains(const char* name);
    // Takes over a tree that was built by the program. False, and the tree stays the caller's, when there is
    // a model of this name already.
    bool Register(const char* name, N5tNode* root);
    // To load it anew: gives a model back to the caller, with its scene if it has one. Null
    // when the root is not in the cache or has no scene.
    std::unique_ptr<N5tScene> Unregister(N5tNode* root);

    TextureCache& GetTextureCache() { return textures; }

private:
    struct Entry {
        std::unique_ptr<N5tScene> scene;
        N5tNode* root; // the scene's, or the cache's own
        N5String name;
    };

    Entry* Find(const char* name);
    N5tScene* Load(const char* path, DWORD openFlags);

    TextureCache textures;
    std::mutex lock;
    std::vector<Entry> entries; // the newest at the end
};
