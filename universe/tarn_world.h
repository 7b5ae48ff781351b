/*
 * Joins the solid ground of the base class with a body that does the drawing, to which the drawing
 * calls and the questions about clouds go straight on. Activate and Deactivate both let the base
 * class go first, then add or remove aurora and geysers, and turn to the body last.
 */
#pragma once

#include "planets/dx_planet.h"
#include "universe/solid_planet.h"

// One to land on.
class TarnWorld : public SolidPlanet {
public:
    TarnWorld(GameScene& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void DrawBody(const BodyView& view) override { body.Draw(view); }
    void DrawAround(const BodyView& view) override { body.DrawAround(view); }
    void DimBehindClouds(const BodyView& view, std::span<const SkyDisc> bodies) override {
        body.DimBehindClouds(view, bodies);
    }
    void DrawUnseen() override { body.PrepareAfar(); }

    void PrepareSurfaceAt(const TVector<double>& position) override { body.Prepare(position); }
    float AvoidanceMargin() const override { return 100; }
    N5mVector AtmosphereDensity(const TVector<double>& position) const override;
    float AtmosphereFactor(const TVector<double>& position) const override;
    // The pieces meet where they change: both formulas give 0.2 at a height of 70, and the upper
    // one reaches 1 at 100.
    float SpaceFactor(const TVector<double>& position) const override;
    int DetailLevel(const TVector<double>& position) const override;
    // The same test decides whether clear heights and haze are worked out.
    bool StandsOnGround() const override { return body.IsLow(); }
    ShipView::Heights GetClearHeights(const View& view) const override;
    double GetCloudTop(const TVector<double>& position) const override { return body.GetCloudTop(position); }
    // It is there from high up, too, but hides nothing: else the first ship in the air would need new
    // shaders.
    void ApplyAltitudeFog(const TVector<double>& position) override {
        ApplyHaze(body.GetHazeBefore(position));
    }

protected:
    EffectHaze GetHazeBefore(const TVector<double>& position) const override;

private:
    DxPlanet body;
};
