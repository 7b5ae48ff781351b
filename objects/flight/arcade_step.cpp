/*
 * Turns engine settings, gravity and leftover motion into one force and several torques for a
 * single sub-step. Run first lets the engines follow their orders, then Push, Fall and Slide each
 * add mass times a speed, and at the end the sum is divided by the time so that the solver arrives
 * at those speeds. Turn, Stall, DampTurning and StayLevel add torques beside that, which are not
 * divided. Drift, slide, sprint and bank last from step to step and live in the ship; the step
 * object holds only what one run needs.
 */
#include "objects/flight/arcade_step.h"

#include "objects/flight/footing.h"
#include "objects/flight/held_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"

namespace {

// What is left of something after a time, by what is left of it after a part of a second.
float Keep(float kept, int parts, float time) { return std::pow(kept, static_cast<float>(parts) * time); }

} // namespace

// Taken once for the whole step, so Turn and StayLevel still use the bank from before Bank changes
// it. An own mass of 10000 and a loaded one of 15000 give a massRatio of 1.5.
DynamicShip::ArcadeStep::ArcadeStep(DynamicShip& ship, float time)
    : ship(ship)
    , space(ship.environment)
    , settings(ship.GetSettings())
    , time(time)
    , mass(ship.GetMass())
    , massRatio(ship.PhysicalObject::GetMass() > 0 ? mass / ship.PhysicalObject::GetMass() : 1)
    , rests(ship.HasCollidable())
    , isHeld(IsHeld(ship))
    , orbitalWorks(space.spaceFactor > 0.000001f)
    , bank(N5mQuaternion().SetAxisAngle({0, 0, 1}, ship.bankAngle)) {}

void DynamicShip::ArcadeStep::Run() {
    ship.StepAfterburner(time, ship.IsBurning());
    DriveAhead();
    DriveVertically();
    DriveSideways();
    if (std::exchange(ship.takesOver, false))
        TakeOver();
    Sprint();
    Push();
    Steer();
    Bank();
    Turn();
    Stall();
    Fall();
    Slide();
    DampTurning();
    StayLevel();
    TellEngineStates();
    FollowPull();
    // Until here the force holds mass times speed. With mass 10000, speed 50 and a step of 0.02,
    // 500000 becomes 25000000, which over 0.02 seconds gives 50 again. The time must not be 0.
    ship.SetForce(ship.GetForce() * (1 / time)); // the solver makes exactly these speeds of it
    // Replaces the old velocity, because the force already contains the whole engine, fall and
    // slide speed; added to it, they would pile up with each step.
    ship.SetVelocity(ship.accumulatedVelocity);
}

// ---- Straight motion

// From the simulator, with the speed that the ship has there.
void DynamicShip::ArcadeStep::TakeOver() {
    if (rests)
        return;
    for (int channel = PitchUp; channel <= YawRight; ++channel)
        ship.engines[channel].current = 0; // they worked against the air
    Engine &planetary = ship.engines[FwdPlanetary], &orbital = ship.engines[FwdOrbital];
    const float speed = std::max(ToBody(ship.GetOrientation(), ship.GetVelocity()).z, 0.0f);
    if (speed > GetEngineVelocity().z) {
        constexpr float holding = 0.1f; // with less thrust it would stall
        if (speed > IgnitionSpeed && speed < space.spaceFactor * orbital.maximum) {
            planetary.current = 0;
            orbital.current = speed;
        } else {
            planetary.current = std::max(planetary.current, holding * planetary.maximum);
        }
    }
    // Fits the engines to the real speed: 100 asked at a speed of 40 gives 0.4. It passes 1 only
    // as far as the planetary engine has reserves, so 50 out of 100 allows up to 2. The share must
    // be 1 before, as GetEngineVelocity multiplies by it.
    if (const float asked = GetEngineVelocity().z; asked > 0)
        ship.throttleShare =
            std::min(speed / asked, planetary.current > 0 ? planetary.maximum / planetary.current : 1);
    // What the engines do not explain becomes slide, so the velocity does not jump at the takeover
    // and the rest fades.
    ship.slideVelocity = ship.GetVelocity() - ToWorld(ship.GetOrientation(), GetEngineVelocity());
}

