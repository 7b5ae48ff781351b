/*
 * Keeps a ship's engines, speeds and flags between steps, and leads them from a saved record
 * through loading and flight back into the record. InitFromDescription reads throttles as parts of
 * default maxima, and InitFromPrototype rescales them once the type is known. In a frame
 * UpdateControls gathers the requests, UpdateSprings runs an arcade or simulator step, and
 * ResetControls clears what was asked for; the order matters, because the bank's change is
 * measured between the first and the last. The estimates of stopping and turning only read this
 * state.
 */
#include "objects/flight/dynamic_ship.h"

#include "effects/flares.h"
#include "engine/core/ini_cache.h"
#include "objects/flight/arcade_step.h"
#include "objects/flight/ship_prototype.h"
#include "objects/flight/simulator_step.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "world/ship.h"

#include <cmath>

namespace {

// Before the ship's type is known. No maximum is 0: as parts of them the throttles of a record wait for it.
constexpr ShipEngine DefaultEngine(int channel) {
    // Both tables are indexed by channel, so their order must follow the channel numbers, and each
    // channel below EngineChannelCount needs an entry.
    constexpr float maxima[] = {100, 10000, 100, 10000, 1, 1, 1, 1, 1, 1, 30, 30, 30, 30};
    constexpr float accelerations[] = {3, 10, 3, 10, 1, 1, 1, 1, 1, 1, 5, 5, 1, 1};
    ShipEngine engine;
    engine.maximum = maxima[channel];
    engine.acceleration = accelerations[channel];
    return engine;
}

constexpr float BoosterFactor = 1.5f; // of the afterburner, with the upgrade

// What flew faster in a record than its engine alone did so with the afterburner.
float FindAfterburnerLevel(const dmShip& record, float fastest) {
    // A recorded speed of 150 with full throttle and a fastest of 100 gives 0.5. The check for the
    // least speed also keeps the division away from 0.
    const float held = record.Engines[FwdPlanetary] * fastest;
    constexpr float least = 1; // metres per second
    if (held < least || record.Engines[FwdOrbital] > 0)
        return 0;
    return std::max(record.LinearVelocity.Length() / held - 1, 0.0f);
}

} // namespace

DynamicShip::DynamicShip(GameScene& game)
    : PhysicalObject(game, "Ship", 100) {
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        engines[channel] = DefaultEngine(channel);
    SetMass(10000);
    SetSphereInertia(20);
    SetOrientation(N5mQuaternion().SetAxisAngle({1, 0, 0}, M_PI / 2));
}

DynamicShip::~DynamicShip() { Unload(); }

void DynamicShip::LeaveSolver() {
    LeavePhysics();
    LeaveCollisions();
}

DynamicShip* FindPlayerDynamicShip() {
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
        if (ship->IsPlayer())
            return ship;
    return nullptr;
}

// Up leads away from the origin of the coordinates. It is worked out in double and becomes a float
// only as a direction.
N5mVector DynamicShip::GetLocalUp() const {
    TVector<double> up;
    return TVector<double>::GetNormalized(up, GetPosition()).ToFloat();
}

// ---- The record

void DynamicShip::InitFromDescription(dmLocationObject* record) {
    if (!IsPlayer()) {
        physicsMode = PhysicsMode::Arcade;
        physicsFlags = ComputerControlledFlags;
    }
    PhysicalObject::InitFromDescription(record);
    const auto* ship = dynamic_cast<const dmShip*>(record);
    if (!ship)
        return;
    SetVelocity(ship->LinearVelocity);
    SetAngularVelocity(ship->AngularVelocity);
    if (ship->AI.Count() > 0) // its pilot may have to look for his target first
        sprintSpeed = std::max(ToBody(GetOrientation(), GetVelocity()).z, 0.0f);
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        // Only the fraction matters until the type is known: 0.5 of a default maximum of 100 is
        // stored as 50, and SetupFlightModel makes 120 of it if the type's maximum is 240.
        const float fraction = ship->Engines[channel];
        engines[channel].current = fraction > 0 ? std::min(fraction, 1.0f) * engines[channel].maximum : 0;
    }
}

