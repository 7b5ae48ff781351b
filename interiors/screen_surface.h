#pragma once

#include "engine/render/scene.h"

class IDirect3DTexture9;

// A node of a model that shows another picture than its own: it is drawn here instead of with its model.
class ScreenSurface {
public:
    ScreenSurface(N5tScene& scene, const N5String& nodeName);
    ~ScreenSurface();
    ScreenSurface(const ScreenSurface&) = delete;
    ScreenSurface& operator=(const ScreenSurface&) = delete;

    bool Exists() const { return node && scene; }

    // With the model at this place of the room. Texture coordinates go through the first three rows of the
    // cut.
    void Draw(IDirect3DTexture9* picture, const N5mMatrix& cut, const N5mMatrix& place = {}) const;

private:
    const WeakReference<N5tScene> scene;
    N5tNode* const node;
};
