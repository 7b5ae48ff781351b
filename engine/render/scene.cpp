/*
 * Loads a model into a scene that owns its nodes, bones, cameras and textures. Open reads the file
 * and passes its content to Load, where a reader builds everything outside the scene, so damaged
 * content leaves the old model in place. Only after a full read is the scene emptied and the new
 * parts moved in. Scenes also hold a common texture cache, used under its own lock.
 */
#include "engine/render/scene.h"

#include "engine/core/file_trouble.h"
#include "engine/render/load_log.h"
#include "engine/render/model_reader.h"
#include "platform/files.h"

#include <mutex>

struct SharedTextures {
    std::mutex lock;
    TextureCache cache;
};

namespace {

// The first scene makes it, the last one takes it along.
std::shared_ptr<SharedTextures> ShareTextures() {
    static std::mutex lock;
    static std::weak_ptr<SharedTextures> living;
    // Held over both the check and the making, so that two threads with a first scene each can't
    // end up with two caches.
    const std::lock_guard guard(lock);
    std::shared_ptr<SharedTextures> shared = living.lock();
    if (!shared)
        living = shared = std::make_shared<SharedTextures>();
    return shared;
}

std::string FolderOf(std::string_view path) {
    // Keeps the separator: "a/b.n5t" gives "a/". A bare name gives an empty folder, because npos +
    // 1 wraps round to 0.
    return std::string(path.substr(0, path.find_last_of("/\\") + 1));
}

} // namespace

N5tScene::N5tScene()
    : textures(std::make_unique<TextureCache>())
    , shared(ShareTextures()) {}

N5tScene::~N5tScene() { Clear(); }

void N5tScene::Clear() {
    ForgetReferences();
    // The member is null before the chain is deleted, so nothing reached from a destructor finds a
    // half-deleted chain through it.
    NodeChain::Delete(std::exchange(firstRoot, nullptr));
    NodeChain::Delete(std::exchange(firstBone, nullptr));
    views.clear();
    Replace(std::make_unique<TextureCache>());
}

// The address of a scene's own cache is its name as an owner in the shared one.
void N5tScene::Replace(std::unique_ptr<TextureCache> newTextures) {
    {
        const std::lock_guard guard(shared->lock);
        // Must come before the old cache is freed: a later cache could get the same address and
        // would pass for the owner of these textures.
        shared->cache.ReleaseOwner(textures.get());
    }
    textures = std::move(newTextures);
}

N5tNode* N5tScene::Open(const char* path, DWORD flags) {
    const std::optional<std::string> content = ReadWholeFile(path);
    if (!content) {
        NoteMissingFile(path);
        LogText("[LOAD SCENE] Error: Can not open file - " + std::string(path) + "\n");
        return nullptr;
    }
    LogText("[LOAD SCENE] Load: " + std::string(path) + "\n");
    return Load(*content, flags, FolderOf(path).c_str());
}

N5tNode* N5tScene::Load(std::string_view content, DWORD flags, const char* folder) {
    auto newTextures = std::make_unique<TextureCache>();
    // The flag is cleared before reading, so it counts for one load only, even for one that fails.
    const bool sharing = std::exchange(sharesTextures, false);
    ModelReader reader(content, {sharing ? shared->cache : *newTextures, sharing ? &shared->lock : nullptr,
                                 newTextures.get(), folder, flags});
    try {
        reader.Read();
    } catch (const DamagedModel& damage) {
        LogText("[LOAD SCENE] Error: " + std::string(damage.what()) + "\n");
        // What was entered for the new cache is given up while its address is still taken. The
        // scene's own members have not been touched yet.
        const std::lock_guard guard(shared->lock);
        shared->cache.ReleaseOwner(newTextures.get());
        return nullptr;
    }
    LogText("[LOAD SCENE] Load:  DONE\n\n");
    // Also swaps in an empty cache, which the next line replaces with the filled one.
    Clear();
    Replace(std::move(newTextures));
    firstRoot = reader.nodes.Release();
    firstBone = static_cast<N5skBone*>(reader.bones.Release());
    views = std::move(reader.views);
    if (firstRoot)
        firstRoot->UpdateCollisionFlags();
    for (N5tNode* bone = firstBone; bone; bone = bone->next)
        static_cast<N5skBone*>(bone)->PrepareBindPose();
    // Null here means a model without nodes; its bones and cameras are in the scene all the same.
    return firstRoot;
}

N5tNode* N5tScene::FindNode(const char* name) const {
    for (N5tNode* root = firstRoot; root; root = root->next)
        if (N5tNode* found = root->FindByName(name))
            return found;
    return nullptr;
}

N5tView* N5tScene::FindView(const char* name) const {
    for (const std::unique_ptr<N5tView>& view : views)
        if (view->name == name)
            return view.get();
    return nullptr;
}
