/*
 * Stands in the scene for one rocket, so that shots can meet it. Follow has to keep place,
 * velocity and radius up to date, because TestSegment works with them. OnHit just sets a flag that
 * its launcher can ask for.
 */
#include "weaponry/rocket_proxy.h"

#include "engine/core/game_text.h"
#include "objects/game_scene.h"
#include "objects/physics/sphere_tests.h"
#include "weaponry/weapons.h"
#include "world/location.h"

RocketProxy::RocketProxy(Weapons& launchers, bool hasRecord)
    : PhysicalObject(launchers.owner.game, "Rocket", 1)
    , launchers(launchers) {
    EnterScene();
    const dmLocationObject* const carrier = launchers.owner.GetDescription();
    if (!hasRecord || !carrier || !carrier->location)
        return;
    auto record = std::make_unique<dmLocationObject>();
    record->Name = "Rocket";
    record->Brand = "Ракета"_game;
    record->Hostility = carrier->Hostility;
    record->NeedSave = 0;
    record->ShowInHud = 0;
    record->LoadDistance = 1;
    InitFromDescription(carrier->location->AddObject(std::move(record)));
}

RocketProxy::~RocketProxy() {
    // The location holds the record since AddObject, so it has to be taken out there before this
    // object is gone.
    if (dmLocationObject* const record = GetDescription(); record && record->location)
        record->location->RemoveObject(record);
}

void RocketProxy::Follow(const TVector<double>& place, const N5mVector& velocity, float radius) {
    SetPosition(place);
    SetVelocity(velocity);
    SetDimensions({radius, radius, radius});
    size = radius;
}

bool RocketProxy::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                              CollisionKinds kinds) {
    const auto* const carrier = dynamic_cast<const Collidable*>(&launchers.owner);
    // The caller passes the one to be skipped in hit.collidable; if that is the carrier, the
    // rocket is skipped, too.
    if (!(kinds & CollidesAsShip) || (carrier && hit.collidable == carrier))
        return false;
    // The sphere is tested where it is at the end of the interval. Moving the start along with it
    // allows for its flight: at 300 per second, 0.02 seconds shift it by 6.
    const TVector<double> from = start + Widen(GetVelocity() * hit.duration);
    if (!IntersectSegmentSphere(GetPosition(), size, from, end, hit.point, hit.normal))
        return false;
    hit.collidable = this;
    hit.surfaceVelocity = GetVelocity();
    return true;
}

void RocketProxy::OnHit(const WeaponHit& hit) {
    isHit |= hit.weapon && &hit.weapon->GetWeapons() != &launchers;
}
