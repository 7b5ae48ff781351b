#include "ai/pull_up.h"

#include "ai/ai_ship.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

bool PullUp::IsNeeded() const {
    const Ship& ship = pilot.ship;
    const TarnLocation* const place = ship.game.starSystem.get();
    const dmShip* const record = ship.GetShipRecord();
    return ship.IsPlayer() && pilot.GetTaskCount() == 1 && (!record || record->AIQueue.IsEmpty()) &&
           ship.nearSurface && !ship.HasCollidable() && !pilot.ship.GetDocking().HoldsShip() && place &&
           !place->HasStar() && place->Gravity(ship.GetPosition()).Length() > 1;
}

// Metres along a way, as far as it matters, that are free of ground.
static float FindRoom(const Ship& ship, const N5mVector& way) {
    constexpr float step = 500, far = 5000, over = 50;
    float room = step;
    while (room < far &&
           ship.game.starSystem->SurfaceDistance(ship.GetPosition() + Widen(way * room), nullptr) > over)
        room += step;
    return room;
}

// Straight on if it can be, else to the side where the hills are farthest.
N5mVector PullUp::ChooseWay() const {
    constexpr float climb = 0.1736f; // as a sine
    constexpr float side = 0.5236f;  // radians
    const N5mQuaternion& axes = pilot.ship.GetOrientation();
    const N5mVector up = pilot.ship.GetLocalUp(), nose = ToWorld(axes, {0, 0, 1});
    const N5mVector flat = nose - up * nose.DotWith(up);
    const N5mVector ahead = WithLength(flat.Length() > 0.1f ? flat : ToWorld(axes, {0, 1, 0}), 1);
    N5mVector best;
    float most = 0;
    for (const int turn : {0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 6}) {
        const float angle = side * static_cast<float>(turn);
        const N5mVector along = ahead * std::cos(angle) + Cross(up, ahead) * std::sin(angle);
        const N5mVector tried = along * std::sqrt(1 - climb * climb) + up * climb;
        if (const float room = FindRoom(pilot.ship, tried); room > most) {
            most = room;
            best = tried;
        }
    }
    return best;
}

bool PullUp::Step(AIShipTask& ended) {
    constexpr float patience = 10;                // seconds, for a ship that doesn't obey
    constexpr float holding = 0.25f, fast = 0.3f; // of the throttle: slower it would fall
    constexpr float straight = 0.9995f, calm = 0.1f;
    constexpr float reach = 2000; // metres
    Ship& ship = pilot.ship;
    if (lasts == 0 && IsNeeded())
        way = ChooseWay();
    const float throttle = ship.GetEngine(FwdPlanetary).GetThrustFraction();
    const bool flies = ToWorld(ship.GetOrientation(), {0, 0, 1}).DotWith(way) > straight &&
                       throttle > holding && throttle < fast && ship.GetAngularVelocity().Length() < calm;
    if (flies || lasts > patience || !IsNeeded()) {
        lasts = 0;
        return false;
    }
    lasts += ship.game.clock.frameTime;
    pilot.helm.Turn(ended.FlyToward(way * reach, reach).heading);
    for (const int channel : {RevOrbital, FwdOrbital})
        pilot.RequestEngine(channel, false);
    pilot.RequestEngine(FwdPlanetary, throttle <= holding);
    pilot.RequestEngine(RevPlanetary, throttle >= fast);
    return true;
}
