/*
 * Turns engine switches and steering input into the simulatorForces of one frame, which
 * SimulatorStep then applies. Run moves the engines first and passes the straight forces on, then
 * Turn sets the turning ones; the assistance must follow, because it adds to what Turn has
 * written. The last steps change the ship's velocities directly near the ground or where it is
 * caught, and work out the engine state and torqueBlend.
 */
#include "objects/flight/simulator_controls.h"

#include "objects/flight/footing.h"
#include "objects/flight/held_ship.h"
#include "objects/flight/ship_prototype.h"
#include "objects/physics/body_frame.h"

// The ship's state is asked once, so all steps of the frame go by the same answers even after one
// of them has changed the velocities.
ComputerizedShip::SimulatorControls::SimulatorControls(ComputerizedShip& ship, float time)
    : ship(ship)
    , space(ship.GetEnvironment())
    , time(time)
    , rests(ship.HasCollidable())
    , thinAir(space.airDensity < 0.1f)
    , touches(ship.Touches()) {}

void ComputerizedShip::SimulatorControls::Run() {
    // Turn writes only the channels of working engines and the assistance adds to its entries, so
    // forces of the last frame would otherwise stay or pile up.
    std::ranges::fill(ship.simulatorForces, 0.0f);
    ship.StepAfterburner(time, ship.IsAfterburnerWorking());
    DriveAhead();
    DriveBack();
    DriveVertically();
    DriveSideways();
    PassForcesOn();
    Turn();
    AssistTurn();
    HoldLevel();
    SlideOff();
    TellEngineStates();
    BlendTorque();
}

// ---- Straight motion

bool ComputerizedShip::SimulatorControls::Drive(int channel, float limit) {
    Engine& engine = ship.GetEngine(channel);
    // An engine that is off keeps its thrust here. Callers that want it to die away call Fall
    // themselves; Throttle doesn't, which is how a set thrust stays.
    if (!engine.on) {
        engine.ForgetDelay(time);
        return false;
    }
    if (engine.IsStarting(time))
        return false;
    engine.Rise(engine.Change(time), limit);
    return true;
}

// The thrust stays as it was set, with keys or with an analogue control.
void ComputerizedShip::SimulatorControls::Throttle(int ahead, int back) {
    Engine& engine = ship.GetEngine(ahead);
    if (!engine.followsCommanded || engine.on)
        Drive(ahead, engine.maximum);
    else if (!ship.GetEngine(back).on)
        engine.FollowCommand(time, engine.Change(time));
}

void ComputerizedShip::SimulatorControls::DriveAhead() {
    Throttle(FwdPlanetary, RevPlanetary);
    Engine& orbital = ship.GetEngine(FwdOrbital);
    if (space.spaceFactor > 0.000001f)
        Throttle(FwdOrbital, RevOrbital);
    else
        orbital.ForgetDelay(time);
    // The cap also cuts thrust gained higher up: at a spaceFactor of 0.25 a quarter of the maximum
    // is left, at 0 nothing.
    orbital.current = std::min(orbital.current, space.spaceFactor * orbital.maximum);
}

void ComputerizedShip::SimulatorControls::DriveBack() {
    Engine &ahead = ship.GetEngine(FwdPlanetary), &back = ship.GetEngine(RevPlanetary);
    if (back.on) {
        ahead.Fall(ahead.Change(time));
        // Reverse waits for its delay and for the forward thrust to be gone, and both run at once:
        // with a delay of 1 second and a fall of 3, it starts after about 3, not 4. Once it pulls,
        // it needs no more waiting.
        if ((ahead.current < 0.01f && back.delayTimer > back.delay) || back.current > 0.01f)
            back.Rise(back.Change(time), (1 - space.airDensity) * back.maximum);
        else
            back.delayTimer += time;
    } else {
        back.Fall(back.Change(time));
        back.ForgetDelay(time);
    }

    Engine& orbital = ship.GetEngine(FwdOrbital);
    // The orbital reverse switch gives no thrust of its own here, it only takes forward thrust
    // away.
    if (ship.GetEngine(RevOrbital).on && space.spaceFactor > 0.000001f)
        orbital.Fall(orbital.Change(time));
    orbital.current = std::min(orbital.current, ship.GetPowerDropFactor() * orbital.maximum);
}

