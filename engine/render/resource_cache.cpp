/*
 * Loads models and textures once and hands them out by name. Get looks for the name in the list
 * and loads what is missing; LetGo counts a holder down and takes the entry out after the last.
 * The load lock is held for the whole of Get, the list lock just for moments, so others can
 * release resources during a long load.
 */
#include "engine/render/resource_cache.h"

#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"

#include <algorithm>
#include <ranges>

ResourceCache& ResourceCache::Instance() {
    static ResourceCache instance;
    return instance;
}

ResourceCache::Entry::~Entry() { DevReleaseTexture(texture); }

// A loader that holds this lock may need the script lock for an effect, so who waits here gives that up.
std::unique_lock<std::mutex> ResourceCache::LockLoading() {
    // Tries first, so that the script lock is given up only when there is a wait.
    std::unique_lock guard(loadLock, std::try_to_lock);
    if (!guard) {
        const N5cVM::LetOthersIn scripts;
        guard.lock();
    }
    return guard;
}

// The caller must hold the list lock.
template <class IsIt>
ResourceCache::Entry* ResourceCache::Find(IsIt isIt) {
    const auto newestFirst = entries | std::views::reverse;
    const auto found = std::ranges::find_if(newestFirst, [&](const auto& entry) { return isIt(*entry); });
    return found == newestFirst.end() ? nullptr : found->get();
}

// What is there already, with one more holder when it is wanted for keeps; else what `load` puts into a new
// entry.
template <class Load>
ResourceCache::Entry& ResourceCache::Get(const char* path, bool hold, Load load) {
    // Held over search and load: a second thread asking for the same name waits, then finds the
    // entry instead of loading it again.
    const std::unique_lock loading = LockLoading();
    {
        const std::lock_guard guard(listLock);
        Entry* known = Find([&](const Entry& entry) { return entry.name.CompareCString(path) == 0; });
        if (known) {
            known->furtherHolders += hold;
            return *known;
        }
    }
    auto made = std::make_unique<Entry>();
    made->name = path;
    // The entry is kept even if this leaves it empty; the name then gives null without another
    // try.
    load(*made);
    const std::lock_guard guard(listLock);
    return *entries.emplace_back(std::move(made));
}

template <class IsIt>
void ResourceCache::LetGo(IsIt isIt) {
    std::unique_ptr<Entry> last; // freed after the lock is
    const std::lock_guard guard(listLock);
    Entry* entry = Find(isIt);
    // Three Acquires leave the count at 2. The releases make it 1, 0 and -1, and the third frees
    // the entry.
    if (!entry || --entry->furtherHolders >= 0)
        return;
    const auto place = std::ranges::find(entries, entry, &std::unique_ptr<Entry>::get);
    last = std::move(*place);
    entries.erase(place);
}

N5tNode* ResourceCache::AcquireModel(const char* path) {
    // The flag matters for the first load alone: a scene that GetScene has loaded is shared as it
    // is.
    const auto load = [&](Entry& entry) { entry.scene = std::make_unique<N5tScene>(path, OpenCompressed); };
    return Get(path, true, load).Root();
}

IDirect3DTexture9* ResourceCache::AcquireTexture(const char* path) {
    const auto load = [&](Entry& entry) { entry.texture = LoadTextureFileAs(path, ImageDXT3, 1); };
    return Get(path, true, load).texture;
}

N5tScene* ResourceCache::GetScene(const char* path) {
    const auto load = [&](Entry& entry) { entry.scene = std::make_unique<N5tScene>(path, 0); };
    return Get(path, false, load).scene.get();
}

void ResourceCache::AddRef(N5tNode* root) {
    const std::lock_guard guard(listLock);
    // Null must not reach the search: the root of a texture's entry is null and would match.
    if (Entry* entry = root ? Find([&](const Entry& e) { return e.Root() == root; }) : nullptr)
        ++entry->furtherHolders;
}

void ResourceCache::ReleaseModel(N5tNode* root) {
    if (root)
        LetGo([&](const Entry& entry) { return entry.Root() == root; });
}

void ResourceCache::ReleaseTexture(IDirect3DTexture9* texture) {
    // Likewise, the entry of a model has a null texture.
    if (texture)
        LetGo([&](const Entry& entry) { return entry.texture == texture; });
}

void ResourceCache::Clear() {
    // Declared before the guard and so destroyed after it: the entries are freed with the list
    // unlocked.
    std::vector<std::unique_ptr<Entry>> all;
    const std::lock_guard guard(listLock);
    all.swap(entries);
}
