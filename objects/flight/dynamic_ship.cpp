#include "objects/flight/dynamic_ship.h"

#include "effects/flares.h"
#include "engine/core/ini_cache.h"
#include "objects/flight/arcade_step.h"
#include "objects/flight/footing.h"
#include "objects/flight/held_ship.h"
#include "objects/flight/ship_prototype.h"
#include "objects/flight/simulator_step.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "world/ship.h"

#include <cmath>

namespace {

// Before the ship's type is known. No maximum is 0: as parts of them the throttles of a record wait for it.
constexpr ShipEngine DefaultEngine(int channel) {
    constexpr float maxima[] = {100, 10000, 100, 10000, 1, 1, 1, 1, 1, 1, 30, 30, 30, 30};
    constexpr float accelerations[] = {3, 10, 3, 10, 1, 1, 1, 1, 1, 1, 5, 5, 1, 1};
    ShipEngine engine;
    engine.maximum = maxima[channel];
    engine.acceleration = accelerations[channel];
    return engine;
}

constexpr float PushTime = 0.038f; // seconds: a push carries a ship as far as its speed does in these

constexpr float BoosterFactor = 1.5f; // of the afterburner, with the upgrade

// What flew faster in a record than its engine alone did so with the afterburner.
float FindAfterburnerLevel(const dmShip& record, float fastest) {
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
        const float fraction = ship->Engines[channel];
        engines[channel].current = fraction > 0 ? std::min(fraction, 1.0f) * engines[channel].maximum : 0;
    }
}

void DynamicShip::SaveState(dmLocationObject& record) {
    PhysicalObject::SaveState(record);
    auto* ship = dynamic_cast<dmShip*>(&record);
    if (!ship || !IsLoaded() || !GetShipPrototype())
        return;
    ship->LinearVelocity = GetVelocity();
    ship->AngularVelocity = GetAngularVelocity();
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        constexpr float rounding = 1e-6f; // between a loaded fraction and itself
        // In danger pilots get more out of damaged engines.
        const float share = channel == FwdPlanetary || channel == FwdOrbital ? throttleShare : 1;
        const float fraction = std::clamp(engines[channel].GetThrustFraction() * share, 0.0f, 1.0f);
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
    if (sprintSpeed <= (1 + most) * fastest) // the engines hold that by themselves, and brake sooner
        sprintSpeed = 0;

    N5mVector filter{1, 1, 1};
    IniGetVector(filter, game.settingsPath, "Ship", "ArcadeFilter");
    velocityFilter = {filter.x * type->velocityFilter.x, filter.y * type->velocityFilter.y,
                      filter.z * type->velocityFilter.z};
}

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
        EndSprint();
        ForgetSpeeds();
        takesOver = mode == PhysicsMode::Arcade;
    }
    physicsMode = mode;
    SetupFlightModel();
}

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
    return quarter / fastest + engine.acceleration / 2 + fastest / (2 * std::max(strength, 0.1f));
}

} // namespace