void DynamicShip::SaveState(dmLocationObject& record) {
    PhysicalObject::SaveState(record);
    auto* ship = dynamic_cast<dmShip*>(&record);
    // Without a loaded type the engines still stand on default maxima, so the throttles and speeds
    // in the record are left as they are.
    if (!ship || !IsLoaded() || !GetShipPrototype())
        return;
    ship->LinearVelocity = GetVelocity();
    ship->AngularVelocity = GetAngularVelocity();
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        constexpr float rounding = 1e-6f; // between a loaded fraction and itself
        // In danger pilots get more out of damaged engines.
        const float share = channel == FwdPlanetary || channel == FwdOrbital ? throttleShare : 1;
        const float fraction = std::clamp(engines[channel].GetThrustFraction() * share, 0.0f, 1.0f);
        // Leaves the recorded value alone when it differs by rounding only, so that saving an
        // untouched ship does not change its throttles.
        if (std::abs(ship->Engines[channel] - fraction) > rounding)
            ship->Engines[channel] = fraction;
    }
}

// ---- The type

std::unique_ptr<LiveObject::Prototype> DynamicShip::CreatePrototype(const N5String& file) {
    return std::make_unique<Prototype>(file);
}

DynamicShip::Prototype* DynamicShip::GetShipPrototype() const {
    return dynamic_cast<Prototype*>(GetPrototype());
}

void DynamicShip::InitFromPrototype(LiveObject::Prototype*) {
    const Prototype* type = GetShipPrototype();
    if (!type)
        return;
    GetCollisionPoints() = type->collisionPoints;
    SetDimensions(type->dimensions);
    afterburnerAvailable = true;
    SetupFlightModel();
    const auto* record = dynamic_cast<const dmShip*>(GetDescription());
    // Scripts may change the upgrades while a ship loads, so nobody looks for a booster here.
    const float fastest = engines[FwdPlanetary].maximum,
                most = BoosterFactor * GetSettings().afterburnerMultiplier;
    afterburnerLevel = record ? std::min(FindAfterburnerLevel(*record, fastest), most) : 0;
    // With a multiplier of 0.5, most is 0.75, so a type with a fastest speed of 200 drops each
    // sprint up to 350. The flight model must be set up before, or fastest would be a default.
    if (sprintSpeed <= (1 + most) * fastest) // the engines hold that by themselves, and brake sooner
        sprintSpeed = 0;

    N5mVector filter{1, 1, 1};
    IniGetVector(filter, game.settingsPath, "Ship", "ArcadeFilter");
    velocityFilter = {filter.x * type->velocityFilter.x, filter.y * type->velocityFilter.y,
                      filter.z * type->velocityFilter.z};
}

// Depends on the mode and on who flies. The engines hold copies of these values, so a change of
// mode must be followed by SetupFlightModel. Without a type, the static defaults keep the
// reference valid.
const FlightSettings& DynamicShip::GetSettings() const {
    static const FlightSettings none;
    const Prototype* type = GetShipPrototype();
    if (!type)
        return none;
    if (physicsMode == PhysicsMode::Simulator)
        return type->simulator;
    return IsPlayer() ? type->arcadePlayer : type->arcade;
}

void DynamicShip::SetupFlightModel() {
    turnAssistant = TurnAssistant::Idle;
    if (!GetShipPrototype())
        return;
    const FlightSettings& settings = GetSettings();
    N5mMatrix inverse;
    SetMass(settings.mass);
    SetInertia(settings.inertia, N5mMatrix::Inverse(inverse, settings.inertia));
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        const EngineSettings& from = settings.engines[channel];
        Engine& engine = engines[channel];
        // Must come before the new maximum is stored, since the fraction is taken from the old
        // one. The throttle thus keeps its position while the thrust changes with the type or
        // mode.
        engine.current = engine.GetThrustFraction() * from.maximum;
        engine.maximum = engine.baseMaximum = from.maximum;
        engine.acceleration = from.acceleration;
        engine.delay = from.delay;
        engine.fuelUse = from.fuelUse;
    }
}

