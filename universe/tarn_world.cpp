#include "universe/tarn_world.h"

#include "effects/aurora.h"
#include "engine/core/ini_cache.h"
#include "engine/core/spherical.h"
#include "objects/game_scene.h"
#include "planets/geysers.h"
#include "universe/scanner.h"

#include <algorithm>
#include <cmath>

TarnWorld::TarnWorld(GameScene& game, dmPlanet& planet)
    : SolidPlanet(game, planet, GroundMap::Ground)
    , body(game, folder, planet, ground) {
    pull = {ReadPlanetNumber(folder, "G", 9.8f), 30, 90};
}

void TarnWorld::Activate() {
    SolidPlanet::Activate();
    const std::string settings = folder + "planet.ini";
    bool hasAurora = false;
    IniGetBool(hasAurora, settings, "AURORA", "present");
    if (!hasAurora) {
        IniExpect(settings, "AURORA");
    } else if (!game.FindTask<Aurora>()) {
        auto* aurora = new Aurora;
        aurora->Read(settings, "AURORA", "");
        aurora->deformSpeed = 0; // over planets it keeps its form
        game.AddTask(aurora);
    }
    if (!ground.GetMap().GetSpecialAreas().GetGeysers().empty())
        game.AddTask(new Geysers(ground));
    body.Enter();
}

void TarnWorld::Deactivate() {
    SolidPlanet::Deactivate();
    game.RemoveTask(game.FindTask<Aurora>());
    game.RemoveTask(game.FindTask<Geysers>());
    body.Leave();
}

// In clouds one sees who is at about the same height. On the way into them and out again nobody comes or goes
// at once: where there is little mist, only those who are hardly higher or lower are drawn after it.
ShipView::Heights TarnWorld::GetClearHeights(const View& view) const {
    ShipView::Heights clear;
    if (!body.IsLow() || GetScannerLight(game) > 0)
        return clear;
    constexpr double top = Clouds::LayerHeight + Clouds::Thickness;
    const double height = GetHeight(view.camera * 1000) * 1000;
    if (const float mist = body.GetMist(view.camera).a; mist > 0) {
        const double apart = std::lerp(30.0, 600.0, std::min<double>(mist, 1)); // metres
        clear.from = static_cast<float>(height - apart);
        clear.to = static_cast<float>(height + apart);
        return clear;
    }
    if (height > CloudLayer::LayerHeight)
        clear.from = static_cast<float>(height > Clouds::LayerHeight ? top : CloudLayer::LayerHeight);
    if (height < Clouds::LayerHeight)
        clear.to = Clouds::LayerHeight;
    return clear;
}

// Before the ground there: most that burns and steams does it on the ground.
EffectHaze TarnWorld::GetHazeBefore(const TVector<double>& position) const {
    if (!body.IsLow())
        return {};
    EffectHaze haze = body.GetHazeBefore(position * (1 - ground.GetAltitude(position) / position.Length()));
    haze.light = body.GetDaylight(position);
    return haze;
}

N5mVector TarnWorld::AtmosphereDensity(const TVector<double>& position) const {
    const float density = static_cast<float>(std::exp(-std::max(GetHeight(position), 0.0) * 0.05));
    return {density, density, density};
}

float TarnWorld::AtmosphereFactor(const TVector<double>& position) const {
    return static_cast<float>(LinearFade(GetHeight(position) - 30, 20));
}

float TarnWorld::SpaceFactor(const TVector<double>& position) const {
    const double height = GetHeight(position);
    return static_cast<float>(height > 100  ? 1
                              : height > 70 ? (0.8 * height - 50) / 30
                                            : (0.2 * height - 4) / 50);
}

int TarnWorld::DetailLevel(const TVector<double>& position) const {
    const double height = GetHeight(position);
    return height < 10 ? 3 : height < 50 ? 2 : height < 100 ? 1 : 0;
}
