/*
 * Keeps a cloud of rocks around the player's ship for as long as the scenario has a shower. Update
 * drops rocks that have passed, moves the rest, tests them against the ship and adds new ones.
 * Render marks those in view, and the next Update reads these marks. Shots find a rock through
 * TestSegment and burst it through OnHit. The first count entries of rocks are flying; those
 * behind them are spare and get used again.
 */
#include "stations/meteors.h"

#include "effects/drawing.h"
#include "effects/effect_scene.h"
#include "effects/mega_explosion.h"
#include "effects/near_far_split.h"
#include "engine/core/ini_cache.h"
#include "engine/render/frustum.h"
#include "engine/render/node.h"
#include "engine/render/state_scope.h"
#include "objects/game_scene.h"
#include "objects/meteor_shower.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/sphere_tests.h"
#include "objects/scenario.h"
#include "ships/ship.h"

#include <algorithm>

namespace {

constexpr float Far = 150; // metres from the ship, where they appear

} // namespace

Meteors::Kind::Kind(const std::string& model, const std::string& settings, const std::string& fireSection)
    : scene(model.c_str(), DWORD(OpenMipMapped))
    , fireType(settings, fireSection, "", "") {
    fire.Init(fireType);
}

Meteors::Meteors(GameScene& game)
    : N5aTask("meteors", 1, 16)
    , game(game) {
    BuildNoiseTable(noiseTable, 512);
}

Ship* Meteors::GetShip() const {
    auto* const ship = dynamic_cast<Ship*>(game.GetPlayer());
    // Inside an inner object there is no ship for the meteors either, so Update clears the sky.
    return ship && ship->IsLoaded() && !ship->IsLost() && !game.innerObject ? ship : nullptr;
}

const MeteorShower* Meteors::GetShower() const {
    return game.scenario ? game.scenario->GetMeteors() : nullptr;
}

void Meteors::LoadKinds() {
    std::string file;
    for (int i = 0;
         IniGetString(file, game.settingsPath, "Meteors", "model" + std::to_string(i)) && !file.empty();
         ++i) {
        auto kind = std::make_unique<Kind>(file, game.settingsPath, "MeteorFire" + std::to_string(i));
        // Models without a size are left out, since Draw divides by the radius. The fire section
        // keeps the number of its model even if an earlier one was left out.
        if (kind->scene.firstRoot && kind->scene.firstRoot->radius > 0)
            kinds.push_back(std::move(kind));
    }
}

// ---- A frame

void Meteors::Update() {
    Ship* const ship = GetShip();
    const MeteorShower* const shower = GetShower();
    if (!ship || !shower) {
        count = 0;
        return;
    }
    const float time = game.clock.frameTime;
    // The shaking that a hit starts dies down within a second. Its force grows with the mass, so
    // that heavy ships are shaken as much as light ones.
    shake = std::max(shake - time, 0.0f);
    if (shake > 0)
        ship->AddBodyForceAtPoint(SignedRandomVector() * (shake * ship->GetMass()), SignedRandomVector());
    // Whoever has passed makes room for one that is still to come.
    const bool hasPicture = std::exchange(isDrawn, false);
    // The partition asks once for each rock, which matters because Move changes it and may burst
    // it. Rocks to keep come first and the others end up behind count. One that has left the view
    // isn't moved any more, so it can't hit the ship.
    const auto gone = std::ranges::partition(GetFlying(), [&](Rock& rock) {
        return !(hasPicture && HasLeftView(rock)) && Move(rock, *ship, *shower, time);
    });
    count -= gone.size();

    const auto wanted = static_cast<std::size_t>(shower->density * MeteorShower::Most);
    if (wanted > 0 && kinds.empty())
        LoadKinds();
    constexpr int mostAtOnce = 100;
    // A dense shower builds up over several frames: 250 missing rocks would take three.
    for (int i = 0; i < mostAtOnce && count < wanted && !kinds.empty(); ++i)
        Add(*ship, *shower, time);
    fillsSpace = false;
}

