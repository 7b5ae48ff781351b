#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/turning_ground.h"
#include "ships/ship_parts.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <utility>

// From the record and the type into the ship, and back.

std::unique_ptr<LiveObject::Prototype> Ship::CreatePrototype(const N5String& file) {
    return std::make_unique<Prototype>(file, game.settingsPath);
}

template <class Exchange>
void Ship::ExchangeState(dmShip& record, Exchange exchange) {
    exchange(record.Fuel, parts->power.fuel);
    exchange(record.Energy, parts->power.energy);
    exchange(record.Hovers, hovers);
    exchange(record.BoosterCharge, afterburnerCharge);
    exchange(record.Hull, parts->damage.hull);
    exchange(record.FakeFire, parts->hullFire.fake);
    exchange(record.FakeAtmoFire, parts->air.fakeFire);
    exchange(record.FakeAtmoFireIntensity, parts->air.fakeFireIntensity);
    exchange(record.DefenceShield, shieldOn);
}

// Loading begins at the end: it needs all that is set here.
void Ship::InitFromDescription(dmLocationObject* newRecord) {
    WaitForLoad();
    ComputerizedShip::InitFromDescription(newRecord);
    dmShip* const record = GetShipRecord();
    if (!record)
        return;
    ExchangeState(*record, [](const auto& saved, auto& live) { live = saved; });
    ReadGodModes();
    if (record->DockingObjectName.IsEmpty())
        RiseFromGround();
    SetVisible(!record->Hidden);
    if (!record->Physics)
        SetPhysicsEnabled(false);
    parts->power.fuel = std::clamp(parts->power.fuel, 0.0f, 1.0f);
    afterburnerCharge = std::clamp(afterburnerCharge, 0.0f, 1.0f);
    parts->hullFire.fake = std::clamp(parts->hullFire.fake, 0.0f, 1.0f);
    parts->air.fakeFireIntensity = std::clamp(parts->air.fakeFireIntensity, 0.0f, 1.0f);
    parts->pilot.SetLevel(record->Level);
    const auto* type = dynamic_cast<const dmShipInfo*>(record->typeRecord);
    hasShield = type && type->DefenceShield;
    shieldOn &= hasShield;
    parts->pilot.LoadTasks();
    if (type)
        Load(type->Model);
}

void Ship::SaveToDescription() {
    ComputerizedShip::SaveToDescription();
    dmShip* const record = GetShipRecord();
    if (!record || !IsLoaded() || isReplaced)
        return;
    ExchangeState(*record, [](auto& saved, const auto& live) { saved = live; });
    record->Hidden = !IsVisible() && !exploded;
    record->Physics |= IsPhysicsEnabled(); // off by a script, but a film may have turned it on since
    record->Burning = IsPlayer() ? HasBurningFire() : IsHullBurning();
    record->Level = parts->pilot.GetLevel();
    const auto* const site = dynamic_cast<const LiveObject*>(GetCollidable());
    if (!IsPlayer() && site && site->GetDescription() && !StandsOnGround())
        record->StandsOn = site->GetDescription()->Name;
    parts->systems.Save(*record);
    parts->docking.Save();
}

// ---- Around a save

void Ship::SaveState(dmLocationObject& saved) {
    const double altitude = saved.Altitude;
    ComputerizedShip::SaveState(saved);
    if (&saved != GetDescription())
        return;
    // One that a mission or a saved game has just put onto the ground says so already, and is still on its
    // way there: its altitude counts from the ground.
    if (IsPlayer() || !saved.OnGround) {
        SetRecordOnGround(StandsOnGround());
        standsWhileSaved = saved.OnGround != 0;
    } else {
        saved.Altitude = altitude;
    }
    if (IsLoaded())
        parts->pilot.SaveTasks();
}

void Ship::AfterSave(dmLocationObject& saved) {
    if (std::exchange(standsWhileSaved, false) && &saved == GetDescription())
        SetRecordOnGround(false);
    if (dmShip* const record = GetShipRecord(); &saved == record && HasCollidable())
        record->StandsOn = {}; // else it isn't back there yet
}

// Of its middle, in centimetres: loaded and saved again, it is the same. On level ground it is always half of
// the ship's height.
double Ship::GetStandingAltitude() const {
    const double own = GetDimensions().y / 2;
    const bool onBuilding = dynamic_cast<const LiveObject*>(GetCollidable()) && game.starSystem;
    const double above = onBuilding ? game.starSystem->SurfaceDistance(GetPosition(), nullptr) : own;
    return std::max(std::round(above * 100) / 100, own);
}

// Only saved games say that a ship stands: then its altitude counts from the ground, and on an asteroid of a
// planet's ring from the height of that.
void Ship::SetRecordOnGround(bool on) {
    dmLocationObject& record = *GetDescription();
    if (!on && !record.OnGround)
        return; // it has its altitude already
    const bool wasOnGround = std::exchange(record.OnGround, on) != 0;
    const bool onPlanet = on && record.location->kind == LocationKind::Planet &&
                          !dynamic_cast<const TurningGround*>(GetCollidable());
    if (onPlanet)
        record.Altitude = GetStandingAltitude();
    else if (wasOnGround != on || GetPosition() != record.CentrePosition()) // or the last digits would change
        record.Altitude = GetDistanceFromCentre() - (on ? record.location->GetRadius() : 0);
}

// ---- The type. All of it on the loader thread; until it is through, the ship does nothing.

void Ship::InitFromPrototype(LiveObject::Prototype* prototype) {
    ComputerizedShip::InitFromPrototype(prototype);
    boundModel = nullptr; // for new parts
    const Prototype* type = GetType();
    const dmShip* record = GetShipRecord();
    parts->systems.Load(record, type ? type->ports.size() : 0);
    if (type) {
        parts->look.Load(*type);
        parts->gunners.clear();
        for (int cannon = 0; GetCannon(cannon); ++cannon)
            parts->gunners.emplace_back(*this, cannon);
        parts->flames.Load(*type);
        parts->glow.Load(*type);
        parts->hullFire.Load(*type);
        parts->sounds.Load(type->engineSound);
    }
    parts->damage.system.applyEffects = !parts->hullFire.IsPresent();
    if (record && record->Burning && !IsPlayer())
        parts->hullFire.Ignite();
    ReloadWeapons();
    parts->damage.Load();
    if (IsPlayer() && !(record && record->Burning))
        parts->damage.PutOutFires();
}

void Ship::ReloadWeapons() {
    const Prototype* type = GetType();
    dmShip* const record = GetShipRecord();
    if (!type || !record)
        return parts->weapons.Clear();
    parts->weapons.LoadShipWeapons(type->ports, *record);
    parts->weapons.BindToModel(boundModel);
    if (IsLoaded() && parts->weapons.events)
        parts->weapons.events->OnReloaded(parts->weapons);
}

void Ship::RemoveFromScene() {
    WaitForLoad();
    ComputerizedShip::RemoveFromScene();
    BindModel();
    parts->damage.system.UnbindModel(); // gives its textures back
}

ResourceCache* Ship::GetModelStore() {
    auto* type = dynamic_cast<Prototype*>(GetPrototype());
    return type ? &type->resources : nullptr;
}
