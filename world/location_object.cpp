/*
 * Creates the records of placed objects and works out where a record stands, both as indices in
 * the world and as a point around its location's centre. New records have no location until
 * dmLocation::AddObject links them, and the methods here allow for that.
 */
#include "world/location_object.h"

#include "world/ball.h"
#include "world/deposit.h"
#include "world/domna.h"
#include "world/equipment.h"
#include "world/gate.h"
#include "world/ground_materiel.h"
#include "world/location_system.h"
#include "world/perimeter.h"
#include "world/position.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/space_mine.h"
#include "world/station.h"
#include "world/track.h"
#include "world/world.h"

// A record can be destroyed without passing through RemoveObjectAt, so the selection is given up
// here as well.
dmLocationObject::~dmLocationObject() {
    if (GetSelectedWorldObject() == this)
        SelectWorldObject(nullptr);
}

std::unique_ptr<dmLocationObject> dmLocationObject::CreateByKind(ObjectKind kind) {
    switch (kind) {
    case ObjectKind::Gate:
        return std::make_unique<dmGate>();
    case ObjectKind::Station:
        return std::make_unique<dmStation>();
    case ObjectKind::Track:
        return std::make_unique<dmTrack>();
    case ObjectKind::Port:
        return std::make_unique<dmPort>();
    case ObjectKind::Deposit:
        return std::make_unique<dmDeposit>();
    case ObjectKind::Ship:
        return std::make_unique<dmShip>();
    case ObjectKind::DepositObject:
        return std::make_unique<dmDepositObject>();
    case ObjectKind::LandscapeObject:
        return std::make_unique<dmLandscapeObject>();
    case ObjectKind::Perimeter:
        return std::make_unique<dmPerimeter>();
    case ObjectKind::Domna:
        return std::make_unique<dmDomna>();
    case ObjectKind::SmokingObject:
        return std::make_unique<dmSmokingObject>();
    case ObjectKind::SpaceMine:
        return std::make_unique<dmSpaceMine>();
    case ObjectKind::GroundMateriel:
        return std::make_unique<dmGroundMateriel>();
    case ObjectKind::Ball:
        return std::make_unique<dmBall>();
    case ObjectKind::FootballField:
        return std::make_unique<dmFootballField>();
    case ObjectKind::Unknown:
        break;
    }
    // Reached for Unknown and for numbers outside the enumeration, so callers must check for null.
    return nullptr;
}

std::unique_ptr<dmLocationObject> dmLocationObject::CreateForEquipmentKind(EquipmentKind kind) {
    switch (kind) {
    case EquipmentKind::Drill:
    // Drills and towers share one class; the type record tells them apart.
    case EquipmentKind::WeaponTower:
        return std::make_unique<dmDepositObject>();
    case EquipmentKind::Ship:
        return std::make_unique<dmShip>();
    case EquipmentKind::Station:
        return std::make_unique<dmStation>();
    case EquipmentKind::Domna:
        return std::make_unique<dmDomna>();
    case EquipmentKind::SmokingObject:
        return std::make_unique<dmSmokingObject>();
    case EquipmentKind::SpaceMine:
        return std::make_unique<dmSpaceMine>();
    case EquipmentKind::GroundMateriel:
        return std::make_unique<dmGroundMateriel>();
    case EquipmentKind::Port:
        return std::make_unique<dmPort>();
    // Covers None, Weapon, Upgrade and Resources.
    default:
        return nullptr;
    }
}

// Without a type, LoadDistance keeps its value, which is UsualLoadDistance in a new record.
void dmLocationObject::ApplyTypeRecord() {
    if (typeRecord)
        LoadDistance = typeRecord->LoadDistance;
}

// Each index is looked up by itself, so one that isn't found leaves the others usable. An output
// may be null when the caller doesn't need it.
void dmLocationObject::GetIndexPath(int* systemIndex, int* locationIndex, int* index) const {
    int found[3] = {-1, -1, -1};
    if (location) {
        if (location->world)
            found[0] = location->world->systems.IndexOf(location->system);
        if (location->system)
            found[1] = location->system->locations.IndexOf(location);
        // Counts the objects of the same kind that come before this one. In the order gate, ship,
        // gate, ship, the last ship gets 1, not 3. The index therefore changes when an earlier
        // object of its kind is removed.
        int before = 0;
        for (std::uint32_t i = 0; i < location->GetObjectCount() && found[2] < 0; ++i) {
            const dmLocationObject* other = location->GetObject(i);
            if (other == this)
                found[2] = before;
            before += other->kind == kind;
        }
    }
    int* const outputs[] = {systemIndex, locationIndex, index};
    for (int i = 0; i < 3; ++i)
        if (outputs[i])
            *outputs[i] = found[i];
}

// On the ground of a planet with a radius of 3000 km, an Altitude of 200 gives 3000200 m. Where
// GetRadius is 0, or without a location, the result is Altitude itself.
double dmLocationObject::CentreDistance() const {
    return OnGround && location ? Altitude + location->GetRadius() : Altitude;
}

// Worked out from the placement angles, not from `position`, which holds what was last saved of
// the live object.
TVector<double> dmLocationObject::CentrePosition() const {
    return SphericalPosition{Latitude, Longitude, CentreDistance()}.ToPoint();
}
