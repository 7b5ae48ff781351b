/*
 * Turns an item into an object that stands in the world. Both ways of installing check the
 * conditions first and return null if one fails; then they fill in a record, let Place add it to
 * the location and create the live object, post an event to the scripts and let the ship announce
 * it. A station goes into free space near the ship, while other equipment needs a spot on a
 * deposit, which is looked for on a spiral, on the ground or on the nearest asteroid.
 * ExplainInstalling puts the refusals at a deposit into words and uses the same test for being low
 * and slow.
 */
#include "player/installing.h"

#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/asteroid_surfaces.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "player/marks.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "stations/deposit.h"
#include "world/deposit.h"
#include "world/item.h"
#include "world/position.h"
#include "world/station.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <optional>

namespace {

struct Spot {
    TVector<double> place;
    N5mVector normal; // of the ground; none where nothing can be met
    int asteroid = ArtificialObject::NoAsteroid;
};

bool IsNear(const TVector<double>& one, const TVector<double>& other, double distance) {
    // Squares are compared, which saves the root. Exactly at the distance is no longer near.
    return (one - other).LengthSquared() < distance * distance;
}

bool IsPassive(const dmEquipmentInfo* type) {
    // The cast of a null type gives null, so an item without a type isn't passive and needs no
    // check before the call.
    const auto* weapon = dynamic_cast<const dmWeaponInfo*>(type);
    return weapon && weapon->weaponClass == dmWeaponInfo::Passive;
}

// ---- The record and the live object

ArtificialObject& Place(ShipTarn& ship, std::unique_ptr<dmLocationObject> made, const dmItem& item,
                        const char* name) {
    dmLocation& location = *ship.GetDescription()->location;
    // The name must be settled before the location takes the record over. After that the
    // location's record, not the pointer passed in, is what the live object is created from.
    made->Name = location.world->MakeUniqueName(name);
    made->Brand = item.Name;
    made->Model = item.typeRecord->Model;
    made->typeRecord = item.typeRecord;
    return ship.app.starSystem->GetObjects()->Create(*location.AddObject(std::move(made)));
}

N5cHandle MakeInstallEvent(const char* type, const ShipTarn& ship, const dmItem& item,
                           const ArtificialObject& object) {
    // Holds what both kinds of event share. The callers add their own members and post it, and it
    // can be made only after Place, which gives the object its name.
    const N5cHandle event = MakeEvent(type);
    event.Member("objectType").Set(item.Name);
    event.Member("objectName").Set(object.GetName());
    event.Member("installer").Set(MakeObjectValue(ship.GetDescription()));
    return event;
}

// ---- Free ground

// A spiral round the ship: metres to the side, farther and farther. It begins where the player sees it, but
// never straight ahead, where he takes off.
template <class Test>
std::optional<Spot> Search(const ShipTarn& ship, Test test) {
    // Six tries make a full turn, at 30, 90, 150, 210, 270 and 330 degrees, and each turn lies
    // 37.5 metres farther out than the last. The angles repeat, so 0 never comes up. The first try
    // is 70 metres away, the last of the 37 is 295.
    constexpr float nearest = 70, farthest = 300, step = 6.25f, turn = std::numbers::pi_v<float> / 3;
    float angle = turn / 2;
    for (float away = nearest; away < farthest; away += step, angle += turn) {
        // The offset is in the ship's frame, so the spiral tilts with the ship. The test has to
        // bring each point down to the ground itself.
        const N5mVector side{std::sin(angle) * away, 0, std::cos(angle) * away};
        if (const std::optional<Spot> spot =
                test(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), side))))
            return spot;
    }
    return std::nullopt;
}

// Below a place, where it isn't steep.
std::optional<Spot> FindGround(ShipTarn& ship, const TVector<double>& from) {
    TVector<double> up;
    TVector<double>::GetNormalized(up, ship.GetPosition());
    // The start is raised by 50 metres, as a point level with the ship can lie inside a slope.
    const TVector<double> start = from + up * 50;
    TarnLocation& location = *ship.app.starSystem;
    // How far the surface is from the centre in this direction: a start 5050 from the centre and
    // 60 above the surface gives 4990.
    const double height = start.Length() - location.SurfaceDistance(start, nullptr);
    TVector<double> away;
    Spot spot{TVector<double>::GetNormalized(away, start) * height, {}};
    RayHit hit;
    // The ray runs down through the spot, from a tenth above its distance from the centre to a
    // tenth below. If it meets nothing, the spot is still good but has no normal, and StandOn then
    // goes by the direction from the centre alone.
    if (!Collidable::RayCastAll(spot.place * 1.1, spot.place * 0.9, hit, &ship, AllCollisionKinds))
        return spot;
    constexpr float steepest = 30 * std::numbers::pi_v<float> / 180;
    // The cosine falls as the slope grows, so a small product means steep: at 30 degrees it is
    // about 0.87, and from there on the ground is refused.
    if (hit.normal.DotWith(away.ToFloat()) <= std::cos(steepest))
        return std::nullopt;
    spot.normal = hit.normal;
    return spot;
}