void ComputerizedShip::SimulatorControls::DriveVertically() {
    Engine &down = ship.GetEngine(EngineDown), &up = ship.GetEngine(EngineUp);
    const float near = std::min(ship.GetLandingHeight() / 200, 1.0f);
    down.on = down.on && !rests; // else it would go through what it lies on
    // Near the ground the downward limit shrinks to a tenth: at a landing height of 100 it is 0.5
    // * 0.9 + 0.1 = 0.55 of the maximum, from 200 upwards all of it.
    const bool pullsDown = Drive(EngineDown, down.maximum * (near * 0.9f + 0.1f));
    const bool pullsUp = Drive(EngineUp, up.maximum);
    // Both engines are driven before the results are joined, since || would leave out the second
    // call.
    movesVertically = pullsDown || pullsUp;
    if (!down.on)
        down.Fall(down.Change(time));
    if (!up.on)
        up.Fall(up.Change(3 * time));
}

void ComputerizedShip::SimulatorControls::DriveSideways() {
    for (const int channel : {EngineLeft, EngineRight}) {
        Engine& engine = ship.GetEngine(channel);
        Drive(channel, engine.maximum);
        if (!engine.on)
            engine.Fall(engine.Change(time));
    }
}

void ComputerizedShip::SimulatorControls::PassForcesOn() {
    // The turning channels must stay together between PitchUp and YawRight in the numbering; Turn
    // passes them on with turnPower.
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        if (channel < PitchUp || channel > YawRight)
            ship.simulatorForces[channel] = ship.GetEngine(channel).current;
    ship.simulatorForces[FwdPlanetary] *= 1 + ship.afterburnerLevel;
}

// ---- Turning. Whatever the ship does without being asked to is turned back.

void ComputerizedShip::SimulatorControls::TurnAxis(const N5mVector& axis, int positive, int negative,
                                                   float input) {
    constexpr float fastest = 2; // radians per second
    constexpr float enough = 0.00001f;
    Engine *with = &ship.GetEngine(positive), *against = &ship.GetEngine(negative);
    const int keys = with->on - against->on;
    const float asked = fastest * (keys ? keys : input);
    // What is wanted is the change still missing from the turning rate: with a key held and 0.5
    // reached, 2 - 0.5 = 1.5. Without input it is the spin reversed, so the opposite engine stops
    // it, except while the ship touches something.
    float wanted = touches && asked == 0 ? 0 : asked - ship.GetAngularVelocity().DotWith(axis);
    if (wanted < 0) {
        std::swap(with, against);
        wanted = -wanted;
    }
    N5mVector inertia;
    axis.TransformPoint(inertia, ship.GetInertia());
    const float given =
        (with->current * with->acceleration - against->current * against->acceleration) / inertia.Length();
    if (std::abs(given - wanted) < enough)
        return;
    against->Fall(against->Change(time));
    // Air takes the opposing thrust away faster: at a density of 0.25 half of it goes in each
    // frame, from 0.5 on all of it.
    against->current *= 1 - std::min(2 * space.airDensity, 1.0f);
    const float change = with->acceleration < enough ? with->maximum * time : with->Change(time);
    with->MoveTo(given < wanted ? with->maximum : 0, change);
}

void ComputerizedShip::SimulatorControls::Turn() {
    if (IsHeld(ship))
        return;
    const N5mVector& input = ship.GetSteeringInput();
    // The engine named first turns the positive way about its axis, as SimulatorStep::Turn sums
    // them. Swapped, a pair would speed a spin up instead of stopping it.
    TurnAxis({1, 0, 0}, PitchDown, PitchUp, input.y);
    TurnAxis({0, 0, 1}, RollLeft, RollRight, -input.z);
    TurnAxis({0, 1, 0}, YawRight, YawLeft, input.x);

    const auto pass = [this](std::initializer_list<int> channels) {
        for (const int channel : channels)
            if (const Engine& engine = ship.GetEngine(channel); engine.working)
                ship.simulatorForces[channel] = engine.current * ship.turnPower;
    };
    // At speed in dense air the yaw engines still run, but their thrust only tells AssistTurn how
    // hard to bank.
    if (ship.IsThinAirOrSlow())
        pass({YawLeft, YawRight});
    pass({PitchUp, PitchDown, RollLeft, RollRight});
}

