#pragma once

#include "engine/core/weak.h"
#include "engine/render/bone.h"
#include "engine/render/material.h"
#include "engine/render/nodes.h"
#include "engine/render/texture_cache.h"

#include <memory>
#include <string_view>
#include <vector>

// A camera that a model brings along.
struct N5tView {
    N5String name;
    N5mMatrix camera; // from the world into the camera
    float parameters[4] = {};
};

struct SharedTextures;

// A loaded model file, and the owner of everything in it: nodes, bones, cameras and textures.
//
//   N5tScene scene;
//   if (N5tNode* root = scene.Open("Models\\Ships\\scout.n5t", OpenCompressed))
//       root->Draw();
//
// Any thread may open scenes; a scene belongs to one thread at a time.
// Weak references end when the scene is emptied or another model comes into it.
class N5tScene : public WeakTarget {
public:
    N5tScene();
    N5tScene(const char* path, DWORD flags)
        : N5tScene() {
        Open(path, flags);
    }
    ~N5tScene();
    N5tScene(const N5tScene&) = delete;
    N5tScene& operator=(const N5tScene&) = delete;

    // The first root, or null when the file can't be read: the load log says why, and the scene stays as it
    // was. Flags are OpenFlags. Textures are looked for in the folder of the file.
    N5tNode* Open(const char* path, DWORD flags = 0);
    // The same from the content of a file. The folder ends in a separator.
    N5tNode* Load(std::string_view content, DWORD flags, const char* folder);
    void Clear();

    // The first with exactly this name, or null.
    N5tNode* FindNode(const char* name) const;
    N5tView* FindView(const char* name) const;

    TextureCache& Textures() { return *textures; }

    // Set before Open, which clears it: textures come from a cache that all scenes share.
    bool sharesTextures = false;

    N5tNode* firstRoot = nullptr;  // the others are its siblings
    N5skBone* firstBone = nullptr; // of the first skeleton; others are its siblings
    std::vector<std::unique_ptr<N5tView>> views;

private:
    void Replace(std::unique_ptr<TextureCache> newTextures);

    std::unique_ptr<TextureCache> textures;
    std::shared_ptr<SharedTextures> shared; // lives as long as any scene
};
