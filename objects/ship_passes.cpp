#include "objects/ship_passes.h"

#include "effects/point_silhouettes.h"
#include "engine/render/node.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/scenario.h"

// Ships are drawn by two renderers, each with its own depths: the frame (pass 1) draws those near the eye,
// the location the others (2), and what flies low over its ground (3).

namespace {

using Filter = Scenario::ShipFilter;

constexpr int NearPass = 1;

// Which pass draws the distant ships of a height, by the height of the player's own ship.
struct HeightBand {
    Filter::Height height;
    float lower, upper;
    int pass[3]; // the player is low, between, high
};
constexpr HeightBand Bands[] = {
    {Filter::Low, LowHeight, 0, {3, 3, 3}},
    {Filter::Middle, LowHeight, HighHeight, {3, 2, 2}},
    {Filter::High, HighHeight, 0, {2, 2, 2}},
};

int PlayerBand(const GameScene& game) {
    const DynamicShip* const player = game.GetPlayer();
    const float altitude = player ? player->altitude : LowHeight;
    return altitude < LowHeight ? 0 : altitude <= HighHeight ? 1 : 2;
}

float DistanceToShip(const GameScene& game, const TVector<double>& eye) {
    const DynamicShip* const player = game.GetPlayer();
    return player ? static_cast<float>((eye - player->GetPosition()).Length()) : 0;
}

} // namespace

void GameScene::RenderShipsForPass(int pass, const ShipView& view, bool withEffects, DWORD flags,
                                   DrawExtra extra) {
    if (!scenario)
        return;
    const float distance = DistanceToShip(*this, view.eye);
    const float beside = distance * 2;     // ships here may stand before the player's
    const float near = distance * 6 + 250; // farther ones are left to the location
    for (const HeightBand& band : Bands) {
        if (band.pass[PlayerBand(*this)] == pass)
            scenario->RenderShips(view, {Filter::Far, near, 0, band.height, band.lower, band.upper}, false,
                                  flags, extra);
        if (pass != NearPass)
            continue;
        const Filter filter = withEffects
                                  ? Filter{Filter::Between, beside, near, band.height, band.lower, band.upper}
                                  : Filter{Filter::Near, beside, 0, band.height, band.lower, band.upper};
        scenario->RenderShips(view, filter, withEffects, flags, extra);
    }
}

void GameScene::RenderShipStencilForPass(int pass, const ShipView& view) {
    SilhouetteMarker* const marker = GetMarker();
    if (!scenario || !marker || !pointSilhouettes)
        return;
    const float beside = DistanceToShip(*this, view.eye) * 2;
    for (const HeightBand& band : Bands) {
        const auto mark = [&](Filter::Range range) {
            scenario->RenderPointSiluettes(view, {range, beside, 0, band.height, band.lower, band.upper},
                                           *marker, *pointSilhouettes);
        };
        if (band.pass[PlayerBand(*this)] == pass)
            mark(Filter::Far);
        if (pass == NearPass)
            mark(Filter::Near);
    }
}
