#pragma once

#include "effects/explosion_element.h"
#include "effects/glow.h"

// The shock of an explosion. Two tasks make a ring: the half behind the explosion is drawn before it, the
// half in front after it.
class ExplosionRing : public ExplosionElement {
public:
    enum Half : std::uint32_t { Front = 9, Back = 19 }; // their priorities

    // The axis stands upright on the ring.
    ExplosionRing(const char* texture, const TVector<double>& position, float radius, Half half,
                  const N5mVector& axis, float lifetime);
    ~ExplosionRing() override;

    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;
    void OnAdded() override;

    void Draw(); // as its last Render
    // The halo of all rings drawn since the last call: one blur costs as much as many explosions.
    static void ShowGlow();

private:
    N5mVector GetWayToCamera() const;
    N5mMatrix GetOrientation() const;
    float GetPartBeside(float reach) const;

    EffectHolder effect;
    IDirect3DTexture9* texture;
    float radius;
    Half half;
    N5mVector axis;
    N5mMatrix view;
    const Glow glow;
};
