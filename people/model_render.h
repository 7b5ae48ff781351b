#pragma once

#include "engine/render/animator.h"
#include "engine/render/render_targets.h"
#include "engine/render/scene.h"
#include "people/hologram_skin.h"
#include "people/lip_sync.h"

#include <memory>
#include <vector>

// Draws a model with its animations into a picture that others show, such as the head of the caller on the
// phone, whose skin and clothes are holograms. All of these pictures are the same one: use it before the next
// is drawn.
class ModelRender {
public:
    explicit ModelRender(UINT size = 256) // pixels
        : size(size) {}
    ~ModelRender();
    ModelRender(const ModelRender&) = delete;
    ModelRender& operator=(const ModelRender&) = delete;

    void SetModel(const N5String& file);     // without animations; empty for none
    void AddAnimation(const N5String& file); // plays again and again; nothing without bones
    const N5String& GetModel() const { return model; }

    // His mouth: null without bones.
    N5lsTimeLine* GetTimeLine() { return mouth ? &*mouth : nullptr; }

    // From the model's first camera, over nothing. Null without a model.
    IDirect3DTexture9* Render(float time); // seconds since the last picture
    // Somebody else's model, from an eye in its frame and lit from there.
    IDirect3DTexture9* Render(N5tNode& node, const N5mMatrix& camera, const N5mMatrix& projection);

private:
    struct Lamps { // the ways of their light
        N5mVector main, side;
    };
    IDirect3DTexture9* Draw(N5tNode& node, const N5mMatrix& camera, const N5mMatrix& projection,
                            const Lamps& lamps, const DrawCallback* callback = nullptr);

    const UINT size;
    N5String model;
    std::unique_ptr<N5tScene> scene;
    std::vector<std::unique_ptr<N5skAnimator>> animators;
    std::optional<N5lsTimeLine> mouth;
    std::optional<HologramSkin> skin;  // of the scene
    RenderTargetSet* target = nullptr; // from the first picture on
};
