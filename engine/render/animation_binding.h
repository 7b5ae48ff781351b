#pragma once

#include "engine/render/animation_file.h"
#include "engine/render/scene.h"

#include <unordered_map>
#include <variant>
#include <vector>

// Knows by their names what animations move in one or more models: bones, groups and cameras. Of equal names
// the first counts; a bone "Hand" of the skeleton "Walker" is known as "Walker::Hand", too.
//
// Animations of the same models may share it, one after the other.
class N5skHash {
public:
    struct Entry {
        using Target = std::variant<N5skBone*, N5tGrop*, N5tView*>;

        Target target;
        WeakReference<N5tScene> scene; // without it there is no target

        // The two keys between which the target is, and their times: below 0 when there was none.
        N5skKey prevKey, nextKey;
        float prevTime = -1;
        float nextTime = -1;
        bool hasKey = false; // that has not been played out
    };

    // Models may go or change while they are known here: then nothing moves them any more.
    void AddScene(N5tScene* scene);
    void Bind();       // looks for new names
    void ForgetKeys(); // of the animation before
    Entry* Find(const N5String& name);

    const std::vector<WeakReference<N5tScene>>& Scenes() const { return scenes; }

    std::unordered_map<N5String, Entry> entries;

private:
    void RegisterNode(N5tScene& scene, N5tNode& node, const N5String& prefix, int depth);
    void Insert(N5tScene& scene, const N5String& name, Entry::Target target);

    std::vector<WeakReference<N5tScene>> scenes;
};