// A pilot who moves it goes on from there.
void DynamicShip::ArcadeStep::TakeThrottle() {
    // Writes the share into the engines. An orbital engine at 1500 with a share of 0.5 falls to
    // 750, below ignition, so its speed is handed to the planetary one. The slide takes up the
    // difference, and the ship feels no jolt.
    Engine &planetary = ship.engines[FwdPlanetary], &orbital = ship.engines[FwdOrbital];
    const N5mVector before = GetEngineVelocity();
    planetary.current *= ship.throttleShare;
    orbital.current *= ship.throttleShare;
    ship.throttleShare = 1;
    if (orbital.current < IgnitionSpeed) {
        planetary.Rise(orbital.current, planetary.maximum);
        orbital.current = 0;
    }
    ship.slideVelocity += ToWorld(ship.GetOrientation(), before - GetEngineVelocity());
}

// It goes on from the speed with which it comes, hands it to the engine in space, and loses it soon when its
// pilot no longer asks for it.
void DynamicShip::ArcadeStep::Sprint() {
    Engine& orbital = ship.engines[FwdOrbital];
    float& speed = ship.sprintSpeed;
    if (rests || isHeld || ship.powerDropFactor * orbital.maximum < IgnitionSpeed)
        ship.sprintRequest = 0;
    if (ship.sprintRequest > speed) {
        constexpr float acceleration = 800; // metres per second, per second
        // Starts from the real forward speed if that is higher: a ship already flying at 300 gets
        // to 340 in a step of 0.05.
        const float before = std::max(speed, ToBody(ship.GetOrientation(), ship.GetVelocity()).z);
        speed = std::min(ship.sprintRequest, before + acceleration * time);
    } else {
        speed = std::max(ship.sprintRequest, speed * Keep(0.96f, 20, time));
    }
    if (ship.sprintRequest > 0)
        orbital.current = std::max(orbital.current, std::min(speed, GetOrbitalLimit()));
    else if (speed < 1)
        speed = 0;
}

void DynamicShip::ArcadeStep::Push() { ship.AddBodyForceAtPoint(GetEngineVelocity() * mass, {}); }

N5mVector DynamicShip::ArcadeStep::GetEngineVelocity() const {
    const auto speed = [this](int channel) { return ship.engines[channel].current; };
    // In air, lift is for leaving the ground, not for climbing.
    const float held =
        ship.GetPlanetarySpeed(speed(FwdPlanetary), ship.afterburnerLevel) * GetPlayerProximityBrake() +
        speed(FwdOrbital);
    // The sprint is not added to the engines but covers them: 200 from them and a sprint of 500
    // give 500.
    const float ahead = std::max(held, ship.sprintSpeed);
    return {speed(EngineRight) - speed(EngineLeft), speed(EngineUp) * lift - speed(EngineDown),
            ahead * ship.throttleShare};
}

// Others slow down near the player when they fly across his way, so that he has a chance to see them.
float DynamicShip::ArcadeStep::GetPlayerProximityBrake() const {
    constexpr double reach = 3000;
    if (ship.IsPlayer() || !ship.playerProximityBrake)
        return 1;
    const DynamicShip* player = FindPlayerDynamicShip();
    const int group = ship.GetPhysicalGroup();
    if (!player || (group != NoGroup && group == player->GetPhysicalGroup()))
        return 1;
    const TVector<double> way = ship.GetPosition() - player->GetPosition();
    const float distance = static_cast<float>(way.Length() / reach);
    if (distance >= 1)
        return 1;
    const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
    const float along = std::abs(ahead.DotWith(WithLength(way.ToFloat(), 1)));
    // At 1500 metres a ship flying across the line to the player gets 0.5 * 0.9 + 0.1 = 0.55, and
    // one flying along that line gets 1. The factor does not fall below 0.1.
    return (distance + along * (1 - distance)) * 0.9f + 0.1f;
}

// ---- Turning

bool DynamicShip::ArcadeStep::SteerAxis(Engine& positive, Engine& negative, float input) const {
    if (!positive.working || !negative.working)
        return false;
    const bool isAllowed = ship.steeringAllowed && !isHeld;
    const bool isActive = isAllowed && (std::abs(input) > 0.001f || positive.on || negative.on);
    const auto follow = [&](Engine& engine, float part) {
        // An engine that is switched on gets full thrust whatever the input. Otherwise 0.5 gives
        // the positive engine half its maximum and the negative one, which sees -0.5, nothing.
        const float target = !isActive   ? 0
                             : engine.on ? engine.maximum
                                         : std::max(part, 0.0f) * engine.maximum;
        engine.MoveTo(target, Change(engine));
    };
    follow(positive, input);
    follow(negative, -input);
    return isActive;
}

