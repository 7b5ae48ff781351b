#include "ai/pull_up.h"

#include "ai/ai_ship.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <utility>

bool PullUp::IsNeeded() const {
    constexpr float dense = 0.3f; // air that carries a ship: it may dive for a minute
    Ship& ship = pilot.ship;
    const TarnLocation* const place = ship.game.starSystem.get();
    const dmShip* const record = ship.GetShipRecord();
    return ship.IsPlayer() && pilot.GetTaskCount() == 1 && (!record || record->AIQueue.IsEmpty()) &&
           (ship.nearSurface || ship.GetEnvironment().airDensity > dense) && !ship.HasCollidable() &&
           !ship.GetDocking().HoldsShip() && place && place->Heat(ship.GetPosition()) == 0 &&
           place->Gravity(ship.GetPosition()).Length() > 1;
}

// He gets it back by the simulator's rules: it sinks until it is fast enough for its wings.
bool PullUp::NeedsWings() const {
    const dmShip* const record = pilot.ship.GetShipRecord();
    return GetGlobalPhysicsMode() == PhysicsMode::Simulator && (!record || !record->OverridePhysics);
}

namespace {

// How steeply somebody looks up, as a sine, and how many metres he surely rises for each one ahead: ships
// sink a little under their own weight.
struct Climb {
    float nose, rise;
};
constexpr Climb Climbs[] = {{0.25f, 0.08f}, {0.5f, 0.3f}};

// Metres along a way, as far as it matters, that are free of ground, buildings and gates.
float FindRoom(Ship& ship, const N5mVector& ahead, const N5mVector& up, const Climb& climb) {
    constexpr float step = 500, far = 5000, over = 50, aside = 60;
    TarnLocation& location = *ship.game.starSystem;
    const TVector<double> place = ship.GetPosition();
    const N5mVector way = ahead + up * climb.rise, right = Cross(up, ahead);
    float room = step;
    while (room < far && location.SurfaceDistance(place + Widen(way * room), nullptr) > over)
        room += step;
    for (const N5mVector& beside : {N5mVector(), right * aside, right * -aside, up * -aside}) {
        const TVector<double> start = place + Widen(beside);
        constexpr CollisionKinds solid = ~(CollidesAsShip | CollidesAsMeteor);
        RayHit hit;
        if (Collidable::RayCastAll(start, start + Widen(way * room), hit, &ship, solid))
            room = static_cast<float>((hit.point - start).Length());
    }
    ArtificialObjectList* const objects = location.GetObjects();
    const ArtificialObject* const gate =
        objects ? objects->FindCrossing(place, place + Widen(way * room), false) : nullptr;
    return gate ? std::min(room, static_cast<float>((gate->GetPosition() - place).Length())) : room;
}

} // namespace

// Gently and straight on if it can be, else to the side, or steeply.
N5mVector PullUp::ChooseWay() const {
    constexpr float side = 0.5236f; // radians
    constexpr float enough = 4000;  // metres: he has a minute to take the stick
    Ship& ship = pilot.ship;
    const N5mQuaternion& axes = ship.GetOrientation();
    const N5mVector up = ship.GetLocalUp(), nose = ToWorld(axes, {0, 0, 1});
    const N5mVector flat = nose - up * nose.DotWith(up);
    const N5mVector ahead = WithLength(flat.Length() > 0.1f ? flat : ToWorld(axes, {0, 1, 0}), 1);
    const float steeper = NeedsWings() ? 0.05f : 0;
    N5mVector best;
    float most = 0;
    for (const Climb& climb : Climbs)
        for (const int turn : {0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 6}) {
            const float angle = side * static_cast<float>(turn);
            const N5mVector along = ahead * std::cos(angle) + Cross(up, ahead) * std::sin(angle);
            const float room = FindRoom(ship, along, up, climb);
            if (room <= most)
                continue;
            most = room;
            const float sine = climb.nose + steeper;
            best = along * std::sqrt(1 - sine * sine) + up * sine;
            if (room > enough)
                return best;
        }
    return best;
}

bool PullUp::Step() {
    constexpr float patience = 15;                 // seconds, for a ship that doesn't obey
    const float slow = NeedsWings() ? 0.4f : 0.3f; // of the throttle
    const float slowest = NeedsWings() ? 80 : 50;  // metres per second: freighters would sink
    constexpr float straight = 0.9995f, calm = 0.02f;
    Ship& ship = pilot.ship;
    if (lasts == 0 && IsNeeded())
        way = ChooseWay();
    const ShipEngine& engine = ship.GetEngine(FwdPlanetary);
    const float fastest = std::clamp(slowest / std::max(engine.maximum, 1.0f), slow, 1.0f),
                throttle = engine.GetThrustFraction(), holding = 0.8f * fastest;
    bool flies = ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(way) > straight && throttle > holding &&
                 throttle <= fastest && ship.GetAfterburnFraction() == 0 &&
                 ship.GetAngularVelocity().Length() < calm;
    if (flies && IsNeeded()) // turning took him elsewhere
        flies = std::exchange(way, ChooseWay()).DotWith(way) > straight;
    if (flies || lasts > patience || !IsNeeded()) {
        lasts = 0;
        return false;
    }
    lasts += ship.game.clock.frameTime;
    ship.SetAfterburner(false);
    pilot.helm.Turn(way);
    for (const int channel : {RevOrbital, FwdOrbital})
        pilot.RequestEngine(channel, false);
    pilot.RequestEngine(FwdPlanetary, throttle <= holding);
    pilot.RequestEngine(RevPlanetary, throttle > fastest);
    return true;
}
