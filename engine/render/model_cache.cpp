#include "engine/render/model_cache.h"

#include <algorithm>
#include <ranges>

namespace {

std::unique_ptr<ModelCache> instance;

} // namespace

ModelCache& ModelCache::Instance() {
    if (!instance)
        instance = std::make_unique<ModelCache>();
    return *instance;
}

void ModelCache::Destroy() { instance.reset(); }

ModelCache::~ModelCache() {
    for (const Entry& entry : entries)
        if (!entry.scene)
            delete entry.root;
}

// The newest, when two threads have loaded the same.
ModelCache::Entry* ModelCache::Find(const char* name) {
    for (Entry& entry : entries | std::views::reverse)
        if (entry.name.CompareCString(name) == 0)
            return &entry;
    return nullptr;
}

// Loading may wait for scripts, and scripts ask for models: so not under the lock. A file that can't be read
// is remembered too, or it would be tried again in each frame.
N5tScene* ModelCache::Load(const char* path, DWORD openFlags) {
    auto scene = std::make_unique<N5tScene>();
    N5tNode* root = scene->Open(path, openFlags);
    const std::lock_guard guard(lock);
    return entries.emplace_back(std::move(scene), root, path).scene.get();
}

N5tNode* ModelCache::GetModel(const char* path, DWORD openFlags) {
    {
        const std::lock_guard guard(lock);
        if (const Entry* entry = Find(path))
            return entry->root;
    }
    return Load(path, openFlags)->firstRoot;
}

N5tScene* ModelCache::GetScene(const char* path, DWORD openFlags) {
    {
        const std::lock_guard guard(lock);
        if (const Entry* entry = Find(path))
            return entry->scene.get();
    }
    return Load(path, openFlags);
}

bool ModelCache::Contains(const char* name) {
    const std::lock_guard guard(lock);
    return Find(name) != nullptr;
}

bool ModelCache::Register(const char* name, N5tNode* root) {
    const std::lock_guard guard(lock);
    if (Find(name))
        return false;
    entries.emplace_back(nullptr, root, name);
    return true;
}

std::unique_ptr<N5tScene> ModelCache::Unregister(N5tNode* root) {
    const std::lock_guard guard(lock);
    const auto found = std::ranges::find(entries, root, &Entry::root);
    if (!root || found == entries.end())
        return nullptr;
    std::unique_ptr<N5tScene> scene = std::move(found->scene);
    entries.erase(found);
    return scene;
}