float DynamicShip::GetStoppingDistance(float delay) const {
    const Engine &orbital = engines[FwdOrbital], &planetary = engines[FwdPlanetary];
    float speed = GetSpeed(), way = 0;
    if (physicsMode == PhysicsMode::Arcade) {
        const Engine& ahead = orbital.current > 1 ? orbital : planetary;
        const float change = ahead.Change(PhysicalObject::GetMass() / GetMass()); // in a second
        const float gained = ahead.request ? std::min(change * delay, ahead.maximum - ahead.current) : 0;
        const float fastest = speed + std::max(gained, 0.0f);
        return fastest * (delay + (change > 0 ? (ahead.current + gained) / (2 * change) : 0));
    }
    constexpr float step = 0.25f, longest = 60; // seconds
    const bool isHelped = physicsFlags & FilterVelocity;
    const float kept = isHelped ? std::pow(velocityFilter.z, 20 * step) : 1, slow = isHelped ? 400 : 0;
    const float turned = isHelped ? delay : delay + std::max(GetQuarterTurnTime(*this) * 1.5f, orbital.delay);
    float thrust = orbital.current;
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
    const float across = -20 * std::log(std::clamp(velocityFilter.x, 0.01f, 0.999f)); // lost in a second
    return GetSpeed() * (GetQuarterTurnTime(*this) + 1.5f / across);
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

void DynamicShip::StepAfterburner(float time, bool burns) {
    const FlightSettings& settings = GetSettings();
    const float maximum = GetAfterburnerMaximum();
    const float change = settings.afterburnerTime > 0
                             ? time / settings.afterburnerTime * settings.afterburnerMultiplier
                             : maximum;
    afterburnerLevel =
        burns ? std::min(afterburnerLevel + change, maximum) : std::max(afterburnerLevel - change, 0.0f);
}

void DynamicShip::SetEngineStates(float orbital) {
    forwardFraction = engines[FwdPlanetary].GetThrustFraction();
    const bool ignites = orbitalEngineState < 1 && orbital >= 1;
    orbitalEngineState = orbital;
    if (ignites)
        OnOrbitalEngineIgnited();
}

bool DynamicShip::IsThinAirOrSlow() const {
    return environment.airDensity < 0.1f || ToBody(GetOrientation(), GetVelocity()).z < 10;
}

float DynamicShip::GetLevellingRoll(const N5mVector& up) const {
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
    powerDropFactor = powerDropTimer <= 0 ? 1 : std::max(0.0f, powerDropFactor - powerDropRate * time);
}

bool DynamicShip::UpdateControls(float time) {
    if (!IsLoaded())
        return false;
    for (Engine& engine : engines)
        engine.on |= engine.request;
    if (HasCollidable())
        extraVelocity = pushedWay = {};
    if (physicsMode == PhysicsMode::Arcade) {
        bankRotation = -bankAngle;
        if (time > 0) {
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

// ---- For the solver

void DynamicShip::ApplyImpulse(const N5mVector& velocityChange, const N5mVector& angularVelocityChange) {
    sinceTouch = 0;
    SetAngularVelocity(GetAngularVelocity() + angularVelocityChange);
    N5mVector rest = velocityChange - StopFall(velocityChange);
    if (physicsMode == PhysicsMode::Arcade)
        rest -= StopEngines(rest);
    if (const float square = extraVelocity.LengthSquared(); square > 0) { // what stops a push, ends its way
        const float stopped = std::clamp(-rest.DotWith(extraVelocity) / square, 0.0f, 1.0f);
        rest += extraVelocity * stopped;
        extraVelocity *= 1 - stopped;
        pushedWay *= 1 - stopped;
    }
    extraVelocity += rest;
    pushedWay += rest * std::max(PushTime - GetRestOfStep(), 0.0f);
}

bool DynamicShip::OnCollision(const N5mVector& /*impactVelocity*/, const RayHit& hit) {
    if (dynamic_cast<LiveObject*>(hit.collidable))
        snag.Touch((hit.point - GetPosition()).ToFloat());
    return true;
}

bool DynamicShip::WantsOut(N5mVector& velocity) { return snag.LetsGo(velocity); }

// The arcade mode's engines hold speeds. One that drives the ship into what it has hit would do so for ever.
N5mVector DynamicShip::StopEngines(const N5mVector& push) {
    const struct {
        N5mVector way;
        std::initializer_list<int> channels;
    } drives[] = {{{0, 0, 1}, {FwdPlanetary, FwdOrbital}},
                  {{1, 0, 0}, {EngineRight}},
                  {{-1, 0, 0}, {EngineLeft}},
                  {{0, 1, 0}, {EngineUp}},
                  {{0, -1, 0}, {EngineDown}}};
    const N5mVector inBody = ToBody(GetOrientation(), push), speeds = ToBody(GetOrientation(), GetVelocity());
    N5mVector stopped;
    for (const auto& [way, channels] : drives) {
        const float speed = speeds.DotWith(way), against = -inBody.DotWith(way);
        if (speed <= 0 || against <= 0)
            continue;
        const float share = std::min(against / speed, 1.0f);
        bool drives = way.z > 0 && sprintSpeed > 0;
        if (drives)
            sprintSpeed *= 1 - share;
        for (const int channel : channels) {
            drives |= engines[channel].current > 0;
            engines[channel].current *= 1 - share;
        }
        if (drives)
            stopped -= way * (speed * share);
    }
    stopped = ToWorld(GetOrientation(), stopped);
    SetVelocity(GetVelocity() + stopped);
    return stopped;
}

// What pushes a ship against its fall takes speed from that first. Otherwise it would press itself onto the
// ground again in the next frame, ever harder.
N5mVector DynamicShip::StopFall(const N5mVector& push) {
    N5mVector stopped;
    for (N5mVector* const fall : {&driftVelocity, &slideVelocity}) {
        const N5mVector way = WithLength(*fall, 1);
        const N5mVector part = way * std::clamp((push - stopped).DotWith(way), -fall->Length(), 0.0f);
        *fall += part;
        stopped += part;
    }
    SetVelocity(GetVelocity() + stopped);
    return stopped;
}

N5mVector DynamicShip::GetExtraRotation() const {
    if (physicsMode == PhysicsMode::Arcade)
        return {0, 0, -bankRotation};
    return PhysicalObject::GetExtraRotation();
}

// The simulator's engines lift the ship, however slowly that begins.
bool DynamicShip::IsLifted() const {
    const float weight = -GetMass() * ToBody(GetOrientation(), environment.gravity).y;
    return physicsMode == PhysicsMode::Simulator &&
           simulatorForces[EngineUp] - simulatorForces[EngineDown] > weight;
}

bool DynamicShip::IsMoving() const {
    if (physicsMode == PhysicsMode::Simulator && IsHeld(*this))
        return IsLifted();
    return std::ranges::any_of(engines, [](const Engine& engine) { return engine.current > 0.01f; });
}

// Without weight its lift would only press it onto that.
static bool TouchesSomethingAbove(DynamicShip& ship) {
    constexpr float near = 0.5f; // metres
    const N5mVector up = ToWorld(ship.GetOrientation(), {0, 1, 0});
    return std::ranges::any_of(ship.GetCollisionPoints(), [&](const N5mVector& point) {
        const TVector<double> start = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point));
        RayHit hit;
        return Collidable::RayCastAll(start, start + Widen(up * near), hit, &ship, AllCollisionKinds) &&
               hit.normal.DotWith(up) < 0;
    });
}

// Not on its tail, its nose or a wing.
static bool StandsOnFeet(DynamicShip& ship) {
    constexpr float uneven = 0.2f; // as a sine
    N5mVector tilt;
    return FindTiltOnGround(ship, tilt) && tilt.Length() < uneven;
}

bool DynamicShip::IsAlmostStill() const {
    constexpr float steepest = 0.3f; // as a cosine: nobody stands on a wall
    if (IsLifted())
        return false;
    if (HasWeight() && ToWorld(GetOrientation(), {0, 1, 0}).DotWith(DynamicShip::GetLocalUp()) < steepest)
        return false;
    auto& ship = const_cast<DynamicShip&>(*this);
    return (GetVelocity() + extraVelocity).Length() < 5.1f && GetAngularVelocity().Length() < 0.5f &&
           StandsOnFeet(ship) && (HasWeight() || !TouchesSomethingAbove(ship));
}

bool DynamicShip::IsOnTop() const {
    constexpr float still = 0.5f, steady = 0.05f; // metres and radians per second
    const bool hasSettled =
        (GetVelocity() + extraVelocity).Length() < still && GetAngularVelocity().Length() < steady;
    return LiesOnTop(const_cast<DynamicShip&>(*this), hasSettled);
}

void DynamicShip::OnCollidableChanged() {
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
    strength -= lossPerMetre * fromPlayer.Length();
    if (!IsPlayer() && (effect == flame || effect == flash))
        effect = ofOthers;
    if (strength > 0)
        game.flares->AddFlare({fromPlayer, strength, effect});
}
