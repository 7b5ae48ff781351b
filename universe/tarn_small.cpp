#include "universe/tarn_small.h"

TarnSmall::TarnSmall(GameApp& game, dmPlanet& planet)
    : SolidPlanet(game, planet, GroundMap::Rock)
    , body(folder, ground) {
    pull = {3, 0, 30};
}

void TarnSmall::Activate() {
    SolidPlanet::Activate();
    body.Enter();
}

void TarnSmall::Deactivate() {
    SolidPlanet::Deactivate();
    body.Leave();
}