void DynamicShip::SetPhysicsMode(PhysicsMode mode) {
    if (!IsPlayer())
        return;
    WaitForLoad(); // which sets the flight model up, too
    if (physicsMode != mode) {
        // The sprint ends while the engines still have the values of the old mode, against which
        // its surplus is measured.
        EndSprint();
        ForgetSpeeds();
        takesOver = mode == PhysicsMode::Arcade;
    }
    physicsMode = mode;
    SetupFlightModel();
}

// Leaves the velocity itself alone, unlike StandStill, so that the next mode can go on from it.
// TakeOver relies on the share being 1 afterwards.
void DynamicShip::ForgetSpeeds() {
    bankAngle = bankRotation = 0; // the simulator's ships bank with their whole orientation
    driftVelocity = accumulatedVelocity = slideVelocity = {};
    throttleShare = 1;
    stallAmount = 0;
}

void DynamicShip::StandStill() {
    driftVelocity = accumulatedVelocity = slideVelocity = extraVelocity = pushedWay = {};
    sprintSpeed = 0;
    SetVelocity({});
    SetAngularVelocity({});
}

// Its pilot would go on with a speed that only a task can handle.
void DynamicShip::EndSprint() {
    const float held = engines[FwdPlanetary].current + engines[FwdOrbital].current;
    // Only the surplus goes: a sprint of 3000 with engines at 1000 takes 2000 off the forward
    // speed.
    if (sprintSpeed > held)
        SetVelocity(GetVelocity() - ToWorld(GetOrientation(), {0, 0, sprintSpeed - held}));
    sprintSpeed = 0;
}

void DynamicShip::SetPhysicsFlags(std::uint8_t flags) {
    if (IsPlayer())
        physicsFlags = flags;
}

float DynamicShip::GetTurnFriction() const {
    const Prototype* type = GetShipPrototype();
    if (!type)
        return FlightSettings().turnFriction;
    return IsPlayer() ? type->arcadePlayer.turnFriction : type->arcade.turnFriction;
}

namespace {

// Until the nose stands across the way, by the weaker ones of the engines that turn it.
float GetQuarterTurnTime(const DynamicShip& ship) {
    constexpr float quarter = 1.5707964f, fastest = 2; // radians, and radians per second
    N5mVector inertia;
    N5mVector{1, 0, 0}.TransformPoint(inertia, ship.GetInertia());
    const DynamicShip::Engine& engine = ship.GetEngine(PitchUp);
    const float strength = 2 * engine.maximum * ship.turnPower / std::max(inertia.Length(), 1.0f);
    // Adds the turn at full rate, half the time in which the engine builds up, and half the time
    // in which the ship gains its spin. With an acceleration of 1 and a strength of 1 that is 0.79
    // + 0.5 + 1, about 2.3 seconds. The floor under the strength limits the last part to 10
    // seconds.
    return quarter / fastest + engine.acceleration / 2 + fastest / (2 * std::max(strength, 0.1f));
}

// What its pilot adds in a time, if he goes on as now.
float GetGain(const DynamicShip::Engine& ahead, float time) {
    return ahead.request ? std::clamp(ahead.maximum - ahead.current, 0.0f, ahead.Change(time)) : 0;
}

} // namespace

float DynamicShip::GetPlanetarySpeed(float engine, float afterburner) const {
    // Air takes from both the engine and the afterburner: 200 with a level of 0.5 gives 300 in a
    // vacuum, but 200 * 1.25 * 0.75 = 187.5 at a density of 1.
    const float density = environment.airDensity;
    return engine * (1 + afterburner * (1 - 0.5f * density)) * (1 - 0.25f * density);
}

float DynamicShip::GetSpeedAfter(float time) const {
    const Engine &orbital = engines[FwdOrbital], &planetary = engines[FwdPlanetary];
    if (physicsMode != PhysicsMode::Arcade)
        return GetSpeed();
    // A loaded ship's engines follow more slowly, as in ArcadeStep::Change, so they get less of
    // the time. The afterburner below gets all of it.
    const float loadedTime = time * PhysicalObject::GetMass() / GetMass();
    if (orbital.current > 1)
        return GetSpeed() + GetGain(orbital, loadedTime);
    const float asked = planetary.current + GetGain(planetary, loadedTime);
    return GetSpeed() + GetPlanetarySpeed(asked, GetAfterburnerAfter(time, IsAfterburnerWorking())) -
           GetPlanetarySpeed(planetary.current, afterburnerLevel);
}