bool Meteors::HasLeftView(Rock& rock) {
    // A rock that was never in view is kept, as it may still come. One that was drawn in the last
    // picture but not in this one is gone. The mark is cleared each time, so Render has to set it
    // anew.
    rock.wasSeen |= rock.isInView;
    return rock.wasSeen && !std::exchange(rock.isInView, false);
}

void Meteors::Add(const Ship& ship, const MeteorShower& shower, float time) {
    const N5mVector offset = SignedRandomVector();
    const double gust = std::abs(OctaveNoise(noiseTable, 0.01 * time, 0.01 * time, 0.75, 2, 10));
    N5mVector flow = Normalized(shower.direction) * (shower.speed * static_cast<float>(1 + gust / 3));
    // Each rock strays a little from the common flow, in proportion to its speed.
    flow += SignedRandomVector() * (0.2f * flow.Length());
    const auto radius = [] { return 0.5f + 1.5f * RandomFraction(); };
    // A spare entry keeps its old turn and spin; just a new one needs a turn to begin with.
    if (count == rocks.size())
        rocks.emplace_back().turn = N5mQuaternion::FromAngles(6 * RandomFraction(), 6 * RandomFraction(), 0);
    Rock& rock = rocks[count++];
    // Usually exactly 150 metres away in a random direction; when space is to be filled, the
    // random length stays and they start nearer, too.
    rock.place = ship.GetPosition() +
                 Widen((fillsSpace ? offset : Normalized(offset)) * Far + ship.GetVelocity() * time);
    rock.velocity = flow;
    rock.spin += SignedRandomVector() * 0.1f; // the longer a shower lasts, the more they tumble
    rock.radii = {radius(), radius(), radius()};
    // The largest of the three radii, between 0.5 and 2 metres, serves as the ball for collisions
    // and shots.
    rock.size = std::max({rock.radii.x, rock.radii.y, rock.radii.z});
    rock.kind = static_cast<std::size_t>(RandomNumber()) % kinds.size();
    rock.wasSeen = rock.isInView = false;
}

// A rock meets a ship with that side of it which flies past the ship's middle the nearest.
static N5mVector FindNearSide(const N5mVector& toShip, const N5mVector& way, float radius) {
    const N5mVector ahead = Normalized(way), aside = toShip - ahead * toShip.DotWith(ahead);
    return WithLength(aside, std::min(aside.Length(), radius));
}

bool Meteors::Move(Rock& rock, Ship& ship, const MeteorShower& shower, float time) {
    // The ship flies, too: its way counts as the meteor's.
    const TVector<double> before = rock.place + Widen(ship.GetVelocity() * time);
    rock.place += Widen(rock.velocity * time);
    rock.turn = TurnBy(rock.turn, rock.spin * (time / 2));
    const N5mVector toShip = (ship.GetPosition() - rock.place).ToFloat();
    const TVector<double> side = Widen(FindNearSide(toShip, (rock.place - before).ToFloat(), rock.size));
    RayHit hit;
    if (!ship.TestSegment(before + side, rock.place + side, hit, AllCollisionKinds))
        return (rock.place - ship.GetPosition()).Length() < 1.1 * Far;
    // The damage wants the point in the ship's own frame, from its middle.
    ship.DamageByContact(*this, ToBody(ship.GetOrientation(), (hit.point - ship.GetPosition()).ToFloat()),
                         shower.damage, shower.maserDamage ? 1 : 0);
    shake = 1;
    Burst(rock);
    // Burst only shows the explosion; this answer makes Update remove the rock.
    return false;
}

void Meteors::Burst(const Rock& rock) {
    MegaExplosion::Start(game, rock.place, 3, {}, MegaExplosion::OfMeteor);
}