// ---- In air a ship turns like a plane: it rolls to the side, pulls the nose up, and rolls back afterwards.

namespace {

// How far the body's up axis is from the vertical, seen along the way ahead: its cosine.
float CosineOfBank(const N5mQuaternion& orientation, const N5mVector& vertical) {
    const N5mVector up = ToWorld(orientation, {0, 1, 0}), ahead = ToWorld(orientation, {0, 0, 1});
    N5mVector along, across;
    // The part of up that lies along the level heading is taken out, so pitching doesn't count as
    // bank: nose up without roll gives 1, a roll of 60 degrees in level flight 0.5. The clamp
    // keeps rounding errors out of acos.
    N5mVector::ProjectOnto(along, ahead - vertical * ahead.DotWith(vertical), up);
    NormalizeFloatVector(across, up - along);
    return std::clamp(across.DotWith(vertical), -1.0f, 1.0f);
}

} // namespace

// The yaw engines also work against turns that nobody asked for.
float ComputerizedShip::SimulatorControls::GetWantedYaw() const {
    const Engine &left = ship.GetEngine(YawLeft), &right = ship.GetEngine(YawRight);
    const float input = ship.GetSteeringInput().x;
    return (left.on || input < 0 ? left.current : 0) - (right.on || input > 0 ? right.current : 0);
}

void ComputerizedShip::SimulatorControls::AssistTurn() {
    TurnAssistant& assistant = ship.turnAssistant;
    const float yaw = GetWantedYaw();
    if (!ship.IsThinAirOrSlow() && std::abs(yaw) > 0.000001f) {
        // The bank is measured from the attitude in which the turn began. Taken anew in each
        // frame, it would always be zero.
        if (assistant != TurnAssistant::Turning)
            ship.turnStart = ship.GetOrientation();
        assistant = TurnAssistant::Turning;
    } else if (assistant != TurnAssistant::Idle || ship.GetPhysicsFlags() & LevelNow) {
        assistant = TurnAssistant::RollingOut;
    }
    // The state above moves on even here; only the forces are held back.
    if (rests || thinAir)
        return;
    if (assistant == TurnAssistant::Turning)
        BankIntoTurn(yaw);
    else if (assistant == TurnAssistant::RollingOut)
        RollOut();
}

void ComputerizedShip::SimulatorControls::BankIntoTurn(float yaw) {
    constexpr float steepest = 1.3962634f; // 80 degrees
    const float speed = std::abs(ToBody(ship.GetOrientation(), ship.GetVelocity()).z) * 0.01f;
    const Prototype* type = ship.GetShipPrototype();
    // More planeTurnPower brings the bank closer to the steepest: 0.5 gives 1 - 1/16 of 80
    // degrees, which is 75, and 0 gives none.
    const float wanted = steepest * (1 - 1 / (1 + 30 * (type ? type->planeTurnPower : 0)));
    const float bank = std::acos(CosineOfBank(ship.GetOrientation(), ToWorld(ship.turnStart, {0, 1, 0})));
    // For a turn to the right yaw is negative, and so is this force, which SimulatorStep takes as
    // a roll to the right. Beyond the wanted bank the sign changes and the ship rolls back.
    ship.simulatorForces[RollLeft] += (wanted - bank) * speed * yaw * 0.2f;
    ship.simulatorForces[PitchUp] +=
        std::min(bank * bank, 1.0f) * ship.GetEngine(PitchUp).maximum * ship.turnPower;
}

