#pragma once

#include "engine/core/matrix.h"
#include "engine/render/effect.h"
#include "engine/render/node.h"
#include "engine/render/render_targets.h"

class StaticObject;

// An object as a light sees it: white on black. All of them share one picture, which the next one overwrites.
class ShadowPicture {
public:
    ShadowPicture(); // on any thread; everything else on the main thread
    ~ShadowPicture();
    ShadowPicture(const ShadowPicture&) = delete;
    ShadowPicture& operator=(const ShadowPicture&) = delete;

    // The light is a direction in the location. The matrix leads from the space round the object's place into
    // the picture: -1 to 1 each way, and a depth that is 0.5 at the object. Null when it can't be drawn.
    IDirect3DTexture9* Draw(StaticObject& caster, const N5mVector& light, N5mMatrix& toPicture);

private:
    const EffectHolder casting; // may be missing
    RenderTargetSet* target = nullptr;
};

// Draws meshes with an effect that places them by three columns of a matrix.
DrawCallback DrawWithShadowEffect(N5xEffect& effect, const N5mMatrix& fromWorld);
N5mMatrix OrientationMatrix(const StaticObject& object);
