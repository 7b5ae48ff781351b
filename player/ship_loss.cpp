/*
 * Picks the one pager message that tells the player how his ship was lost. TellWhyItIsLost tries
 * the causes in turn and stops at the first that fits; TellOfCrash and TellWho refine it for
 * collisions and for objects with a name. When no cause fits, nothing is shown.
 */
#include "player/ship_loss.h"

#include "engine/core/string_table.h"
#include "game/running_game.h"
#include "objects/scenario.h"
#include "planets/ground.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "ships/ship.h"
#include "stations/meteors.h"

namespace {

void TellWho(const ShipTarn& ship, const char* textId, const char* withoutName, const LiveObject* who) {
    // Either may be null: something struck that is no LiveObject arrives here as null, and the
    // message without a name is used.
    const dmLocationObject* const record = who ? who->GetDescription() : nullptr;
    const N5String name = record ? GetShownName(*record) : N5String();
    if (name.IsEmpty())
        ship.ShowOnPager(withoutName);
    else if (ship.app.scenario)
        ship.app.scenario->pager.Add(FillIn(Localise(textId), name.View()));
}

void TellOfCrash(const ShipTarn& ship, const Collidable& met) {
    if (const auto* ground = dynamic_cast<const PlanetGround*>(&met))
        ship.ShowOnPager(ground->IsSea(ship.GetPosition()) ? "pager_hit_sea" : "pager_hit_ground");
    else if (dynamic_cast<const Meteors*>(&met))
        ship.ShowOnPager("pager_hit_by_meteors");
    else if (met.GetCollisionKind() == CollidesAsAsteroids)
        ship.ShowOnPager("pager_hit_rock");
    else
        TellWho(ship, "pager_crashed", "pager_crashed_somewhere", dynamic_cast<const LiveObject*>(&met));
}

} // namespace

void TellWhyItIsLost(const ShipTarn& ship) {
    const LiveObject* const attacker = ship.GetAttacker();
    // A damage ratio of 1 or more rules out the storm and the giant below.
    const bool isWhole = ship.GetDamageRatio() < 1;
    // What it struck goes before who shot at it: a ship under fire that hits the ground is told of
    // the ground.
    if (const Collidable* met = ship.GetMet())
        TellOfCrash(ship, *met);
    else if (attacker == &ship)
        ship.ShowOnPager("pager_own_shot");
    else if (attacker)
        TellWho(ship, "pager_shot_down", "pager_shot", attacker);
    else if (isWhole && ship.warnings.IsInStorm())
        ship.ShowOnPager("pager_torn");
    else if (isWhole && ship.warnings.IsDeepInGiant())
        ship.ShowOnPager("pager_crushed");
    else if (ship.GetAtmosphereHeat() >= 1)
        ship.ShowOnPager("pager_overheated");
    else if (!isWhole)
        ship.ShowOnPager(ship.HasBurningFire() ? "pager_burnt_out" : "pager_worn_out");
    else if (ship.app.multiplayer.session)
        ship.ShowOnPager("pager_crashed_somewhere");
}
