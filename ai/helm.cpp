/*
 * Turns the wishes of tasks into pushes on the ship's turning channels. Requests are gathered
 * first: one turn, the one with the strongest reason, and one band of height to stay above. Steer
 * then bends that turn upward if the ground is near and works the channels or adds spin directly.
 * Release wipes both requests, so it has to come before new ones; without it an old, stronger one
 * would go on winning.
 */
#include "ai/helm.h"

#include "engine/core/matrix.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int TurningChannels[] = {PitchUp, PitchDown, YawLeft, YawRight};

// Moves a channel towards what is wanted by no more than the change.
void Work(ShipEngine& engine, ShipEngine& other, float wanted, float change) {
    // The two channels turn against each other, so whatever this one still had would work against
    // the new turn.
    other.current = 0;
    engine.MoveTo(wanted, change);
    engine.current = std::min(engine.current, engine.maximum);
}

// As seen by the pilot, whom his seat keeps upright while the ship banks.
N5mVector ToView(const Ship& ship, const N5mVector& direction) {
    N5mMatrix upright;
    N5mVector seen;
    return ToBody(ship.GetOrientation(), direction)
        .TransformDirection(seen, upright.RotationZ(ship.GetBank()));
}

N5mVector FromView(const Ship& ship, const N5mVector& seen) {
    N5mMatrix banked;
    N5mVector inBody;
    return ToWorld(ship.GetOrientation(), seen.TransformDirection(inBody, banked.RotationZ(-ship.GetBank())));
}

N5mVector GetSide(int channel) {
    return channel == PitchUp     ? N5mVector{0, 1, 0}
           : channel == PitchDown ? N5mVector{0, -1, 0}
           : channel == YawLeft   ? N5mVector{-1, 0, 0}
                                  : N5mVector{1, 0, 0};
}

} // namespace

// ---- What tasks ask for

void Helm::Ask(const Turning& turning) {
    // Among equal reasons the last one asked wins.
    if (turning.reason >= asked.reason)
        asked = turning;
}

void Helm::Turn(const N5mVector& direction, Reason reason) {
    Ask({reason, Way::Toward, WithLength(direction, 1)});
}
void Helm::TurnAbout(const N5mVector& angles) { Ask({Course, Way::About, angles}); }

void Helm::LieWithUp(const N5mVector& up) {
    const N5mVector seen = ToView(ship, up); // a bank fades by itself
    const float angle = std::acos(std::clamp(seen.y, -1.0f, 1.0f));
    const N5mVector axis = ToBody(ship.GetOrientation(), FromView(ship, Cross({0, 1, 0}, seen)));
    constexpr float none = 0.001f; // upside down any way is right
    // Without an axis the ship is either upright, where the angle is about 0 and nothing happens,
    // or upside down, where it rolls by half a turn.
    TurnAbout(axis.Length() > none ? WithLength(axis, angle) : N5mVector{0, 0, angle});
}

// The aim is square to the nose and moves along with it, so the turn goes on for as long as this
// is asked.
void Helm::TurnHard(int channel) { Ask({Course, Way::Toward, FromView(ship, GetSide(channel)), true}); }
// Acts at once and doesn't compete with what is asked, so a ship can roll while it turns
// elsewhere.
void Helm::Roll(float angle) { Push({0, 0, angle}); }
void Helm::HoldStraight() { Ask({Course, Way::Straight, {}}); }

void Helm::StayAbove(float newLeast, float newEnough) {
    // The band that reaches highest counts, together with its own lower edge. After Release a
    // height of zero or less changes nothing.
    if (newEnough <= enough)
        return;
    least = newLeast;
    enough = newEnough;
}

// ---- What comes of it

void Helm::Release() {
    asked = {};
    least = enough = 0;
    for (const int channel : TurningChannels)
        ship.GetEngine(channel).working = true; // the flight model lets them go
}

void Helm::Steer() {
    // A hard turn may have filled a channel in one step, and a gentle one would take that back
    // only bit by bit. This stands before the return below, so a reflex doesn't inherit it either.
    if (std::exchange(turnedHard, asked.isHard) && !asked.isHard)
        LetGo();
    if (asked.reason == Reflex)
        return;
    const bool hasWay = TurnsToward();
    N5mVector direction = hasWay ? asked.vector : ToWorld(ship.GetOrientation(), {0, 0, 1});
    const bool raised = Raise(direction);
    ship.preciseTurning |= raised || asked.reason == Collision;
    if (raised || hasWay) {
        TurnToward(direction, asked.isHard);
    } else if (asked.way == Way::About) {
        Push(asked.vector);
    } else if (asked.reason != Nothing) {
        // Reached by HoldStraight. If nobody asked for anything, the channels stay as they are.
        LetGo();
    }
}