int FindNearestAsteroid(const AsteroidSurfaces& field, const TVector<double>& place,
                        AsteroidSurfaces::Asteroid& nearest) {
    int found = ArtificialObject::NoAsteroid;
    double least = 0;
    field.ForEachAsteroid([&](int index, const AsteroidSurfaces::Asteroid& asteroid) {
        const double away = (asteroid.centre - place).LengthSquared();
        // The first asteroid is taken whatever its distance, since the least one starts at 0 and
        // nothing could be below that. Distances go to the centres, not to the surfaces. In an
        // empty field the caller's asteroid stays untouched.
        if (found == ArtificialObject::NoAsteroid || away < least) {
            found = index;
            least = away;
            nearest = asteroid;
        }
        return true;
    });
    return found;
}

std::optional<Spot> FindSpot(ShipTarn& ship, const ArtificialObject& deposit) {
    constexpr double apart = 50; // metres between two installed objects
    constexpr double reach = 23; // of a rig's arms, which mustn't meet the ship
    const auto isFree = [&](const Spot& spot) {
        // For a ship with a radius of 60 the spot must be at least 83 metres from its position, so
        // the first tries of the spiral can fail.
        if (IsNear(ship.GetPosition(), spot.place, reach + ship.GetRadius()))
            return false;
        for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i) {
            const LiveObject& other = *AllCollection<LiveObject>::Array[i];
            const dmLocationObject* record = other.GetDescription();
            // Only equipment on deposits keeps others away, whoever installed it; ships and the
            // rest don't count.
            if (record && record->kind == ObjectKind::DepositObject &&
                IsNear(other.GetPosition(), spot.place, apart))
                return false;
        }
        return IsNear(spot.place, deposit.GetPosition(), deposit.GetRadius());
    };
    const AsteroidSurfaces* const field = ship.app.starSystem->GetAsteroids();
    if (!field)
        return Search(ship, [&](const TVector<double>& from) {
            const std::optional<Spot> spot = FindGround(ship, from);
            return spot && isFree(*spot) ? spot : std::nullopt;
        });

    AsteroidSurfaces::Asteroid asteroid;
    const int index = FindNearestAsteroid(*field, ship.GetPosition(), asteroid);
    // The ship may be at most 500 metres above the asteroid's radius, or the search isn't begun.
    if (index == ArtificialObject::NoAsteroid ||
        !IsNear(ship.GetPosition(), asteroid.centre, asteroid.radius + 500))
        return std::nullopt;
    const TVector<double> above = Widen(ToWorld(ship.GetOrientation(), {0, 2, 0}));
    return Search(ship, [&](const TVector<double>& from) -> std::optional<Spot> {
        // The spot has no normal here, so what is installed stands straight away from the
        // asteroid's centre.
        Spot spot{{}, {}, index};
        if (!field->TraceAsteroid(index, from + above, asteroid.centre, spot.place) || !isFree(spot))
            return std::nullopt;
        return spot;
    });
}

// It stands between upright and at a right angle to the ground.
N5mQuaternion StandOn(const Spot& spot, const TVector<double>& centre) {
    TVector<double> away;
    // Two directions of length 1 add up to the one halfway between them: on ground that slopes by
    // 20 degrees the object leans by 10.
    N5mVector up = TVector<double>::GetNormalized(away, spot.place - centre).ToFloat() + spot.normal;
    N5mVector::Normalize(up, up);
    N5mVector side;
    // The cross product with a nearly parallel axis would be close to zero and give no usable
    // side, so where up is close to Y, Z takes its place.
    N5mVector::Normalize(side, Cross(up, std::abs(up.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1}));
    return N5mQuaternion().FromMatrix({side, Cross(up, side), up, {}}); // Z is up in all that stands
}

// Low and slow enough.
bool IsDown(const ShipTarn& ship) {
    constexpr float highest = 40, fastest = 10; // metres, metres per second
    return ship.app.starSystem->SurfaceDistance(ship.GetPosition(), nullptr) < highest &&
           ship.GetSpeed() < fastest;
}

} // namespace

bool CanBeInstalled(const dmItem& item) {
    // An item without a type becomes None, which is refused below. Callers may therefore read the
    // type once this has returned true.
    const EquipmentKind kind = item.typeRecord ? item.typeRecord->kind : EquipmentKind::None;
    return kind == EquipmentKind::Station || kind == EquipmentKind::Drill ||
           kind == EquipmentKind::WeaponTower || IsPassive(item.typeRecord);
}