float DynamicShip::GetStoppingDistance(float delay) const {
    const Engine &orbital = engines[FwdOrbital], &planetary = engines[FwdPlanetary];
    float speed = GetSpeed(), way = 0;
    if (physicsMode == PhysicsMode::Arcade) {
        const Engine& ahead = orbital.current > 1 ? orbital : planetary;
        const float share = PhysicalObject::GetMass() / GetMass(),
                    change = ahead.Change(share); // in a second
        const float fastest = ahead.current + GetGain(ahead, share * delay);
        // While the engine runs down evenly, the ship flies at half its speed on average. At 100
        // metres per second, with a loss of 50 in each second and a delay of 1, that is 100 * (1 +
        // 1) = 200 metres.
        return GetSpeedAfter(delay) * (delay + (change > 0 ? fastest / (2 * change) : 0));
    }
    constexpr float step = 0.25f, longest = 60; // seconds
    const bool isHelped = physicsFlags & FilterVelocity;
    const float kept = isHelped ? std::pow(velocityFilter.z, 20 * step) : 1, slow = isHelped ? 400 : 0;
    // Without the velocity filter the ship has to turn round before it can brake with its orbital
    // engine. The engine's delay may pass during the turn, so the longer of the two counts.
    const float turned = isHelped ? delay : delay + std::max(GetQuarterTurnTime(*this) * 1.5f, orbital.delay);
    float thrust = orbital.current;
    // Ends once the delay is over, the thrust is spent and the speed is low, or after 60 seconds,
    // so a ship that cannot stop gets the way of one minute.
    for (float time = 0; time < longest && (time < delay || speed > slow || thrust > 0); time += step) {
        if (time < delay)
            thrust = std::min(thrust + (orbital.request ? orbital.Change(step) : 0), orbital.maximum);
        else if (isHelped)
            thrust = std::max(thrust - orbital.Change(step), 0.0f);
        else
            thrust = time < turned ? 0 : std::max(thrust - orbital.Change(step), -orbital.maximum);
        speed = speed * kept + thrust / GetMass() * step;
        way += std::max(speed, 0.0f) * step;
    }
    return way;
}

float DynamicShip::GetTurningDistance() const {
    // ResetControls raises the filter to 20 times the time, so this is the rate of decay: 0.9
    // gives about 2.1, and 1.5 / 2.1 adds 0.7 seconds of flight. The clamp keeps the logarithm
    // finite and the rate above 0.
    const float across = -20 * std::log(std::clamp(velocityFilter.x, 0.01f, 0.999f)); // lost in a second
    return GetSpeed() * (GetQuarterTurnTime(*this) + 1.5f / across);
}

float DynamicShip::GetTurningSpeed() const {
    constexpr float quarter = 1.5707964f, slowest = 0.1f;
    // In the arcade mode this is where the torques of Turn and DampTurning are equal: a strength
    // of 1, a maximum of 30 and a friction of 60 give 1 radian per second. Otherwise it is a
    // quarter turn over the time that the turning distance takes.
    const float speed =
        physicsMode == PhysicsMode::Arcade
            ? 2 * GetTurnStrength() * engines[PitchUp].maximum / std::max(GetTurnFriction(), 1.0f)
            : quarter * GetSpeed() / std::max(GetTurningDistance(), 1.0f);
    return std::max(speed, slowest);
}

// ---- Engines and steering

void DynamicShip::SetSteeringInput(float yaw, float pitch, float roll) {
    steering = {std::clamp(yaw, -1.0f, 1.0f), std::clamp(pitch, -1.0f, 1.0f), roll};
}

void DynamicShip::StartPowerDrop(float duration, float rate) {
    powerDropTimer = duration;
    powerDropRate = rate;
}