void DynamicShip::ArcadeStep::Steer() {
    Engine* const engines = ship.engines;
    const bool yaws = SteerAxis(engines[YawRight], engines[YawLeft], ship.steering.x);
    // The result for pitch is not kept, so a pilot who only moves the nose up or down still gets
    // his wings levelled in StayLevel.
    SteerAxis(engines[PitchDown], engines[PitchUp], ship.steering.y);
    const bool rolls = SteerAxis(engines[RollRight], engines[RollLeft], ship.steering.z);
    turns = yaws || rolls;
}

void DynamicShip::ArcadeStep::Bank() {
    const float air = 2 * std::min(space.airDensity, 0.5f);
    const float power = (1 - air) * settings.rollPower + air * settings.rollAtmospherePower;
    const float turn = ship.engines[YawRight].GetThrustFraction() -
                       ship.engines[YawLeft].GetThrustFraction() + ship.smoothedTurnInput;
    const float wanted = turn * ship.GetTurnStrength() * power;
    const float kept = Keep(std::abs(ship.bankAngle) < std::abs(wanted) ? 0.995f : 0.99f, 250, time);
    const float curve = std::min(space.airDensity / 0.75f, 1.0f);
    // Makes gentle turns bank visibly in thick air: from a density of 0.75 on, 0.25 becomes about
    // 0.52, while in a vacuum it stays 0.25. The power needs a base without sign, so the sign is
    // put back afterwards.
    const float target = std::copysign(std::pow(std::abs(wanted), 1 - curve + 0.47687f * curve), wanted);
    ship.bankAngle = (1 - kept) * target + kept * ship.bankAngle;
}

// A banked ship turns as if it stood upright: its nose stays on the horizon.
void DynamicShip::ArcadeStep::Turn() {
    if (isHeld)
        return;
    const auto strength = [this](int channel) { return ship.engines[channel].current; };
    // A yaw waits until the bank to the other side is nearly gone, so that the ship rolls over
    // before it turns.
    const float right = ship.bankAngle > -0.1f ? strength(YawRight) : 0;
    const float left = ship.bankAngle < 0.1f ? strength(YawLeft) : 0;
    const N5mVector upright{strength(PitchDown) - strength(PitchUp), right - left, 0};
    const N5mVector roll{0, 0, strength(RollLeft) - strength(RollRight)};
    ship.AddTorque((ToWorld(bank, upright) + roll) * (2 * mass * ship.GetTurnStrength()));
}

void DynamicShip::ArcadeStep::DampTurning() {
    // Grows with the spin while the torque from Turn does not, so the turn rate settles where both
    // are equal. GetTurningSpeed works out that balance.
    const float friction = ship.preciseTurning ? 200 : ship.GetTurnFriction();
    ship.AddTorque(ship.GetAngularVelocity() * (-friction * mass));
}

N5mVector DynamicShip::ArcadeStep::ToUnbanked(const N5mVector& inWorld) const {
    return ToBody(bank, ToBody(ship.GetOrientation(), inWorld));
}

// Pressed onto the ground by its weight or its engines, a ship comes to lie on its feet.
bool DynamicShip::ArcadeStep::SettlesOnGround() const {
    constexpr float idle = 1; // metres per second
    const N5mVector engines = GetEngineVelocity();
    return ship.Touches() && engines.z < idle && (engines.y < 0 || (engines.y == 0 && ship.HasWeight()));
}

void DynamicShip::ArcadeStep::StayLevel() {
    if (isHeld)
        return;
    const bool holdsLevel =
        IsNearGround(ship) && movesVertically && (ship.physicsFlags & HoldLevel || ship.holdLevelRequest);
    N5mVector tilt;
    const bool settles = SettlesOnGround() && FindTiltOnGround(ship, tilt);
    if (holdsLevel && !settles)
        tilt = Cross(ToUnbanked(ship.GetUpVector()), {0, 1, 0});
    N5mVector push;
    // Slide has already run, so this push works from the next step on. A ship that hangs or backs
    // out rights itself by GetLocalUp, not by the ground.
    const bool hangs = !ship.snag.BacksOut() && settles && ship.snag.PushesOff(tilt, time, push);
    if (hangs)
        ship.slideVelocity += push;
    if (hangs || ship.snag.BacksOut())
        tilt = Cross(ToUnbanked(ship.GetLocalUp()), {0, 1, 0});
    if (holdsLevel || settles || ship.snag.BacksOut()) {
        ship.AddTorque(tilt * (-150 * mass));
        return;
    }
    const bool helps =
        ship.physicsFlags & (LevelWings | LevelWingsInAir | LevelNow) && !ship.autoLevelSuppressed;
    const bool isComputer = ship.IsComputerControlled();
    if (turns || !helps || (std::abs(ship.bankAngle) >= 0.01f && !isComputer))
        return;
    // With LevelWingsInAir alone, levelling sets in between densities of 0.2 and 0.3; 0.25 gives
    // half of it.
    const float gain =
        ship.physicsFlags & (LevelWings | LevelNow) ? 1 : std::clamp(space.airDensity * 10 - 2, 0.0f, 1.0f);
    const float roll = ship.GetLevellingRoll(ToUnbanked(ship.GetLocalUp()));
    ship.AddTorque({0, 0, (isComputer ? 90 : 790) * gain * roll * mass});
}

