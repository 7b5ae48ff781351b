#include "universe/tarn_small.h"

#include "planets/unseen_picture.h"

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

void TarnSmall::DrawUnseen() {
    const UnseenPicture picture(game);
    body.DrawUnseen();
}
