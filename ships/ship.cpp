/*
 * Runs a ship's frame and keeps its mass, inertia and engine limits in step with its state. Update
 * calls the steps in a fixed order and breaks off early for a ship that isn't loaded, has exploded
 * or is being deleted. The steps work through the ship's own fields and its parts: BindModel hands
 * a new model to the parts that need its nodes, LimitEngines sets what the engines may give, and
 * WeakenTurning how well the ship turns.
 */
#include "ships/ship.h"

#include "objects/game_scene.h"
#include "ships/ship_parts.h"
#include "world/item.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

Ship::Ship(GameScene& game)
    : ComputerizedShip(game)
    , parts(std::make_unique<Parts>(*this)) {
    altitude = 1000; // until it has looked around
}

// Unload runs here while the parts still exist; they go only after this body.
Ship::~Ship() { Unload(); }

dmShip* Ship::GetShipRecord() const { return dynamic_cast<dmShip*>(GetDescription()); }
const Ship::Prototype* Ship::GetType() const { return dynamic_cast<const Prototype*>(GetPrototype()); }
Weapons& Ship::GetWeapons() { return parts->weapons; }
const Weapons& Ship::GetWeapons() const { return parts->weapons; }
AIShip& Ship::GetAI() { return parts->pilot; }
const AIShip& Ship::GetAI() const { return parts->pilot; }
ShipDocking& Ship::GetDocking() { return parts->docking; }
const ShipDocking& Ship::GetDocking() const { return parts->docking; }
ShipEmblems& Ship::GetEmblems() { return parts->emblems; }

Ship::Cannon* Ship::GetCannon(int index) {
    std::vector<Cannon>& cannons = parts->look.cannons;
    return index >= 0 && index < static_cast<int>(cannons.size()) ? &cannons[static_cast<std::size_t>(index)]
                                                                  : nullptr;
}

// ---- A frame. What a step finds was left by those before: the engines' limits by the systems, the air by
// the motion, the pilot's orders by everything else.

void Ship::ReadGodModes() {
    if (const dmShip* record = GetShipRecord()) { // where scripts turn them on and off
        godMode = record->GodsMode;
        fullGodMode = record->FullGM;
    }
}

void Ship::Update() {
    ComputerizedShip::Update();
    if (!IsPlayer())
        RotateWithLocation(); // while it is being loaded, too
    if (!IsLoaded())
        return;
    const float time = game.clock.frameTime;
    ReadGodModes();
    BindModel();
    RefreshMass();
    ChooseShotTests();
    CalmDown(time);
    if (exploded || flags & Deleting) {
        parts->sounds.Stop();
        parts->docking.LetGo();
        return SetPhysicsEnabled(false);
    }
    ChooseFlightModel();
    LandAsSaved();
    parts->docking.Load();
    LimitEngines(time);
    parts->air.Update(time);
    parts->gear.Update(time);
    parts->power.Update(time);
    parts->look.Update(time);
    parts->emblems.Update();
    UpdateCannonNodes();
    parts->flames.Update(time);
    parts->glow.Update(time);
    parts->sounds.Update();
    for (ShipTowerAI& gunner : parts->gunners)
        gunner.Update(time);
    parts->weapons.Update();
    parts->hullFire.Update(time);
    WeakenTurning(time);
    parts->pilot.Update();
    parts->damage.system.Update(time);
    parts->damage.FitCollisionPoints();
    parts->fires.Update(time);
}

void Ship::UpdateSprings(float step) {
    if (!parts->docking.Step(step))
        return ComputerizedShip::UpdateSprings(step);
    SetEngineStates(0); // the flames would stay as they were before
}

void Ship::BindModel() {
    N5tNode* const model = IsInScene() && !IsInstantiating() ? GetModelNode() : nullptr;
    // Binding happens only on a change. Null, out of the scene or while it is being instantiated,
    // is passed on to the parts too, except to the damage system, which has UnbindModel for that.
    if (model == boundModel)
        return;
    if (boundModel)
        parts->damage.system.UnbindModel();
    boundModel = model;
    parts->look.BindModel(model);
    parts->emblems.BindModel(model);
    parts->flames.BindModel(model);
    parts->weapons.BindToModel(model);
    if (model)
        parts->damage.system.BindModel();
}

void Ship::UpdateCannonNodes() {
    if (!boundModel || parts->look.cannons.empty())
        return;
    // The weapons are bound anew while the cannons stand posed, since BindModel binds them without
    // a pose; Unpose ends it.
    parts->look.Pose();
    parts->weapons.BindToModel(boundModel);
    parts->look.Unpose();
}