void Helm::Push(const N5mVector& angles) {
    constexpr float effort = 8; // for each second: friction takes most of it
    // An angle of 0.5 in a frame of 0.02 s adds 0.5 * 8 * 0.02 = 0.08 to the spin.
    const N5mVector change = angles * (effort * ship.game.clock.frameTime);
    ship.AddAngularVelocity(change);
    ship.SetManeuverThrust(change);
    ship.preciseTurning = true;
}

void Helm::LetGo() {
    for (const int channel : TurningChannels) {
        ship.GetEngine(channel).working = false;
        ship.GetEngine(channel).current = 0;
    }
}

// Sideways it goes where its pilot wants, but never round below itself.
bool Helm::Raise(N5mVector& direction) const {
    if (enough <= 0 || ship.altitude >= enough)
        return false;
    constexpr float steepest = 0.8f; // as a sine
    const float room = std::max(ship.altitude - least, 0.0f) / (enough - least);
    // The least sine of the way up: -1 at the top of the band, where even a dive is free, and 0.8
    // at its bottom. With a band from 0 to 400 m, a ship at 100 m has room 0.25 and may sink by a
    // sine of 0.1.
    const float climb = steepest - (1 + steepest) * std::sqrt(room);
    const N5mVector up = ship.GetWayUp();
    const N5mVector roof = ToWorld(ship.GetOrientation(), {0, 0.01f, 0}); // for who looks straight down
    const auto flatten = [&](const N5mVector& way) {
        const N5mVector some = way + roof;
        return WithLength(some - up * some.DotWith(up), 1);
    };
    const N5mVector ahead = flatten(ToWorld(ship.GetOrientation(), {0, 0, 1}));
    N5mVector flat = flatten(direction);
    const float rise = direction.DotWith(up);
    if (rise >= climb && flat.DotWith(ahead) >= 0)
        return false;
    // An aim behind is replaced by one about 63 degrees to its side, so the ship comes round
    // level, in several steps, instead of looping through the ground.
    if (flat.DotWith(ahead) < 0) {
        const N5mVector right = Cross(up, ahead);
        flat = WithLength(ahead + right * std::copysign(2.0f, flat.DotWith(right)), 1);
    }
    // More than 1 would make the root below NaN.
    const float higher = std::clamp(rise, climb, 1.0f); // straight up it may be rounded to more
    direction = flat * std::sqrt(1 - higher * higher) + up * higher;
    return true;
}

void Helm::TurnToward(const N5mVector& direction, bool isHard) {
    for (const int channel : TurningChannels)
        ship.GetEngine(channel).working = false;
    N5mVector seen = ToView(ship, direction);
    constexpr float behind = -0.999f; // the nose would not know which way to turn
    // Straight behind, x and y are almost 0, which would look like being on target.
    if (seen.z < behind)
        seen.x += std::copysign(0.1f, seen.x);
    const N5mVector turning = ship.GetAngularVelocity();
    const float time = ship.game.clock.frameTime, friction = ship.GetTurnFriction();
    const float fading = 1 - std::exp(-friction * time);
    const auto turn = [&](float sine, float rate, int positive, int negative) {
        const float angle = std::asin(std::clamp(sine, -0.9999f, 0.9999f));
        // Friction wears a rate down within the frame, so it covers only rate * fading / friction.
        // Turned round, this is the rate that just closes the angle, less what the ship already
        // has. Without time or friction only the present turning is countered.
        const float effort = (fading > 0 ? angle * friction / fading : 0) - rate;
        ShipEngine &up = ship.GetEngine(positive), &down = ship.GetEngine(negative);
        const auto change = [&](const ShipEngine& engine) {
            return isHard ? engine.maximum : engine.Change(time);
        };
        effort > 0 ? Work(up, down, effort, change(up)) : Work(down, up, -effort, change(down));
    };
    turn(seen.y, -turning.x, PitchUp, PitchDown);
    // Left is negative x, hence the sign: an aim on the right gives a negative effort and works
    // YawRight.
    turn(-seen.x, -turning.y, YawLeft, YawRight);
}
