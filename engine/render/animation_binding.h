#pragma once

#include "engine/render/scene.h"

#include <unordered_map>
#include <variant>
#include <vector>

// Knows by their names what animations move in one or more models: bones, groups and cameras. Of equal names
// the first counts; a bone "Hand" of the skeleton "Walker" is known as "Walker::Hand", too.
//
// Animations of the same models may share it.
class N5skHash {
public:
    struct Entry {
        using Target = std::variant<N5skBone*, N5tGrop*, N5tView*>;

        Target target;
        WeakReference<N5tScene> scene; // without it there is no target
    };

    // Models may go or change while they are known here: then nothing moves them any more.
    void AddScene(N5tScene* scene);
    void Bind(); // looks for new names
    // Null when no model has it. Entries stay where they are.
    const Entry* Find(const N5String& name) const;

    const std::vector<WeakReference<N5tScene>>& Scenes() const { return scenes; }

private:
    void RegisterNode(N5tScene& scene, N5tNode& node, const N5String& prefix, int depth);
    void Insert(N5tScene& scene, const N5String& name, Entry::Target target);

    std::unordered_map<N5String, Entry> entries;
    std::vector<WeakReference<N5tScene>> scenes;
};
