/*
 * Finds what a shot meets and passes the damage on. TestShotCollision normally asks all
 * collidables; in MeetTargetOnly mode, away from the player, it asks just the deposits and the
 * target. ApplyHit remembers whom the owner struck last, and HasJustHit answers from that memory.
 */
#include "effects/sparks.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/collidable.h"
#include "stations/deposit.h"
#include "weaponry/weapons.h"

#include <algorithm>

bool Weapons::TestShotCollision(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                                Collidable* skipped, LiveObject* target, CollisionKinds kinds) const {
    hit.queryKind = RayHit::ShotQuery;
    auto* const aim = collisionMode == MeetTargetOnly ? dynamic_cast<Collidable*>(target) : nullptr;
    // Without a target that can be hit, or without a player's ship, this stays null and the full
    // test below is used.
    const DynamicShip* const player = aim && aim != skipped ? FindPlayerDynamicShip() : nullptr;
    // In slow frames it comes from far behind his cover and ends far behind him.
    const auto passesPlayer = [&] {
        constexpr double seen = 100; // metres from him
        const TVector<double> way = end - start, there = player->GetPosition() - start;
        // The nearest point on the way as a fraction, held between 0 and 1 so that the distance is
        // to the segment and not to the endless line. The 1e-6 covers a shot that hasn't moved.
        const double part = there.DotWith(way) / std::max(way.LengthSquared(), 1e-6);
        return (there - way * std::clamp(part, 0.0, 1.0)).Length() <= seen;
    };
    if (player && !passesPlayer()) {
        TVector<double> reach = end;
        bool any = false;
        const auto meet = [&](Collidable& collidable) {
            RayHit found;
            // TestSegment reads whom to skip from here and writes whom it met to the same field,
            // so each test needs a fresh hit.
            found.collidable = skipped;
            found.queryKind = hit.queryKind;
            found.duration = hit.duration;
            if (!collidable.TestSegment(start, reach, found, kinds))
                return;
            // Later tests end here, so the nearest hit wins: if a shield stops the shot after 300
            // of 1000 metres, the target is tested on those 300 alone.
            reach = found.point;
            hit = found;
            any = true;
        };
        for (Deposit* const deposit : AllCollection<Deposit>::Array) // whose shield may cover it
            meet(*deposit);
        meet(*aim);
        return any;
    }
    return Collidable::RayCastAll(start, end, hit, skipped, kinds);
}

static int GetSide(const LiveObject& object) {
    const dmLocationObject* const record = object.GetDescription();
    return record ? record->Hostility : Neutral;
}

void Weapons::ApplyHit(Weapon& weapon, const RayHit& hit, const TVector<double>& shotOrigin, float damage) {
    if (remote)
        return;
    // The owner's factor applies to all kinds but Secondary.
    if (weapon.kind != Weapon::Secondary)
        damage *= owner.GetDamageCoef();
    if (auto* self = dynamic_cast<Collidable*>(&owner))
        self->OnShotLanded();
    auto* const struck = dynamic_cast<LiveObject*>(hit.collidable);
    // Guns also shoot through the hull on which they stand: a ship that is parked on its other side isn't
    // meant.
    const bool isGuest = struck && struck->IsGuestOf(owner) && !owner.Fights(*struck);
    if (!hit.collidable || isGuest)
        return;
    // Striking something that isn't a LiveObject empties this, and the earlier hit is forgotten.
    lastHit = LiveObjectPointer(struck);
    lastHitTime = owner.game.clock.gameTime;
    lastHitSide = GetSide(owner);
    if (owner.GetDescription() && !(struck && struck->IsShieldOn()))
        owner.game.AddTask(new Sparks(hit.point, hit.normal, Normalized((shotOrigin - hit.point).ToFloat()),
                                      hit.surfaceVelocity));
    hit.collidable->OnHit({&owner, &weapon, hit.point, damage, hit.normal, weapon.GetInfo()});
}

bool Weapons::HasJustHit(const LiveObject& object) const {
    constexpr double just = 20; // seconds
    // The side is the owner's at the time of the hit; if he has changed sides since, it no longer
    // counts.
    return lastHit.Get() == &object && lastHitSide == GetSide(owner) &&
           owner.game.clock.gameTime - lastHitTime < just;
}
