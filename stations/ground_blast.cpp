/*
 * Starts an explosion of the charge kind at a place, then gives the application two plume tasks
 * for the same point, one of earth and one of smoke.
 */
#include "stations/ground_blast.h"

#include "effects/mega_explosion.h"
#include "effects/puffs.h"
#include "engine/application/application.h"

void BlastGround(N5aApplication& game, const TVector<double>& place) {
    MegaExplosion::Start(game, place, 25, {}, MegaExplosion::OfCharge);
    const PuffParams earth{5, 300, 15, 0.4f, 10, 30, 0.75f}, smoke{20, 20, 70, 0.4f, 20, 15, 0.5f};
    game.AddTask(
        new GroundPlume(PuffCloud::Earth, earth, place, 0.02f, 0.25f, "Resources\\land_explosion.tga"));
    game.AddTask(new GroundPlume(PuffCloud::Smoke, smoke, place, 2, 30, "Resources\\land_smoke.tga"));
}