// ---- Falling

// A ship that goes down without thrust drops its nose and shakes.
void DynamicShip::ArcadeStep::Stall() {
    ship.stallAmount = 0;
    if (movesVertically || ship.hovers)
        return;
    const float idle = 1 - std::min(ship.GetForwardThrust() * 10, 1.0f);
    if (idle < 0.99f)
        ship.driftVelocity = WithLength(space.gravity, ship.driftVelocity.Length() * Keep(0.9f, 20, time));
    if (ship.driftVelocity == N5mVector())
        return;
    const N5mVector up = ship.GetUpVector();
    const N5mVector velocity = ship.GetVelocity() + ship.extraVelocity;
    const float fall = std::clamp(-velocity.DotWith(up) / 30, 0.0f, 1.0f);
    // A product, so that one factor at 0 prevents the stall. It is full at a fall of 30 and a
    // drift of 10 metres per second, without throttle and without extraVelocity.
    ship.stallAmount = fall * std::min(0.1f * ship.driftVelocity.Length(), 1.0f) * idle *
                       (1 - std::min(ship.extraVelocity.LengthSquared(), 1.0f));

    const float strength = mass * ship.stallAmount;
    const float speed = std::clamp(ship.GetSpeed() - 50, 0.0f, 50.0f);
    const float shake = static_cast<float>(std::sin(ship.game.clock.gameTime));
    ship.AddTorque(Cross(ToUnbanked(up), {0, 0, 1}) * (20 * speed * strength));
    ship.AddTorque({-50 * strength * shake, 0, 0});
}

void DynamicShip::ArcadeStep::Fall() {
    if (rests) { // else it would start with the speed of a long fall
        ship.driftVelocity = {};
        return;
    }
    const float before = ship.driftVelocity.Length();
    const float fastest = 12 * space.gravity.Length();
    // Nears twelve times gravity: at 10 the limit is 120, and a second after rest the speed is 120
    // * (1 - 0.887), about 13.6. Being a power of time, the loss does not depend on the size of
    // the steps.
    const float speed = movesVertically || ship.hovers
                            ? Keep(0.9f, 20, time) * before
                            : fastest - Keep(0.994f, 20, time) * (fastest - before);
    ship.driftVelocity = WithLength(space.gravity, speed);
    ship.AddWorldForceAtPoint(ship.driftVelocity * mass, {});
}

// A star's pull makes a ship ever faster. No engine works against that speed, so it ends with the pull.
void DynamicShip::ArcadeStep::FollowPull() {
    if (rests)
        ship.accumulatedVelocity = {};
    else if (space.extraAcceleration == N5mVector())
        ship.accumulatedVelocity *= Keep(0.9f, 20, time);
    else
        ship.accumulatedVelocity += space.extraAcceleration * time;
}

void DynamicShip::ArcadeStep::Slide() {
    ship.slideVelocity = rests ? N5mVector() : ship.slideVelocity * Keep(0.9f, 20, time);
    ship.AddWorldForceAtPoint(ship.slideVelocity * mass, {});
}

// ---- What others see of the engines

void DynamicShip::ArcadeStep::TellEngineStates() {
    const Engine& orbital = ship.engines[FwdOrbital];
    // Below 1 the state tells how far ignition is, from 1 on how hard the engine runs: 1 second of
    // a delay of 4 gives 0.25, half thrust gives 1.5. The cap keeps a full timer from counting as
    // ignition in SetEngineStates, and a delay near 0 is never divided by.
    const bool runs = orbital.current > 0.01f || orbital.delay < 0.001f;
    ship.SetEngineStates(runs ? 1 + orbital.GetThrustFraction()
                              : std::min(orbital.delayTimer / orbital.delay, 0.9999f));
}
