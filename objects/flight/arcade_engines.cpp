#include "objects/flight/arcade_step.h"

#include "objects/physics/body_frame.h"

#include <array>

// The forward and sideways channels of the arcade mode. Forward speed stays when nobody asks for a change;
// the reverse channels only brake, and their own current value shows that.

void DynamicShip::ArcadeStep::ShowBraking(Engine& engine) const {
    constexpr float delay = 0.5f;
    if (engine.delayTimer > delay || engine.current > 0.01f)
        engine.MoveTo(engine.maximum, engine.Change(time));
    else
        engine.delayTimer += time;
}

void DynamicShip::ArcadeStep::StopBraking(Engine& engine) const {
    engine.current = 0;
    engine.ForgetDelay(3 * time);
}

// ---- Ahead

// A lever that only trembles stands still.
bool DynamicShip::ArcadeStep::IsThrottleMoved() const {
    constexpr float still = 0.02f;
    const auto isMoved = [&](int channel) {
        const Engine& engine = ship.engines[channel];
        return engine.on ||
               (engine.followsCommanded && std::abs(engine.commanded - engine.GetThrustFraction()) > still);
    };
    return ship.IsComputerControlled() ||
           std::ranges::any_of(std::array{FwdPlanetary, FwdOrbital, RevPlanetary, RevOrbital}, isMoved);
}

void DynamicShip::ArcadeStep::DriveAhead() {
    Engine& planetary = ship.engines[FwdPlanetary];
    if (ship.throttleShare != 1 && IsThrottleMoved())
        TakeThrottle();
    if (ship.IsComputerControlled()) {
        const bool ignoresDamage = ship.limitToBaseMaximum && !ship.IsPlayer();
        DrivePlanetary(ignoresDamage ? planetary.baseMaximum : planetary.maximum);
        DriveOrbitalBeside();
    } else if (ship.engines[FwdOrbital].current > 1) {
        DriveOrbital();
    } else {
        StartOrbital();
        DrivePlanetary(planetary.maximum);
    }
}

void DynamicShip::ArcadeStep::DrivePlanetary(float limit) {
    Engine &ahead = ship.engines[FwdPlanetary], &back = ship.engines[RevPlanetary];
    const float change = ahead.Change(time / massRatio, limit);
    const bool accelerates = ahead.working && ahead.on && !isHeld;
    const bool brakes = back.working && back.on;
    if (accelerates) {
        if (!ahead.IsStarting(time))
            ahead.Rise(change, limit);
    } else if (ahead.working && !ahead.followsCommanded) {
        ahead.ForgetDelay(time);
    }
    if (brakes) {
        ahead.Fall(change);
        if (ahead.current > 0.000001f)
            ShowBraking(back);
    } else if (back.working) {
        StopBraking(back);
    }
    if (ahead.followsCommanded && !accelerates && !brakes && !isHeld)
        ahead.FollowCommand(time, Change(ahead));
}

float DynamicShip::ArcadeStep::GetOrbitalLimit() const {
    return std::min(ship.powerDropFactor, space.spaceFactor) * ship.engines[FwdOrbital].maximum;
}

// In denser air, or without power, it is slower than the planetary one, which then takes over.
bool DynamicShip::ArcadeStep::IsOrbitalTooSlow(float speed) const {
    return 1.5f * ship.engines[FwdPlanetary].maximum > speed;
}

