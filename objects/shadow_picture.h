#pragma once

#include "engine/core/matrix.h"
#include "engine/render/effect.h"
#include "engine/render/node.h"
#include "engine/render/render_targets.h"

#include <span>
#include <vector>

class LiveObject;

// Objects as a light sees them: white on black, side by side. Changing what is drawn into costs much, so
// those that are needed together are drawn together.
class ShadowPicture {
public:
    explicit ShadowPicture(unsigned places = 1); // on any thread; everything else on the main thread
    ~ShadowPicture();
    ShadowPicture(const ShadowPicture&) = delete;
    ShadowPicture& operator=(const ShadowPicture&) = delete;

    struct Cast {
        Cast(LiveObject& caster, const N5mVector& light); // its direction in the location; he has a model

        LiveObject* caster;
        N5mVector light;
        // From the space round the caster's place into his part of the picture: -1 to 1 each way, and a depth
        // that is 0.5 at the caster.
        N5mMatrix toPicture;
    };
    // No more than there are places; null when it can't. What hasn't turned keeps its picture, and only one
    // of those is drawn anew each time: something on it may have moved.
    IDirect3DTexture9* Draw(std::span<const Cast> casts);
    void Prepare(); // unseen: later nobody waits for what clears a place

private:
    struct Kept {
        const LiveObject* caster = nullptr; // may be gone
        N5mMatrix fromModel;
    };
    bool Shows(unsigned place, const Cast& cast) const;
    IDirect3DTexture9* GetPicture();
    void Clear(unsigned place) const;
    void DrawCaster(const Cast& cast, unsigned place) const;

    const unsigned places;
    const EffectHolder casting; // may be missing
    RenderTargetSet* target = nullptr;
    std::vector<Kept> kept; // by their places
    unsigned next = 0;      // place that is drawn anew in any case
};

// Of a ball that fills a picture of so many pixels each way: what is seen of it has soft edges. For
// PixelScope.
inline float ShadowPixelWidth(float radius, unsigned pixels) {
    constexpr float softEdge = 2; // pixels
    return 2 * radius / static_cast<float>(pixels) * softEdge;
}

// Draws meshes with an effect that places them by three columns of a matrix.
DrawCallback DrawWithShadowEffect(N5xEffect& effect, const N5mMatrix& fromWorld);
N5mMatrix OrientationMatrix(const LiveObject& object);