ArtificialObject* InstallObject(ShipTarn& ship, const dmItem& item) {
    constexpr float fastest = 500;                      // metres per second
    constexpr double nearestCentre = 100000, room = 50; // metres
    // Five metres down and twenty back along the ship's own axes, about 20.6 in all. That is
    // within the room demanded below, so the ship itself has to be left out of that check.
    const TVector<double> place = ship.GetPosition() - Widen(ToWorld(ship.GetOrientation(), {0, 5, 20}));
    if (!item.typeRecord || item.typeRecord->kind != EquipmentKind::Station || ship.GetSpeed() > fastest ||
        ship.GetDistanceFromCentre() < nearestCentre)
        return nullptr;
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i)
        if (const LiveObject* other = AllCollection<LiveObject>::Array[i];
            other != &ship && IsNear(other->GetPosition(), place, room))
            return nullptr;

    auto record = std::make_unique<dmStation>();
    const SphericalPosition from = SphericalPosition::FromPoint(place);
    record->Latitude = from.Latitude;
    record->Longitude = from.Longitude;
    // A station's altitude is its distance from the centre, not its height above ground.
    record->Altitude = from.distance;
    record->Orientation = ship.GetOrientation();
    ArtificialObject& object = Place(ship, std::move(record), item, "object");
    const N5cHandle event = MakeInstallEvent("InstallObject", ship, item, object);
    event.Member("object").Set(MakeObjectValue(object.GetDescription()));
    ship.app.vm->PostEvent(event);
    ship.Say(OnBoardComputer::SatelliteLaunch);
    ship.sounds.Play(SeatSounds::InstallSatellite);
    return &object;
}

ArtificialObject* InstallOnDeposit(ShipTarn& ship, ArtificialObject& deposit, const dmItem& item) {
    auto* const record = dynamic_cast<dmDeposit*>(deposit.GetDescription());
    if (!record || !CanBeInstalled(item) || !ship.app.starSystem ||
        item.typeRecord->kind == EquipmentKind::Station) // which floats in space
        return nullptr;
    // Set before the remaining checks, so the deposit is shown in the HUD even if the installing
    // is then refused.
    record->ShowInHud = 1;
    if (!IsDown(ship))
        return nullptr;
    // The loop runs only for passive equipment; drills and towers pass it by.
    for (std::uint32_t i = 0; IsPassive(item.typeRecord) && i < record->depositObjects.Count(); ++i)
        if (const dmDepositObject* other = record->depositObjects[i].Get();
            other && IsPassive(other->typeRecord))
            return nullptr; // one shield is enough
    const std::optional<Spot> spot = FindSpot(ship, deposit);
    if (!spot)
        return nullptr;

    auto made = std::make_unique<dmDepositObject>();
    AsteroidSurfaces::Asteroid asteroid;
    // Latitude and longitude are measured from the asteroid's own centre, so it has to be looked
    // up before they are worked out.
    if (const AsteroidSurfaces* field = ship.app.starSystem->GetAsteroids())
        field->FindAsteroid(spot->asteroid, asteroid);
    const SphericalPosition from = SphericalPosition::FromPoint(spot->place - asteroid.centre);
    made->Latitude = from.Latitude;
    made->Longitude = from.Longitude;
    made->Altitude = spot->asteroid == ArtificialObject::NoAsteroid ? from.distance : 0;
    made->AsteroidIndex = spot->asteroid;
    made->Orientation = StandOn(*spot, asteroid.centre);
    made->DepositName = record->Name;
    made->Hostility = ship.GetDescription()->Hostility; // a tower that is on no side never shoots
    made->typeRecord = item.typeRecord;
    made->ApplyTypeRecord(); // a tower's guns
    // The pointer is given away in the next step, but the deposit still needs the record
    // afterwards. The reference stays good because the location owns it by then.
    dmDepositObject& installed = *made;
    ArtificialObject& object = Place(ship, std::move(made), item, "DepositObject");
    object.SetPosition(spot->place);
    if (auto* equipment = dynamic_cast<DepositObject*>(&object))
        equipment->isPlayers = true;
    record->AddObject(installed);
    const N5cHandle event = MakeInstallEvent("InstallDepositObject", ship, item, object);
    event.Member("depositName").Set(record->Name);
    event.Member("asteroidIndex").Set(spot->asteroid);
    ship.app.vm->PostEvent(event);
    ship.Say(OnBoardComputer::DrillInstalled);
    ship.sounds.Play(SeatSounds::InstallDrill);
    return &object;
}

std::string ExplainInstalling(const ShipTarn& ship, const ArtificialObject* deposit) {
    const dmLocationObject* const record = deposit ? deposit->GetDescription() : nullptr;
    constexpr double known = 20000; // metres: farther away nobody thinks of it
    if (!record || !IsNear(deposit->GetPosition(), ship.GetPosition(), known))
        return Localise("pager_cannot_install");
    const bool isNear = IsNear(deposit->GetPosition(), ship.GetPosition(), deposit->GetRadius());
    // The order matters: the first obstacle is named, and when neither distance nor height is one,
    // what remains is that there is no room. With a radius of 1500, a ship 5 kilometres away is
    // told it is too far.
    const char* const text = !isNear         ? "pager_install_far"
                             : !IsDown(ship) ? "pager_install_high"
                                             : "pager_install_full";
    const std::string named = FillIn(Localise(text), GetShownName(*record).View());
    // Only the text for too far has a second gap, which takes the radius within which the ship
    // must come.
    return isNear ? named : FillIn(named, FormatDistance(deposit->GetRadius(), UnitTexts()).View());
}
