/*
 * Declares a moon whose ground comes from SolidPlanet, while its body draws it, prepares the
 * surface and tells whether the camera is low.
 */
#pragma once

#include "planets/dx_small.h"
#include "universe/solid_planet.h"

// A moon.
class TarnSmall : public SolidPlanet {
public:
    TarnSmall(GameScene& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void DrawBody(const BodyView& view) override { body.Draw(view); }
    void DrawUnseen() override;
    bool StandsOnGround() const override { return body.IsLow(); }
    void PrepareSurfaceAt(const TVector<double>& position) override { body.Prepare(position); }
    float AvoidanceMargin() const override { // over its highest mountain
        // The map's heights are in metres: a highest point of 7000 gives a margin of 9 kilometres.
        return 2 + static_cast<float>(ground.GetMap().GetHighest() / 1000);
    }

protected:
    EffectHaze GetHazeBefore(const TVector<double>& position) const override;

private:
    DxSmall body;
};