float DynamicShip::GetAfterburnerMaximum() const {
    const dmLocationObject* record = GetDescription();
    return GetSettings().afterburnerMultiplier * (record && record->HasSuperBooster() ? BoosterFactor : 1.0f);
}

float DynamicShip::GetAfterburnerAfter(float time, bool burns) const {
    const FlightSettings& settings = GetSettings();
    const float maximum = GetAfterburnerMaximum();
    // Reaches the plain multiplier in afterburnerTime, so a booster needs half as long again for
    // its higher maximum. A multiplier of 0.5 and a time of 2 give 0.25 after a second. Without a
    // time, the level changes at once.
    const float change = settings.afterburnerTime > 0
                             ? time / settings.afterburnerTime * settings.afterburnerMultiplier
                             : maximum;
    return burns ? std::min(afterburnerLevel + change, maximum) : std::max(afterburnerLevel - change, 0.0f);
}

void DynamicShip::SetEngineStates(float orbital) {
    forwardFraction = engines[FwdPlanetary].GetThrustFraction();
    // Compared before the new state is stored, so the ignition is told once and not in each step
    // of a running engine.
    const bool ignites = orbitalEngineState < 1 && orbital >= 1;
    orbitalEngineState = orbital;
    if (ignites)
        OnOrbitalEngineIgnited();
}

bool DynamicShip::IsThinAirOrSlow() const {
    return environment.airDensity < 0.1f || ToBody(GetOrientation(), GetVelocity()).z < 10;
}

float DynamicShip::GetLevellingRoll(const N5mVector& up) const {
    // Fades the roll out as the nose points straight up or down, where no side is the lower one.
    // The tilt counts fully from 60 degrees on, and the power makes small ones count, too: 10
    // degrees give about 0.35 at full speed. Upside down, with x at 0, the ship still gets a
    // direction to roll in.
    const float steep = (std::max(std::abs(up.z), 0.9f) - 0.9f) * 10;
    N5mVector across;
    NormalizeFloatVector(across, {up.x, up.y, 0});
    const float tilt = (1 - std::max(across.y, 0.5f)) * 2;
    const float speed = physicsFlags & LevelNow ? 1 : std::min(GetSpeed(), 30.0f) / 30;
    const float roll = std::max(std::pow(std::abs(1 - steep) * tilt * speed, 0.3f), 0.001f) - 0.001f;
    return across.x > 0 ? -roll : roll;
}

// ---- The frame

void DynamicShip::Update() {
    PhysicalObject::Update();
    const float time = game.clock.frameTime;
    const float kept = std::pow(0.99f, time * 250);
    smoothedTurnInput = (1 - kept) * turnInput + kept * smoothedTurnInput;
    powerDropTimer -= time;
    // With a duration of 3 and a rate of 0.5, the factor falls from 1 to 0 in two seconds, stays
    // there for one, and then jumps back to 1.
    powerDropFactor = powerDropTimer <= 0 ? 1 : std::max(0.0f, powerDropFactor - powerDropRate * time);
}

// Or lands. A tap on the throttle is no flight. By the simulator's rules only wings carry a ship, and in
// space each engine leads away; a fast ship there is one that somebody hunts.
bool DynamicShip::FliesOn() const {
    constexpr float low = 50, carrying = 200; // metres, metres per second
    const bool lands = engines[EngineDown].request && GetLandingHeight() < low;
    if (physicsMode == PhysicsMode::Arcade)
        return lands || GetForwardThrust() > 0.5f;
    const bool isPushed = GetForwardThrust() > 0.02f, isFast = GetSpeed() > carrying;
    if (environment.gravity != N5mVector())
        return lands || (isPushed && isFast);
    return isPushed || isFast || std::ranges::any_of(engines, &Engine::request);
}

