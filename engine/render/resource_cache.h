#pragma once

#include "engine/core/text.h"
#include "engine/render/scene.h"

#include <memory>
#include <mutex>
#include <vector>

// Models and textures by name, letter case aside, with a count of their holders: every Acquire needs its
// Release, and the last one frees the resource. Any thread may call.
class ResourceCache {
public:
    static ResourceCache& Instance(); // the one for everybody; others serve one object list or one cockpit

    ResourceCache() = default;
    ~ResourceCache() { Clear(); }
    ResourceCache(const ResourceCache&) = delete;
    ResourceCache& operator=(const ResourceCache&) = delete;

    // Null when the file can't be read.
    N5tNode* AcquireModel(const char* path);
    IDirect3DTexture9* AcquireTexture(const char* path);
    void AddRef(N5tNode* root);
    // Null, and what the cache does not hold, are ignored.
    void ReleaseModel(N5tNode* root);
    void ReleaseTexture(IDirect3DTexture9* texture);

    // The scene of a model, loaded when it isn't there. Counts no holder.
    N5tScene* GetScene(const char* path);

    // Frees everything, also what is still held. To be called before the device goes.
    void Clear();

private:
    struct Entry {
        Entry() = default;
        ~Entry();
        Entry(const Entry&) = delete;
        Entry& operator=(const Entry&) = delete;

        N5tNode* Root() const { return scene ? scene->firstRoot : nullptr; }

        std::unique_ptr<N5tScene> scene; // or a texture
        IDirect3DTexture9* texture = nullptr;
        N5String name;
        int furtherHolders = 0; // besides the first
    };

    std::unique_lock<std::mutex> LockLoading();
    template <class IsIt>
    Entry* Find(IsIt isIt);
    template <class Load>
    Entry& Get(const char* path, bool hold, Load load);
    template <class IsIt>
    void LetGo(IsIt isIt);

    std::mutex loadLock; // one load at a time; taken before the other, never for long without a load
    std::mutex listLock; // never held while anything is loaded or freed
    std::vector<std::unique_ptr<Entry>> entries; // the newest at the end
};