// They fade in from afar.
void Meteors::Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t) {
    const auto viewer = EffectScene::FindViewer();
    Ship* const ship = GetShip();
    if (!nearFarSplit.inner || !viewer || !ship || count == 0)
        return;
    // The fire needs air: none in empty space, 0.35 at half density, and never more than 0.7.
    const float heat = 0.7f * std::min(ship->GetEnvironment().airDensity, 1.0f);
    N5tFrustum seen;
    seen.Build(view, projection, true);
    DevApplyStagePreset(0);
    // Set even if no rock turns out to be visible, for then those seen before have left the view.
    isDrawn = true;
    for (Rock& rock : GetFlying()) {
        const N5mVector where = viewer->ToScene(rock.place);
        if (!seen.TestSphere(where, 1.5f * rock.size)) // its fire is larger than the rock
            continue;
        // Marked before the opacity is known, so a rock too far to be drawn still counts as in
        // view.
        rock.isInView = true;
        // Nothing at 150 metres, half at 127.5, and full from 105 metres on.
        const float opacity = std::min((1 - where.Length() / Far) / 0.3f, 1.0f);
        if (opacity <= 0)
            continue;
        N5mMatrix place;
        // Scaled before it is turned, so that the three radii follow the rock's own axes.
        place = ScalingMatrix(rock.radii.x, rock.radii.y, rock.radii.z) * rock.turn.ToMatrix(place) *
                viewer->turn;
        place.t = where;
        Draw(rock, place, opacity, heat * opacity);
    }
}

static void DrawFaded(N5tNode& model, float opacity) {
    StateScope states;
    if (opacity < 1) {
        const auto part = DWORD(255 * opacity);
        states.SetDepth(StateScope::DepthTested);
        states.Blend(D3DBLEND_BLENDFACTOR, D3DBLEND_INVBLENDFACTOR);
        // The same share in all four channels fades the colours evenly; half opacity gives 127.
        states.Render(D3DRS_BLENDFACTOR, part << 24 | part << 16 | part << 8 | part);
    }
    model.Draw();
}

void Meteors::Draw(const Rock& rock, const N5mMatrix& place, float opacity, float heat) {
    Kind& kind = *kinds[rock.kind];
    N5tNode& model = *kind.scene.firstRoot;
    // Brings the model to radius 1, so that the rock's radii become metres. The fire is drawn with
    // the same matrix.
    const WorldPlace placed(ScalingMatrix(1 / model.radius) * place);
    DrawFaded(model, opacity);
    // Flames trail against the flight, given in the rock's frame because the matrix already turns
    // them.
    kind.fire.direction = ToBody(rock.turn, -rock.velocity);
    kind.fire.intensity = heat;
    kind.fire.Render();
}

// ---- Shots

bool Meteors::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                          CollisionKinds kinds) {
    // Other queries, such as those of ships, don't meet rocks here; Move tests against the
    // player's ship itself.
    if (!(kinds & CollidesAsMeteor) || hit.queryKind != RayHit::ShotQuery)
        return false;
    const Rock* nearest = nullptr;
    double least = 0;
    for (const Rock& rock : GetFlying()) {
        TVector<double> point;
        N5mVector normal;
        const TVector<double> from = start + Widen(rock.velocity * hit.duration); // as the rock saw it come
        if (!IntersectSegmentSphere(rock.place, rock.size, from, end, point, normal))
            continue;
        const double distance = (point - start).LengthSquared();
        // The hit is overwritten just by a nearer rock, so in the end it describes the one that
        // the shot meets first.
        if (nearest && distance >= least)
            continue;
        nearest = &rock;
        least = distance;
        hit.point = point;
        hit.normal = normal;
        hit.surfaceVelocity = rock.velocity;
    }
    // Without a rock the hit stays as the caller gave it.
    if (nearest)
        hit.collidable = this;
    return nearest != nullptr;
}

// One hit is enough for the one that it met.
void Meteors::OnHit(const WeaponHit& hit) {
    if (count == 0)
        return;
    // The hit names the whole swarm and not a rock, so the one whose middle is nearest to the
    // point is taken.
    const auto nearest = std::ranges::min_element(
        GetFlying(), {}, [&](const Rock& rock) { return (rock.place - hit.point).LengthSquared(); });
    Burst(*nearest);
    // The burst rock moves behind count and becomes spare. This changes the order, so indices of
    // rocks don't last.
    std::swap(*nearest, rocks[--count]);
}
