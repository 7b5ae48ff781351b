#pragma once

#include "planets/dx_small.h"
#include "universe/tarn_planet.h"

// A moon.
class TarnSmall : public TarnPlanet {
public:
    TarnSmall(GameApp& game, dmPlanet& planet);

    void Activate() override;
    void Deactivate() override;
    void DrawBody(const BodyView& view) override { body.Draw(view); }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override;
    bool StandsOnGround() const override { return body.IsLow(); }
    void PrepareSurfaceAt(const TVector<double>& position) override { body.Prepare(position); }

private:
    PlanetGround ground;
    DxSmall body;
};
