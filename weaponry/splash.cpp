/*
 * Spreads an explosion's damage over the live objects round its centre, by the distance of their
 * positions, and deals it through ApplyHit like a direct hit.
 */
#include "weaponry/splash.h"

#include "objects/live_object.h"
#include "objects/physics/collidable.h"
#include "weaponry/weapons.h"

void SplashDamage(Weapon& weapon, const TVector<double>& centre,
                  const std::function<bool(const Collidable&)>& spares) {
    const dmWeaponInfo* type = weapon.GetInfo();
    if (!type || type->AreaDamageMaxRadius <= 0)
        return;
    const float inner = type->AreaDamageMinRadius, outer = type->AreaDamageMaxRadius;
    // Whatever is hit may explode and go meanwhile.
    const TArray<Collidable*> near = Collidable::CollidableArray;
    for (Collidable* collidable : near) {
        // The copy may hold pointers to what has gone since, so each is looked up in the current
        // array before it is touched.
        if (Collidable::CollidableArray.IndexOf(collidable) < 0)
            continue;
        const auto* object = dynamic_cast<const LiveObject*>(collidable);
        // What is no live object counts as being at the outer radius and is skipped, so object
        // isn't null further down.
        const double away = object ? (object->GetPosition() - centre).Length() : outer;
        if (away >= outer || spares(*collidable))
            continue;
        RayHit hit;
        hit.collidable = collidable;
        hit.point = object->GetPosition();
        // With radii of 10 and 30, an object 20 metres away gets 1 - 10 / 20 = 0.5. Equal radii
        // would divide by zero and count as whole.
        const bool whole = outer <= inner || away < inner;
        weapon.GetWeapons().ApplyHit(weapon, hit, centre,
                                     whole ? 1 : 1 - (static_cast<float>(away) - inner) / (outer - inner));
    }
}
