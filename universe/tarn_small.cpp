/*
 * Joins a solid planet's rocky ground with the body that draws it, and darkens the haze near the
 * ground by the sun's height.
 */
#include "universe/tarn_small.h"

#include "objects/game_scene.h"
#include "objects/scene_light.h"
#include "planets/unseen_picture.h"

#include <algorithm>

TarnSmall::TarnSmall(GameScene& game, dmPlanet& planet)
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

// There is none without air, but smoke is as dark as the ground. Nights begin at once.
EffectHaze TarnSmall::GetHazeBefore(const TVector<double>& position) const {
    EffectHaze haze;
    if (!body.IsLow())
        return haze;
    constexpr float least = 0.1f, dusk = 0.1f;
    N5mVector up, towardsSun;
    NormalizeFloatVector(up, position.ToFloat());
    NormalizeFloatVector(towardsSun, game.light.TowardsSun());
    // A cosine of 0.05 gives half the light and 0.1 all of it, while the lower limit keeps a tenth
    // at night.
    haze.light = N5mVector{1, 1, 1} * std::clamp(up.DotWith(towardsSun) / dusk, least, 1.0f);
    return haze;
}
