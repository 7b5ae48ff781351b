#include "universe/tarn_small.h"

#include "app/game_app.h"
#include "objects/physics/physics_solver.h"

TarnSmall::TarnSmall(GameApp& game, dmPlanet& planet)
    : TarnPlanet(game, planet)
    , ground(folder, planet.GetRadius(), planet.InitialNumber, GroundMap::Rock)
    , body(folder, ground) {
    pull = {3, 0, 30};
}

void TarnSmall::Activate() {
    TarnPlanet::Activate();
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(&ground);
    body.Enter();
}

void TarnSmall::Deactivate() {
    TarnPlanet::Deactivate();
    ground.LeaveCollisions();
    body.Leave();
}

float TarnSmall::SurfaceDistance(const TVector<double>& position, Collidable** surface) {
    if (surface)
        *surface = &ground;
    return static_cast<float>(ground.GetAltitude(position));
}