void DynamicShip::ArcadeStep::StartOrbital() {
    Engine &orbital = ship.engines[FwdOrbital], &back = ship.engines[RevOrbital],
           &planetary = ship.engines[FwdPlanetary];
    const float limit = GetOrbitalLimit();
    const bool isAsked = orbital.on || (orbital.followsCommanded && orbital.commanded > 0.01f);
    const bool isWanted = isAsked && !isHeld && orbital.maximum > 1;
    orbital.current = 0; // a rest would keep the afterburner from working
    if (isWanted && orbitalWorks && !IsOrbitalTooSlow(limit)) {
        orbital.delayTimer += time;
        if (orbital.delayTimer > orbital.delay) {
            orbital.current = std::min(SlowestOrbitalSpeed, limit);
            planetary.current = 0;
        }
    } else {
        // This one stands in for it, but not for a lever that was left there: it has a place of its own.
        if (isWanted && orbital.on && planetary.working)
            planetary.Rise(Change(planetary), planetary.maximum);
        // So does its brake, but only by hand: a pilot who lets go of the ship leaves that on, and one
        // who asks for the planetary engine alone holds it, too. After the end of the orbital drive there is
        // time to let go of it, and the ship flies on.
        if (back.request && !planetary.on && orbital.maximum > 1) {
            if (IsOrbitalTooSlow(limit) || back.delayTimer > orbital.delay)
                planetary.Fall(Change(planetary));
            else
                back.delayTimer += time;
        }
        orbital.ForgetDelay(time);
    }
    if (!back.on && orbitalWorks)
        StopBraking(back);
}

void DynamicShip::ArcadeStep::DriveOrbital() {
    Engine& orbital = ship.engines[FwdOrbital];
    const Engine& planetary = ship.engines[FwdPlanetary];
    const bool accelerates = (orbital.on || planetary.on) && !isHeld && orbitalWorks;
    const bool brakes = ship.engines[RevOrbital].on || ship.engines[RevPlanetary].on || !orbitalWorks;
    if (accelerates) {
        orbital.Rise(Change(orbital), orbital.maximum);
        orbital.current = std::max(orbital.current, SlowestOrbitalSpeed);
    }
    if (brakes) {
        if (orbital.current < SlowestOrbitalSpeed) {
            if (!ship.engines[RevOrbital].on && orbitalWorks)
                orbital.current = SlowestOrbitalSpeed;
            else
                HandBackToPlanetary();
        }
        orbital.Fall(Change(orbital));
    }
    if (orbital.followsCommanded && !accelerates && !brakes && !isHeld)
        orbital.FollowCommand(time, Change(orbital));
    orbital.current = std::min(orbital.current, GetOrbitalLimit());
    if (IsOrbitalTooSlow(orbital.current)) { // what it was faster goes little by little
        const float before = GetEngineVelocity().z;
        HandBackToPlanetary();
        const float faster = std::max(before - GetEngineVelocity().z, 0.0f);
        ship.slideVelocity += ToWorld(ship.GetOrientation(), {0, 0, faster});
    }
}

void DynamicShip::ArcadeStep::HandBackToPlanetary() {
    ship.engines[FwdOrbital].current = 0;
    ship.engines[FwdOrbital].followsCommanded = false; // else a lever would start it again at once
    ship.engines[FwdPlanetary].current = ship.engines[FwdPlanetary].maximum;
}

void DynamicShip::ArcadeStep::DriveOrbitalBeside() {
    Engine &ahead = ship.engines[FwdOrbital], &back = ship.engines[RevOrbital];
    const bool accelerates = ahead.working && ahead.on && !isHeld && orbitalWorks;
    if (accelerates) {
        if (!ahead.IsStarting(time))
            ahead.Rise(Change(ahead), ahead.maximum);
    } else if (ahead.working && !ahead.on && !ahead.followsCommanded) {
        ahead.ForgetDelay(time);
    }
    if (ahead.working)
        ahead.current = std::min(ahead.current, space.spaceFactor * ahead.maximum);
    if (back.working) {
        if (back.on || !orbitalWorks)
            ahead.Fall(Change(ahead));
        if (back.on && ahead.current > 0.000001f)
            ShowBraking(back);
        else
            StopBraking(back);
    }
    if (ahead.followsCommanded && !accelerates && !back.on && !isHeld)
        ahead.FollowCommand(time, Change(ahead));
    ahead.current = std::min(ahead.current, ship.powerDropFactor * ahead.maximum);
}

