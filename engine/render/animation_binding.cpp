/*
 * Gathers what animations can move into one map from names to targets. AddScene just remembers a
 * scene weakly; its names appear when Bind walks its nodes and views, so Find has nothing of a new
 * scene until Bind has run. Find and Insert both treat an entry whose scene has gone as free.
 */
#include "engine/render/animation_binding.h"

void N5skHash::AddScene(N5tScene* scene) { scenes.emplace_back(scene); }

const N5skHash::Entry* N5skHash::Find(const N5String& name) const {
    const auto found = entries.find(name);
    return found != entries.end() && found->second.scene ? &found->second : nullptr;
}

void N5skHash::Bind() {
    for (const WeakReference<N5tScene>& reference : scenes) {
        N5tScene* scene = reference.Get();
        if (!scene)
            continue;
        for (N5tNode* first : {scene->firstRoot, static_cast<N5tNode*>(scene->firstBone)})
            for (N5tNode* root = first; root; root = root->next)
                RegisterNode(*scene, *root, "", 1);
        for (const std::unique_ptr<N5tView>& view : scene->views)
            Insert(*scene, view->name, view.get());
    }
}

void N5skHash::RegisterNode(N5tScene& scene, N5tNode& node, const N5String& prefix, int depth) {
    const auto insert = [&](auto* target) {
        Insert(scene, node.name, target);
        if (!prefix.IsEmpty())
            Insert(scene, prefix + node.name, target);
    };
    auto* bone = dynamic_cast<N5skBone*>(&node);
    if (bone)
        insert(bone);
    else if (auto* group = dynamic_cast<N5tGrop*>(&node))
        insert(group);
    // A prefix starts at a root bone alone, and deeper nodes hand it on unchanged: with Walker,
    // Arm and Hand below each other, the last is entered as "Hand" and "Walker::Hand", without the
    // arm.
    const N5String childPrefix = bone && depth == 1 ? node.name + "::" : prefix;
    for (N5tNode* child = node.firstChild; child; child = child->next)
        RegisterNode(scene, *child, childPrefix, depth + 1);
}

// An entry whose model has gone is free for another.
void N5skHash::Insert(N5tScene& scene, const N5String& name, Entry::Target target) {
    Entry& entry = entries[name];
    if (!entry.scene)
        entry = {target, &scene};
}