void Ship::RefreshMass() {
    if (!IsPlayer())
        return;
    float mass = parts->weapons.GetTotalMass();
    const auto add = [&mass](const RecordList<dmItem>& items) {
        for (const dmItem& item : items)
            mass += item.typeRecord ? item.typeRecord->Mass : 0;
    };
    if (const dmShip* record = GetShipRecord()) {
        add(record->Cargo);
        add(record->Upgrades);
    }
    // Taken before the exchange, since GetMass counts equipmentMass. With 9000 of its own,
    // equipment that goes from 1000 to 3000 scales the inertia by 12000 / 10000 = 1.2.
    const float before = GetMass();
    if (std::exchange(equipmentMass, mass) != mass)
        ScaleInertia(GetMass() / before);
}

float Ship::GetMass() const { return ComputerizedShip::GetMass() + equipmentMass; }

void Ship::SetupFlightModel() {
    ComputerizedShip::SetupFlightModel();
    // RefreshMass scales only by changes, so a new inertia must take in here the equipment already
    // counted.
    ScaleInertia(GetMass() / ComputerizedShip::GetMass());
}

void Ship::ScaleInertia(float factor) {
    N5mMatrix inertia = GetInertia(), inverse;
    for (unsigned row = 0; row < 3; ++row)
        inertia.Row(row) *= factor;
    SetInertia(inertia, N5mMatrix::Inverse(inverse, inertia));
}

// Far from the player nobody sees what is in a shot's way. The distance is smaller than it looks.
void Ship::ChooseShotTests() {
    const DynamicShip* player = IsPlayer() ? nullptr : FindPlayerDynamicShip();
    constexpr double far = 15000; // square metres
    // Squares are compared: the root of 15000 is about 122 metres. Without a player, or for the
    // player's own ship, shots meet everything.
    const bool unseen = player && (GetPosition() - player->GetPosition()).LengthSquared() > far;
    parts->weapons.collisionMode = unseen ? Weapons::MeetTargetOnly : Weapons::MeetAll;
}

void Ship::CalmDown(float time) {
    alert = std::max(alert - 0.01f * time, 0.0f);
    // An alert of 1.5 needs 50 seconds to fall to 1; just below that the ship steers again.
    steeringAllowed = alert < 1;
}

float Ship::GetPowerFactor(int channel) const {
    const dmShip* record = GetShipRecord();
    const float least = record && record->RelaxedNoFuel ? 0.1f : 0;
    constexpr float empty = 0.0001f;
    // The first match decides, so an empty tank outranks broken engines.
    if (IsPlayer() && parts->power.fuel < empty)
        return least;
    if ((channel == FwdOrbital && !IsSystemWorking(OrbitalEngines)) ||
        (channel == FwdPlanetary && !IsSystemWorking(PlanetaryEngines)))
        return least;
    // The manoeuvre engines and their channels must run in the same order: channel PitchUp + 2
    // asks for system FirstManoeuvreEngine + 2.
    if (channel >= PitchUp && GetPhysicsMode() == PhysicsMode::Simulator &&
        !IsSystemWorking(FirstManoeuvreEngine + channel - PitchUp))
        return 0;
    return IsSystemWorking(FuelSystem) ? 1 : 0.5f;
}

void Ship::LimitEngines(float time) {
    constexpr float least = 0.0001f; // throttles are parts of it
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        Engine& engine = GetEngine(channel);
        engine.powerFactor = GetPowerFactor(channel);
        // Closes the gap at the same pace for any frame rate: 0.9 to the power of 20 leaves about
        // 12% of it after a second.
        engine.maximum +=
            (engine.powerFactor * engine.baseMaximum - engine.maximum) * std::pow(0.9f, 20 * time);
        engine.maximum = std::max(engine.maximum, least);
        const bool ignoresDamage = limitToBaseMaximum && !IsPlayer();
        // With limitToBaseMaximum, a ship that isn't the player's may exceed its weakened maximum,
        // up to the base one.
        engine.current = std::min(engine.current, ignoresDamage ? engine.baseMaximum : engine.maximum);
    }
}

void Ship::WeakenTurning(float time) {
    const bool suffers =
        !IsPlayer() && GetPhysicalGroup() == NoGroup && parts->damage.system.GetMaxActiveLevel() > 0;
    // Sinks from 1 to 0.5 in 5 seconds and recovers at the same pace. A value already below 0.5
    // stays, since the inner min keeps the floor from lifting it.
    turnPower = suffers ? std::max(turnPower - 0.1f * time, std::min(turnPower, 0.5f))
                        : std::min(turnPower + 0.1f * time, 1.0f);
}