// ---- Up, down, left and right

// How far it can go down before it meets what somebody has built, also with a wing over the edge of a roof.
float DynamicShip::ArcadeStep::GetRoomBelow(float reach) const {
    const TVector<double> down = Widen(ToWorld(ship.GetOrientation(), {0, -reach, 0}));
    float room = reach;
    const auto look = [&](const N5mVector& point) {
        const TVector<double> start = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point));
        RayHit hit;
        if (Collidable::RayCastAll(start, start + down, hit, &ship, CollidesAsObject | CollidesAsFreeObject))
            room = std::min(room, static_cast<float>((hit.point - start).Length()));
    };
    look({});
    for (const N5mVector& point : ship.GetCollisionPoints())
        look(point);
    return room;
}

// Ships get down softly: the less there is under them, the slower. One that is pressed hard onto its feet
// would rock from one to the other.
float DynamicShip::ArcadeStep::GetDownLimit() const {
    constexpr float pressing = 1; // metres per second
    const float fastest = ship.engines[EngineDown].maximum;
    if (ship.Touches())
        return std::min(fastest, pressing);
    const float slow = std::min(fastest, 5.0f), medium = std::min(fastest, 50.0f);
    const float height = ship.GetLandingHeight();
    const float limit = height < 100   ? slow + (medium - slow) * height / 100
                        : height < 200 ? medium + (fastest - medium) * (height - 100) / 100
                                       : fastest;
    if (!ship.landingMode && ship.IsComputerControlled()) // the player wants to land wherever he gets near
        return limit;
    constexpr float reach = 200;
    return std::min(limit, fastest * (GetRoomBelow(reach) / reach * 0.9f + 0.1f));
}

void DynamicShip::ArcadeStep::DriveVertically() {
    const float density = space.airDensity;
    Engine& down = ship.engines[EngineDown];
    const float downDensity = ship.landingMode ? 1 : density;
    const float downTime = (10 - 9 * downDensity) * time;
    if (down.working && down.on && !rests) { // else it would land again and again
        if (!down.IsStarting(time, downDensity)) {
            down.Rise(down.Change(downTime / massRatio), GetDownLimit());
            movesVertically = true;
        }
    } else if (down.working) {
        down.Fall(down.Change(downTime));
        down.ForgetDelay(time);
    }

    Engine& up = ship.engines[EngineUp];
    const float upTime = (10 - 9 * density) * time;
    if (up.working && up.on) {
        if (!up.IsStarting(time, density)) {
            up.Rise(up.Change(upTime / massRatio), up.maximum);
            movesVertically = true;
        }
    } else if (up.working) {
        up.Fall(up.Change(3 * upTime));
        up.ForgetDelay(time);
    }
    lift = FindLift();
}

// In air it carries a ship no higher than this above the ground, or above the roof from which it takes off.
float DynamicShip::ArcadeStep::FindLift() const {
    constexpr float highest = 30; // metres
    if (space.airDensity <= 0.01f || ship.engines[EngineUp].current <= 0)
        return 1;
    float height = ship.altitude;
    RayHit roof;
    const TVector<double> below = ship.GetPosition() - Widen(ship.GetLocalUp() * highest);
    if (Collidable::RayCastAll(ship.GetPosition(), below, roof, &ship, AllCollisionKinds))
        height = std::min(height, static_cast<float>((roof.point - ship.GetPosition()).Length()));
    return std::max(1 - height / highest, 0.0f);
}

void DynamicShip::ArcadeStep::DriveSideways() {
    for (const int channel : {EngineLeft, EngineRight}) {
        Engine& engine = ship.engines[channel];
        if (!engine.working)
            continue;
        if (engine.on && !isHeld) {
            if (!engine.IsStarting(time))
                engine.Rise(Change(engine), engine.maximum);
        } else {
            engine.Fall(Change(engine));
            engine.ForgetDelay(time);
        }
    }
}
