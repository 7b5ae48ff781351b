/*
 * Declares a star that takes its gravity and its order to burst from the planet record. Between
 * frames it keeps the phase of its boiling, its brightness and the state of its flash, which
 * callers only read through the small getters.
 */
#pragma once

#include "planets/star_disc.h"
#include "planets/star_explosion.h"
#include "planets/star_gas.h"
#include "universe/tarn_planet.h"

// A star, which may burst.
class TarnStar : public TarnPlanet {
public:
    TarnStar(GameScene& game, dmPlanet& planet);

    void AdvanceAfar(float time) override;
    void DrawAround(const BodyView& view) override;
    void DrawUnseen() override;
    double OuterRadius() const override;                        // with its crown
    void DrawAsSun(BodyView view, const N5mVector& towardsSun); // as if it stood there, from everywhere
    float SurfaceDistance(const TVector<double>&, Collidable** surface) override;
    // The same vector at every position: it neither weakens with distance nor turns towards the
    // centre.
    N5mVector Gravity(const TVector<double>&) const override { return planet.Gravity; }
    float Heat(const TVector<double>& position) const override;
    bool GetSkyLight(Light& light) const override;
    // Only leaves a mark in the planet record; nothing bursts within this call.
    void ExplodeStar() override { planet.ExplodeStar = 1; }
    bool IsStarFlashing() const override { return flashing; }
    float StarFlashLevel() const override { return flashLevel; }
    bool IsWhite() const override { return white; }

private:
    void Burst(float seconds);
    void Draw(const BodyView& view, double scale) const;
    float GetPartInside(const TVector<double>& camera) const;

    StarDisc disc;
    StarExplosion explosion;
    StarGas gas;
    double phase = 0; // seconds of its boiling, up to 10
    float brightness = 1;
    bool flashing = false, white = false;
    float flashLevel = 0;
};
