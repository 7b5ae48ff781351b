/*
 * Flies rockets along a curve to a moving target, or straight ahead where the collision mode is
 * MeetTargetOnly. Begin fixes the directions of departure and arrival, which FlyCurve needs in
 * each step. Fly divides the frame into short steps. HasPassedEnemy then looks at the stretch from
 * lookedAt to place, and may set the rocket back on it.
 */
#include "weaponry/rockets.h"

#include "engine/core/random.h"
#include "objects/live_object.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>

void RocketLauncher::Begin(Missile& missile) {
    const auto scatter = [] { return 0.1f * (2 * RandomFraction() - 1); };
    const TVector<double> end = missile.target.ResolvePoint();
    missile.departure = missile.direction;
    // The scatter is up to 0.1 along each axis of a unit vector, so rockets of one salvo come in
    // on different ways.
    missile.arrival =
        WithLength(Towards(GetOwner().GetPosition(), end) + N5mVector{scatter(), scatter(), scatter()}, 1);
    // Where nobody sees them, they fly to where their target was.
    missile.isStraight = GetWeapons().collisionMode == Weapons::MeetTargetOnly;
    if (missile.isStraight)
        missile.direction = Towards(missile.place, end);
}

void RocketLauncher::OnLaunched() {
    if (canBeShot)
        TellScripts("RocketFired");
}

void RocketLauncher::OnGone(Missile&) {
    if (canBeShot)
        TellScripts("RocketDestroyed");
}

bool RocketLauncher::Fly(Missile& missile, float time) {
    if (missile.isStraight) {
        missile.speed = speed;
        missile.place += Widen(missile.direction * (speed * time));
        return true;
    }
    constexpr float longest = 0.005f; // seconds: so all frame rates give the same way
    // A frame of 0.016 seconds makes four steps of 0.004. At least one is made, or the division
    // below would be by zero.
    const int steps = std::max(static_cast<int>(std::ceil(time / longest)), 1);
    for (int i = 0; i < steps; ++i)
        FlyCurve(missile, time / static_cast<float>(steps));
    return true;
}

// From the muzzle to the target, wherever that is by now. It leaves along the barrel and arrives from ahead.
void RocketLauncher::FlyCurve(Missile& missile, float time) {
    // A tenth of full speed at the start, 55 percent at a quarter of the curve, all of it from the
    // end on.
    missile.speed = speed * (0.1f + 0.9f * std::sqrt(std::min(missile.curve, 1.0f)));
    const float way = (missile.speed + missile.drift.Length()) * time;
    if (missile.curve >= 1) {
        missile.direction = missile.arrival;
        missile.place += Widen(missile.direction * way);
        return;
    }
    const TVector<double> end = missile.target.ResolvePoint();
    const TVector<double> first = Widen(missile.departure * 50), last = Widen(missile.arrival * 1800);
    // A cubic Hermite curve: start at 0, end at 1, with first and last as its slopes there. The
    // end is asked for anew in each step, so the curve bends along with the target.
    const auto at = [&](double t) {
        const double t2 = t * t, t3 = t2 * t;
        return missile.start * (2 * t3 - 3 * t2 + 1) + end * (3 * t2 - 2 * t3) + first * (t3 - 2 * t2 + t) +
               last * (t3 - t2);
    };
    constexpr double probe = 0.0005;
    // Metres per unit of the curve here, measured over a tiny step. It turns way into progress: 2
    // metres at 2000 per unit add 0.001. Where the curve hardly moves, it is finished at once.
    const double length = (at(missile.curve + probe) - at(missile.curve)).Length() / probe;
    missile.curve += static_cast<float>(length > 1 ? way / length : 1);
    const TVector<double> next = missile.curve >= 1 ? end : at(missile.curve);
    if (!(next == missile.place))
        missile.direction = Towards(missile.place, next);
    missile.place = next;
}

// The fuse: it explodes in the moment in which it is as near to somebody of another side as it will get.
bool RocketLauncher::HasPassedEnemy(Missile& missile) const {
    const dmWeaponInfo* const type = GetInfo();
    const dmLocationObject* const own = GetOwner().GetDescription();
    const TVector<double> way = missile.place - missile.lookedAt;
    const double length = way.Length();
    // The fuse stays off until the rocket has flown farther than its own blast reaches.
    if (!type || !own || missile.travelled <= type->AreaDamageMaxRadius || length <= 0)
        return false;
    const float fuse = (type->AreaDamageMinRadius + type->AreaDamageMaxRadius) * 2 / 3;
    const TVector<double> ahead = way * (1 / length);
    for (const LiveObject* object : AllCollection<LiveObject>::Array) {
        const dmLocationObject* const record = object->GetDescription();
        if (object == &GetOwner() || !record || record->Hostility == own->Hostility)
            continue;
        const TVector<double> offset = object->GetPosition() - missile.lookedAt;
        const double passed = offset.DotWith(ahead);
        // Counts if the nearest point lies within this stretch, not before it or at its end. The
        // first match in the list ends the search.
        if (passed < 0 || passed >= length || (offset - ahead * passed).Length() >= fuse)
            continue;
        missile.place = missile.lookedAt + ahead * passed;
        return true;
    }
    return false;
}

// Rockets don't set each other off.
bool RocketLauncher::Spares(const Collidable& near, const Collidable*) const {
    return dynamic_cast<const RocketProxy*>(&near) != nullptr;
}