bool DynamicShip::UpdateControls(float time) {
    if (!IsLoaded())
        return false;
    for (Engine& engine : engines)
        engine.on |= engine.request;
    // Only keeps or ends a pilot's hover, which OnCollidableChanged starts at take-off. Under
    // computer control the player's ship hovers whenever it touches nothing.
    hovers = IsPlayer() && !HasCollidable() && (IsComputerControlled() || (hovers && !FliesOn()));
    if (HasCollidable())
        extraVelocity = pushedWay = {};
    if (physicsMode == PhysicsMode::Arcade) {
        // ResetControls adds the new bank to this, which leaves the change in the frame for
        // GetExtraRotation: from 0.10 to 0.13 it is 0.03.
        bankRotation = -bankAngle;
        if (time > 0) {
            // Spends a part of the push that depends on the frame's length and keeps the rest, so
            // the whole way comes out the same at any frame rate. Without time there is nothing to
            // divide by.
            const N5mVector way = pushedWay * -std::expm1(-time / PushTime);
            extraVelocity = way * (1 / time);
            pushedWay -= way;
        }
    } else { // has only one velocity: what comes from impacts meets the air, too
        SetVelocity(GetVelocity() + extraVelocity);
        extraVelocity = pushedWay = {};
    }
    if (GetPhysicalGroup() == NoGroup)
        return false;
    const DynamicShip* player = FindPlayerDynamicShip();
    return player && player->GetPhysicalGroup() == GetPhysicalGroup();
}

void DynamicShip::UpdateSprings(float step) {
    if (!IsLoaded())
        return;
    PhysicalObject::UpdateSprings(step);
    // The first step has no place to come from, so it only notes its position for the check in the
    // next one.
    if (previousPositionValid)
        CheckCrossings(previousPosition);
    previousPositionValid = true;
    previousPosition = GetPosition();
    if (physicsMode == PhysicsMode::Arcade)
        ArcadeStep(*this, step).Run();
    else
        SimulatorStep(*this).Run();
}

void DynamicShip::ResetControls(float time) {
    if (!IsLoaded())
        return;
    sinceTouch += time;
    // Noted before the snag steps on, so that the speeds are cleared only in the frame in which
    // backing out ends.
    const bool backedOut = snag.BacksOut();
    snag.Step(time, sinceTouch);
    if (backedOut && !snag.BacksOut()) { // by the simulator's rules it would fly on
        SetVelocity({});
        extraVelocity = pushedWay = {};
    }
    for (Engine& engine : engines)
        engine.on = false;
    if (physicsMode == PhysicsMode::Arcade) {
        bankRotation += bankAngle;
        // These requests hold for one frame; whoever wants them must ask again in the next.
        preciseTurning = false;
        holdLevelRequest = false;
        sprintRequest = 0;
    } else if (physicsFlags & FilterVelocity) {
        const N5mVector velocity = ToBody(GetOrientation(), GetVelocity());
        const auto keep = [time](float filter) { return std::pow(filter, 20 * time); };
        SetVelocity(ToWorld(GetOrientation(),
                            {velocity.x * keep(velocityFilter.x), velocity.y * keep(velocityFilter.y),
                             velocity.z * keep(velocityFilter.z)}));
    }
}

N5mVector DynamicShip::GetExtraRotation() const {
    if (physicsMode == PhysicsMode::Arcade)
        return {0, 0, -bankRotation};
    return PhysicalObject::GetExtraRotation();
}

// Whoever takes off may let go of the key, and look around.
void DynamicShip::OnCollidableChanged() {
    hovers = !HasCollidable() && engines[EngineUp].request;
    if (HasCollidable())
        for (Engine& engine : engines)
            engine.current = 0;
}

void DynamicShip::AddFlash(const TVector<double>& place, float strength, int effect) {
    const DynamicShip* const player = FindPlayerDynamicShip();
    if (!game.flares || !player)
        return;
    constexpr float lossPerMetre = 0.0005f;
    constexpr int flame = 2, flash = 3, ofOthers = 5;
    const N5mVector fromPlayer = (place - player->GetPosition()).ToFloat();
    // A strength of 1 is used up at 2000 metres from the player, and nothing is drawn beyond.
    strength -= lossPerMetre * fromPlayer.Length();
    if (!IsPlayer() && (effect == flame || effect == flash))
        effect = ofOthers;
    if (strength > 0)
        game.flares->AddFlare({fromPlayer, strength, effect});
}
