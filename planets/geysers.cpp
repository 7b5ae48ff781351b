/*
 * Runs the geysers of a planet, each with a cloud of steam and one of water that are switched on
 * and off by their own rhythms. The constructor places them on the ground from the map's list,
 * Update moves rhythms and clouds on, and Render draws those near enough to the viewer. Rhythms
 * also run for springs out of sight, whose clouds get no new puffs.
 */
#include "planets/geysers.h"

#include "effects/effect_scene.h"
#include "effects/explosion_element.h"
#include "engine/application/application.h"
#include "planets/ground.h"
#include "world/position.h"

#include <algorithm>

namespace {

constexpr double SteamFullFrom = 20000, SteamSeenFrom = 25000; // metres

constexpr PuffParams Steam{60, 20, 70, 0.4f, 20, 15, 0.5f}, Water{4, 500, 120, 0.5f, 5, 60, 0.05f};
constexpr float SteamPeriod = 1, WaterPeriod = 0.05f; // seconds
constexpr float Foot = 30;                            // metres over the ground, which would cut it off

float Jitter(float value) { return value * (1 + 0.2f * SignedRandom()); }

} // namespace

Geysers::Rhythm::Rhythm(float work, float pause)
    : work(work)
    , pause(pause)
    , left(Jitter(work)) {}

bool Geysers::Rhythm::Works(float time) {
    // Switches once a call at most; time beyond the end of a phase isn't carried into the next.
    if ((left -= time) <= 0) {
        works = !works;
        left = Jitter(works ? work : pause);
    }
    return works;
}

Geysers::Geysers(const PlanetGround& ground)
    : N5aTask("Geysers", 0, ExplosionElement::SplitMask)
    , ground(ground) {
    for (const auto& [latitude, longitude] : ground.GetMap().GetSpecialAreas().GetGeysers()) {
        const TVector<double> up =
            SphericalPosition{latitude * RadiansPerDegree, longitude * RadiansPerDegree, 1}.ToPoint();
        const N5mVector normal = up.ToFloat(), aslant = SignedRandomVector();
        // Places are kept for the turn 0 and turned with the planet when asked for. Steam rises
        // aslant, differently at each spring, and water straight up. Steam works about 9 seconds
        // and rests 5, water 10 and 20.
        springs.push_back(
            {ground.OnGround(up) + Widen(normal * Foot),
             {PuffCloud::Smoke,
              Steam,
              {{}, normal + aslant * 0.4f, normal},
              SteamPeriod,
              "Resources\\geyser00.tga"},
             {PuffCloud::Water, Water, {{}, normal, normal}, WaterPeriod, "Resources\\geyser01.tga"},
             {9, 5},
             {10, 20}});
    }
}

double Geysers::Distance(const Spring& spring) const {
    const auto viewer = EffectScene::FindViewer();
    // Without a viewer each spring counts as near.
    return viewer ? (ground.FromGround(spring.place) - viewer->position).Length() : 0;
}

void Geysers::Spring::WorkUnseen() {
    constexpr float step = 0.2f;
    for (float left = Steam.lifetime; left > 0; left -= step) {
        steam.Update(step, steaming.Works(step));
        // Water thrown up earlier would be gone by the end. The rhythm is asked first, so it moves
        // on in the steps without water too.
        water.Update(step, erupting.Works(step) && left < Water.lifetime);
    }
}

void Geysers::Update() {
    const float time = manager->clock.frameTime;
    for (Spring& spring : springs) {
        const bool isNear = Distance(spring) < SteamSeenFrom;
        // Only on the change from far to near, so the old state must be read before it is replaced
        // below.
        if (isNear && !spring.isNear) // a ship that comes finds it at work
            spring.WorkUnseen();
        spring.isNear = isNear;
        // Works stands before isNear because it must be called in each frame: the other way round
        // the rhythm would stop while nobody is near.
        spring.steam.Update(time, spring.steaming.Works(time) && isNear);
        spring.water.Update(time, spring.erupting.Works(time) && isNear);
    }
}

void Geysers::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    for (Spring& spring : springs) {
        // Fades between the two distances: 1 at 20 kilometres, 0.5 at 22.5 and 0 at 25. Nearer it
        // exceeds 1 and is limited below.
        const double seen = (SteamSeenFrom - Distance(spring)) / (SteamSeenFrom - SteamFullFrom);
        if (seen <= 0)
            continue;
        N5mMatrix scene = ground.GetTurn() * viewer.turn;
        scene.t = viewer.ToScene(ground.FromGround(spring.place));
        const WorldPlace placed(scene);
        const auto opacity = static_cast<float>(std::min(seen, 1.0));
        spring.steam.Render(opacity, true);
        spring.water.Render(opacity, true);
    }
}