void ComputerizedShip::SimulatorControls::RollOut() {
    const Engine &left = ship.GetEngine(RollLeft), &right = ship.GetEngine(RollRight);
    const float roll = ship.GetLevellingRoll(ToBody(ship.GetOrientation(), ship.GetLocalUp()));
    const bool pilotRolls = left.on || right.on || std::abs(ship.GetSteeringInput().z) > 0.001f;
    if (!pilotRolls)
        ship.simulatorForces[RollLeft] += roll * left.maximum;
    // The rate must be small too, or a ship that rolls through the level attitude would be let go
    // while still swinging.
    const bool isLevel = std::abs(roll) < 0.01f && std::abs(ship.GetAngularVelocity().z) < 0.01f;
    if (isLevel || pilotRolls)
        ship.turnAssistant = TurnAssistant::Idle;
}

// ---- The rest

void ComputerizedShip::SimulatorControls::HoldLevel() {
    if (!IsNearGround(ship) || !movesVertically || rests ||
        !(ship.GetPhysicsFlags() & PhysicsFlag::HoldLevel))
        return;
    N5mVector tilt;
    if (!touches)
        tilt = Cross(ToBody(ship.GetOrientation(), ship.GetUpVector()), {0, 1, 0});
    else if (!FindTiltOnGround(ship, tilt))
        return;
    const float swing = touches ? std::pow(0.05f, time) : 1; // else it would rock from foot to foot
    // Powers of the frame's time make the damping the same at any frame rate: on the ground 5
    // percent of the turning is left after a second, and half of the velocity.
    ship.SetAngularVelocity(ship.GetAngularVelocity() * swing - tilt * (2 * time));
    ship.SetVelocity(ship.GetVelocity() * std::pow(0.5f, time));
}

// What leans on a tower, say, or lies on its back would do so for ever.
void ComputerizedShip::SimulatorControls::SlideOff() {
    constexpr float quick = 4, slow = 2, strong = 10; // radians per second, and that in a second
    N5mVector tilt, push;
    const N5mVector up = ToBody(ship.GetOrientation(), ship.DynamicShip::GetLocalUp());
    const N5mVector turn = Cross({0, 1, 0}, up);
    if (ship.snag.BacksOut()) {
        // The length of turn is the sine of the lean, which shrinks again beyond 90 degrees. From
        // there on it is set to 1, so a ship on its back still turns over at the full rate.
        ship.SetAngularVelocity((up.y < 0 ? WithLength(turn, 1) : turn) * quick);
    } else if (rests || !touches) {
        return;
    } else if (!FindTiltOnGround(ship, tilt)) {
        const N5mVector way = WithLength(turn, 1);
        if (ship.HasWeight() && !ship.snag.Holds() && up.y < 0 && ship.GetAngularVelocity().DotWith(way) < 1)
            ship.SetAngularVelocity(ship.GetAngularVelocity() + way * (strong * time));
    } else if (ship.snag.PushesOff(tilt, time, push)) {
        ship.SetVelocity(ship.GetVelocity() + push);
        ship.SetAngularVelocity(ship.GetAngularVelocity() + turn * (slow * time));
    }
}

void ComputerizedShip::SimulatorControls::TellEngineStates() {
    const Engine& orbital = ship.GetEngine(FwdOrbital);
    // During the start-up the state runs from 0 to 1, afterwards from 1 upwards with the thrust:
    // 0.5 of a delay of 2 seconds tells 0.25, a thrust fraction of 0.6 tells 1.6. Very short
    // delays count as none, which also keeps zero out of the division.
    const bool starts =
        orbital.delayTimer <= orbital.delay && orbital.current <= 0.01f && orbital.delay >= 0.001f;
    ship.SetEngineStates(starts ? orbital.delayTimer / orbital.delay : 1 + orbital.GetThrustFraction());
}

void ComputerizedShip::SimulatorControls::BlendTorque() {
    // Half the speed of 100 in level flight gives 0.5, and a ship on its side gets 0.
    // SimulatorStep::Fly takes that share of the air's pitching torque back.
    ship.torqueBlend = std::min(0.01f * ship.GetSpeed(), 1.0f) *
                       std::abs(CosineOfBank(ship.GetOrientation(), ship.DynamicShip::GetLocalUp()));
}
