/*
 * Declares the gas planet, which passes most questions about its surface and haze on to its body
 * and adds the rings where they change the answer. DrawBody draws the body alone; its air and mist
 * belong to DrawAround, because their order with the rings depends on the camera.
 */
#pragma once

#include "planets/gig_body.h"
#include "planets/ring_dust.h"
#include "planets/rings.h"
#include "universe/tarn_planet.h"

// One of gas, perhaps with rings.
class TarnGig : public TarnPlanet {
public:
    TarnGig(GameScene& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void DrawBody(const BodyView& view) override { body.Draw(view); }
    void DrawAround(const BodyView& view) override;
    void DrawUnseen() override;
    double OuterRadius() const override;
    double FindNearest(const TVector<double>& camera) const override;
    float AvoidanceMargin() const override { return 50; }
    void PrepareSurfaceAt(const TVector<double>& position) override { body.Prepare(position); }
    bool StandsOnGround() const override { return body.IsLow(); }
    N5mVector AtmosphereDensity(const TVector<double>& position) const override;
    void ApplyAltitudeFog(const TVector<double>& position) override { ApplyHaze(GetHazeBefore(position)); }
    EffectHaze GetHazeBefore(const TVector<double>& position) const override {
        return body.GetHazeBefore(position);
    }

private:
    CGAsteroids::IsFree GetBelt() const override;
    // How dense the ring is at a place, in kilometres, from 0 to 1.
    double GetRingDensity(const TVector<double>& place) const;

    // Keep this before body: members are constructed in the order of their declaration, and the
    // body's constructor argument depends on it.
    PlanetRings rings;
    RingDust dust;
    GigBody body;
};
