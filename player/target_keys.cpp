#include "player/target_keys.h"

#include "app/game_app.h"
#include "hudmenus/hud.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "weaponry/weapons.h"
#include "world/selection.h"

#include <algorithm>
#include <cmath>

namespace {

// What the display may show of the player's surroundings.
dmLocationObject* GetKnownRecord(const StaticObject& object, const ShipTarn& ship) {
    dmLocationObject* record = &object != &ship ? object.GetDescription() : nullptr;
    return record && record->ShowInHud ? record : nullptr;
}

void Select(ShipTarn& ship, dmLocationObject* record) {
    if (ship.app.hud && ship.app.hud->menu)
        ship.app.hud->menu->SetSelectedObject(record);
    SelectWorldObject(record);
    ship.GetWeapons().StopLockSecondary(true);
}

bool Fits(TargetKey key, const ShipTarn& ship, const StaticObject& object, const dmLocationObject& record) {
    const bool isShip = record.kind == ObjectKind::Ship;
    switch (key) {
    case TargetKey::Enemy:
        return record.Hostility == Enemy &&
               (isShip || record.kind == ObjectKind::GroundMateriel ||
                record.kind == ObjectKind::DepositObject || record.kind == ObjectKind::SpaceMine);
    case TargetKey::Attacker:
        return isShip && ship.warnings.IsAttacker(object);
    case TargetKey::EnemyCruiser:
        return record.Hostility == Enemy && record.kind == ObjectKind::Station;
    case TargetKey::FriendlyCruiser:
        return record.Hostility == Friend && record.kind == ObjectKind::Station;
    }
    return false;
}

} // namespace

void SelectTarget(ShipTarn& ship, TargetKey key) {
    dmLocationObject* nearest = nullptr;
    double least = 0;
    for (std::uint32_t i = 0; i < AllCollection<StaticObject>::Array.Count(); ++i) {
        const StaticObject& object = *AllCollection<StaticObject>::Array[i];
        dmLocationObject* record = GetKnownRecord(object, ship);
        if (!record || !Fits(key, ship, object, *record))
            continue;
        const double away = (object.GetPosition() - ship.GetPosition()).LengthSquared();
        if (!nearest || away < least) {
            nearest = record;
            least = away;
        }
    }
    if (nearest)
        Select(ship, nearest);
}

void SelectTargetByCursor(ShipTarn& ship) {
    const ScreenView view{ship.GetViewMatrix(), ship.GetProjectionMatrix()};
    const N5mVector cursor = ship.GetPointer() * 0.01f;
    dmLocationObject* nearest = nullptr;
    float least = 0;
    for (std::uint32_t i = 0; i < AllCollection<StaticObject>::Array.Count(); ++i) {
        const StaticObject& object = *AllCollection<StaticObject>::Array[i];
        dmLocationObject* record = GetKnownRecord(object, ship);
        if (!record || record->kind == ObjectKind::LandscapeObject)
            continue;
        const N5mVector way = (object.GetPosition() - ship.GetPosition()).ToFloat();
        const ScreenView::Place place = view.Project(ToBody(ship.GetOrientation(), way));
        if (place.depth <= 0)
            continue;
        const float size = std::max(object.GetRadius() * view.projection.x.x / place.depth, 0.06f);
        const float across = std::abs(place.x - cursor.x), down = std::abs(place.y - cursor.y);
        if (across > size / 2 || down > size * 2 / 3)
            continue;
        if (!nearest || place.depth < least) {
            nearest = record;
            least = place.depth;
        }
    }
    if (nearest)
        Select(ship, nearest);
}
